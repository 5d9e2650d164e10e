// Players with different delays shoot at the same runner. Each of them must hit what its own screen shows.
#include <cmath>
#include <iostream>
#include <set>

#include "data/body/Controls.h"
#include "data/net/Connections.h"
#include "replication/ContextListening.h"
#include "tests/gameplay/combat/Fights.h"

namespace Drovix::Combat {

namespace {

struct Shooter {
    double Delay;                           ///< seconds, each way
    std::set<uint32_t> Seen, Counted = {};  ///< ticks
};

struct Line {
    const char* Name;
    double Jitter = 0, Loss = 0;
    int BehindRelay = 0;       ///< so many, the runner first
    double LeastShare = 0.95;  ///< of the seen hits that must count
};

/// Hears of the hits of a role. The server carries them out within the tick that makes them.
struct HitListener : AContextListening {
    explicit HitListener(Contexts& p_role) { Listen(p_role.commands); }
    void ComponentChanged(Entity& p_command, ComponentNumber p_number) override {
        if (p_number == NUMBER<In::Commands, Damage> && p_command.Has(p_number))
            Hits.push_back(p_command.Get(p_number).As<Damage>());
    }
    std::vector<Damage> Hits;
};

class ShootingRange {
public:
    explicit ShootingRange(const Line& p_line)
        : m_fight({"occult", "occult", "occult", "occult", "fixers"}, 0, p_line.BehindRelay) {
        auto& wires = m_fight.Match.Wires;
        wires.Jitter = p_line.Jitter;
        wires.Loss = p_line.Loss;
        for (int i = 0; i < SHOOTERS; ++i)
            wires.Farther[m_fight.Match.Client(i).network.Unique<Networking::NetworkPeer>().Peer->Id()] =
                Shooters[i].Delay - p_line.Jitter / 2;
        m_fight.Match.RunTicks(300);
        for (int i = 0; i < SHOOTERS; ++i) m_fight.Place(i, {static_cast<float>(i) - 1.5f, 0, 0});
        m_fight.Place(SHOOTERS, {-6, 0, 12}, 90);
        m_fight.OnServer(SHOOTERS).Replace<CurrentHealth>({1e6f});
    }

    /// The runner runs to and fro. Everybody fires at it every eight ticks.
    void Run(int p_ticks) {
        float way = 1;
        for (int tick = 0; tick < p_ticks; ++tick) {
            const float x = PlaceOf(m_fight.OnClient(SHOOTERS)).X;
            way = x > 5 ? -1 : x < -5 ? 1 : way;
            CreateInput<Controls::JoystickPosition>(m_fight.Match.Client(SHOOTERS), {{0, way}});
            for (int i = 0; i < SHOOTERS; ++i) {
                if (tick % 600 == 0) m_fight.WeaponOf(i).Replace<WeaponMagazine>({200});
                if ((tick + i) % 2 == 0) Aim(i, (tick + i) % 8 == 0 && tick < p_ticks - 60, (tick + i) / 8 % 2);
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
        const Vector3 way = shown + RIGHT * (p_past ? 1.2f : 0) - PlaceOf(self);
        const float turn = std::remainder(std::atan2(way.X, way.Z) * RADIANS_TO_DEGREES - AnglesOf(self).Y, 360.f);
        CreateInput<Controls::Swipe>(client, {{turn / self.Get<Controls::MovedBySwipe>().RotationSpeeds.X, 0}, true});
        if (p_fires) CreateInput<Input::Attack>(client);
    }

    void Note(int p_shooter) {
        Contexts& client = m_fight.Match.Client(p_shooter);
        const uint32_t self = IdOf(m_fight.OnServer(p_shooter));
        // Also those that a replay finds later. The server's reports are not what the shooter has predicted.
        for (const CommandsEntity& hit :
             client.commands.GetGroup(AllOf<Damage>().NoneOf<Commands::NetworkCommandSource>()))
            if (hit.Get<Damage>().AttackerId == self) Shooters[p_shooter].Seen.insert(hit.Get<Damage>().Tick);
        for (const Damage& hit : m_onServer.Hits)
            if (hit.AttackerId == self) Shooters[p_shooter].Counted.insert(hit.Tick);
    }

    CleanFight m_fight;
    HitListener m_onServer{m_fight.Match.Server()};
};

}

TEST(FairShots, EachShooterHitsWhatItsOwnScreenShows) {
    for (const Line& line : {Line{"quiet"}, Line{"last two behind a relay", 0, 0, 2}, Line{"4g", 0.03, 0.05, 0, 0.9}}) {
        ShootingRange range(line);
        range.Run(1200);
        size_t unseen = 0, all = 0;
        for (const Shooter& shooter : range.Shooters) {
            size_t both = 0;
            for (const uint32_t tick : shooter.Seen) both += shooter.Counted.contains(tick);
            std::cout << line.Name << ", " << shooter.Delay * 1000 << " ms each way: " << shooter.Seen.size()
                      << " hits seen, of them " << both << " count; " << shooter.Counted.size() - both
                      << " count unseen\n";
            EXPECT_GT(shooter.Seen.size(), 60u);
            EXPECT_GE(both, shooter.Seen.size() * line.LeastShare);
            unseen += shooter.Counted.size() - both;
            all += shooter.Counted.size();
        }
        EXPECT_LE(unseen, all / 100);
    }
}

}
