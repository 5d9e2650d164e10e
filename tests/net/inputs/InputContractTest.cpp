// The row of each input says who may send it, and is asked before anything of the input is read.
#include "app/Types.h"
#include "core/types/TypeTable.h"
#include "data/avatars/AvatarCustomization.h"
#include "data/body/PlayerController.h"
#include "data/meta/CardInputs.h"
#include "data/net/ClientIds.h"
#include "data/telemetry/AdminCommands.h"
#include "data/world/Moderation.h"
#include "data/world/Users.h"
#include "net/inputs/InputPlugins.h"
#include "net/sessions/NetworkSetup.h"
#include "tests/backend/TestUser.h"
#include "tests/net/TestInputs.h"
#include "tests/net/transport/TestPeer.h"

namespace Drovix::Networking {
namespace {

using Controls::Jump;
using Moderation::Ban;
using Users::UI::Inputs::SetUserDisplayName;

constexpr uint16_t JUMP = DATA_KEY<Jump>, BAN = DATA_KEY<Ban>, KILL = DATA_KEY<Debugging::Inputs::AdminKill>,
                   RENAME = DATA_KEY<SetUserDisplayName>, LOGIN = DATA_KEY<Users::Login>;

// Sends one input per case to a fresh server. The broken byte reveals how far the input got: a
// complaint that it cannot be read means that the sender was let through to the reader, and
// silence means that it was dropped unread.
TEST(InputContract, IsAskedForWhoSendsHowMuch) {
    using enum ESender;
    constexpr uint32_t TICK = 100;
    // In MessagePack this announces an array of two elements, but the body ends there.
    constexpr uint8_t BROKEN = 0x92;  // whoever reads it complains
    PartsOfProgram();                 // the contracts come with it
    struct Case {
        const char* Name;
        ESender Sender;
        uint16_t Key;
        size_t Bytes;
        // The beginning of the expected message; empty when no exception may come.
        const char* Refusal;
        uint8_t Byte = 0xc0;  ///< fills the body, and means nil
    };
    const std::vector<Case> cases = {
        {"a stranger logs in", Stranger, LOGIN, 1, "Login cannot be read", BROKEN},
        {"a stranger plays: nobody reads it", Stranger, JUMP, 1, "", BROKEN},
        {"a player plays", Player, JUMP, 1, ""},
        {"a player bans", Player, BAN, 1, "", BROKEN},
        {"a moderator bans", Mod, BAN, 1, "Ban cannot be read", BROKEN},
        {"a moderator cheats", Mod, KILL, 1, "", BROKEN},
        {"an admin cheats", Privileged, KILL, 1, "AdminKill cannot be read", BROKEN},
        {"a jump with an essay", Player, JUMP, 1000, "Jump has 1000 bytes (ClientID=2)"},
    };
    for (const Case& test : cases) {
        // A new server for every case, so that no limit or pause from one case reaches into the
        // next.
        const BareRole server(ETarget::Server);
        server.RunTick(TICK);
        // UpTo also includes the rights below the given level, so a moderator can do what a player
        // can.
        const InputOrigin sender = {2, EClientType::Client, UpTo(test.Sender)};
        std::string refusal;
        try {
            server.State->State<InputService>().ReceiveInput(sender, {.Tick = TICK + 1, .DataKey = test.Key},
                                                             std::vector<uint8_t>(test.Bytes, test.Byte));
        } catch (const InputRefused& refused) {
            refusal = refused.what();
        }
        // Compares only as many characters as are expected. For an empty expectation that would
        // accept any message, so the next line also demands that there is none.
        EXPECT_EQ(refusal.substr(0, strlen(test.Refusal)), test.Refusal) << test.Name;
        EXPECT_EQ(refusal.empty(), !*test.Refusal) << test.Name;
    }
}

// Sends twice as many inputs as may run, each three times under the same id. Repetitions must not
// use up the allowance, and what exceeds it must not run later either.
TEST(InputContract, SaysHowOftenAnInputMayCome) {
    const BareRole server(ETarget::Server);
    const Heard<Jump> jumps(*server.State);
    const Heard<SetUserDisplayName> names(*server.State);
    uint32_t tick = 100, id = 0;
    server.RunTick(tick);
    const int mostJumps = ContractOf(JUMP).PerTick;
    // The first name runs at once, and then one more fits after each pause for as long as an input
    // may wait. With 256 ticks ahead and a pause of 15, for example, that makes 1 + 17 = 18.
    const int mostNames = 1 + static_cast<int>(InputService::MAX_TICKS_AHEAD) / ContractOf(RENAME).PauseTicks;
    // Ids go on counting across both types, so that no rename is mistaken for a repetition of a
    // jump.
    for (const auto& [key, count] : {std::pair(JUMP, 2 * mostJumps), std::pair(RENAME, 2 * mostNames)})
        for (int i = 0; i < count; ++i, ++id)
            for (int repetition = 0; repetition < 3; ++repetition)
                server.State->State<InputService>().ReceiveInput({2, EClientType::Client, UpTo(ESender::Player)},
                                                                 {.Id = id, .Tick = tick + 1, .DataKey = key},
                                                                 std::vector<uint8_t>{0x90});
    // Enough ticks for everything that waits to have its turn before the counting.
    for (int i = 0; i < 300; ++i) server.RunTick(++tick);
    EXPECT_EQ(std::ssize(jumps.Lines), mostJumps);
    EXPECT_EQ(std::ssize(names.Lines), mostNames);
}

// A short body can turn into many objects. One client fills up what may wait for it, then another
// sends a single list, which must still find room.
TEST(InputContract, LimitsTheMemoryOfWhatWaits) {
    using Cards::Inputs::BoosterUnpacked;
    constexpr int LISTS = 10;
    const BareRole server(ETarget::Server);
    const Heard<BoosterUnpacked> heard(*server.State);
    uint32_t tick = 100;
    server.RunTick(tick);
    // One byte makes an empty card.
    constexpr uint16_t CARDS = 4000;
    // A MessagePack array of two: nil, then an array whose length stands in two bytes, high byte
    // first. 4000 is 0x0FA0, so they are 0x0F and 0xA0, and a body of 4005 bytes makes 4000 cards.
    std::vector<uint8_t> body = {0x92, 0xC0, 0xDC, CARDS >> 8, CARDS & 0xFF};
    body.resize(body.size() + CARDS, 0x90);
    for (uint32_t id = 0; id < LISTS; ++id)
        for (const uint16_t client : {2, 3})
            if (client == 2 || id == LISTS - 1)
                server.State->State<InputService>().ReceiveInput(
                    {client, EClientType::Client, UpTo(ESender::Player)},
                    {.Id = id, .Tick = tick + 1, .DataKey = DATA_KEY<BoosterUnpacked>}, body);
    for (int i = 0; i < 300; ++i) server.RunTick(++tick);
    const auto countOf = [&](uint16_t p_client) {
        return std::ranges::count(heard.Lines, p_client, &Heard<BoosterUnpacked>::Line::Source);
    };
    // Some lists of the greedy client run, but not all ten. The other client loses nothing, so the
    // limit counts for each client by itself.
    EXPECT_GT(countOf(2), 0);
    EXPECT_LT(countOf(2), LISTS);
    EXPECT_EQ(countOf(3), 1);
}

/// Sets all numbers of the value to those that take the most bytes. False for a type that has no largest value.
bool Fill(const TypeInfo& p_type, void* p_value) {
    using enum TypeInfo::EKind;
    // Stops at the first field that cannot be filled, so one string or list anywhere inside rules
    // out the whole struct.
    if (p_type.Kind == Struct)
        return std::ranges::all_of(p_type.Members().Fields, [&](const TypeMembers::Field& p_field) {
            return Fill(*p_field.Type, static_cast<char*>(p_value) + p_field.Offset);
        });
    // Ends with the first number that the type accepts, so those with the longest encoding have to
    // come first.
    if (p_type.Kind == Integer)
        for (const int64_t largest : {int64_t{INT64_MAX}, int64_t{UINT32_MAX}, int64_t{INT32_MIN}, int64_t{255}})
            if (p_type.Store(p_value, largest)) break;
    // Floats, bools and enumerations count as filled but keep the value that they came with.
    return p_type.Kind == Integer || p_type.Kind == Float || p_type.Kind == Bool || p_type.Kind == Enumeration;
}

// Encodes the largest value of each input that a client may send and compares its size with the
// limit in the type's row. If a new number is added to an input without raising the limit, honest
// clients would be refused, and this test fails first.
TEST(InputContract, LeavesRoomForEveryNumber) {
    int count = 0;
    for (const TypeRecord& type : TypesOfProgram().All()) {
        if (!Overlap(type.Input.From, ESender::AnyClient)) continue;
        const AnyComponent value = type.New();
        if (!Fill(type.Info, const_cast<void*>(type.ValueOf(value)))) continue;
        // The limit counts only the body, so the header is taken off the packet's size.
        const size_t bytes = InputPacket({.DataKey = type.Key}, value).Payload().size() - PacketInfos::HEADER_SIZE;
        EXPECT_LE(bytes, type.Input.Bytes) << type.Class;
        ++count;
    }
    // Makes sure that the loop has not passed merely because it skipped nearly every type.
    EXPECT_GT(count, 50);
}

TEST(InputContract, FollowsTheLoginAndTheLevelOfAUser) {
    using enum ESender;
    TestMatch match;
    match.Connect();
    Contexts& server = match.Server();
    // Runs a tick first, so that the server can take over a changed login or level, and looks the
    // client up again each time, because a new connection may have another id.
    const auto rights = [&] {
        match.RunTicks(1);
        const uint16_t id = match.ClientId();
        return server.State<NetworkPeerResolver>()
            .OriginOf(*server.State<NetworkPeerResolver>().TryResolveClient(id), {})
            ->Rights;
    };
    EXPECT_EQ(rights(), Stranger);
    match.LogIn(0, "user1");
    EXPECT_EQ(rights(), UpTo(Player));
    // "privileged" and "Admin" give the same rights, and an unknown word gives those of an
    // ordinary player.
    const std::pair<const char*, ESender> levels[] = {
        {"Mod", Mod}, {"privileged", Privileged}, {"nonsense", Player}, {"Admin", Privileged}};
    for (const auto& [level, expected] : levels) {
        Backend::UserAPI::V1::User user = TestUser("user1");
        user.Perms = level;
        // Changes the level in the server's database only; the rights have to follow without a new
        // login.
        DB::Upsert(server.dB, user);
        EXPECT_EQ(rights(), UpTo(expected)) << level;
    }
    match.Disconnect();
    // The old connection must be gone first, or the next check could still see its rights.
    ASSERT_TRUE(match.RunUntil([&] { return !match.Connection(); }));
    match.Connect();
    // Rights belong to the login, so the same client starts as a stranger again.
    EXPECT_EQ(rights(), Stranger);
}

// A relay knows neither logins nor levels, so it can refuse only what no client may send, what is
// too long and what comes too often.
TEST(InputContract, IsKeptByARelayAsFarAsItCan) {
    const Engine::LogCapture log;
    const BareRole relay(ETarget::Relay);
    Contexts& role = *relay.State;
    double now = 0;
    // The relay reads its time from this variable, so the test decides when time passes.
    role.State<NetworkSetup>().Now = [&] { return now; };
    const auto wire = std::make_shared<TestPeer>(1, EClientType::Server);
    // This peer stands for the server: whatever the relay passes on ends up in its Sent list.
    role.State<NetworkPeerResolver>().AddPeer(std::make_shared<Peer>(wire), SERVER_ID);
    Peer client(std::make_shared<TestPeer>(2, EClientType::Client));
    // A shared pointer with an empty owner points to the local client without ever deleting it.
    // The client must therefore outlive its use by the resolver.
    role.State<NetworkPeerResolver>().AddPeer({std::shared_ptr<void>(), &client}, 101);
    InputForwarder forwarder(role);
    // Returns how many of p_count inputs of that size get through to the server. Refusals are
    // swallowed, because only what arrives on the wire counts here.
    const auto send = [&](uint16_t p_key, int p_count, size_t p_bytes) {
        wire->Sent.clear();
        for (int i = 0; i < p_count; ++i) {
            const std::vector<uint8_t> body(p_bytes, 0xc0);
            try {
                forwarder.MessageReceived(client,
                                          InputPacket({.Id = static_cast<uint32_t>(i), .DataKey = p_key}, body));
            } catch (const InputRefused&) {
            }
        }
        role.State<InputService>().Update();
        return wire->Sent.size();
    };
    EXPECT_EQ(send(BAN, 1, 1), 1u) << "only the server knows who is a moderator";
    EXPECT_EQ(send(DATA_KEY<Users::LoginRequest>, 1, 1), 0u);
    EXPECT_EQ(send(JUMP, 1, 1000), 0u);
    // The clock stands still meanwhile, so these thirty arrive in one moment, as after a stall,
    // and all must pass.
    EXPECT_EQ(send(JUMP, 30, 1), 30u) << "after a stall of a second";
    EXPECT_LT(send(RENAME, 1000, 1), 150u) << "nobody sends so many";
    // Without this step the flood just sent would still count against the client.
    now += 10;
    EXPECT_EQ(send(RENAME, 1, 1), 1u);
}

}
}
