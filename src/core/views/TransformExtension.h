// Changes one axis of an object's pose and keeps the other two: SetLocalPosition(door, &Vector3::Y, 2).
#pragma once
#include "engine/Object.h"

namespace Drovix::TransformExtension {

// Works on its own copy of the vector, so the caller's stays as it was: With({1, 2, 3},
// &Vector3::Y, 5) gives {1, 5, 3}.
constexpr Vector3 With(Vector3 p_vector, float Vector3::*p_axis, float p_value) {
    p_vector.*p_axis = p_value;
    return p_vector;
}

inline void SetPosition(Engine::Object& p_object, float Vector3::*p_axis, float p_value) {
    p_object.SetWorldPosition(With(p_object.WorldPosition(), p_axis, p_value));
}
inline void SetLocalPosition(Engine::Object& p_object, float Vector3::*p_axis, float p_value) {
    p_object.SetLocalPosition(With(p_object.LocalPosition(), p_axis, p_value));
}
// The other two angles are read back from the quaternion. One rotation has several sets of Euler
// angles, so they may differ from the numbers that were last set.
inline void SetEulerAngles(Engine::Object& p_object, float Vector3::*p_axis, float p_value) {
    p_object.SetWorldRotation(Quaternion::FromEuler(With(p_object.WorldRotation().EulerAngles(), p_axis, p_value)));
}
inline void SetLocalEulerAngles(Engine::Object& p_object, float Vector3::*p_axis, float p_value) {
    p_object.SetLocalRotation(Quaternion::FromEuler(With(p_object.LocalRotation().EulerAngles(), p_axis, p_value)));
}

}
