// Players with different delays shoot at the same runner. Each of them must hit what its own screen shows.
#include <cmath>
#include <iostream>
#include <set>

#include "data/avatars/Animation.h"
#include "data/body/Controls.h"
#include "data/net/ClientIds.h"
#include "data/net/Clocks.h"
#include "data/net/Connections.h"
#include "data/replication/Snapshots.h"
#include "ecs/ContextListener.h"
#include "tests/gameplay/combat/Fights.h"
#include "tests/net/TestInputs.h"

namespace Drovix::Combat {

using Avatars::Animation::EPose;

namespace {

struct Shooter {
    double Delay;                           ///< seconds, each way
    std::set<uint32_t> Seen, Counted = {};  ///< ticks
};

struct Armed {
    const char* With = "Rifle";
    int TicksBetween = 8;   ///< from one attack to the next; a multiple of 4
    float Distance = 12;    ///< of the runner
    float FlightTicks = 0;  ///< of the projectile, so that its shooter aims ahead
    size_t LeastSeen = 45;  ///< hits of each shooter
};

struct Line {
    const char* Name;
    double Jitter = 0, Loss = 0;
    int BehindRelay = 0;       ///< so many, the runner first
    double LeastShare = 0.95;  ///< of the seen hits that must count
    double Slant = 0;          ///< by this share, the way to the players is slower, and the way from them faster
    bool Crouches = false;     ///< the runner, now and then: all shots go over its head then
    Armed Shooters = {};
};

/// Hears of the hits of a role. The server carries them out within the tick that makes them.
struct HitListener : AChangeListener {
    explicit HitListener(Contexts& p_role) { Listen(p_role.commands); }
    void ComponentChanged(Entity& p_command, ComponentNumber p_number) override {
        if (p_number == NUMBER<In::Commands, Damage> && p_command.Has(p_number))
            Hits.push_back(p_command.Get(p_number).As<Damage>());
    }
    std::vector<Damage> Hits;
};

/// A real client corrects its clock by ticking a little faster or slower. Here all roles tick together.
void SetClock(Contexts& p_client) {
    const uint32_t now = p_client.game.Unique<Networking::Time::ServerTick>().Current;
    for (const NetworkEntity& server : p_client.network.GetGroup(AllOf<Networking::NetworkInfo>()))
        p_client.game.ReplaceUnique<Networking::Time::ServerTick>(
            {now + server.Get<Networking::NetworkInfo>().ServerTickDiff});
}

class ShootingRange {
public:
    explicit ShootingRange(const Line& p_line)
        : m_crouches(p_line.Crouches),
          m_armed(p_line.Shooters),
          m_fight({"occult", "occult", "occult", "occult", "fixers"}, 0, p_line.BehindRelay) {
        auto& wires = m_fight.Match.Wires;
        wires.Jitter = p_line.Jitter;
        wires.Loss = p_line.Loss;
        wires.Slant = p_line.Slant;
        for (int i = 0; i < SHOOTERS; ++i)
            wires.Farther[m_fight.Match.Client(i).network.Unique<Networking::NetworkPeer>().Peer->Id()] =
                Shooters[i].Delay - p_line.Jitter / 2;
        m_fight.Match.RunTicks(300);
        for (int i = 0; i < SHOOTERS; ++i) SetClock(m_fight.Match.Client(i));
        m_fight.Match.RunTicks(60);
        for (int i = 0; i < SHOOTERS; ++i) {
            m_fight.Arm(i, m_armed.With);
            m_fight.Place(i, {static_cast<float>(i) - 1.5f, 0, 0});
        }
        m_fight.Place(SHOOTERS, {-6, 0, m_armed.Distance}, 90);
        m_fight.OnServer(SHOOTERS).Replace<CurrentHealth>({1e6f});
    }

    /// The runner runs to and fro, and everybody attacks it.
    void Run(int p_ticks) {
        float way = 1;
        for (int tick = 0; tick < p_ticks; ++tick) {
            const float x = PlaceOf(m_fight.OnClient(SHOOTERS)).X;
            way = x > 5 ? -1 : x < -5 ? 1 : way;
            CreateInput<Controls::JoystickPosition>(m_fight.Match.Client(SHOOTERS), {{0, way}});
            if (m_crouches && (tick % 41 == 0 || tick % 41 == 30))
                CreateInput<Avatars::Animation::ChangeAvatarPose>(m_fight.Match.Client(SHOOTERS),
                                                                  {tick % 41 ? EPose::Crouch : EPose::Stand});
            for (int i = 0; i < SHOOTERS; ++i) {
                if (tick % 600 == 0 && m_fight.WeaponOf(i).Has<WeaponMagazine>())
                    m_fight.WeaponOf(i).Replace<WeaponMagazine>({200});
                if ((tick + i) % 2 == 0)
                    Aim(i, (tick + i) % m_armed.TicksBetween == 0 && tick < p_ticks - 60,
                        (tick + i) / m_armed.TicksBetween % 2);
            }
            m_fight.Match.RunTicks(1);
            for (int i = 0; i < SHOOTERS; ++i) Note(i);
        }
    }

    static constexpr int SHOOTERS = 4;
    Shooter Shooters[SHOOTERS] = {{0.02}, {0.06}, {0.1}, {0.15}};

private:
    /// Turns, by an input, to where the screen shows the runner. Every other shot goes past it, so that the test also
    /// finds hits that nobody saw.
    void Aim(int p_shooter, bool p_fires, bool p_past) {
        Contexts& client = m_fight.Match.Client(p_shooter);
        const GameEntity& self = m_fight.OnClient(p_shooter);
        const Vector3 shown = PlaceOf(*TestFight::Find(client, SHOOTERS));
        const Vector3 aTickOfRunning = (shown - std::exchange(m_lastShown[p_shooter], shown)) * 0.5f;
        const Vector3 way = shown + aTickOfRunning * m_armed.FlightTicks + RIGHT * (p_past ? 1.2f : 0) - PlaceOf(self);
        const float turn = std::remainder(std::atan2(way.X, way.Z) * RADIANS_TO_DEGREES - AnglesOf(self).Y, 360.f);
        CreateInput<Controls::Swipe>(client, {{turn / self.Get<Controls::MovedBySwipe>().RotationSpeeds.X, 0}, true});
        if (p_fires) LetFly(client);
    }

    void Note(int p_shooter) {
        Contexts& client = m_fight.Match.Client(p_shooter);
        const uint32_t self = IdOf(m_fight.OnServer(p_shooter));
        // Hits that a replay finds later count, too. The server's reports don't: the shooter has not predicted them.
        for (const CommandsEntity& hit :
             client.commands.GetGroup(AllOf<Damage>().NoneOf<Commands::NetworkCommandSource>()))
            if (hit.Get<Damage>().AttackerId == self) Shooters[p_shooter].Seen.insert(hit.Get<Damage>().Tick);
        for (const Damage& hit : m_onServer.Hits)
            if (hit.AttackerId == self) Shooters[p_shooter].Counted.insert(hit.Tick);
    }

    const bool m_crouches;
    const Armed m_armed;
    Vector3 m_lastShown[SHOOTERS];  ///< the runner, two ticks ago
    CleanFight m_fight;
    HitListener m_onServer{m_fight.Match.Server()};
};

}

/// Counts the hits that are also among the others. With jitter, a stone may hit a tick earlier or later on the server.
static size_t CountAlsoIn(const std::set<uint32_t>& p_others, const std::set<uint32_t>& p_hits) {
    return std::ranges::count_if(p_hits, [&](uint32_t p_tick) {
        const auto next = p_others.lower_bound(p_tick - 1);
        return next != p_others.end() && *next <= p_tick + 1;
    });
}

TEST(FairShots, EachShooterHitsWhatItsOwnScreenShows) {
    // The runner is often out of the bat's reach.
    constexpr Armed SLINGSHOT = {"Slingshot", 24, 12, 6, 12}, BAT = {"Bat", 20, 2, 0, 12};
    for (const Line& line :
         {Line{"quiet", 0, 0, 0, 0.95, 0, true}, Line{"last two behind a relay", 0, 0, 2, 0.95, 0, true},
          Line{"slower to the players", 0, 0, 0, 0.95, 0.8, true}, Line{"4g", 0.03, 0.05, 0, 0.9},
          Line{"4g, slower from the players", 0.03, 0.05, 0, 0.9, -0.8},
          Line{"slingshot, 4g", 0.03, 0.05, 0, 0.9, 0, false, SLINGSHOT},
          Line{"bat, 4g", 0.03, 0.05, 0, 0.9, 0, false, BAT}}) {
        ShootingRange range(line);
        range.Run(1200);
        size_t unseen = 0, all = 0;
        for (const Shooter& shooter : range.Shooters) {
            const size_t both = CountAlsoIn(shooter.Counted, shooter.Seen);
            const size_t notSeen = shooter.Counted.size() - CountAlsoIn(shooter.Seen, shooter.Counted);
            std::cout << line.Name << ", " << shooter.Delay * 1000 << " ms each way: " << shooter.Seen.size()
                      << " hits seen, of them " << both << " count; " << notSeen << " count unseen\n";
            EXPECT_GT(shooter.Seen.size(), line.Shooters.LeastSeen);
            EXPECT_GE(both, shooter.Seen.size() * line.LeastShare);
            unseen += notSeen;
            all += shooter.Counted.size();
        }
        EXPECT_LE(unseen, std::max<size_t>(all / 100, 1));
    }
}

/// The program of a player may pretend that it is far away.
struct Pretence {
    const char* Name;
    bool ConfirmsLate = false;
    uint32_t ActsLate = 0;             ///< all its inputs are for so many ticks later
    bool AttacksAtLastMoment = false;  ///< and sends inputs that mean nothing far ahead
    double AnswersLate = 0;            ///< seconds: also its transport
    bool IsBehindRelay = false;
};

/// Player 0 is 20 ms away, and aims at a place. It fires so many ticks after a runner has left this place on its
/// screen. Returns how many ticks later the server finds the hit; none when it finds none.
static std::optional<uint32_t> TicksToHit(const Pretence& p_pretence, int p_ticks) {
    using namespace Networking;
    CleanFight fight({"occult", "fixers"}, 0.02, p_pretence.IsBehindRelay ? 2 : 0);
    TestMatch& match = fight.Match;
    Contexts& client = match.Client(0);
    for (const int player : {0, 1}) SetClock(match.Client(player));
    HitListener onServer(match.Server());
    const auto isOwnConfirmation = [](std::span<const uint8_t> p_datagram) {
        if (p_datagram[0] != static_cast<uint8_t>(InternalTag::InputMessage)) return false;
        const PacketInfos header = PacketInfos::Load(p_datagram.subspan(1));
        return header.DataKey == DATA_KEY<Snapshots::SnapshotReceived> && header.Id < FIRST_FORGED_ID;
    };
    match.Wires.HeldBack = p_pretence.AnswersLate;
    if (p_pretence.ConfirmsLate) match.Wires.Drops = isOwnConfirmation;
    fight.Place(1, {-6, 0, 12}, 90);
    uint32_t clicked = 0;
    for (int tick = 0, sinceMiddle = 0; tick < 150; ++tick, match.RunTicks(1)) {
        CreateInput<Controls::JoystickPosition>(match.Client(1), {{0, 1}});
        const uint32_t now = TickOf(client);
        for (const int player : {0, 1})
            if (p_pretence.ConfirmsLate && now % 3 == 0)
                Forge<Snapshots::SnapshotReceived>(match.Client(player), SERVER_ID, {}, {now - 21});
        // An honest program sends its inputs when the next tick begins, so they are a tick less early.
        const uint32_t late = p_pretence.AttacksAtLastMoment ? 10 : p_pretence.ActsLate;
        if (late > 0)
            Forge<Controls::JoystickPosition>(client, SERVER_ID, {.Tick = now + late - 1});
        else
            CreateInput<Controls::JoystickPosition>(client);
        const auto attackAtLastMoment = [&] {
            Forge<Input::Attack>(client, SERVER_ID, {.Tick = PacketInfos::HANDLE_AT_RECEPTION_TICK_VALUE});
        };
        // It always attacks like that, also while the runner is still far away.
        if (p_pretence.AttacksAtLastMoment && (tick == 20 || tick == 28)) attackAtLastMoment();
        if (PlaceOf(*TestFight::Find(client, 1)).X < 0 || sinceMiddle++ != p_ticks) continue;
        clicked = TickOf(match.Server());
        if (p_pretence.AttacksAtLastMoment)
            attackAtLastMoment();
        else if (late > 0)
            Forge<Input::Attack>(client, SERVER_ID, {.Tick = now + late - 1});
        else
            CreateInput<Input::Attack>(client);
    }
    return onServer.Hits.empty() ? std::nullopt : std::optional(onServer.Hits[0].Tick - clicked);
}

TEST(FairShots, NobodyGainsMuchByPretendingToBeFarAway) {
    struct Case {
        Pretence How;
        int MissesFrom;  ///< ticks since the runner has left
        uint32_t TicksToHit;
    };
    for (const auto& [how, missesFrom, ticksToHit] :
         {Case{{"honest"}, 3, 4},
          {{"confirms late", true}, 4, 4},
          {{"also acts late", true, 4}, 5, 7},
          {{"attacks at the last moment", true, 0, true}, 5, 2},
          {{"honest, behind a relay", false, 0, false, 0, true}, 2, 7},
          {{"confirms late, behind a relay", true, 0, false, 0, true}, 4, 7},
          {{"also acts late, behind a relay", true, 4, false, 0, true}, 5, 10},
          {{"attacks at the last moment, behind a relay", true, 0, true, 0, true}, 2, 3},
          // Nothing tells these from a slow line. To see far into the past, they must act late, as on such a line.
          {{"its transport answers late, too", true, 0, false, 0.6}, 6, 4},
          {{"all of it is late", true, 4, false, 0.6}, 15, 7},
          {{"its transport answers late, too, behind a relay", true, 0, false, 0.6, true}, 7, 7},
          {{"all of it is late, behind a relay", true, 2, false, 0.6, true}, 12, 8}}) {
        std::optional<uint32_t> hit;
        int ticks = missesFrom;
        while (ticks > 0 && !hit) hit = TicksToHit(how, --ticks);
        std::cout << how.Name << ": hits up to " << ticks << " ticks after the runner has left, and the hit comes "
                  << hit.value_or(0) << " ticks after the click\n";
        EXPECT_EQ(hit, ticksToHit) << how.Name;
        for (const int later : {0, 1, 3}) EXPECT_EQ(TicksToHit(how, missesFrom + later), std::nullopt) << how.Name;
    }
}

/// A shooter who is far away still sees the body of a player who is back in the base, or who was revived so many ticks
/// ago. A revived player can be hit as soon as the shooter sees that.
TEST(FairShots, AShotAtABodyMissesThePlayerWhoIsBack) {
    for (const auto& [isRevived, ticks] : {std::pair{false, 7}, {true, 2}, {true, 7}}) {
        CleanFight fight;
        TestMatch& match = fight.Match;
        match.Wires.Farther[match.Client(0).network.Unique<Networking::NetworkPeer>().Peer->Id()] = 0.15;
        match.RunTicks(300);
        SetClock(match.Client(0));
        match.RunTicks(60);
        fight.Hurt(1, 1000);
        match.RunTicks(30);
        GameEntity& fallen = fight.OnServer(1);
        fight.AimAt(0, PlaceOf(fallen) + UP * 0.1f);
        match.RunTicks(30);
        fallen.Replace<CurrentHealth>({100});
        if (!isRevived) CreateCommand<Transforms::Teleport>(match.Server(), {{100, 0, 0}}, IdOf(fallen));
        match.RunTicks(ticks);
        CreateInput<Input::Attack>(match.Client(0));
        match.RunTicks(1);
        const bool isSeenLying = TestFight::Find(match.Client(0), 1)->Has<KnockedOut>();
        match.RunTicks(30);
        EXPECT_EQ(isSeenLying, ticks == 2) << isRevived;
        EXPECT_EQ(fight.HealthOf(1) < 100, isRevived && !isSeenLying) << ticks;
    }
}

}
