// The ready-made tweens. Each is bound to the object that it moves.
#pragma once
#include "engine/tweens/Tween.h"

namespace Drovix::Engine {

class AGraphic;
class CanvasGroup;
class Image;
class RectTransform;

enum class EAxis : uint8_t { X, Y, Z };

/// Moves any value of a component that has a getter and a setter: TweenOf(slider, &Slider::Value, &Slider::SetValue,
/// 1.0f, 2).
template <class T, std::derived_from<Component> TComponent>
Tween TweenOf(TComponent& p_of, auto p_get, auto p_set, T p_end, float p_seconds) {
    return Tween::Of<T>([&p_of, p_get] { return std::invoke(p_get, p_of); },
                        [&p_of, p_set](T p_value) { std::invoke(p_set, p_of, p_value); }, p_end, p_seconds)
        .BoundTo(p_of.Owner());
}

Tween TweenScale(Object& p_object, Vector3 p_end, float p_seconds);
Tween TweenLocalRotation(Object& p_object, Quaternion p_end, float p_seconds);  ///< the shorter way
Tween TweenLocalPosition(Object& p_object, Vector3 p_end, float p_seconds);
Tween TweenWorldPosition(Object& p_object, Vector3 p_end, float p_seconds);
Tween TweenLocalPosition(Object& p_object, EAxis p_axis, float p_end, float p_seconds);
Tween TweenWorldPosition(Object& p_object, EAxis p_axis, float p_end, float p_seconds);
/// Moves the object to a place in the world, in one arc of that height.
Tween TweenJump(Object& p_object, Vector3 p_end, float p_height, float p_seconds);

// The next tweens swing around the present value, and end on it. p_vibrato is the number of swings a second;
// p_elasticity, from 0 to 1, is how far they swing to the other side.
Tween PunchScale(Object& p_object, Vector3 p_punch, float p_seconds, int p_vibrato = 10, float p_elasticity = 1);
Tween PunchRotation(Object& p_object, Vector3 p_degrees, float p_seconds, int p_vibrato = 10, float p_elasticity = 1);
/// The swings fade out. p_randomness, from 0 to 180, makes them uneven.
Tween ShakeRotation(Object& p_object, Vector3 p_degrees, float p_seconds, int p_vibrato = 10, float p_randomness = 90);

Tween TweenAlpha(CanvasGroup& p_group, float p_end, float p_seconds);
Tween TweenAlpha(AGraphic& p_graphic, float p_end, float p_seconds);
Tween TweenColor(AGraphic& p_graphic, Color p_end, float p_seconds);
Tween TweenFill(Image& p_image, float p_end, float p_seconds);
Tween TweenAnchoredPosition(RectTransform& p_rect, Vector2 p_end, float p_seconds);
Tween TweenAnchoredPosition(RectTransform& p_rect, EAxis p_axis, float p_end, float p_seconds);

}
