/*
 * Turns queued presses into fingers, gestures and events. The functions of Presses note what the
 * devices report, and Update takes it in: a new press lands as a Finger, an old one follows its
 * position, and an ended one leaves. The captured mouse has no press: its motion waits in
 * LookMotions and moves the Look finger. Positions that arrive between two updates stay in the
 * presses, where MotionSinceUpdate reads them ahead of the fingers. The gesture is worked out
 * after the presses, when the fingers of this update are known.
 */
#include "engine/input/Touches.h"

#include <algorithm>
#include <cmath>
#include <ranges>
#include <utility>
#include <vector>

#include "engine/Loop.h"
#include "engine/Object.h"
#include "engine/input/Input.h"
#include "engine/input/Presses.h"
#include "engine/input/Screen.h"

namespace Drovix::Engine {

namespace {

/// Swipes are measured in lengths of the screen's shorter side, but a mouse must turn the player alike in every window.
constexpr float MOUSE_COUNTS_PER_SHORTER_SIDE = 1600;
/// The same measure for a finger on a radial menu, which grows with the window.
constexpr float MENU_COUNTS_PER_SHORTER_SIDE = 720;
constexpr float PINCH_PER_NOTCH = 1.15f;
/// Presses would pile up while the game loads, or in a server's window, where nobody updates the touch layer.
constexpr size_t MOST_PRESSES = 64;

// Presses are shared because Update works on a copy of the list, while a listener may take one out
// through CancelAll or Reset.
struct Press {
    EFingerKind Kind;
    int64_t Id;
    Vector2 Start, Position;
    Ref<Object> KeyElement{};
    bool FollowsMouse = false;
    bool HasEnded = false, IsCancelled = false;

    std::shared_ptr<Finger> Shown{};  // null until the first update
    double DownTime = 0;
    bool HasStrayed = false, IsLong = false;
};

struct TouchState {
    std::vector<std::shared_ptr<Press>> Presses;
    std::vector<std::shared_ptr<Finger>> Fingers;
    std::shared_ptr<Finger> Look;
    // This list is never empty, so front and back can be used without asking: when UpdateLook
    // takes the last entry, it puts a new zero there.
    std::vector<Vector2> LookMotions{{}};  // one for each update to come
    float Notches = 0;
    std::optional<Touches::Gesture> Gesture;
    uint64_t GestureFrame = 0;
};

TouchState g_touches;
IGui* g_gui = nullptr;
uint64_t g_updateCount = 0;

// An ended press is passed over, so a second click with the same id becomes a press of its own
// while the first still waits for its update.
Press* FindOpen(EFingerKind p_kind, int64_t p_id) {
    for (const auto& press : g_touches.Presses)
        if (press->Kind == p_kind && press->Id == p_id && !press->HasEnded) return press.get();
    return nullptr;
}

void Add(Press p_press) {
    if (g_touches.Presses.size() < MOST_PRESSES)
        g_touches.Presses.push_back(std::make_shared<Press>(std::move(p_press)));
}

std::shared_ptr<Finger> AddFinger(EFingerKind p_kind, Vector2 p_position) {
    auto finger = std::make_shared<Finger>();
    while (std::ranges::any_of(g_touches.Fingers, [&](const auto& p_other) { return p_other->Index == finger->Index; }))
        ++finger->Index;
    finger->Kind = p_kind;
    finger->StartPosition = finger->Position = p_position;
    g_touches.Fingers.push_back(finger);
    return finger;
}

void RemoveFinger(const std::shared_ptr<Finger>& p_finger) {
    p_finger->IsActive = false;
    std::erase(g_touches.Fingers, p_finger);
}

Vector2 InPixels(Vector2 p_counts) { return p_counts * (Screen::ShorterSide() / MOUSE_COUNTS_PER_SHORTER_SIDE); }

void UpdateLook() {
    auto& motions = g_touches.LookMotions;
    if (!Input::IsMouseCaptured()) {
        // Motion from before the mouse was freed must not turn the player when it is captured
        // again.
        motions = {{}};
        if (g_touches.Look) RemoveFinger(std::exchange(g_touches.Look, nullptr));
        return;
    }
    if (!g_touches.Look) g_touches.Look = AddFinger(EFingerKind::Look, Screen::Size() / 2);
    g_touches.Look->Delta = InPixels(motions.front());
    motions.erase(motions.begin());
    if (motions.empty()) motions.emplace_back();
}

/// The second of two quick clicks waits until the game has seen the end of the first. Otherwise both would be one.
bool IsRepetition(const Press& p_press, std::span<const std::shared_ptr<Press>> p_all) {
    // p_all must hold p_press itself, so the search always finds something. It is the copy that
    // Update made, which still holds a first click that left in this very update. So click,
    // release and click before one update, with the mouse at rest, give down in the first update,
    // up in the second and the next down in the third.
    const auto first = std::ranges::find_if(
        p_all, [&](const auto& p_other) { return p_other->Kind == p_press.Kind && p_other->Id == p_press.Id; });
    return first->get() != &p_press;
}

void Land(Press& p_press) {
    // The finger appears at Start even if the press has moved on since. Follow reports the rest as
    // Delta one update later.
    p_press.Shown = AddFinger(p_press.Kind, p_press.Start);
    p_press.DownTime = GameTime();
    Finger& finger = *p_press.Shown;
    finger.StartElement = p_press.Kind == EFingerKind::Key ? p_press.KeyElement.Get() : finger.ElementBelow();
    finger.WentDownOnGui = p_press.Kind == EFingerKind::Key || finger.StartElement;
    finger.IsCancelled = p_press.IsCancelled;
    Touches::OnFingerDown.Invoke(finger);
}

void Follow(Press& p_press) {
    Finger& finger = *p_press.Shown;
    finger.Age = static_cast<float>(GameTime() - p_press.DownTime);
    finger.Delta = p_press.Position - finger.Position;
    finger.Position = p_press.Position;
    finger.IsCancelled = p_press.IsCancelled;
    // At 192 DPI the default scale is 0.5, so with a SwipeDistance of 20 a finger strays after 40
    // pixels. HasStrayed stays set when the finger returns, so a swipe there and back is no tap.
    const float scale = static_cast<float>(Touches::Settings.ReferenceDpi) / Screen::Dpi();
    if (Distance(finger.StartPosition, finger.Position) * scale >= Touches::Settings.SwipeDistance)
        p_press.HasStrayed = true;
    if (finger.Delta != Vector2{}) Touches::OnFingerMoved.Invoke(finger);
}

void Stay(Press& p_press) {
    Finger& finger = *p_press.Shown;
    Touches::OnFingerSet.Invoke(finger);
    // A press becomes long once, and stays so even if it strays afterwards. With the default
    // thresholds, a press that lasts 0.3 seconds is neither long nor a tap.
    if (!p_press.IsLong && !p_press.HasStrayed && finger.Age >= Touches::Settings.HeldSeconds) {
        p_press.IsLong = true;
        Touches::OnFingerHeldDown.Invoke(finger);
    }
    if (p_press.IsLong) Touches::OnFingerHeldSet.Invoke(finger);
}

void Leave(Press& p_press) {
    Finger& finger = *p_press.Shown;
    RemoveFinger(p_press.Shown);
    Touches::OnFingerUp.Invoke(finger);
    if (!p_press.IsCancelled && !p_press.HasStrayed && finger.Age <= Touches::Settings.TapSeconds)
        Touches::OnFingerTap.Invoke(finger);
    if (p_press.IsLong) Touches::OnFingerHeldUp.Invoke(finger);
}

std::optional<Touches::Gesture> GestureOf(float p_notches) {
    std::vector<const Finger*> fingers;
    for (const auto& finger : g_touches.Fingers)
        if (finger->Kind == EFingerKind::Touch || finger->Kind == EFingerKind::Pointer) fingers.push_back(finger.get());
    // Two notches give 1.15 * 1.15 = 1.3225, one notch back gives about 0.87, and none gives 1,
    // which changes nothing.
    const float wheel = std::pow(PINCH_PER_NOTCH, p_notches);
    if (fingers.empty()) {
        if (p_notches == 0) return std::nullopt;
        return Touches::Gesture{Input::PointerPosition(), Input::PointerPosition(), wheel};
    }

    Touches::Gesture gesture{{}, {}, wheel};
    const auto count = static_cast<float>(fingers.size());
    for (const Finger* finger : fingers) {
        gesture.Center += finger->Position / count;
        // The last centre is taken over the same fingers as the new one, so a finger that lands or
        // leaves doesn't look like a motion.
        gesture.LastCenter += (finger->Position - finger->Delta) / count;
    }
    float spread = 0, lastSpread = 0;
    for (const Finger* finger : fingers) {
        spread += Distance(gesture.Center, finger->Position);
        lastSpread += Distance(gesture.LastCenter, finger->Position - finger->Delta);
    }
    // Two fingers that were 100 pixels apart and are now 150 apart have spreads of 100 and 150,
    // which gives 1.5. A single finger has no spread and leaves the scale of the wheel alone.
    if (spread > 0 && lastSpread > 0) gesture.PinchScale *= spread / lastSpread;
    return gesture;
}

/// A slow frame has several updates, and all of the motion is in the first. Code that looks once a frame must see it.
void AddGesture(const std::optional<Touches::Gesture>& p_newest) {
    auto& gesture = g_touches.Gesture;
    if (std::exchange(g_touches.GestureFrame, FrameCount()) != FrameCount() || !gesture) {
        gesture = p_newest;
    } else if (p_newest) {
        // If the centre goes from 0 to 10 and then from 10 to 14, the motion is 14 and LastCenter
        // becomes 0. Motions are added because the centre itself jumps when a finger lands or
        // leaves between the updates.
        const Vector2 motion = gesture->Center - gesture->LastCenter + p_newest->Center - p_newest->LastCenter;
        gesture = {p_newest->Center, p_newest->Center - motion, gesture->PinchScale * p_newest->PinchScale};
    }
}

}

Object* Finger::ElementBelow() const {
    if (IsCancelled || Kind == EFingerKind::Look) return nullptr;
    // The finger of a key belongs to its element even when that moves away from Position. Once the
    // mouse has moved the finger on a radial menu, the position decides.
    if (Kind == EFingerKind::Key && Position == StartPosition)
        return StartElement && StartElement->IsActiveInScene() ? StartElement.Get() : nullptr;
    return g_gui ? g_gui->ElementAt(Position) : nullptr;
}

void Touches::SetGui(IGui* p_gui) { g_gui = p_gui; }
uint64_t Touches::UpdateCount() { return g_updateCount; }
std::span<const std::shared_ptr<Finger>> Touches::Fingers() { return g_touches.Fingers; }
std::optional<Touches::Gesture> Touches::CurrentGesture() { return g_touches.Gesture; }

bool Touches::IsScreenTouched() {
    return std::ranges::any_of(g_touches.Presses, [](const auto& p_press) {
        return p_press->Kind == EFingerKind::Touch && !p_press->HasEnded;
    });
}

void Touches::Update() {
    ++g_updateCount;
    UpdateLook();
    // This loop goes over a copy: listeners may feed more presses.
    const std::vector presses = g_touches.Presses;
    for (const auto& press : presses) {
        const bool isNew = !press->Shown;
        if (isNew && IsRepetition(*press, presses)) continue;
        isNew ? Land(*press) : Follow(*press);
        // Code that turns the camera asks only fingers that are down. So a finger that moved before it was lifted goes
        // up one update later. Otherwise a flick would lose its last and fastest stretch.
        const bool movesOn = !press->IsCancelled && press->Shown->Delta != Vector2{};
        if (isNew || !press->HasEnded || movesOn) {
            Stay(*press);
            continue;
        }
        std::erase(g_touches.Presses, press);
        Leave(*press);
    }
    AddGesture(GestureOf(std::exchange(g_touches.Notches, 0)));
    OnUpdated.Invoke();
}

Vector2 Touches::MotionSinceUpdate(const Finger& p_finger) {
    if (&p_finger == g_touches.Look.get()) {
        if (!Input::IsMouseCaptured()) return {};
        Vector2 sum;
        for (const Vector2 motion : g_touches.LookMotions) sum += motion;
        return InPixels(sum);
    }
    for (const auto& press : g_touches.Presses)
        if (press->Shown.get() == &p_finger) return press->Position - p_finger.Position;
    return {};
}

void Presses::Begin(EFingerKind p_kind, int64_t p_id, Vector2 p_position) {
    if (Press* press = FindOpen(p_kind, p_id))
        press->Position = p_position;
    else
        Add({p_kind, p_id, p_position, p_position});
}

void Presses::BeginOnTargetOf(EKey p_key) {
    const auto target = g_gui ? g_gui->TargetOf(p_key) : std::nullopt;
    if (!target) return;
    Add({EFingerKind::Key, static_cast<int64_t>(p_key), target->Position, target->Position, target->Element,
         target->FollowsMouse});
}

void Presses::Move(EFingerKind p_kind, int64_t p_id, Vector2 p_position) {
    if (Press* press = FindOpen(p_kind, p_id)) press->Position = p_position;
}

void Presses::End(EFingerKind p_kind, int64_t p_id) {
    if (Press* press = FindOpen(p_kind, p_id)) press->HasEnded = true;
}

void Presses::CancelAll() {
    // The game has never seen these, so they vanish without events. The shown ones go up without a
    // tap in the next update, except those that had already ended, which finish as usual.
    std::erase_if(g_touches.Presses, [](const auto& p_press) { return !p_press->Shown; });
    for (const auto& press : g_touches.Presses)
        if (!std::exchange(press->HasEnded, true)) press->IsCancelled = true;
}

void Presses::AddMouseMotion(Vector2 p_motion) {
    for (const auto& press : g_touches.Presses | std::views::reverse) {  // only the newest menu is open
        if (!press->FollowsMouse || press->HasEnded) continue;
        press->Position += p_motion * (Screen::ShorterSide() / MENU_COUNTS_PER_SHORTER_SIDE);
        return;
    }
    if (Input::IsMouseCaptured()) g_touches.LookMotions.back() += p_motion;
}

void Presses::CutMouseMotion() {
    // Nobody clicks so fast for long. If it happens, the last clicks count for one direction.
    constexpr size_t MOST_CUTS = 4;
    // Motion 3, a click and motion 5 give the entries 3 and 5: the update that lands the click
    // turns by 3, the one after it by 5.
    if (g_touches.LookMotions.size() < MOST_CUTS) g_touches.LookMotions.emplace_back();
}

void Presses::AddPinch(float p_notches) { g_touches.Notches += p_notches; }

void Presses::Reset() {
    // Code that called Keep may still hold these fingers, and learns here that they are gone.
    // g_gui and g_updateCount survive a reset.
    for (const auto& finger : g_touches.Fingers) finger->IsActive = false;
    g_touches = {};
}

}
