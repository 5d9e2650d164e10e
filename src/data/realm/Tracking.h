// Landmarks, which teams discover, and the map that shows them.
#pragma once
#include <cstdint>
#include <optional>

#include "core/math/Ranges.h"
#include "core/math/Times.h"
#include "ecs/ComponentRow.h"
#include "ecs/IndexRow.h"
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
COMPONENT(WorldPoint, .Game = {527}, .Key = 186, .InBackup = true)

/// A landmark whose kind is shown only to teams that have been there.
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
COMPONENT(IdentificationPoint, .Game = {522}, .Key = 185, .InBackup = true)

/// A team has identified a landmark. Each pair has an entity of its own.
struct WorldPointIdentified {
    uint32_t PointId = 0;
    uint32_t TeamId = 0;
};
FIELDS(WorldPointIdentified, PointId, TeamId)
COMPONENT(WorldPointIdentified, .Game = {528}, .Key = 187, .InBackup = true)

/// The identification ends when the whole team is farther away.
struct IdentificationMaxDistance {
    float Value = 0;
};
FIELDS(IdentificationMaxDistance, Value)
COMPONENT(IdentificationMaxDistance, .Game = {521}, .Key = 184, .InBackup = true)

struct Highschool {};
FIELDS(Highschool)
COMPONENT(Highschool, .Game = {520}, .InBackup = true)

struct HideWorldPoint {};
FIELDS(HideWorldPoint)
COMPONENT(HideWorldPoint, .Game = {519}, .InBackup = true)

/// Stands on the map that a player holds in the hands.
struct Map {};
FIELDS(Map)
COMPONENT(Map, .Game = {526}, .Key = 366, .InBackup = true)

struct IdentifiedByLocalTeam {};
FIELDS(IdentifiedByLocalTeam)
COMPONENT(IdentifiedByLocalTeam, .Game = {.Number = 523, .Changed = 593, .Removed = 594}, .InBackup = true)

struct InLocalRange {};
FIELDS(InLocalRange)
COMPONENT(InLocalRange, .Game = {525}, .InBackup = true)

struct InFront {
    float Angle = 0;  ///< degrees off the local player's view
};
FIELDS(InFront, Angle)
COMPONENT(InFront, .Game = {524}, .InBackup = true)

/// The landmark that the local player looks at.
struct AimedAt {};
FIELDS(AimedAt)
COMPONENT(AimedAt, .Game = {.Number = 518, .Changed = 21, .Removed = 22}, .IsUnique = true, .InBackup = true)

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
COMPONENT(TrackingConfigComponent, .Config = {48}, .IsUnique = true)

}

namespace Drovix::Tracking::Inputs {

struct IdentifyPoint {
    uint32_t PointId = 0;
};
FIELDS(IdentifyPoint, PointId)
COMPONENT(IdentifyPoint, .Commands = {164})

}

namespace Drovix::Tracking::UI {

struct MapOverlay {};
FIELDS(MapOverlay)
COMPONENT(MapOverlay, .UI = {145}, .IsUnique = true)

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
COMPONENT(MapUI, .UI = {.Number = 146, .Changed = 220}, .IsUnique = true)

}

namespace Drovix::Indices {

struct WorldPointIdentifiedKey {
    uint32_t PointId = 0, TeamId = 0;
    friend bool operator==(const WorldPointIdentifiedKey&, const WorldPointIdentifiedKey&) = default;
};
FIELDS(WorldPointIdentifiedKey, PointId, TeamId)

struct WorldPointIdentified : OneByRule<WorldPointIdentifiedKey, In::Game> {};
struct WorldPointIdentifiedPointId : Many<&Tracking::WorldPointIdentified::PointId, In::Game> {};
struct WorldPointIdentifiedTeamId : Many<&Tracking::WorldPointIdentified::TeamId, In::Game> {};

}
