// Read docs/architecture.md first. Then type `ninja -C build OneTick && build/OneTick` in the project's folder: a
// client presses jump, and the program prints what follows, with its role, tick and phase.
//
// You will see the client jump at once, the server jump in the same tick but later, and the client replay its jump on
// top of each snapshot: that is all the game's networking does.
#include <cstdio>

#include "core/components/TimeComponents.h"
#include "data/replication/Snapshots.h"
#include "ecs/ContextListener.h"
#include "net/commands/InputCommandInjector.h"
#include "tests/gameplay/body/TestPlayers.h"

using namespace Drovix;

/// A role's state is entities in contexts. A narrator listens to one context, and prints a line when a component of one
/// type changes.
template <class TContext, class T>
class Narrator : AChangeListener {
public:
    using Words = std::string (*)(const T&);
    Narrator(Contexts& p_role, Words p_words) : m_role(p_role), m_words(p_words) { Listen(p_role.Of<TContext>()); }

private:
    void ComponentChanged(Entity& p_entity, ComponentNumber p_number) override {
        if (p_number != NUMBER<TContext, T> || !p_entity.Has(p_number)) return;
        const ESimulationOrder phase = m_role.State<Networking::InputCommandInjector>().SimulationOrder();
        std::printf("%s  tick %u  %-6s  %s%s\n", m_role.IsClient() ? "client" : "                    server",
                    m_role.game.Unique<Times::Tick>().Current, NameOf(phase).data(),
                    m_words(p_entity.Get(p_number).As<T>()).c_str(), m_role.IsReplaying ? " (replayed)" : "");
    }

    Contexts& m_role;
    Words m_words;
};

/// The same systems run on both sides, so the same things can be told of both.
struct Story {
    explicit Story(Contexts& p_role)
        : Command(p_role, [](const auto&) -> std::string { return "the input becomes a Jump command"; }),
          Move(p_role, [](const auto& p_move) { return "the body moves to " + Centimetres(p_move.Position.Y); }),
          Snapshot(p_role, [](const auto& p_tick) { return "applies snapshot " + std::to_string(p_tick.Value); }) {}

    static std::string Centimetres(float p_metres) { return std::to_string(std::lround(p_metres * 100)) + " cm"; }

    Narrator<In::Commands, Controls::Jump> Command;
    Narrator<In::Commands, Controls::PlayerControllerMoved> Move;
    Narrator<In::Game, Networking::Snapshots::LastSnapshotAppliedTick> Snapshot;
};

int main() {
    // A server and a client in this process, without sockets or sleep. The client's player stands on a floor.
    TestPlayers game;
    const Story client(game.Match.Client()), server(game.Match.Server());

    // The jump button does this. The input carries the client's tick, which is ahead of the server's, so that it is
    // there in time.
    std::printf("client  presses jump\n");
    CreateInput<Controls::Jump>(game.Match.Client());

    for (int i = 0; i < 8; ++i) {
        // Before: the clocks advance and snapshots come in. During: commands and physics. After: views and snapshots.
        game.Match.RunTicks(1);
        std::printf("\n");
    }
    return PlaceOf(game.OnServer()).Y > 0.2f && game.Match.Errors().empty() ? 0 : 1;
}
