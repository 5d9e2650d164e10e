// Copies of object templates that are parked instead of destroyed, for what comes and goes often. Main thread only.
//
//     Engine::Object& flash = SimplePool::Spawn(template, position, rotation);
//     SimplePool::Despawn(flash, 0.5f);
#pragma once
#include "engine/Object.h"

namespace Drovix::SimplePool {

/// At that place in the world and active; the caller may move it below another object. Its size is the template's.
Engine::Object& Spawn(const Engine::Object& p_template, Vector3 p_position, Quaternion p_rotation);
/// Where the template is.
Engine::Object& Spawn(const Engine::Object& p_template);
/// Below that object, without a pose of its own.
Engine::Object& Spawn(const Engine::Object& p_template, Engine::Object& p_parent);
/// The same by a component of the template; gives that of the copy.
template <std::derived_from<Engine::Component> T>
T& Spawn(const T& p_template) {
    return *Spawn(p_template.Owner()).template Find<T>();
}

/// Parks it, or destroys it when it didn't come from a pool or its pool is gone. Nothing happens to what is parked or
/// destroyed already.
void Despawn(Engine::Ref<Engine::Object> p_object);
/// After that much game time, unless it was despawned meanwhile.
void Despawn(Engine::Ref<Engine::Object> p_object, float p_delay);

/// Makes that many in advance.
void Preload(const Engine::Object& p_template, int p_count = 1);

/// Ends the pool of a template with all that is parked there. Active copies stay, unless they are to go, too.
void Destroy(const Engine::Object& p_template, bool p_destroyActiveOnes = false);

}
