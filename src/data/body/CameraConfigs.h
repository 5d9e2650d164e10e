#pragma once
#include <optional>
#include <vector>

#include "core/math/Times.h"
#include "data/avatars/Animation.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Math.h"
#include "engine/Values.h"

namespace Drovix::Cameras {

struct CameraConfigComponent {
    std::vector<AssetReference> CameraTemplate;  ///< one entity template for each camera
};
FIELDS(CameraConfigComponent, CameraTemplate)
COMPONENT(CameraConfigComponent, .Config = {12}, .IsUnique = true)

/// The place of the eyes in a pose.
struct AvatarPoseCameraOffset {
    Avatars::Animation::EPose Pose = Avatars::Animation::EPose::Stand;
    Vector3 Offset;
    ESpace OffsetSpace = ESpace::World;
};
FIELDS(AvatarPoseCameraOffset, Pose, Offset, OffsetSpace)

struct FPSCameraConfigComponent {
    float Fov = 0;                      ///< degrees, while no modifier wants another angle
    Times::Duration BaseFoVTransition;  ///< how long it takes to return to Fov
    std::vector<AvatarPoseCameraOffset> AvatarPoseOffsets;
    bool enableHeadBobbing = false;
    std::optional<Curve> HeadBobbingAmplitudeForSpeed;
    std::optional<Curve> HeadBobbingTranslationForSpeed;
};
FIELDS(FPSCameraConfigComponent, Fov, BaseFoVTransition, AvatarPoseOffsets, enableHeadBobbing,
       HeadBobbingAmplitudeForSpeed, HeadBobbingTranslationForSpeed)
COMPONENT(FPSCameraConfigComponent, .Config = {14}, .IsUnique = true)

struct EmoteCameraConfigComponent {
    float Fov = 0;
    float CameraDistanceFromPlayer = 0;
    float CameraHeight = 0;
    float TargetHeightOnPlayer = 0;
    float DistanceRatioFromObstacles = 0;  ///< 0 at the player, 1 at the obstacle
    float RotationSpeed = 0;               ///< degrees for a drag across the shorter side of the screen
};
FIELDS(EmoteCameraConfigComponent, Fov, CameraDistanceFromPlayer, CameraHeight, TargetHeightOnPlayer,
       DistanceRatioFromObstacles, RotationSpeed)
COMPONENT(EmoteCameraConfigComponent, .Config = {13}, .IsUnique = true)

}
