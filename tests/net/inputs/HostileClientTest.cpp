// A player who has logged in sends every input that a client may send, with values that our client would never write.
#include <random>

#include "core/types/TypeTable.h"
#include "data/body/Controls.h"
#include "data/net/ClientIds.h"
#include "data/net/Clocks.h"
#include "data/world/Users.h"
#include "net/inputs/InputPlugins.h"
#include "replication/json/ContextUtils.h"
#include "tests/TestFight.h"
#include "tests/net/TestInputs.h"

namespace Drovix::Networking {
namespace {

/// Random values of any type, with a liking for extremes and for what belongs to others.
class Mischief {
public:
    // Both lists must be filled before the first Make, because a choice from an empty one would
    // divide by zero.
    std::vector<uint32_t> Ids;
    std::vector<std::string> Texts;

    // Starts from the type's default value and overwrites it in place. ValueOf gives a const
    // pointer, but the component belongs to this function, so it may write through it.
    AnyComponent Make(const TypeRecord& p_type) {
        AnyComponent made = p_type.New();
        Fill(p_type.Info, const_cast<void*>(p_type.ValueOf(made)));
        return made;
    }

private:
    template <class T>
    const T& Any(const std::vector<T>& p_choices) {
        return p_choices[m_random() % p_choices.size()];
    }

    // Walks the description of the type and writes into raw memory: structs field by field at
    // their offsets, containers through their own insertion. p_value must therefore point to a
    // live value of exactly that type.
    void Fill(const TypeInfo& p_type, void* p_value) {
        using enum TypeInfo::EKind;
        static const std::vector<int64_t> NUMBERS = {0,         1,         -1,         2,         255,
                                                     INT32_MAX, INT32_MIN, UINT32_MAX, INT64_MIN, INT64_MAX};
        // Has the smallest and largest magnitudes, among them a denormal one, but neither NaN nor
        // infinity; InputServiceTest checks that those are refused.
        static const std::vector<float> FLOATS = {0, 1, -1, 0.5f, -1e-40f, 1e9f, -1e9f, 3.4e38f, -3.4e38f};
        switch (p_type.Kind) {
            case Bool:
                *static_cast<bool*>(p_value) = m_random() % 2;
                break;
            case Integer:
            case Enumeration:
                // Half of the numbers are ids of real entities. When Store does not accept a
                // number for this type, one from 0 to 99 is tried; if that is refused too, the
                // value stays as it was.
                if (!p_type.Store(p_value, m_random() % 2 ? Any(Ids) : Any(NUMBERS)))
                    p_type.Store(p_value, m_random() % 100);
                break;
            case Float:
                // Writing four bytes into a number of another size would garble it, so such a
                // number keeps its default.
                if (p_type.Size == sizeof(float)) *static_cast<float*>(p_value) = Any(FLOATS);
                break;
            case String:
                *static_cast<std::string*>(p_value) = Any(Texts);
                break;
            case Struct:
                for (const TypeMembers::Field& field : p_type.Members().Fields)
                    Fill(*field.Type, static_cast<char*>(p_value) + field.Offset);
                break;
            case List:
            case Map:
            case Maybe:
                FillContainer(p_type, p_value);
                break;
            case Opaque:
                break;
        }
    }
    // Insert makes room for an element and calls back to have it filled. The callback captures
    // nothing, so the maker and the type reach it through a pointer to a local struct, which is
    // valid only during this call.
    void FillContainer(const TypeInfo& p_type, void* p_container) {
        struct Call {
            Mischief& Maker;
            const TypeInfo& Type;
        } call{*this, p_type};
        // The default value may already have elements, which would add to the count.
        p_type.Clear(p_container);
        // A Maybe gets no value or one, lists and maps get up to three entries.
        for (size_t i = 0, count = m_random() % (p_type.Kind == TypeInfo::EKind::Maybe ? 2 : 4); i < count; ++i)
            p_type.Insert(p_container, i, {&call, [](void* p_call, void* p_key, void* p_value) {
                                               auto& [maker, type] = *static_cast<Call*>(p_call);
                                               // Containers without keys pass null here.
                                               if (p_key) maker.Fill(*type.Key, p_key);
                                               maker.Fill(*type.Element, p_value);
                                           }});
    }

    // The fixed seed gives the same sequence of numbers on every run, so that a failure can be
    // repeated.
    std::mt19937 m_random{7};
};

TEST(HostileClient, GetsNothingAndHarmsNobody) {
    TestFight fight({"occult", "fixers", "occult"});
    TestMatch& match = fight.Match;
    // The victims stand out of reach of every weapon.
    for (const int victim : {1, 2}) fight.Place(victim, {300.f * static_cast<float>(victim), 0, 500});
    // The serialized state of both victims as one string; any change in what is serialized shows
    // up as a difference.
    const auto victims = [&] {
        return Serialization::ContextUtils::Serialize(fight.OnServer(1), false) +
               Serialization::ContextUtils::Serialize(fight.OnServer(2), false);
    };
    const std::string before = victims();

    Mischief mischief;
    // Ids of everything on the server, the victims' things included, so that inputs point at what
    // belongs to others.
    for (const Entity* entity : match.Server().game.Entities())
        if (const auto* id = static_cast<const GameEntity*>(entity)->TryGet<Id>()) mischief.Ids.push_back(id->Value);
    mischief.Texts = {
        "", "user1", "user2", "Rifle", "<size=900>", "../../x", "';--", std::string(40, 'W'), std::string(4000, 'W')};
    std::vector<uint16_t> keys;
    // Takes each type that at least one kind of client may send, also those reserved for higher
    // levels than the sender's. Sorting makes the order independent of the type table.
    for (const TypeRecord& type : AllTypes().All())
        if (Overlap(type.Input.From, ESender::AnyClient)) keys.push_back(type.Key);
    std::ranges::sort(keys);
    Peer& server = *match.Client().network.Unique<NetworkPeer>().Peer;
    const uint16_t victimId = match.ClientId(1);
    // Cycles through the types, so that each comes a hundred times with different values.
    for (uint32_t i = 0; i < 100 * keys.size(); ++i) {
        const uint16_t key = keys[i % keys.size()];
        // Each packet has an id of its own, so none passes for a repetition. A third have no tick,
        // the others are meant for a tick shortly ahead, and all of them name client 1 as their
        // source although another client's connection carries them.
        const PacketInfos header{.Id = 1'000'000 + i,
                                 .Tick = i % 3 == 0 ? 0 : match.Server().State<InputService>().Tick() + 2,
                                 .SourceId = victimId,
                                 .DataKey = key};
        server.Send(PacketMode::Unreliable, InputPacket(header, mischief.Make(*AllTypes().FindKey(key))));
        // Otherwise, most of them would get lost.
        match.Server().State<NetworkPeerResolver>().TryResolveClient(match.ClientId())->Inputs = {};
        // Spreads the flood over many ticks, about 25 packets to each.
        if (i % 25 == 0) match.RunTicks(1);
    }
    match.RunTicks(InputService::MAX_TICKS_AHEAD + 30);  // an input may wait so long for its turn
    EXPECT_EQ(victims(), before);
    // The inputs may well move the sender's own player, but not faster than this.
    EXPECT_LE(fight.OnServer(0).Get<Controls::MovedByJoystick>().ForwardSpeed, 5);

    // The effects of all those inputs are over now, and the server works as before.
    const std::string errors = match.Errors();
    // Thirty more ticks must not add a single error to those that the flood has caused.
    match.RunTicks(30);
    EXPECT_EQ(match.Errors(), errors);
    // An ordinary hit changes the victims' state, which proves that the comparison above would
    // have noticed harm.
    fight.Hurt(1, 10);
    EXPECT_NE(victims(), before);
}

// A stall of the network delivers seconds of honest inputs at once. Nobody may be cut off for
// that, neither players nor strangers, whether they are connected directly or stand behind the
// relay.
TEST(LateClient, IsNotTakenForAHostileOne) {
    using enum ETarget;
    constexpr int TICKS_OF_STALL = 210;  // a connection doesn't live through more
    TestMatch match({Server, Client, Client, Relay, Client, Client});
    match.Connect();
    for (const int player : {0, 2}) match.LogIn(player, "user" + std::to_string(player));
    // Compared before and after the stall: a client that had been dropped would no longer have its
    // old id.
    const auto ids = [&] {
        return std::vector{match.ClientId(0), match.ClientId(1), match.ClientId(2), match.ClientId(3)};
    };
    const std::vector<uint16_t> before = ids();
    const std::string errors = match.Errors();
    const Heard<Users::LoginSignature> logins(match.Server());
    const auto play = [&] {
        for (const int player : {0, 2}) {
            CreateInput<Controls::JoystickPosition>(match.Client(player), {{0, 1}});
            CreateInput<Controls::Swipe>(match.Client(player), {{0.01f, 0}, true});
            CreateInput<Controls::Jump>(match.Client(player));
        }
        // The strangers keep trying to log in with long texts, which makes their burst heavier
        // than that of the players.
        for (const int stranger : {1, 3}) {
            CreateInput<Users::LoginSignature>(match.Client(stranger), {std::string(200, 'S')});
            CreateInput<Users::Login>(match.Client(stranger), {.UserID = std::string(200, 'U')});
        }
        match.RunTicks(1);
    };
    // The delay shrinks by one tick per tick. What is sent in the first step waits 210/30 = 7
    // seconds, what is sent 100 steps later waits 110/30, so everything falls due at about the
    // same moment and arrives as one burst.
    for (int left = TICKS_OF_STALL; left > 0; --left) {
        match.Wires.Delay = left / 30.0;
        play();
    }
    match.Wires.Delay = 0;
    for (int i = 0; i < 30; ++i) play();
    EXPECT_EQ(ids(), before);
    EXPECT_EQ(match.Errors(), errors);
    // Staying connected is not enough: the server must also have taken a good part of the
    // strangers' signatures.
    for (const int stranger : {1, 3})
        EXPECT_GT(std::ranges::count(logins.Lines, before[stranger], &Heard<Users::LoginSignature>::Line::Source), 20);
}

TEST(HostileClient, KeepsNobodyOfItsAddressFromLoggingIn) {
    using Users::LoginSignature;
    constexpr int TICKS = 90;
    TestMatch match({ETarget::Server});
    // Set before the clients are added, so that all five call from the same address.
    match.Wires.AddressOfCallers = 1;
    for (int client = 0; client < 5; ++client) match.Add(ETarget::Client);
    match.Connect();
    const Heard<LoginSignature> heard(match.Server());
    for (int tick = 0; tick < TICKS; ++tick) {
        // Four clients with twelve requests each make 48 packets a tick beside the single
        // signature of client 0.
        for (int attacker = 1; attacker < 5; ++attacker)
            for (int i = 0; i < 12; ++i) Forge<Time::PingRequest>(match.Client(attacker), SERVER_ID, {});
        CreateInput<LoginSignature>(match.Client(0), {"mine"});
        match.RunTicks(1);
    }
    // More than 85 of the 90 signatures must be heard, so at most four may be missing.
    EXPECT_GT(std::ranges::count(heard.Lines, match.ClientId(0), &Heard<LoginSignature>::Line::Source), TICKS - 5);
}

TEST(HostileClient, KeepsNobodyElseFromBeingHeard) {
    using Controls::Jump;
    constexpr int TICKS = 150;
    TestMatch match({ETarget::Server, ETarget::Client, ETarget::Client});
    for (const int client : {0, 1}) Grant(match, client);
    const Heard<Jump> jumps(match.Server());
    for (int tick = 0; tick < TICKS; ++tick) {
        // 200 jumps a tick from one player, against one a tick from the other.
        for (int i = 0; i < 200; ++i) Forge<Jump>(match.Client(0), SERVER_ID, {});
        CreateInput<Jump>(match.Client(1));
        match.RunTicks(1);
    }
    // Lets what is still on its way or waiting for its tick come through before the count.
    match.RunTicks(10);
    EXPECT_EQ(std::ranges::count(jumps.Lines, match.ClientId(1), &Heard<Jump>::Line::Source), TICKS);
    // The flood itself is held to an allowance. The 150 ticks last five seconds, so beside the
    // honest jumps at most AtOnce plus five times ASecond may be heard.
    EXPECT_LE(static_cast<double>(jumps.Lines.size()),
              TICKS + AInputPlugin::OF_PLAYER.AtOnce + AInputPlugin::OF_PLAYER.ASecond * TICKS / 30);
}

}
}
