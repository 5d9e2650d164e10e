// The rules depend on nothing but seed and inputs: not on the clock, on threads, or on where something lies in memory.
#include "app/Types.h"
#include "core/assets/AssetLoad.h"
#include "core/types/TypeTable.h"
#include "data/body/Controls.h"
#include "data/combat/AttackGate.h"
#include "data/telemetry/Analytics.h"
#include "data/world/Worlds.h"
#include "tests/gameplay/ai/TestArena.h"

namespace Drovix {
namespace {

/// A component of the server's game, and a sum of what it holds.
struct Sum {
    uint32_t Entity;
    ComponentNumber Number;
    size_t Value;
    bool operator==(const Sum&) const = default;
};

/// Some components differ in each run: the names of worlds and teams, which no two servers share, and opening hours,
/// which are those of a real day.
bool IsOfThisRun(const GameEntity& p_entity, ComponentNumber p_number) {
    static const std::set<ComponentNumber> NAMES = {
        NUMBER<In::Game, Worlds::WorldId>, NUMBER<In::Game, Teams::Team>, NUMBER<In::Game, Teams::TeamNameRef>,
        NUMBER<In::Game, Players::PlayerInfo>, NUMBER<In::Game, Analytics::SessionId>};
    return NAMES.contains(p_number) ||
           (p_number == NUMBER<In::Game, Times::Timer> && p_entity.Has<TimedSessions::TimedSession>());
}

std::vector<Sum> StateOf(GameContext& p_game) {
    const ContextTypes& types = TypesOfProgram().Of("Game");
    std::vector<Sum> state;
    MessagePackWriter writer;
    for (const Entity* any : p_game.Entities()) {
        const auto& entity = static_cast<const GameEntity&>(*any);
        for (const ComponentNumber number : entity.Numbers()) {
            if (!types[number] || !types[number]->Travels() || IsOfThisRun(entity, number)) continue;
            writer.Clear();
            types[number]->Write<EForm::Input>(writer, entity.Get(number));
            const std::string_view bytes(reinterpret_cast<const char*>(writer.Bytes().data()), writer.Bytes().size());
            state.push_back({entity.GetOrDefault<Id>().Value, number, std::hash<std::string_view>()(bytes)});
        }
    }
    return state;
}

/// A player runs and shoots among bots, and the server's state of each tick is kept.
std::vector<std::vector<Sum>> Play(int p_ticks) {
    constexpr uint64_t SEED = 7;
    TestArena arena(SEED);
    Contexts& client = arena.Match.Client();
    std::vector<std::vector<Sum>> states;
    for (int tick = 0; tick < p_ticks; ++tick) {
        CreateInput<Controls::JoystickPosition>(client, {{0.3f, 0.9f}});
        CreateInput<Controls::Swipe>(client, {{0.01f, 0}, true});
        if (tick % 5 == 0) CreateInput<Combat::Weapon::Input::Attack>(client);
        arena.Match.RunTicks();
        // Threads read the content, so on a busy machine the behaviour trees of new minions would begin later.
        Assets::FinishLoads();
        states.push_back(StateOf(arena.Server().game));
    }
    return states;
}

/// The two matches run one after the other: side by side they would share one source of random numbers.
TEST(Simulation, TheSameSeedAndInputsGiveTheSameStateInEveryTick) {
    constexpr int TICKS = 600;
    const auto first = Play(TICKS), second = Play(TICKS);
    for (int tick = 0; tick < TICKS; ++tick) {
        const auto [one, other] = std::ranges::mismatch(first[tick], second[tick]);
        if (one == first[tick].end() && other == second[tick].end()) continue;
        const Sum& difference = one != first[tick].end() ? *one : *other;
        FAIL() << "In tick " << tick << " entity " << difference.Entity << " differs in "
               << AllTypes().Of("Game")[difference.Number]->Class;
    }
}

}
}
