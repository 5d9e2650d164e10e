#pragma once
#include <optional>

#include "core/systems/Contexts.h"
#include "data/body/Players.h"
#include "data/realm/Tracking.h"
#include "data/world/Factions.h"

namespace Drovix::Tracking::WorldPointUtil {

/// True when the local player's team has identified the landmark, or when it needs no discovery.
inline bool IsIdentified(const GameEntity& p_point) {
    return !p_point.Has<IdentificationPoint>() || p_point.Is<IdentifiedByLocalTeam>();
}

struct Visuals {
    SpriteReference Icon, Background;
    Drovix::Color Color, BackgroundColor;
};

/// The look of a landmark for the local player. None when the entity is no landmark, and without a local player that
/// has a faction.
inline std::optional<Visuals> TryGetVisuals(Contexts& p_client, const GameEntity& p_point) {
    using Factions::FactionRef;
    const GameEntity* viewer = LocalPlayerOf(p_client.game);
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
