// How things in the world hear of fingers: a component beside a collider implements any of these. Every collider on the
// ray from the player's camera hears, nearest first, unless the finger is over the interface.
// True means that it took the finger, which then no longer turns the camera.
#pragma once
#include "engine/Component.h"
#include "engine/input/Touches.h"
#include "engine/physics/PhysicsWorld.h"

namespace Drovix::Controls {

struct WorldTouch {
    Engine::Finger& Finger;
    const Engine::Hit& Hit;
    bool IsFirstHit;  ///< nothing is in front of it but the player's own body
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

/// How far the first finger that nobody has taken went in the last tick, in shorter sides of the screen.
Vector2 FreeFingerSwipe();

}
