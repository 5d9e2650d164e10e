// Where players arrive: at random places, but not inside each other.
#pragma once
#include <algorithm>

#include "core/components/TransformComponents.h"
#include "data/body/Players.h"
#include "data/body/TransformCommands.h"

namespace Drovix::Episodes {

/// Draws a place again while somebody stands there, or is on the way to it. p_draw gets the number of places that were
/// taken.
Transforms::Teleport DrawFreePlace(Contexts& p_server, const GameEntity& p_player, auto&& p_draw) {
    constexpr int MOST_TRIES = 80;
    constexpr float ELBOW_ROOM = 1.2f;  // metres
    std::vector<Vector3> taken;
    for (const GameEntity& other : p_server.game.GetGroup(AllOf<Players::Player, Transforms::Position>()))
        if (&other != &p_player) taken.push_back(other.Get<Transforms::Position>().Value);
    for (const CommandsEntity& coming : p_server.commands.GetGroup(AllOf<Transforms::Teleport>()))
        taken.push_back(coming.Get<Transforms::Teleport>().Destination);

    Transforms::Teleport arrival;
    for (int i = 0; i < MOST_TRIES; ++i) {
        arrival = p_draw(i);
        const auto isInside = [&](Vector3 p_other) { return Distance(p_other, arrival.Destination) < ELBOW_ROOM; };
        if (std::ranges::none_of(taken, isInside)) break;
    }
    return arrival;
}

}
