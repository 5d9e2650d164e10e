/*
 * Builds ready-made tweens from the getters and setters of objects and components. A tween moves a
 * whole value, one number of a value, or swings around the value found at its beginning. The
 * functions inside hold plain references, so each tween is bound to the object, or to the owner of
 * the component, and stops before it would call them on a destroyed one. Punches and shakes share
 * a table of turning points, worked out when the tween is made.
 */
#include "engine/tweens/Tweens.h"

#include <algorithm>
#include <random>

#include "engine/ui/Canvas.h"
#include "engine/ui/Image.h"

namespace Drovix::Engine {
namespace {

template <class T>
Tween OfObject(Object& p_object, T (Object::*p_get)() const, void (Object::*p_set)(T), T p_end, float p_seconds) {
    // The bound functions keep only a pointer to the object, which is why BoundTo is needed here.
    return Tween::Of<T>(std::bind_front(p_get, &p_object), std::bind_front(p_set, &p_object), p_end, p_seconds)
        .BoundTo(p_object);
}

/// Moves one number of a value.
template <class TOwner, class T>
Tween OfMember(TOwner& p_owner, auto p_get, auto p_set, float T::*p_member, float p_end, float p_seconds) {
    // Reads the whole value anew at each step and replaces one number, so tweens of X and Y can
    // run on the same position together. The caller has to bind the result, since the owner may be
    // an object or a component.
    const auto set = [=, &p_owner](float p_number) {
        T value = std::invoke(p_get, p_owner);
        value.*p_member = p_number;
        std::invoke(p_set, p_owner, value);
    };
    return Tween::Of<float>([=, &p_owner] { return std::invoke(p_get, p_owner).*p_member; }, set, p_end, p_seconds);
}

float Vector3::*MemberOf(EAxis p_axis) {
    return p_axis == EAxis::X ? &Vector3::X : p_axis == EAxis::Y ? &Vector3::Y : &Vector3::Z;
}

/// Shows a movement around a value, which is taken when the tween begins.
template <class T>
struct Around final : ATweened {
    Around(std::function<T()> p_get, std::function<void(T, float)> p_show)
        : Get(std::move(p_get)), ShowFrom(std::move(p_show)) {}
    // Runs once for a tween, so loops and restarts move around the same value and don't drift.
    void Begin() override { Start = Get(); }
    void Show(float p_way) override { ShowFrom(Start, p_way); }

    std::function<T()> Get;
    std::function<void(T, float)> ShowFrom;
    T Start;
};

// Tween::From throws on such a tween, because it holds no TweenedValue. The start is always what
// the getter returns.
template <class T>
Tween TweenAround(Object& p_object, T (Object::*p_get)() const, auto p_show, float p_seconds) {
    return Tween(std::make_unique<Around<T>>(std::bind_front(p_get, &p_object), p_show), p_seconds).BoundTo(p_object);
}

/// Turning points of a swing, from rest to rest: to and fro, each smaller than the one before.
struct Swings {
    Swings(float p_seconds, int p_vibrato, float p_elasticity) {
        // At least 2 points are added, so that there is one way out and one way back.
        const int count = std::clamp(static_cast<int>(static_cast<float>(p_vibrato) * p_seconds), 2, 1000);
        for (int i = 0; i < count; ++i) {
            // The reach falls evenly to 0 at the last point. With 10 swings a second over 0.5
            // seconds, count is 5 and the points are 0, 1, -0.6, 0.4, -0.2, 0. An elasticity of
            // 0.5 halves the negative ones to -0.3 and -0.1.
            const float reach = 1 - static_cast<float>(i + 1) / static_cast<float>(count);
            Points.push_back(i == 0 ? 1 : i % 2 == 0 ? reach : -reach * Clamp(p_elasticity, 0, 1));
        }
    }
    // p_way must lie from 0 to 1. The tweens that use this are made with linear easing, which
    // keeps it there.
    float At(float p_way) const {
        const float place = p_way * static_cast<float>(Points.size() - 1);
        // Without the limit, p_way 1 would read beyond the last point. With 6 points, place is 5
        // and from becomes 4, so the last stretch is shown at its end.
        const size_t from = std::min(static_cast<size_t>(place), Points.size() - 2);
        return Lerp(Points[from], Points[from + 1], Eased(EEase::OutQuad, place - static_cast<float>(from)));
    }
    // Begins with the rest position, before the constructor adds the turning points.
    std::vector<float> Points{0};
};

Tween SwingRotation(Object& p_object, Vector3 p_degrees, float p_seconds, const Swings& p_swings) {
    // The lambda holds its own copy of the swings, because p_swings may be a temporary of the
    // caller. Each step turns from the start rotation and not from the present one, so errors
    // don't add up.
    const auto show = [=, &p_object](Quaternion p_start, float p_way) {
        p_object.SetLocalRotation(p_start * Quaternion::FromEuler(p_degrees * p_swings.At(p_way)));
    };
    // Linear, because Swings::At already eases each stretch between two points.
    return TweenAround(p_object, &Object::LocalRotation, show, p_seconds).Ease(EEase::Linear);
}

}

Tween TweenScale(Object& p_object, Vector3 p_end, float p_seconds) {
    return OfObject(p_object, &Object::LocalScale, &Object::SetLocalScale, p_end, p_seconds);
}

Tween TweenLocalRotation(Object& p_object, Quaternion p_end, float p_seconds) {
    return OfObject(p_object, &Object::LocalRotation, &Object::SetLocalRotation, p_end, p_seconds);
}

Tween TweenLocalPosition(Object& p_object, Vector3 p_end, float p_seconds) {
    return OfObject(p_object, &Object::LocalPosition, &Object::SetLocalPosition, p_end, p_seconds);
}

Tween TweenWorldPosition(Object& p_object, Vector3 p_end, float p_seconds) {
    return OfObject(p_object, &Object::WorldPosition, &Object::SetWorldPosition, p_end, p_seconds);
}

Tween TweenLocalPosition(Object& p_object, EAxis p_axis, float p_end, float p_seconds) {
    // The other two axes stay free for other code or tweens, as only this one is replaced.
    return OfMember(p_object, &Object::LocalPosition, &Object::SetLocalPosition, MemberOf(p_axis), p_end, p_seconds)
        .BoundTo(p_object);
}

Tween TweenWorldPosition(Object& p_object, EAxis p_axis, float p_end, float p_seconds) {
    return OfMember(p_object, &Object::WorldPosition, &Object::SetWorldPosition, MemberOf(p_axis), p_end, p_seconds)
        .BoundTo(p_object);
}

Tween TweenJump(Object& p_object, Vector3 p_end, float p_height, float p_seconds) {
    const auto show = [=, &p_object](Vector3 p_start, float p_way) {
        // The added height is 0 at both ends and greatest halfway: 4 * p_height * 0.5 * 0.5 is
        // p_height, and a quarter of the way gives 0.75 of it. The jump therefore lands exactly on
        // p_end.
        p_object.SetWorldPosition(Between(p_start, p_end, p_way) + UP * (4 * p_height * p_way * (1 - p_way)));
    };
    return TweenAround(p_object, &Object::WorldPosition, show, p_seconds).Ease(EEase::Linear);
}

Tween PunchScale(Object& p_object, Vector3 p_punch, float p_seconds, int p_vibrato, float p_elasticity) {
    const auto show = [=, &p_object, swings = Swings(p_seconds, p_vibrato, p_elasticity)](Vector3 p_start,
                                                                                          float p_way) {
        // With a scale of 1, a punch of 0.2 and turning points 1, -0.6, 0.4, the scale goes to
        // 1.2, 0.88 and 1.08, and at last back to 1.
        p_object.SetLocalScale(p_start + p_punch * swings.At(p_way));
    };
    return TweenAround(p_object, &Object::LocalScale, show, p_seconds).Ease(EEase::Linear);
}

Tween PunchRotation(Object& p_object, Vector3 p_degrees, float p_seconds, int p_vibrato, float p_elasticity) {
    return SwingRotation(p_object, p_degrees, p_seconds, Swings(p_seconds, p_vibrato, p_elasticity));
}

Tween ShakeRotation(Object& p_object, Vector3 p_degrees, float p_seconds, int p_vibrato, float p_randomness) {
    // Shared by all shakes and started with the default seed, so each run of the program draws the
    // same numbers.
    static std::minstd_rand random;
    // A randomness of 90 gives a loss of up to 0.5, so each swing keeps between half and all of
    // its reach. At 0 nothing is lost.
    std::uniform_real_distribution<float> loss(0, Clamp(p_randomness / 180, 0, 1));
    Swings swings(p_seconds, p_vibrato, 1);
    // The first and last points are 0 and stay so, which keeps the shake starting and ending at
    // rest. The points are drawn once, so a restart repeats the same shake.
    for (float& point : swings.Points) point *= 1 - loss(random);
    return SwingRotation(p_object, p_degrees, p_seconds, swings);
}

Tween TweenAlpha(CanvasGroup& p_group, float p_end, float p_seconds) {
    // SetAlpha clamps to the range from 0 to 1, so an easing that goes beyond its end is cut off
    // there.
    return TweenOf(p_group, &CanvasGroup::Alpha, &CanvasGroup::SetAlpha, p_end, p_seconds);
}

Tween TweenAlpha(AGraphic& p_graphic, float p_end, float p_seconds) {
    // Moves only the opacity and leaves the rest of the colour as it is at each step. TweenColor
    // writes the opacity too, so of two such tweens on one graphic the later step decides.
    return OfMember(p_graphic, &AGraphic::GetColor, &AGraphic::SetColor, &Color::A, p_end, p_seconds)
        .BoundTo(p_graphic.Owner());
}

Tween TweenColor(AGraphic& p_graphic, Color p_end, float p_seconds) {
    return TweenOf(p_graphic, &AGraphic::GetColor, &AGraphic::SetColor, p_end, p_seconds);
}

Tween TweenFill(Image& p_image, float p_end, float p_seconds) {
    return TweenOf(p_image, &Image::FillAmount, &Image::SetFillAmount, p_end, p_seconds);
}

Tween TweenAnchoredPosition(RectTransform& p_rect, Vector2 p_end, float p_seconds) {
    return TweenOf(p_rect, &RectTransform::AnchoredPosition, &RectTransform::SetAnchoredPosition, p_end, p_seconds);
}

Tween TweenAnchoredPosition(RectTransform& p_rect, EAxis p_axis, float p_end, float p_seconds) {
    // Each axis other than X selects Y here.
    return OfMember(p_rect, &RectTransform::AnchoredPosition, &RectTransform::SetAnchoredPosition,
                    p_axis == EAxis::X ? &Vector2::X : &Vector2::Y, p_end, p_seconds)
        .BoundTo(p_rect.Owner());
}

}
