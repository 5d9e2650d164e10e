// A method is a function that turns a request into a reply, and a row that says who may call it. No method uses gRPC.
#pragma once
#include <functional>
#include <set>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "services/Store.h"

namespace Drovix::Services {

enum class EAccess {
    Anyone,
    Password,  ///< anyone. Checking a password takes long, so these calls wait in a queue of their own
    User,      ///< any valid token
    Owner,     ///< the user whom the request names, or a server
    Server,
};

struct Method {
    /// p_serve returns the reply. A function that returns nothing answers with an empty message, or belongs to a
    /// Stream.
    template <class TReply, class TRequest>
    Method(std::string_view p_name, EAccess p_access, TReply (*p_serve)(Call&, const TRequest&));

    std::string_view Name;  ///< "user.v1.Users/Get"
    EAccess Access;
    bool IsStream = false;
    bool IsCountedOnce = false;
    std::function<std::string(Call&, const std::string& p_request)> Serve;
};

/// A method with a stream of replies. Its function sends them with Call::Send, and keeps the stream open with
/// Call::Watch.
inline Method Stream(Method p_method) {
    p_method.IsStream = true;
    return p_method;
}

/// A method that changes an amount. When a caller loses the connection before the reply, it can't know whether the call
/// was carried out, and repeats it under the same key. Then it must get the first reply. No reply of another method is
/// kept: it could have secrets, and players could fill the disk.
inline Method Once(Method p_method) {
    p_method.IsCountedOnce = true;
    return p_method;
}

using Methods = std::vector<Method>;
Methods AccountMethods();
Methods UserMethods();
Methods AvatarMethods();
Methods ModerationMethods();
Methods WorldMethods();
Methods MatchmakingMethods();
Methods CardMethods();
Methods ShopMethods();
Methods PassMethods();

/// Null when the services don't have the method.
const Method* FindMethod(std::string_view p_name);

/// The data that comes with a request.
struct Metadata {
    std::string Authorization;
    std::string IdempotencyKey;  ///< calls with the same key are carried out once, and get the same answer
    std::string Place;           ///< of the caller (`PlaceOf`)
};

/// Checks the caller's rights, carries the call out and answers it.
void Serve(Store& p_store, const Method& p_method, const Metadata& p_metadata, const std::string& p_request,
           const std::shared_ptr<ICaller>& p_caller);

void RequireOwner(const Call& p_call, const std::string& p_userId);
void RequireLength(std::string_view p_what, std::string_view p_text, size_t p_least, size_t p_most);
inline constexpr size_t LONGEST_NAME = 128;

/// Removes repeated ids from a request. All other calls wait for its reply, so a player may name only as many as fit
/// into a few milliseconds.
std::set<std::string> EachOnce(const Call& p_call, const auto& p_ids) {
    constexpr int MOST = 1'000;
    if (p_ids.size() > MOST && !p_call.IsServer)
        throw Refusal(EStatus::InvalidArgument, "Nobody may ask for more than 1,000 at once");
    return {p_ids.begin(), p_ids.end()};
}

/// Fills a Timestamp.
void SetTime(auto* p_timestamp, int64_t p_milliseconds) {
    p_timestamp->set_seconds(p_milliseconds / SECOND);
    p_timestamp->set_nanos(static_cast<int32_t>(p_milliseconds % SECOND) * 1'000'000);
}

template <class TReply, class TRequest>
Method::Method(std::string_view p_name, EAccess p_access, TReply (*p_serve)(Call&, const TRequest&))
    : Name(p_name), Access(p_access) {
    Serve = [=](Call& p_call, const std::string& p_bytes) {
        TRequest request;
        if (!request.ParseFromString(p_bytes)) throw Refusal(EStatus::InvalidArgument, "The request cannot be read");
        if (p_access == EAccess::Owner) {
            if constexpr (requires { request.user_id(); }) {
                RequireOwner(p_call, request.user_id());
            } else if constexpr (requires { request.id(); }) {
                RequireOwner(p_call, request.id());
            } else {
                throw std::logic_error("the request names no user");
            }
        }
        if constexpr (std::is_void_v<TReply>) {
            p_serve(p_call, request);
            return std::string();
        } else {
            return p_serve(p_call, request).SerializeAsString();
        }
    };
}

}
