// Interfaces for things in the world that react to fingers. Implement any of them in a component on the object of a
// collider. All colliders on the ray from the player's camera are called, the nearest first, unless the finger is over
// the interface. Return true to take the finger. It then no longer turns the camera.
#pragma once
#include "engine/Component.h"
#include "engine/input/Touches.h"
#include "engine/physics/PhysicsWorld.h"

namespace Drovix::Controls {

struct WorldTouch {
    Engine::Finger& Finger;
    const Engine::Hit& Hit;
    bool IsFirstHit;  ///< only the player's own body may be in front of it
};

// clang-format off
struct ITouchDown { virtual ~ITouchDown() = default; virtual bool FingerDown(const WorldTouch& p_touch) = 0; };
struct ITouchSet { virtual ~ITouchSet() = default; virtual bool FingerSet(const WorldTouch& p_touch) = 0; };
struct ITouchUp { virtual ~ITouchUp() = default; virtual bool FingerUp(const WorldTouch& p_touch) = 0; };
struct ITouchTap { virtual ~ITouchTap() = default; virtual bool FingerTap(const WorldTouch& p_touch) = 0; };
struct ITouchHeldDown { virtual ~ITouchHeldDown() = default; virtual bool FingerHeldDown(const WorldTouch& p_touch) = 0; };
struct ITouchHeldSet { virtual ~ITouchHeldSet() = default; virtual bool FingerHeldSet(const WorldTouch& p_touch) = 0; };
struct ITouchHeldUp { virtual ~ITouchHeldUp() = default; virtual bool FingerHeldUp(const WorldTouch& p_touch) = 0; };
// clang-format on

/// On an element of the interface: a finger that goes down on it may still turn the camera.
class AllowGestureAfterThis final : public Engine::Component {};

/// The movement of the first free finger in the last tick, as a share of the screen's shorter side.
Vector2 FreeFingerSwipe();
/// How far the same finger has moved since the last tick.
Vector2 ComingSwipe();

}
