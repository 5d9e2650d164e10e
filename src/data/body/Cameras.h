// Cameras of the client: which one looks, how wide and from where.
#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <vector>

#include "core/math/Times.h"
#include "ecs/Component.h"
#include "engine/Fields.h"
#include "engine/Math.h"
#include "engine/Text.h"
#include "engine/Values.h"

namespace Drovix::Cameras {

/// A higher one wins.
enum class ECameraType : int32_t { Fps = 0, Custo = 1, Cinematic = 2, Emote = 3 };
VALUES(ECameraType, Fps, Custo, Cinematic, Emote)

struct Camera {
    float FoV = 0;  ///< degrees
    float Near = 0;
    float Far = 0;
    Rect ViewportRect;  ///< fractions of the screen
};
FIELDS(Camera, FoV, Near, Far, ViewportRect)

struct CameraType {
    ECameraType Value = ECameraType::Fps;
};
FIELDS(CameraType, Value)

struct ActiveCamera {};
FIELDS(ActiveCamera)

struct CurrentCamera {
    ECameraType Value = ECameraType::Fps;
};
FIELDS(CurrentCamera, Value)

/// Holds for one tick.
struct CurrentCameraTypeRequest {
    ECameraType Value = ECameraType::Fps;
};
FIELDS(CurrentCameraTypeRequest, Value)

struct FPSCamera {};
FIELDS(FPSCamera)
struct CustoCamera {};
FIELDS(CustoCamera)
struct CinematicCamera {};
FIELDS(CinematicCamera)
struct EmoteCamera {};
FIELDS(EmoteCamera)
struct UICamera {};
FIELDS(UICamera)

/// Things of a layer are not drawn beyond its distance.
struct LayerCulling {
    bool SphericalClipping = false;
    bool CullUnaddedLayers = false;
    std::vector<Text> LayerNames;
    std::vector<float> LayerClipDistances;  ///< one for each name
};
FIELDS(LayerCulling, SphericalClipping, CullUnaddedLayers, LayerNames, LayerClipDistances)

/// Degrees around the player, 0 where the player faces.
struct EmoteCameraAngle {
    float Value = 0;
};
FIELDS(EmoteCameraAngle, Value)

struct HeadBobbing {
    float CurrentOffset = 0;
    bool IsMovingUp = false;
};
FIELDS(HeadBobbing, CurrentOffset, IsMovingUp)

struct CameraShake {
    std::array<std::optional<Curve>, 3> AnimationCurve;  ///< of the angles around x, y and z
    Vector3 Amplitude;                                   ///< degrees where the curves are 1
    uint32_t StartTick = 0;
    Times::Duration Duration;
};
FIELDS(CameraShake, AnimationCurve, Amplitude, StartTick, Duration)

/// A wish for the first-person camera; the highest priority wins.
struct FoVModifier {
    float FoV = 0;
    Times::Duration Duration;
    uint8_t Priority = 0;
};
FIELDS(FoVModifier, FoV, Duration, Priority)

struct FoVTransition {
    float TargetFoV = 0;
    float DeltaPerTick = 0;
};
FIELDS(FoVTransition, TargetFoV, DeltaPerTick)

/// What an item wants while it is aimed.
struct CustomFoV {
    float Value = 55;
    Times::Duration Duration{6};
    uint8_t Priority = 0;
    static CustomFoV Cleared() { return {0, {0}, 0}; }
};
FIELDS(CustomFoV, Value, Duration, Priority)

struct CustomFoVBackup {
    Shared<CustomFoV> Backup;
};
FIELDS(CustomFoVBackup, Backup)

struct SpeedFoV {
    std::optional<Curve> FoVForSpeedFactor;
};
FIELDS(SpeedFoV, FoVForSpeedFactor)

IN_BACKUP(Camera, CameraType, ActiveCamera, CurrentCamera, CurrentCameraTypeRequest, FPSCamera, CustoCamera)
IN_BACKUP(CinematicCamera, EmoteCamera, UICamera, LayerCulling, EmoteCameraAngle, HeadBobbing, CameraShake)
IN_BACKUP(FoVModifier, FoVTransition, CustomFoV, SpeedFoV)

}
