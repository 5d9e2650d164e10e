// The client's cameras: which one is in use, its angle, and where it stands.
#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <vector>

#include "core/math/Times.h"
#include "ecs/Component.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Math.h"
#include "engine/Text.h"
#include "engine/Values.h"

namespace Drovix::Cameras {

/// The camera with the highest type is used.
enum class ECameraType : int32_t { Fps = 0, Custo = 1, Cinematic = 2, Emote = 3 };
VALUES(ECameraType, Fps, Custo, Cinematic, Emote)

struct Camera {
    float FoV = 0;  ///< degrees
    float Near = 0;
    float Far = 0;
    Rect ViewportRect;  ///< fractions of the screen
};
FIELDS(Camera, FoV, Near, Far, ViewportRect)
COMPONENT(Camera, .Game = {.Number = 189, .Changed = 51}, .InBackup = true)

struct CameraType {
    ECameraType Value = ECameraType::Fps;
};
FIELDS(CameraType, Value)
COMPONENT(CameraType, .Game = {191}, .InBackup = true)

struct ActiveCamera {};
FIELDS(ActiveCamera)
COMPONENT(ActiveCamera, .Game = {.Number = 188, .Changed = 7, .Removed = 8}, .InBackup = true)

struct CurrentCamera {
    ECameraType Value = ECameraType::Fps;
};
FIELDS(CurrentCamera, Value)
COMPONENT(CurrentCamera, .Game = {193}, .IsUnique = true, .InBackup = true)

/// Asks for a camera for one tick.
struct CurrentCameraTypeRequest {
    ECameraType Value = ECameraType::Fps;
};
FIELDS(CurrentCameraTypeRequest, Value)
COMPONENT(CurrentCameraTypeRequest, .Game = {194}, .InBackup = true)

struct FPSCamera {};
FIELDS(FPSCamera)
COMPONENT(FPSCamera, .Game = {201}, .IsUnique = true, .InBackup = true)
struct CustoCamera {};
FIELDS(CustoCamera)
COMPONENT(CustoCamera, .Game = {195}, .IsUnique = true, .InBackup = true)
struct CinematicCamera {};
FIELDS(CinematicCamera)
COMPONENT(CinematicCamera, .Game = {192}, .IsUnique = true, .InBackup = true)
struct EmoteCamera {};
FIELDS(EmoteCamera)
COMPONENT(EmoteCamera, .Game = {197}, .IsUnique = true, .InBackup = true)
struct UICamera {};
FIELDS(UICamera)
COMPONENT(UICamera, .Game = {205}, .IsUnique = true, .InBackup = true)

/// Things of a layer are not drawn beyond its distance.
struct LayerCulling {
    bool SphericalClipping = false;
    bool CullUnaddedLayers = false;
    std::vector<Text> LayerNames;
    std::vector<float> LayerClipDistances;  ///< one for each name
};
FIELDS(LayerCulling, SphericalClipping, CullUnaddedLayers, LayerNames, LayerClipDistances)
COMPONENT(LayerCulling, .Game = {.Number = 203, .Changed = 610}, .InBackup = true)

/// Degrees around the player, 0 where the player faces.
struct EmoteCameraAngle {
    float Value = 0;
};
FIELDS(EmoteCameraAngle, Value)
COMPONENT(EmoteCameraAngle, .Game = {198}, .InBackup = true)

struct HeadBobbing {
    float CurrentOffset = 0;
    bool IsMovingUp = false;
};
FIELDS(HeadBobbing, CurrentOffset, IsMovingUp)
COMPONENT(HeadBobbing, .Game = {202}, .Key = 43, .ForPredictor = true, .InBackup = true)

struct CameraShake {
    std::array<std::optional<Curve>, 3> AnimationCurve;  ///< of the angles around x, y and z
    Vector3 Amplitude;                                   ///< degrees where the curves are 1
    uint32_t StartTick = 0;
    Times::Duration Duration;
};
FIELDS(CameraShake, AnimationCurve, Amplitude, StartTick, Duration)
COMPONENT(CameraShake, .Game = {190}, .InBackup = true)

/// A wish for the first-person camera; the highest priority wins.
struct FoVModifier {
    float FoV = 0;
    Times::Duration Duration;
    uint8_t Priority = 0;
};
FIELDS(FoVModifier, FoV, Duration, Priority)
COMPONENT(FoVModifier, .Game = {199}, .InBackup = true)

struct FoVTransition {
    float TargetFoV = 0;
    float DeltaPerTick = 0;
};
FIELDS(FoVTransition, TargetFoV, DeltaPerTick)
COMPONENT(FoVTransition, .Game = {200}, .InBackup = true)

/// The angle of view that an item wants while it is aimed.
struct CustomFoV {
    float Value = 55;
    Times::Duration Duration{6};
    uint8_t Priority = 0;
    static CustomFoV Cleared() { return {0, {0}, 0}; }
};
FIELDS(CustomFoV, Value, Duration, Priority)
COMPONENT(CustomFoV, .Game = {196}, .InBackup = true)

struct CustomFoVBackup {
    Shared<CustomFoV> Backup;
};
FIELDS(CustomFoVBackup, Backup)
COMPONENT(CustomFoVBackup, .Modifiers = {0})

struct SpeedFoV {
    std::optional<Curve> FoVForSpeedFactor;
};
FIELDS(SpeedFoV, FoVForSpeedFactor)
COMPONENT(SpeedFoV, .Game = {204}, .InBackup = true)

}
