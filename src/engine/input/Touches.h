// The touch layer: the fingers on the screen and their gestures. A mouse and most keys reach the game only as fingers.
// Fingers change, and events are raised, only inside Update. Main thread only.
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
    Look      ///< the captured mouse: it stays in the middle, has only a delta, is over nothing and raises no event
};

struct Finger : std::enable_shared_from_this<Finger> {
    int32_t Index = 0;  ///< the lowest number that was free when the finger went down
    EFingerKind Kind = EFingerKind::Touch;
    bool IsActive = true;  ///< false from the up event on; all else stays as it was last
    float Age = 0;         ///< game seconds
    Vector2 StartPosition, Position;
    Vector2 Delta;  ///< how far it moved since the last update
    /// The element of the interface on which the finger went down. An element that claims a free finger writes itself
    /// here.
    Ref<Object> StartElement;
    /// The game sets this when something in the world took the finger.
    bool IsOverInteractable = false;

    /// The element that a click at the finger's position would hit now, or null. Always null for a finger that was
    /// taken away because the focus was lost.
    Object* ElementBelow() const;
    bool IsOverGui() const { return ElementBelow() != nullptr; }
    /// Stays true when that element is gone: the finger that closed a menu doesn't turn the camera.
    bool StartedOverGui() const { return StartElement || WentDownOnGui; }
    /// For code that remembers the finger beyond an event.
    std::shared_ptr<Finger> Keep() { return shared_from_this(); }

    bool WentDownOnGui = false;
    bool IsCancelled = false;
};

/// The questions that the touch layer asks the interface.
class IGui {
public:
    virtual ~IGui() = default;
    /// The topmost element at that place that blocks touches, or null.
    virtual Object* ElementAt(Vector2 p_position) = 0;

    struct KeyTarget {
        Object* Element = nullptr;
        Vector2 Position;
        bool FollowsMouse = false;  ///< true for a radial menu: while the key is held, the mouse moves this finger
    };
    /// The element that names this key and could be touched now. The touch layer asks when the key goes down, but for
    /// mouse buttons only while the mouse is captured. The key is then a finger that stays on that element, even when
    /// the element moves.
    virtual std::optional<KeyTarget> TargetOf(EKey p_key) = 0;
};

namespace Touches {

struct Thresholds {
    float TapSeconds = 0.25f;  ///< a tap is shorter
    float HeldSeconds = 0.5f;  ///< a long press begins after this time
    float SwipeDistance = 20;  ///< a finger that goes this far makes neither of the two: in pixels at the reference DPI
    int32_t ReferenceDpi = 96;
};
inline Thresholds Settings;

/// Null means no interface. The object must live until another one is set.
void SetGui(IGui* p_gui);

/// Takes in what was fed, and raises these events for each finger in turn: down or moved, set, held down, held set; or,
/// when it was lifted: up, tap, held up. A finger is down for one update at least. The game calls this right before
/// each tick. Movements of the captured mouse after a click wait for the next update: the click counts where the player
/// aimed.
void Update();
/// Raised at the end of each update.
inline JAction<> OnUpdated;
/// How often Update has run. Code that looks every frame sees by this whether deltas are new.
uint64_t UpdateCount();

/// The active fingers, in the order in which they went down. Valid until the next update.
std::span<const std::shared_ptr<Finger>> Fingers();
/// True while a finger is on the touch screen, also before the next update shows it.
bool IsScreenTouched();

/// How far the finger has moved since the last update, so that a picture between two ticks can show it already.
Vector2 MotionSinceUpdate(const Finger& p_finger);

/// The common gesture of the fingers on the screen in this frame. The wheel is a pinch at the pointer.
struct Gesture {
    Vector2 Center, LastCenter;
    float PinchScale = 1;  ///< above 1 when the fingers part
};
/// None when nothing touches the screen and the wheel is still. Keys and the captured mouse don't count.
std::optional<Gesture> CurrentGesture();

inline JAction<Finger&> OnFingerDown, OnFingerMoved, OnFingerSet, OnFingerUp, OnFingerTap;
inline JAction<Finger&> OnFingerHeldDown, OnFingerHeldSet, OnFingerHeldUp;

}

}
