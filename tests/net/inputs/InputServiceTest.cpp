/*
 * Drives an input service tick by tick, mostly without a whole match, and checks when inputs run,
 * what goes out on the wire and what is refused. The fixture gives a bare client role a test peer
 * in place of the server, which keeps the datagrams sent to it. Create makes inputs locally,
 * Receive encodes them as a sender would and hands them in, and listeners record what runs. An
 * input for tick n runs in tick n + 1, so the ticks in the expected stories are one higher than
 * those sent.
 */
#include <limits>
#include <thread>

#include "app/Types.h"
#include "core/base/Format.h"
#include "core/types/TypeTable.h"
#include "data/body/PlayerController.h"
#include "data/body/TransformCommands.h"
#include "data/cinematics/Graphics.h"
#include "data/meta/CardInputs.h"
#include "data/net/ClientIds.h"
#include "data/net/Clocks.h"
#include "data/telemetry/AdminCommands.h"
#include "data/world/Users.h"
#include "tests/core/types/Hex.h"
#include "tests/net/TestInputs.h"
#include "tests/net/transport/TestPeer.h"

namespace Drovix::Networking {
namespace {

using enum ESimulationOrder;
using Controls::JoystickPosition;
using Controls::Jump;
using Controls::Swipe;
using Debugging::Inputs::DebugLog;
using Tap = Rendering::SetVariableFramerate;  // an input that is never sent to another role

constexpr InputOrigin SERVER = {SERVER_ID, EClientType::Server, ESender::Server};
// Repetitions, pauses and limits are kept per client, so some tests need a second player with
// another id.
constexpr InputOrigin PlayerWith(uint16_t p_id) { return {p_id, EClientType::Client, UpTo(ESender::Player)}; }
constexpr InputOrigin PLAYER = PlayerWith(2);

struct InputServiceTest : testing::Test {
    // Runs after all members are initialized, so Wire exists here although it is declared last.
    InputServiceTest() { Role.State<NetworkPeerResolver>().AddPeer(std::make_shared<Peer>(Wire), SERVER_ID); }

    // Writes a whole packet but hands over only the part after the header, because ReceiveInput
    // takes the header by itself. The packet stays alive until the call returns, which the span
    // into it requires.
    template <class T>
    void Receive(InputOrigin p_origin, uint32_t p_id, uint32_t p_tick, T p_value = {}) {
        const PacketInfos header{.Id = p_id, .Tick = p_tick, .DataKey = DATA_KEY<T>};
        const Packet packet = InputPacket(header, MakeComponent<T>(p_value));
        Service.ReceiveInput(p_origin, header, packet.Payload().subspan(PacketInfos::HEADER_SIZE));
    }
    // Both ends are included.
    void RunTicks(uint32_t p_first, uint32_t p_last) {
        for (uint32_t tick = p_first; tick <= p_last; ++tick) Bare.RunTick(tick);
    }
    /// A sent datagram, from its tick on.
    std::string Sent(size_t p_index) const { return Hex(std::span(Wire->Sent.at(p_index)).subspan(5)); }

    Engine::LogCapture Log;
    // Role and Service refer into this object, so it must be declared before them.
    BareRole Bare{ETarget::Client};
    Contexts& Role = *Bare.State;
    InputService& Service = Role.State<InputService>();
    std::shared_ptr<TestPeer> Wire = std::make_shared<TestPeer>();
};

TEST_F(InputServiceTest, SendsTheMovementsOfATickAsOneDatagramThreeTimesAndPredictsThem) {
    Heard<JoystickPosition> stick(Role);
    Bare.RunTick(7, [&] {
        Service.Create<JoystickPosition>({{1, 0}});
        Service.Create<JoystickPosition>({{0, 1}});
        Service.Create<Swipe>();
    });
    RunTicks(8, 20);
    // The three inputs make two datagrams, since a second stick position does not fit beside the
    // first. Each goes out three times, which gives six.
    ASSERT_EQ(Wire->Sent.size(), 6u);
    EXPECT_EQ(Sent(0), "00 00 00 07 ff ff ff ff 01 6c 00 03 7f 00 00 00 c2");
    EXPECT_EQ(Sent(1), "00 00 00 07 ff ff ff ff 01 6c 00 01 00 7f");
    // The pair is repeated in its order, so index 4 is the third copy of index 0. It is the same
    // byte for byte, its id included, so that a receiver can tell it from a new input.
    EXPECT_EQ(Wire->Sent[4], Wire->Sent[0]);
    ASSERT_EQ(stick.Lines.size(), 2u);
    // Prediction: the client runs its own input in the next tick, without waiting for the server,
    // and under its local id.
    EXPECT_EQ(stick.Lines[0].Tick, 8u);
    EXPECT_EQ(stick.Lines[0].Source, FAKE_LOCAL_ID);
}

TEST_F(InputServiceTest, SendsOneWithoutATickOnceAndNeverHandlesItItself) {
    Heard<Time::PingRequest> pings(Role);
    // One target is known and the other is not: the failure for 9 is logged and must not keep the
    // request from the server.
    Bare.RunTick(7, [&] { Service.Create<Time::PingRequest>({}, std::vector<uint16_t>{SERVER_ID, 9}); });
    RunTicks(8, 20);
    ASSERT_EQ(Wire->Sent.size(), 1u);
    EXPECT_EQ(Sent(0), "00 00 00 00 ff ff ff fe 01 3f 00 91 ca 00 00 00 00");
    EXPECT_TRUE(pings.Lines.empty());
    EXPECT_TRUE(Log.Contains("Network client resolver failed (Target ClientId=9)"));
}

TEST_F(InputServiceTest, DropsWithoutAnErrorWhatWasMeantForWhoHasJustLeft) {
    const auto leaver = std::make_shared<Peer>(std::make_shared<TestPeer>());
    Role.State<NetworkPeerResolver>().AddPeer(leaver, 9);
    // The resolver has known this id, unlike the 9 of the test before, and that makes the
    // difference between silence and an error.
    Role.State<NetworkPeerResolver>().RemovePeer(*leaver);
    Bare.RunTick(7, [&] { Service.Create<Time::PingRequest>({}, 9); });
    RunTicks(8, 9);
    EXPECT_FALSE(Log.Contains("ClientId=9")) << "his last inputs are answered after he has gone";
}

TEST_F(InputServiceTest, RunsAReceivedOneOnceInItsTickUnlessItIsLateOrAbsurdlyEarly) {
    Heard<Jump> jumps(Role);
    RunTicks(1, 99);
    // The id equals the tick, so the second 0 and the second 104 are repetitions. With 99 as the
    // last tick run, 355 is 256 ticks ahead and still accepted, while 356 is too early.
    for (const uint32_t tick : {0u, 0u, 50u, 98u, 99u, 104u, 104u, 355u, 356u, 4000000000u})
        Receive<Jump>(PLAYER, tick, tick);
    // The same id and tick from another client is an input of its own.
    Receive<Jump>(PlayerWith(3), 104, 104);
    RunTicks(100, 101);
    // This one has run already, and its id must still be remembered.
    Receive<Jump>(PLAYER, 0, 0);
    RunTicks(102, 400);
    std::string story;
    for (const auto& line : jumps.Lines) story += std::to_string(line.Source) + "@" + std::to_string(line.Tick) + " ";
    EXPECT_EQ(story, "2@100 2@101 2@105 3@105 2@356 ");
}

TEST_F(InputServiceTest, RunsWhatMustArriveAlsoWhenItsTickIsOverOneAfterTheOther) {
    using Debugging::Inputs::FreezeServer;  // has no pause
    constexpr InputOrigin ADMIN = {2, EClientType::Client, UpTo(ESender::Privileged)};
    Heard<FreezeServer> orders(Role);
    RunTicks(1, 99);
    // Two are late, one is for the next tick, one for a later one, and one was sent before a stall of the server.
    constexpr uint32_t SENT_FOR[] = {20, 98, 99, 105, 4000000000};
    // Everything comes twice and runs once. The late ones take a tick each, which moves the input
    // for 99 from 100 to 102; the one with the absurd tick follows in 103, and the one for 105
    // keeps its turn in 106. The duration carries the id, so that the story shows the order.
    for (int repetition = 0; repetition < 2; ++repetition)
        for (uint32_t id = 1; const uint32_t tick : SENT_FOR) {
            Receive<FreezeServer>(ADMIN, id, tick, {static_cast<float>(id)});
            ++id;
        }
    RunTicks(100, 200);
    std::string story;
    for (const auto& line : orders.Lines) story += Format("%.0f@%u ", line.Value.Duration, line.Tick);
    EXPECT_EQ(story, "1@100 2@101 3@102 5@103 4@106 ");
}

TEST_F(InputServiceTest, RunsASealedOneOnceHoweverLateItIsSentAgain) {
    using Cards::Inputs::CardAcquired;
    // Between a purchase and its repetition the client uses up 300 * 10 = 3000 ids, so the memory
    // of past ids must reach at least that far back.
    constexpr uint32_t TEN_SECONDS = 300, IDS_A_TICK = 10;
    Heard<CardAcquired> purchases(Role);
    InputOrigin player = PLAYER;
    uint32_t tick = 0;
    // The ids of the second login begin again, and those of the third one pass the largest number.
    for (const uint32_t firstId : {5'000'000u, 0u, UINT32_MAX - 1000}) {
        // Each login has a new seal. Without it, the second login, which starts from id 0 again,
        // would be judged by the history of the first.
        player.Seal = Engine::SealKey{static_cast<uint8_t>(++tick)};
        purchases.Lines.clear();
        const uint32_t bought = tick;
        Receive<CardAcquired>(player, firstId + 1, bought, {"first"});
        for (uint32_t i = 1; i <= TEN_SECONDS; ++i) {
            Bare.RunTick(++tick);
            // The jumps only serve to move the ids on. In the third login they pass the largest
            // number after about a hundred ticks and go on from zero.
            Receive<Jump>(player, firstId + i * IDS_A_TICK, tick);
        }
        for (int repetition = 0; repetition < 2; ++repetition) {
            Receive<CardAcquired>(player, firstId + 1, bought, {"first"});
            // This id has never arrived, so it must run although its tick is long over, whereas
            // the repetition beside it must not.
            Receive<CardAcquired>(player, firstId + 2, bought, {"late"});
            RunTicks(tick + 1, tick + TEN_SECONDS);
            tick += TEN_SECONDS;
        }
        ASSERT_EQ(purchases.Lines.size(), 2u) << firstId;
        EXPECT_EQ(View(purchases.Lines[1].Value.TemplateId), "late");
    }
    // An id from before the window can't be told from a repetition.
    Receive<Jump>(player, 1'000'000, tick);
    Receive<CardAcquired>(player, 900'000, tick, {"ancient"});
    RunTicks(tick + 1, tick + 2);
    EXPECT_EQ(purchases.Lines.size(), 2u);
}

TEST_F(InputServiceTest, LetsAnInputWaitUntilThePauseOfItsTypeIsOver) {
    using Users::UI::Inputs::SetUserDisplayName;
    Heard<SetUserDisplayName> names(Role);
    RunTicks(1, 99);
    // Repetitions must neither run nor prolong the pause.
    for (int repetition = 0; repetition < 3; ++repetition) {
        Receive<SetUserDisplayName>(PLAYER, 1, 100, {"Ada"});
        Receive<SetUserDisplayName>(PLAYER, 2, 101, {"Bea"});
        Receive<SetUserDisplayName>(PlayerWith(3), 3, 102, {"Cleo"});
        Receive<SetUserDisplayName>(PLAYER, 4, 105, {"Dora"});
    }
    RunTicks(100, 200);
    Receive<SetUserDisplayName>(PLAYER, 5, 201, {"Eve"});
    RunTicks(201, 300);
    std::string story;
    for (const auto& line : names.Lines)
        story += std::string(View(line.Value.DisplayName)) + "@" + std::to_string(line.Tick) + " ";
    // Ada runs in her tick. Bea is due in 102 but has to wait 15 ticks after Ada, until 116, and
    // Dora another 15, until 131. Cleo comes from another player and Eve after the pause, so
    // neither waits.
    EXPECT_EQ(story, "Ada@101 Cleo@103 Bea@116 Dora@131 Eve@202 ");
}

TEST_F(InputServiceTest, LosesALoginThatComesWithinThePauseBecauseTheServerAsksAgain) {
    Heard<Users::Login> logins(Role);
    RunTicks(1, 99);
    for (uint32_t tick = 100; tick < 200; ++tick) {
        // Each login has a new id and no tick. If they waited for the pause to end like the names
        // above, more of them would run later; here the ones in between are simply gone.
        Receive<Users::Login>(PLAYER, tick, 0);
        Bare.RunTick(tick);
    }
    ASSERT_EQ(logins.Lines.size(), 2u);
    EXPECT_EQ(logins.Lines[1].Tick - logins.Lines[0].Tick, ContractOf(DATA_KEY<Users::Login>).PauseTicks);
}

TEST_F(InputServiceTest, NeitherLosesNorRepeatsATapWhenTheClockIsCorrected) {
    Heard<Tap> taps(Role, After);
    Heard<Time::PingResponse> answers(Role, Before);
    uint32_t tick = 1000, id = 0;
    // Covers small and large corrections in both directions, as well as none.
    for (const int jump : {0, 3, -3, 200, -1, -900, 5000, 1}) {
        taps.Lines.clear();
        answers.Lines.clear();
        Bare.RunTick(++tick, [&] { Service.Create<Tap>(); });
        Bare.RunTick(++tick, [&] { Service.Create<Tap>(); });
        Receive<Time::PingResponse>(SERVER, ++id, 0);
        // The negative jumps work too, because unsigned arithmetic wraps around.
        tick += jump;
        Bare.RunTick(tick + 1);
        Receive<Time::PingResponse>(SERVER, id, 0);  // a repetition that was still on its way
        Bare.RunTick(tick + 2);
        // Two taps and one answer, no matter how far the clock has jumped.
        EXPECT_EQ(taps.Lines.size() + answers.Lines.size(), 3u) << "at once after " << jump;
        // After a jump back the clock passes the old ticks once more. With -900, for example,
        // these thousand ticks run through the numbers in which the taps were made.
        RunTicks(tick + 3, tick + 1000);
        EXPECT_EQ(taps.Lines.size() + answers.Lines.size(), 3u) << "never again after " << jump;
        tick += 1000;
    }
    EXPECT_TRUE(Wire->Sent.empty());
}

TEST_F(InputServiceTest, KeepsTheTurnOfWhatWasSentAheadWhenTheClockJumps) {
    for (const int jump : {-500, -2, 2, 500}) {
        // The tick that the clock shows after the jump, from which the story counts.
        const uint32_t tick = 1000 + jump;
        BareRole server(ETarget::Server);
        Heard<Jump> jumps(*server.State);
        auto& service = server.State->State<InputService>();
        server.RunTick(1000);
        const auto send = [&](uint32_t p_id) {
            const PacketInfos header{.Id = p_id, .Tick = p_id, .DataKey = DATA_KEY<Jump>};
            const Packet packet = InputPacket(header, MakeComponent<Jump>({}));
            service.ReceiveInput(PLAYER, header, packet.Payload().subspan(PacketInfos::HEADER_SIZE));
        };
        for (const uint32_t sent : {1000u, 1001u, 1004u}) send(sent);
        for (uint32_t i = 1; i <= 200; ++i) server.RunTick(tick + i);
        std::string story;
        for (const auto& line : jumps.Lines) story += std::to_string(line.Tick - tick) + " ";
        // Without a jump the inputs for 1000, 1001 and 1004 would run in 1001, 1002 and 1005.
        // After a jump to 500 they have to run in 501, 502 and 505, so their distances stay 1, 2
        // and 5.
        EXPECT_EQ(story, "1 2 5 ") << "after a jump by " << jump;
    }
}

TEST_F(InputServiceTest, RunsNothingAgainOnAServerWhoseClockIsSetBack) {
    BareRole server(ETarget::Server);
    Heard<Jump> jumps(*server.State);
    server.RunTick(1000);
    const PacketInfos header{.Id = 1, .Tick = 1000, .DataKey = DATA_KEY<Jump>};
    const Packet packet = InputPacket(header, MakeComponent<Jump>({}));
    server.State->State<InputService>().ReceiveInput(PLAYER, header,
                                                     packet.Payload().subspan(PacketInfos::HEADER_SIZE));
    server.RunTick(1001);
    // Passes tick 1001, in which the jump has already run, a second time.
    for (uint32_t tick = 800; tick < 1100; ++tick) server.RunTick(tick);
    EXPECT_EQ(jumps.Lines.size(), 1u);
}

TEST_F(InputServiceTest, OffersThePastAgainInAReplayAndKeepsWhatArrivesMeanwhileForThePresent) {
    Heard<Jump> jumps(Role, During);
    Heard<Time::PingResponse> answers(Role, Before);
    Bare.RunTick(10, [&] { Service.Create<Jump>(); });
    RunTicks(11, 14);
    // From here the phases of tick 15 are offered by hand, with a replay of the ticks from 11 on
    // in the middle, as when a client corrects its prediction.
    Bare.Offer(Before, 15);
    Bare.Offer(During, 11);
    // Arrives in the middle of the replay and must not run in one of the past ticks; it waits for
    // tick 16.
    Receive<Time::PingResponse>(SERVER, 1, 0);
    for (uint32_t tick = 12; tick <= 15; ++tick) Bare.Offer(During, tick);
    Bare.Offer(After, 15);
    Service.Update();
    Bare.RunTick(16);
    // Once when the tick was first run and once in the replay.
    EXPECT_EQ(jumps.Lines.size(), 2u);
    EXPECT_EQ(answers.Lines.size(), 1u);
}

TEST_F(InputServiceTest, KeepsWhatMustArriveUntilTheSameServerIsBack) {
    using Cards::Inputs::CardAcquired;
    auto& peers = Role.State<NetworkPeerResolver>();
    const auto server = peers.TryResolveClient(SERVER_ID);
    uint32_t tick = 0;
    // Makes a jump and some purchases while the server is away, lets ten ticks pass and brings
    // back the same peer.
    const auto buyWithoutServer = [&](int p_cards) {
        peers.RemovePeer(*server);
        Bare.RunTick(++tick, [&] {
            Service.Create<Jump>();
            for (int card = 0; card < p_cards; ++card) Service.Create<CardAcquired>();
        });
        RunTicks(tick + 1, tick + 10);
        tick += 10;
        peers.AddPeer(server, SERVER_ID);
    };
    buyWithoutServer(1);
    Bare.RunTick(++tick);
    EXPECT_TRUE(Wire->Sent.empty()) << "the server doesn't know the player yet";
    // Nothing that was kept goes out by itself when the connection returns; this call releases it.
    Service.SendKept();
    Bare.RunTick(++tick);
    // The purchase alone; the jump is not kept.
    EXPECT_EQ(Wire->Sent.size(), 1u);

    buyWithoutServer(1);
    // Drops what is kept, so the following SendKept has nothing to send and the count stays the
    // same.
    Service.Clear();  // as before a call to another server
    Service.SendKept();
    Bare.RunTick(++tick);
    EXPECT_EQ(Wire->Sent.size(), 1u);

    buyWithoutServer(1000);
    Service.SendKept();
    Bare.RunTick(++tick);
    // Only 64 of the thousand purchases are kept, which bounds the memory while there is no
    // server.
    EXPECT_EQ(Wire->Sent.size(), 1u + 64u) << "nobody taps more often";
}

// Each refusal has its own ground: the sender's rights, a number that is not finite, the length of
// the body or a body that cannot be read.
TEST_F(InputServiceTest, RefusesAtTheDoor) {
    using Users::LoginSignature;
    const float nan = std::numeric_limits<float>::quiet_NaN(), infinite = std::numeric_limits<float>::infinity();
    EXPECT_THROW(Receive<Transforms::Teleport>(PLAYER, 1, 0), InputRefused);
    EXPECT_THROW(Receive<Jump>({3, EClientType::Relay}, 2, 0), InputRefused);
    // This sender may teleport, so it is the NaN that gets refused.
    EXPECT_THROW(
        Receive<Transforms::CheatTeleport>({2, EClientType::Client, UpTo(ESender::Privileged)}, 3, 0, {{0, nan}}),
        InputRefused);
    // Even the server's values are checked for infinity.
    EXPECT_THROW(Receive<Time::PingResponse>(SERVER, 4, 0, {infinite}), InputRefused);
    EXPECT_THROW(Receive<LoginSignature>(PLAYER, 5, 0, {std::string(2000, 'a')}), InputRefused);
    EXPECT_THROW(Service.ReceiveInput(PLAYER, {.DataKey = DATA_KEY<LoginSignature>}, std::vector<uint8_t>{0x92}),
                 InputRefused);
    // Nil can be read, so the same key that was just refused now passes.
    EXPECT_NO_THROW(Service.ReceiveInput(PLAYER, {.DataKey = DATA_KEY<LoginSignature>}, std::vector<uint8_t>{0xc0}));
    // A player may send none of these keys.
    for (const uint16_t key : {2,   6,   18,  19,  20,  22,  45,  48,  132, 153, 154, 155, 196, 198,
                               212, 227, 228, 239, 251, 307, 314, 320, 333, 334, 335, 380, 999})
        EXPECT_THROW((void)CheckSender(PLAYER, key, 1), InputRefused) << key;
}

TEST(Inputs, CanAllBecomeACommand) {
    // Lists every type that breaks the rule instead of stopping at the first. PlayerMovements is
    // the one input that may lack a number among the commands.
    for (const TypeRecord& type : TypesOfProgram().All())
        EXPECT_TRUE(!type.Input.IsInput() || type.Key == DATA_KEY<PlayerMovements> ||
                    type.Row.Commands.Number != NO_NUMBER)
            << type.Class;
}

// Receives and creates inputs on a second thread while the first one ticks. None may be lost or
// run twice, though the two interleave differently on each run.
TEST_F(InputServiceTest, TakesAndMakesInputsOnAnotherThreadWhileItTicks) {
    constexpr size_t COUNT = 2000;
    Heard<Time::PingResponse> answers(Role, Before);
    std::atomic<bool> isDone = false;
    // Declared after everything that it uses, so it is joined before any of that is destroyed.
    std::jthread transport([&] {
        for (uint32_t id = 0; id < COUNT; ++id) {
            Receive<Time::PingResponse>(SERVER, id, 0);
            Service.Create<Time::PingRequest>();
        }
        isDone = true;
    });
    uint32_t tick = 0;
    while (!isDone) Bare.RunTick(++tick);
    // The last inputs may have come after the last tick of the loop, so two more ticks bring them
    // out.
    RunTicks(tick + 1, tick + 2);
    EXPECT_EQ(answers.Lines.size(), COUNT);
    EXPECT_EQ(Wire->Sent.size(), COUNT);
}

}
}
