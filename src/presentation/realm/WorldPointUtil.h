#pragma once
#include <optional>

#include "core/systems/Contexts.h"
#include "data/body/Players.h"
#include "data/realm/Tracking.h"
#include "data/world/Factions.h"

namespace Drovix::Tracking::WorldPointUtil {

/// By the local player's team. What needs no discovery always is.
inline bool IsIdentified(const GameEntity& p_point) {
    return !p_point.Has<IdentificationPoint>() || p_point.Is<IdentifiedByLocalTeam>();
}

struct Visuals {
    SpriteReference Icon, Background;
    Drovix::Color Color, BackgroundColor;
};

/// How a landmark looks to the local player. None for another entity, and without a local player of a faction.
inline std::optional<Visuals> TryGetVisuals(Contexts& p_client, const GameEntity& p_point) {
    using Factions::FactionRef;
    const GameEntity* viewer = p_client.game.UniqueEntity<Players::LocalPlayer>();
    if (!viewer || !viewer->Has<FactionRef>() || !p_point.Has<WorldPoint>()) return {};
    if (!IsIdentified(p_point)) {
        const auto& unknown = p_point.Get<IdentificationPoint>();
        return Visuals{unknown.UnidentifiedIcon, unknown.UnidentifiedBackground, unknown.UnidentifiedColor,
                       unknown.UnidentifiedBackgroundColor};
    }
    const auto& point = p_point.Get<WorldPoint>();
    Visuals visuals{point.Icon, point.Background, point.Color, point.BackgroundColor};
    if (const auto* side = p_point.TryGet<FactionRef>()) {
        const auto& config = p_client.config.Unique<TrackingConfigComponent>();
        visuals.BackgroundColor =
            side->FactionId == viewer->Get<FactionRef>().FactionId ? config.FriendColor : config.EnemyColor;
    }
    return visuals;
}

}
