// Updates the fingers right before each tick, and tells the things in the world that they touch.
#include "core/assets/AssetsExtensions.h"
#include "core/components/ViewComponents.h"
#include "core/systems/Scheduled.h"
#include "core/views/DrovPhysics.h"
#include "core/views/Listed.h"
#include "data/body/Cameras.h"
#include "data/body/Controls.h"
#include "data/body/Players.h"
#include "data/combat/CombatUI.h"
#include "data/ui/Elements.h"
#include "data/ui/Hud.h"
#include "data/ui/Menus.h"
#include "data/ui/Overlays.h"
#include "data/world/Users.h"
#include "engine/input/Input.h"
#include "engine/input/Screen.h"
#include "engine/physics/Collider.h"
#include "presentation/rendering/CameraHolders.h"
#include "presentation/touch/TouchReceivers.h"

namespace Drovix::Controls {

using Engine::Finger;
namespace Touches = Engine::Touches;

// Picks the first finger that may turn the camera, or null if there is none. Both swipe functions
// use it, so they follow the same rules.
static const Finger* FreeFinger() {
    // A mouse button may be held since before the mouse was captured, for example since Alt was held. Its finger no
    // longer moves.
    const bool isMouseCaptured = Engine::Input::IsMouseCaptured();
    for (const auto& finger : Touches::Fingers()) {
        // Dispatch sets IsOverInteractable when a receiver takes the finger. That is how a touched
        // thing in the world stops the camera from turning.
        if (finger->Kind == Engine::EFingerKind::Key || finger->IsOverInteractable) continue;
        if (finger->Kind == Engine::EFingerKind::Pointer && isMouseCaptured) continue;
        if (!finger->StartedOverGui()) return finger.get();
        // A finger that started on the interface counts only if its start element carries
        // AllowGestureAfterThis.
        if (finger->StartElement && finger->StartElement->Find<AllowGestureAfterThis>()) return finger.get();
    }
    return nullptr;
}

Vector2 FreeFingerSwipe() {
    const Finger* finger = FreeFinger();
    // On a screen of 1920 by 1080 pixels, a Delta of 54 pixels gives 0.05 on either axis. Without
    // a free finger the result is zero.
    return finger ? finger->Delta / Engine::Screen::ShorterSide() : Vector2{};
}

Vector2 ComingSwipe() {
    const Finger* finger = FreeFinger();
    return finger ? Touches::MotionSinceUpdate(*finger) / Engine::Screen::ShorterSide() : Vector2{};
}

struct TouchInputSpawner final : DelayedInitSystem {
    bool IsReady() override { return Config().HasUnique<TouchInputConfigComponent>(); }
    void Setup() override {
        AddEntityTemplateInstance(Game().CreateEntity(), Config().Unique<TouchInputConfigComponent>().TouchInput);
    }
};

struct TouchUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<TouchInput>();
    void Update(GameEntity& p_entity) {
        // The thresholds are copied before Update, so a changed value already counts for the
        // gestures of this tick.
        Touches::Settings.TapSeconds = p_entity.Get<TouchInput>().TapThreshold;
        Touches::Settings.SwipeDistance = p_entity.Get<TouchInput>().SwipeThreshold;
        Touches::Update();
    }
};

/// The mouse looks around while the player can walk or is knocked out. Everything that needs a pointer is a menu, a
/// screen of the sign-in, or hides the stick. The instant camera's menu is only a frame: the mouse aims the camera.
struct MouseLookSwitch : DrovSystem {
    void Execute() {
        using Cameras::ECameraType;
        const ECameraType type = Game().UniqueOrDefault<Cameras::CurrentCamera>().Value;
        const UIEntity* menu = UI().UniqueEntity<Drovix::UI::CurrentMenu>();
        // The wish is computed anew on each run, and one failed condition releases the mouse. An
        // open menu other than PolaroidMenu is enough, even while the stick is shown.
        Engine::Input::WantMouseLook(Game().Is<Players::LocalPlayer>() && !UI().HasUnique<Users::UI::Onboarding>() &&
                                     (type == ECameraType::Fps || type == ECameraType::Emote) &&
                                     (UI().Is<Combat::Damages::UI::KnockedOutOverlay>() ||
                                      IsShown(UI().Find<Indices::HudElement>(Drovix::UI::EHudElement::Joystick))) &&
                                     !IsShown(UI().UniqueEntity<Drovix::UI::LoadingScreen>()) &&
                                     (!menu || menu->Is<Holdables::UI::PolaroidMenu>()));
    }
    // Without this the last wish would outlast the system, and the mouse could stay captured.
    void TearDown() { Engine::Input::WantMouseLook(false); }

private:
    static bool IsShown(const UIEntity* p_element) {
        // An element that doesn't exist counts as hidden. For the stick that turns mouse look off
        // unless the player is knocked out, while for the loading screen it permits it.
        return p_element && p_element->GetOrDefault<Drovix::UI::Displayable>().IsVisible;
    }
};

/// Converts the thresholds for touches to pixels of this screen.
class TouchScreenDpiSetter final : public Views::ObjectView<GameEntity> {
    void OnStart() override { Touches::Settings.ReferenceDpi = static_cast<int32_t>(Engine::Screen::Dpi()); }
};

struct TouchRay {
    // A mask of -1 has all bits set, so every layer is hit unless the settings narrow it.
    LayerMask Layers{-1};
    float CheckDistance = 4;
};
FIELDS(TouchRay, Layers, CheckDistance)

class TouchEventsDispatcher final : public Engine::ComponentWith<TouchRay, Views::ObjectView<GameEntity>> {
    void Initialize() override {
        Listen(Touches::OnFingerDown, &ITouchDown::FingerDown);
        Listen(Touches::OnFingerSet, &ITouchSet::FingerSet);
        Listen(Touches::OnFingerUp, &ITouchUp::FingerUp);
        Listen(Touches::OnFingerTap, &ITouchTap::FingerTap);
        Listen(Touches::OnFingerHeldDown, &ITouchHeldDown::FingerHeldDown);
        Listen(Touches::OnFingerHeldSet, &ITouchHeldSet::FingerHeldSet);
        Listen(Touches::OnFingerHeldUp, &ITouchHeldUp::FingerHeldUp);
    }

    // TReceiver is deduced from the method that is passed, so each event reaches just the
    // components with the matching interface. The callback uses this view, and its subscription is
    // therefore handed to WhileLinked.
    template <class TReceiver>
    void Listen(JAction<Finger&>& p_event, bool (TReceiver::*p_tell)(const WorldTouch&)) {
        WhileLinked(p_event.Subscribe([this, p_tell](Finger& p_finger) { Dispatch(p_finger, p_tell); }));
    }

    template <class TReceiver>
    void Dispatch(Finger& p_finger, bool (TReceiver::*p_tell)(const WorldTouch&)) {
        const Engine::Camera* camera = Cameras::PlayerCamera::Instance.Get();
        if (!camera || p_finger.Kind == Engine::EFingerKind::Key || p_finger.IsOverGui()) return;
        const auto [origin, direction] = camera->ScreenRay(p_finger.Position);
        const GameEntity* player = LocalPlayerOf(Role().game);
        bool isFirst = true;
        // isFirst depends on the hits coming nearest first.
        for (const Engine::Hit& hit :
             DrovPhysics(Role()).RaycastAll(origin, direction, Get().CheckDistance, {Get().Layers})) {
            const Engine::Object& object = hit.Collider->Owner();
            // The local player's own body is skipped before isFirst is cleared. With the hits
            // body, door and wall, the door is told IsFirstHit true and the wall false.
            if (player && Views::EntityBehind<GameEntity>(object) == player) continue;
            // Every receiver is told, even after another one has returned true. The flag is only
            // set here and never cleared, so a later false can't give the finger back.
            for (TReceiver* receiver : object.FindAll<TReceiver>())
                if ((receiver->*p_tell)({p_finger, hit, isFirst})) p_finger.IsOverInteractable = true;
            // Also cleared by an object without receivers: a button behind a plain wall is still
            // told, but with IsFirstHit false.
            isFirst = false;
        }
    }
};

}

SCHEDULED(Controls::TouchInputSpawner)
SCHEDULED(Controls::TouchUpdater)
SCHEDULED(Controls::MouseLookSwitch)
LISTED(Controls::AllowGestureAfterThis)
LISTED(Controls::TouchScreenDpiSetter)
LISTED(Controls::TouchEventsDispatcher)
