// After a restart of the services, all players of a world come back at once.
#include <benchmark/benchmark.h>
#include <grpcpp/create_channel.h>
#include <grpcpp/generic/generic_stub.h>
#include <grpcpp/security/credentials.h>

#include <list>
#include <mutex>
#include <thread>

#include "engine/Log.h"
#include "services/Methods.h"
#include "services/Secrets.h"
#include "tests/TestServices.h"

namespace Drovix::Services {
namespace {

using Clock = std::chrono::steady_clock;
using namespace std::chrono_literals;

/// A message whose fields are short texts, numbered from 1.
std::string Message(std::initializer_list<std::string> p_fields) {
    // Each field is a tag byte, a length byte and the text, as in the wire format of Protocol
    // Buffers. The tag is the number times 8 plus 2: 10 for field 1, 18 for field 2. With one byte
    // for each, a text must stay below 128 bytes and the numbers below 16.
    std::string bytes;
    char number = 1;
    for (const std::string& field : p_fields)
        bytes += std::string{static_cast<char>(number++ << 3 | 2), static_cast<char>(field.size())} + field;
    return bytes;
}

/// The text in a field of a message that has only short texts and numbers.
std::string FieldOf(std::string_view p_message, int p_number) {
    // Walks from field to field. A text takes two bytes plus its length, a number two bytes in
    // all, so tags, lengths and numbers must each fit in one byte. In the bytes 8, 5, 18, 2, "hi",
    // field 2 is found after skipping two bytes. A field that is absent gives an empty text.
    while (p_message.size() >= 2) {
        const int tag = p_message[0];
        const auto size = static_cast<size_t>(p_message[1]);
        if (tag == (p_number << 3 | 2)) return std::string(p_message.substr(2, size));
        p_message.remove_prefix(std::min(p_message.size(), tag % 8 == 2 ? 2 + size : 2));
    }
    return "";
}

/// Does what a client does until it knows its server, and tries again when a call fails.
class Player {
public:
    Player(int p_number, bool p_hasPassword)
        : m_login(std::to_string(p_number) + "@example.org"), m_hasPassword(p_hasPassword) {}

    // Starts again from the first step but keeps the tokens of the last sign-in, which decide how
    // the next one is done. Takes no lock, so no call may be under way.
    void Connect(const std::string& p_address) {
        grpc::ChannelArguments arguments;
        // Without its own pool, a channel could share a connection with other channels to the same
        // address; this way each player has to open one.
        arguments.SetInt(GRPC_ARG_USE_LOCAL_SUBCHANNEL_POOL, 1);
        m_stub = std::make_unique<grpc::GenericStub>(
            grpc::CreateCustomChannel(p_address, grpc::InsecureChannelCredentials(), arguments));
        m_step = 0;
        m_isIn = false;
        m_dueAt = Clock::now();
    }

    /// True when the player is in.
    bool Advance() {
        // The reply arrives on a thread of gRPC, so End changes the same fields under this lock.
        const std::lock_guard lock(m_mutex);
        if (!m_isIn && Clock::now() >= m_dueAt) Call();
        return m_isIn;
    }

    int Failures = 0;

private:
    void Call() {
        // The first sign-in uses the password for everybody, since there is no quick token yet.
        // Later only those with m_hasPassword use it.
        const bool usesPassword = m_hasPassword || m_quickToken.empty();
        const std::pair<const char*, std::string> steps[] = {
            usesPassword
                ? std::pair{"/auth.v1.LoginPasswordConnection/Signin", Message({m_login, "the password of all"})}
                : std::pair{"/auth.v1.QuickSigninConnection/Signin", Message({m_quickToken})},
            {"/user.v1.Users/Get", Message({m_id})},
            {"/avatar.v1.Avatars/GetIDForUser", Message({m_id})},
            {"/world.v1.Routing/GetServer", Message({"1"})},
        };
        const auto& [method, request] = steps[m_step];
        const grpc::Slice bytes(request);
        m_request = grpc::ByteBuffer(&bytes, 1);
        // A context serves a single call. It is a member, like the reply, because both must live
        // until the call has ended.
        m_context = std::make_unique<grpc::ClientContext>();
        m_context->set_deadline(std::chrono::system_clock::now() + 10s);
        if (m_step > 0) m_context->AddMetadata("authorization", "Bearer " + m_token);
        // Never due while the call is under way, so Advance can't start a second one. End sets the
        // time again.
        m_dueAt = Clock::time_point::max();
        m_stub->UnaryCall(m_context.get(), method, {}, &m_request, &m_reply,
                          [this](const grpc::Status& p_status) { End(p_status); });
    }

    // After a failure the step stays as it is, and Advance repeats it once two seconds have
    // passed. After a success the next step is due at once.
    void End(const grpc::Status& p_status) {
        const std::lock_guard lock(m_mutex);
        m_dueAt = Clock::now();
        if (!p_status.ok()) {
            ++Failures;
            m_dueAt += 2s;
            return;
        }
        grpc::Slice bytes;
        // Only the sign-in's reply is read: the later steps need its id and token, the next
        // sign-in its quick token.
        if (m_step == 0 && m_reply.DumpToSingleSlice(&bytes).ok()) {
            const std::string_view reply(reinterpret_cast<const char*>(bytes.begin()), bytes.size());
            m_id = FieldOf(reply, 1), m_token = FieldOf(reply, 3), m_quickToken = FieldOf(reply, 5);
        }
        // Four is the number of steps, so m_step is past the table now. Call is not reached again
        // before Connect resets both fields.
        m_isIn = ++m_step == 4;
    }

    const std::string m_login;
    const bool m_hasPassword;
    std::mutex m_mutex;
    std::unique_ptr<grpc::GenericStub> m_stub;
    std::unique_ptr<grpc::ClientContext> m_context;
    grpc::ByteBuffer m_request, m_reply;
    std::string m_id, m_token, m_quickToken;
    int m_step = 0;
    bool m_isIn = false;
    Clock::time_point m_dueAt;
};

/// The hub, which hears of everybody who may play there.
struct Hub : ICaller {
    void Open() override {}
    void Send(const std::string& p_message) override { Last = p_message; }
    void End(EStatus, const std::string&) override {}

    // Calls the services directly, without a channel. The second call takes its token from Last,
    // so the reply to the sign-in must be there when the first returns.
    static std::shared_ptr<Hub> Watch(TestServices& p_services) {
        const auto hub = std::make_shared<Hub>();
        const auto& [email, password] = p_services.Server();
        const auto call = [&](const char* p_method, const Metadata& p_metadata, const std::string& p_request) {
            Serve(p_services.Store(), *FindMethod(p_method), p_metadata, p_request, hub);
        };
        call("auth.v1.LoginPasswordConnection/Signin", {}, Message({email, password}));
        call("world.v1.Whitelists/Watch", {.Authorization = "Bearer " + FieldOf(hub->Last, 3)}, Message({"1"}));
        return hub;
    }

    std::string Last;
};

double SecondsUntilAllAreIn(std::list<Player>& p_players) {
    const Clock::time_point start = Clock::now();
    for (bool areIn = false; !areIn;) {
        areIn = true;
        // The &= has no short cut: each player advances in every round, also after one that isn't
        // in.
        for (Player& player : p_players) areIn &= player.Advance();
        std::this_thread::sleep_for(1ms);
    }
    return std::chrono::duration<double>(Clock::now() - start).count();
}

/// A tenth of the players sign in with the password, whose hash is as slow as that of a real account.
void AllPlayersComeBack(benchmark::State& p_state) {
    const Engine::LogCapture log;
    TestServices services;
    std::list<Player> players;
    for (int number = 0; number < p_state.range(0); ++number) players.emplace_back(number, number % 10 == 0);
    // One after the other, everybody signs in once before the measurement, which gives the others
    // their quick tokens.
    for (Player& player : players) {
        player.Connect(services.Address());
        while (!player.Advance()) std::this_thread::sleep_for(100us);
    }
    {
        Services::Call call(services.Store());
        call.Db.Run("UPDATE users SET password_hash = ? WHERE login LIKE '%0@example.org'",
                    {HashOfPassword("the password of all", false)});
        call.Commit();
    }

    for (auto _ : p_state) {
        services.Stop();
        services.Start();
        const std::shared_ptr<Hub> hub = Hub::Watch(services);
        // Failures start from zero, so those of the preparation don't count.
        for (Player& player : players) player.Failures = 0, player.Connect(services.Address());
        // Only this wait is timed, not the restart or the hub's calls.
        p_state.SetIterationTime(SecondsUntilAllAreIn(players));
    }
    int failures = 0;
    for (const Player& player : players) failures += player.Failures;
    p_state.counters["failed calls"] = failures;
}
BENCHMARK(AllPlayersComeBack)->Arg(100)->Arg(1000)->Unit(benchmark::kSecond)->UseManualTime()->Iterations(1);

}
}
