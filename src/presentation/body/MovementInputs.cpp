// Right before each tick, the values of the stick and of the finger that looks around become inputs. Both are averages
// of the last ticks.
#include <algorithm>
#include <cmath>

#include "core/collections/Average.h"
#include "core/components/Components.h"
#include "core/components/TransformComponents.h"
#include "core/loop/GameUpdate.h"
#include "core/systems/Scheduled.h"
#include "data/body/Cameras.h"
#include "data/body/Controls.h"
#include "data/body/Players.h"
#include "data/net/Commands.h"
#include "data/net/MovementForms.h"
#include "gameplay/body/TransformsUtil.h"
#include "net/inputs/InputService.h"
#include "presentation/body/Looking.h"
#include "presentation/touch/TouchReceivers.h"

namespace Drovix::Controls {

template <class TBuffer>
static Collections::Historic<Vector2>& BufferOf(GameEntity& p_player, Times::Duration p_duration) {
    const int32_t size = std::max(p_duration.Ticks, 1);
    if (!p_player.Has<TBuffer>() || p_player.Get<TBuffer>().Buffer->Size() != size)
        p_player.Replace<TBuffer>({std::make_shared<Collections::Historic<Vector2>>(size)});
    return *p_player.Get<TBuffer>().Buffer;
}

template <class TBuffer>
static Vector2 Smoothed(GameEntity& p_player, Vector2 p_value, Times::Duration p_over) {
    auto& values = BufferOf<TBuffer>(p_player, p_over);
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

static bool IsLookingAround(GameContext& p_game) {
    const auto* camera = p_game.TryUnique<Cameras::CurrentCamera>();
    return !camera || camera->Value == Cameras::ECameraType::Fps;
}

/// The part of the swipe that can turn the player. The head stops at its limit, and what the hand does beyond is
/// forgotten, so that the way back begins at once.
static Vector2 Possible(GameContext& p_game, const GameEntity& p_player, Vector2 p_swipe) {
    // A little less than the limit: a head that rounding puts beyond it would not turn at all.
    constexpr float MOST = Transforms::MAX_PITCH - 0.01f;
    const auto turn = ControlsUtility::TryGetSwipeRotations(p_player, p_swipe);
    const GameEntity* head = p_game.Find<Indices::PlayerHead>(p_player.Get<Id>().Value);
    if (!turn || turn->Pitch == 0 || !head || !head->Has<Transforms::Rotation>()) return p_swipe;
    const float pitch =
        Transforms::TransformsUtil::ClampAngle180(head->Get<Transforms::Rotation>().Value.EulerAngles().X);
    const float left = turn->Pitch > 0 ? std::max(MOST - pitch, 0.f) : std::max(MOST + pitch, 0.f);
    return {p_swipe.X, p_swipe.Y * std::min(left / std::abs(turn->Pitch), 1.f)};
}

ControlsUtility::SwipeRotations ComingTurn(Contexts& p_role, const GameEntity& p_player) {
    const auto* settings = p_player.TryGet<MovedBySwipe>();
    if (!settings || !IsLookingAround(p_role.game)) return {};
    Vector2 sum = ComingSwipe();
    int32_t count = 1;
    if (const auto* buffer = p_player.TryGet<SwipeBuffer>()) {
        // The older swipes turn the player evenly until the next tick.
        count = std::min(buffer->Buffer->Count() + 1, buffer->Buffer->Size());
        for (int32_t age = 0; age < count - 1; ++age)
            sum += buffer->Buffer->Get(age) * GameUpdate::Instance()->ShownShare();
    }
    const Vector2 swipe = sum / static_cast<float>(count) + p_role.State<Looking>().Rest;
    if (swipe.Length() < settings->SwipeThreshold) return {};
    return ControlsUtility::TryGetSwipeRotations(p_player, Possible(p_role.game, p_player, swipe))
        .value_or(ControlsUtility::SwipeRotations{});
}

/// Nobody has to turn more than half around: a longer turn ends where a shorter one to the other side ends.
static Vector2 Shortest(const GameEntity& p_player, Vector2 p_swipe) {
    const auto turn = ControlsUtility::TryGetSwipeRotations(p_player, p_swipe);
    if (!turn || std::abs(turn->Yaw) <= 180) return p_swipe;
    return {p_swipe.X * std::remainder(turn->Yaw, 360.f) / turn->Yaw, p_swipe.Y};
}

struct SwipeCreator : DrovSystem {
    /// The server takes eight turns for one tick, and the aim assist may add one of them.
    static constexpr int MOST_PARTS = 7;
    static constexpr auto Whom = AllOf<Players::LocalPlayer, MovedBySwipe>();

    void Update(GameEntity& p_player) {
        Looking& looking = Role().State<Looking>();
        if (!IsLookingAround(Game())) {
            // Otherwise a turn that an emote or a cinematic has cut off would go on after it.
            looking.Rest = {};
            p_player.TryRemove<SwipeBuffer>();
            return;
        }
        const MovedBySwipe settings = p_player.Get<MovedBySwipe>();
        Vector2 swipe = Smoothed<SwipeBuffer>(p_player, FreeFingerSwipe(), settings.SmoothDuration) +
                        std::exchange(looking.Rest, {});
        swipe = Shortest(p_player, Possible(Game(), p_player, swipe));
        if (swipe == Vector2{} || swipe.Length() < settings.SwipeThreshold) return;

        // A quick turn is longer than one input can say.
        const int parts = static_cast<int>(std::ceil(std::max(std::abs(swipe.X), std::abs(swipe.Y)) / MAX_SWIPE));
        const Vector2 part = swipe / static_cast<float>(parts);
        for (int i = 0; i < std::min(parts, MOST_PARTS); ++i) Send(p_player, looking, part);
        looking.Rest = part * static_cast<float>(std::max(parts - MOST_PARTS, 0));
    }

private:
    void Send(const GameEntity& p_player, Looking& p_looking, Vector2 p_swipe) {
        CreateInput<Swipe>(Role(), {p_swipe, true});
        const auto turn = ControlsUtility::TryGetSwipeRotations(p_player, p_swipe);
        if (!turn) return;
        p_looking.ByTicks.Pitch += turn->Pitch;
        p_looking.ByTicks.Yaw += turn->Yaw;
    }
};

}

SCHEDULED(Controls::JoystickPositionCreator)
SCHEDULED(Controls::SwipeCreator)
