// A caller of the services over real gRPC, with messages as JSON: fields under their own names, all of them present,
// 64-bit numbers as texts, bytes in base 64.
#pragma once
#include <gtest/gtest.h>

#include <functional>
#include <memory>
#include <nlohmann/json.hpp>
#include <optional>
#include <stdexcept>
#include <string>
#include <thread>

#include "engine/Log.h"
#include "tests/TestServices.h"
#include "tests/support/Patience.h"

namespace Drovix::Services {

using Json = nlohmann::json;

class Caller {
public:
    /// Uses TLS when it gets a certificate to trust.
    explicit Caller(const std::string& p_address, const std::string& p_certificate = "");

    /// A call in progress; cancelled when it is let go.
    class Pending {
    public:
        virtual ~Pending() = default;
        virtual std::optional<Json> Next() = 0;  ///< empty at the end of the stream
        virtual EStatus End() = 0;               ///< call it after Next has returned nothing
    };
    /// Returns when the call is sent, or with p_waitsUntilOpen when the services have begun to answer.
    std::unique_ptr<Pending> Start(const std::string& p_method, const Json& p_request, bool p_waitsUntilOpen) const;
    std::unique_ptr<Pending> Watch(const std::string& p_method, const Json& p_request = Json::object()) const {
        return Start(p_method, p_request, true);
    }

    /// The reply of a call that must succeed.
    Json Ask(const std::string& p_method, const Json& p_request = Json::object()) const;
    /// How a call ends. A stream that stays open must begin with a message.
    EStatus Try(const std::string& p_method, const Json& p_request = Json::object()) const;

    /// A caller who has signed in. If the address is new, it signs up first.
    Caller SignedIn(const Credential& p_credential) const;

    std::string Token, Id;
    std::string Key;          ///< the services carry out a call only once if it comes again with the same key
    bool Compresses = false;  ///< its requests
    Json SignIn;              ///< the reply to its sign-in

private:
    struct Channel;
    std::shared_ptr<Channel> m_channel;
};

/// Two cards, a booster, two hats, shelves and a pass of four steps; a hub and two servers for sessions of 2 against 2.
void SmallCatalogue(Catalogue& p_catalogue);

class ServicesTest : public testing::Test {
protected:
    Caller Player(const std::string& p_name) { return m_anybody.SignedIn(m_services.Player(p_name)); }
    void Pay(const Caller& p_user, uint64_t p_money) {
        m_server.Ask("shop.v1.Bank/AddMoney", {{"user_money", {{p_user.Id, p_money}}}});
    }
    int64_t MoneyOf(const Caller& p_user) {
        const Json reply = m_server.Ask("shop.v1.Bank/GetMany", {{"user_ids", {p_user.Id}}});
        return std::stoll(reply.at("user_money").at(p_user.Id).get<std::string>());
    }
    /// Waits until it is so. Throws when that never happens.
    static void Await(const std::string& p_what, const std::function<bool()>& p_isSo) {
        if (!StepUntil(p_isSo, [] { std::this_thread::sleep_for(std::chrono::milliseconds(10)); }))
            throw std::runtime_error("Waited in vain for " + p_what);
    }

    Engine::LogCapture m_log;
    TestServices m_services{SmallCatalogue};
    Caller m_anybody{m_services.Address()};
    Caller m_server = m_anybody.SignedIn(m_services.Server());
};

}
