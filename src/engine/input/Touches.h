// The touch layer: the fingers on the screen and their gestures. The game sees nothing else of a mouse, and of most
// keys. Fingers change, and events are raised, only inside Update. Main thread only.
#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <span>

#include "engine/JAction.h"
#include "engine/Math.h"
#include "engine/Ref.h"
#include "engine/input/Key.h"

namespace Drovix::Engine {

class Object;

enum class EFingerKind : uint8_t {
    Touch,    ///< on a touch screen
    Pointer,  ///< the left mouse button while the mouse is free
    Key,      ///< a key or a mouse button, on the element that names it
    Look      ///< the captured mouse: stays in the middle, has only a delta, is over nothing and raises no event
};

struct Finger : std::enable_shared_from_this<Finger> {
    int32_t Index = 0;  ///< the lowest that no other finger had when it went down
    EFingerKind Kind = EFingerKind::Touch;
    bool IsActive = true;  ///< false from its up event on; all else stays as it was last
    float Age = 0;         ///< game seconds
    Vector2 StartPosition, Position;
    Vector2 Delta;  ///< since the update before
    /// The element of the interface on which it went down. Whoever claims a free finger writes itself here.
    Ref<Object> StartElement;
    /// Something in the world took it. For the game to write.
    bool IsOverInteractable = false;

    /// What a click at its position would hit now, or null. Nothing for a finger that was taken away (lost focus).
    Object* ElementBelow() const;
    bool IsOverGui() const { return ElementBelow() != nullptr; }
    /// Also when that element is gone by now: the finger that closed a menu doesn't turn the camera.
    bool StartedOverGui() const { return StartElement || WentDownOnGui; }
    /// To remember it beyond an event.
    std::shared_ptr<Finger> Keep() { return shared_from_this(); }

    bool WentDownOnGui = false;
    bool IsCancelled = false;
};

/// What the touch layer asks the interface.
class IGui {
public:
    virtual ~IGui() = default;
    /// The topmost element there that blocks touches, or null.
    virtual Object* ElementAt(Vector2 p_position) = 0;

    struct KeyTarget {
        Object* Element = nullptr;
        Vector2 Position;
        bool FollowsMouse = false;  ///< a radial menu: while the key is held, the mouse moves this finger
    };
    /// The element that names this key and could be touched now. Asked when the key goes down, for mouse buttons only
    /// while the mouse is captured. The key is then a finger that stays on that element, even when it moves.
    virtual std::optional<KeyTarget> TargetOf(EKey p_key) = 0;
};

namespace Touches {

struct Thresholds {
    float TapSeconds = 0.25f;  ///< a tap is shorter
    float HeldSeconds = 0.5f;  ///< a long press begins then
    float SwipeDistance = 20;  ///< neither goes that far from its start: in pixels at the reference DPI
    int32_t ReferenceDpi = 96;
};
inline Thresholds Settings;

/// Null for none. It must outlive its use.
void SetGui(IGui* p_gui);

/// Takes in what was fed, and raises for each finger in turn: down or moved, set, held down, held set; or, when it was
/// lifted: up, tap, held up. A finger is down for one update at least. The game calls it once a tick.
void Update();
/// How often it ran: who looks every frame sees by this whether deltas are new.
uint64_t UpdateCount();

/// The active ones, in the order in which they went down. Valid until the next update.
std::span<const std::shared_ptr<Finger>> Fingers();

/// What the fingers on the screen have done together in this frame. The wheel is a pinch at the pointer.
struct Gesture {
    Vector2 Center, LastCenter;
    float PinchScale = 1;  ///< above 1 when they part
};
/// None when nothing touches the screen and the wheel is still. Keys and the captured mouse don't count.
std::optional<Gesture> CurrentGesture();

inline JAction<Finger&> OnFingerDown, OnFingerMoved, OnFingerSet, OnFingerUp, OnFingerTap;
inline JAction<Finger&> OnFingerHeldDown, OnFingerHeldSet, OnFingerHeldUp;

}

}
