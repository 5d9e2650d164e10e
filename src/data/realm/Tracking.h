// Landmarks, which teams discover, and the map that shows them.
#pragma once
#include <cstdint>
#include <optional>

#include "core/math/Ranges.h"
#include "core/math/Times.h"
#include "engine/Fields.h"
#include "engine/Math.h"
#include "engine/Ref.h"
#include "engine/Values.h"

namespace Drovix::Engine {
class AudioClip;
}

namespace Drovix::Tracking {

struct WorldPoint {
    FloatRange PinVisibilityDistances;
    LocalizedString Name;
    SpriteReference Icon;
    SpriteReference Background;
    Drovix::Color Color;
    Drovix::Color BackgroundColor;
};
FIELDS(WorldPoint, PinVisibilityDistances, Name, Icon, Background, Color, BackgroundColor)

/// A landmark that shows only what it is to teams that have been there.
struct IdentificationPoint {
    float IdentificationDistance = 0;
    float UnidentificationDistance = 0;
    Times::Duration IdentificationLifetime;
    SpriteReference UnidentifiedIcon;
    SpriteReference UnidentifiedBackground;
    Color UnidentifiedColor;
    Color UnidentifiedBackgroundColor;
};
FIELDS(IdentificationPoint, IdentificationDistance, UnidentificationDistance, IdentificationLifetime, UnidentifiedIcon,
       UnidentifiedBackground, UnidentifiedColor, UnidentifiedBackgroundColor)

/// On an entity of its own for each pair.
struct WorldPointIdentified {
    uint32_t PointId = 0;
    uint32_t TeamId = 0;
};
FIELDS(WorldPointIdentified, PointId, TeamId)

/// The identification ends when the whole team is farther away.
struct IdentificationMaxDistance {
    float Value = 0;
};
FIELDS(IdentificationMaxDistance, Value)

struct Highschool {};
FIELDS(Highschool)

struct HideWorldPoint {};
FIELDS(HideWorldPoint)

/// On the map that a player holds in the hands.
struct Map {};
FIELDS(Map)

struct IdentifiedByLocalTeam {};
FIELDS(IdentifiedByLocalTeam)

struct InLocalRange {};
FIELDS(InLocalRange)

struct InFront {
    float Angle = 0;  ///< degrees off the local player's view
};
FIELDS(InFront, Angle)

/// The landmark that the local player looks at.
struct AimedAt {};
FIELDS(AimedAt)

struct TrackingConfigComponent {
    float DetectionAngle = 0;  ///< degrees, the whole cone
    float AimAngle = 0;
    Engine::Ref<Engine::AudioClip> RadioClip;
    Color FriendColor;
    Color EnemyColor;
    AssetReference HoldableMapTemplate;
    AssetReference MapUITemplate;
    float MinimapIconScale = 0.05f;
    std::optional<Curve> MinimapZoomForSpeed;
    float MinimapTextureAlpha = 0;

    static TrackingConfigComponent Cleared() { return {.MinimapIconScale = 0}; }
};
FIELDS(TrackingConfigComponent, DetectionAngle, AimAngle, RadioClip, FriendColor, EnemyColor, HoldableMapTemplate,
       MapUITemplate, MinimapIconScale, MinimapZoomForSpeed, MinimapTextureAlpha)

IN_BACKUP(WorldPoint, IdentificationPoint, WorldPointIdentified, IdentificationMaxDistance, Highschool, HideWorldPoint)
IN_BACKUP(Map, IdentifiedByLocalTeam, InLocalRange, InFront, AimedAt)

}

namespace Drovix::Tracking::Inputs {

struct IdentifyPoint {
    uint32_t PointId = 0;
};
FIELDS(IdentifyPoint, PointId)

}

namespace Drovix::Tracking::UI {

struct MapOverlay {};
FIELDS(MapOverlay)

/// How the map behaves: in the corner of the HUD or in the player's hands.
struct MapUI {
    float PointScale = 0;
    bool PlayerCentric = false;
    bool PlayerOriented = false;
    bool TouchControls = false;
    bool PointSelection = false;
    float TextureAlpha = 0;
};
FIELDS(MapUI, PointScale, PlayerCentric, PlayerOriented, TouchControls, PointSelection, TextureAlpha)

}
