/*
 * Copies components between the Game and the World entity of a player, using a table of number
 * pairs that is built once. Both directions walk this table, and the bit at a component's World
 * number decides whether it is copied.
 */
#include "gameplay/common/WorldUtil.h"

#include "core/types/TypeTable.h"

namespace Drovix::Worlds {

namespace {

struct Mapping {
    struct Pair {
        ComponentNumber InWorld, InGame;
    };

    Mapping() {
        const ContextTypes& world = AllTypes().Of("World");
        // The World number serves as a shift on a 64-bit mask, and a shift by 64 or more is
        // undefined.
        if (world.Count() > 64) throw std::logic_error("The World context has more components than a mark has bits");
        WorldByGame.resize(AllTypes().Of("Game").Count());
        for (ComponentNumber inWorld = 0; inWorld < world.Count(); ++inWorld) {
            const ComponentNumber inGame = world[inWorld] ? world[inWorld]->Row.Game.Number : NO_NUMBER;
            if (inGame == NO_NUMBER) continue;
            Pairs.push_back({inWorld, inGame});
            WorldByGame[inGame] = inWorld;
        }
    }

    std::vector<Pair> Pairs;
    std::vector<std::optional<ComponentNumber>> WorldByGame;
};

// The table is built at the first call, so the component types must be complete by then.
const Mapping& Mapped() {
    static const Mapping mapping;
    return mapping;
}

// A component that the source lacks is removed from the target, so removals are carried over too.
void Copy(const Entity& p_from, ComponentNumber p_there, Entity& p_to, ComponentNumber p_here) {
    if (p_from.Has(p_there))
        p_to.Put(p_here, p_from.Get(p_there));
    else if (p_to.Has(p_here))
        p_to.Remove(p_here);
}

}

std::optional<ComponentNumber> WorldUtil::WorldNumberOf(ComponentNumber p_inGame) {
    return Mapped().WorldByGame[p_inGame];
}

void WorldUtil::ApplyTo(const WorldEntity& p_from, GameEntity& p_to, uint64_t p_components) {
    // Must live until the loop ends, because it acts through its lifetime.
    const GameMarkingDisabler unmarked;
    for (const auto [inWorld, inGame] : Mapped().Pairs)
        if (p_components >> inWorld & 1) Copy(p_from, inWorld, p_to, inGame);
}

void WorldUtil::ApplyTo(const GameEntity& p_from, WorldEntity& p_to, uint64_t p_changed) {
    for (const auto [inWorld, inGame] : Mapped().Pairs)
        if (p_changed >> inWorld & 1) Copy(p_from, inGame, p_to, inWorld);
}

}
