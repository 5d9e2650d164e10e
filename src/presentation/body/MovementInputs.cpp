// In each tick, the values of the stick and of the finger that looks around are sent as inputs. Both are averages of
// the last ticks.
#include <algorithm>

#include "core/collections/Average.h"
#include "core/math/Vectors.h"
#include "core/systems/Scheduled.h"
#include "data/body/Cameras.h"
#include "data/body/Controls.h"
#include "data/body/Players.h"
#include "data/net/Commands.h"
#include "data/net/MovementForms.h"
#include "net/inputs/InputService.h"
#include "presentation/touch/TouchReceivers.h"

namespace Drovix::Controls {

template <class TBuffer>
static Vector2 Smoothed(GameEntity& p_player, Vector2 p_value, Times::Duration p_over) {
    const int32_t size = std::max(p_over.Ticks, 1);
    if (!p_player.Has<TBuffer>() || p_player.Get<TBuffer>().Buffer->Size() != size)
        p_player.Replace<TBuffer>({std::make_shared<Collections::Historic<Vector2>>(size)});
    auto& values = *p_player.Get<TBuffer>().Buffer;
    values.Push(p_value);
    return Collections::Average(values);
}

struct JoystickPositionCreator : DrovSystem {
    static constexpr auto Whom = AllOf<Players::LocalPlayer, MovedByJoystick>().NoneOf<Frozen>();

    bool IsReady() { return UI().HasUnique<UI::Joystick>(); }

    void Update(GameEntity& p_player) {
        const Vector2 stick = Smoothed<JoystickBuffer>(p_player, UI().Unique<UI::Joystick>().Values,
                                                       p_player.Get<MovedByJoystick>().SmoothDuration);
        if (stick.Length() >= 0.001f) CreateInput<JoystickPosition>(Role(), {stick});
    }
};

struct SwipeCreator : DrovSystem {
    static constexpr Vector2 LONGEST{MAX_SWIPE, MAX_SWIPE};
    static constexpr auto Whom = AllOf<Players::LocalPlayer, MovedBySwipe>();

    bool IsReady() {
        const auto* camera = Game().TryUnique<Cameras::CurrentCamera>();
        return !camera || camera->Value == Cameras::ECameraType::Fps;
    }

    void Update(GameEntity& p_player) {
        const MovedBySwipe settings = p_player.Get<MovedBySwipe>();
        const Vector2 swipe = Smoothed<SwipeBuffer>(p_player, Vector2Util::Clamp(FreeFingerSwipe(), -LONGEST, LONGEST),
                                                    settings.SmoothDuration);
        if (swipe != Vector2{} && swipe.Length() >= settings.SwipeThreshold) CreateInput<Swipe>(Role(), {swipe, true});
    }
};

}

SCHEDULED(Controls::JoystickPositionCreator)
SCHEDULED(Controls::SwipeCreator)
