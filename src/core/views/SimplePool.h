// Copies of object templates that are parked instead of destroyed, for objects that come and go often. Main thread
// only.
//
//     Engine::Object& flash = SimplePool::Spawn(template, position, rotation);
//     SimplePool::Despawn(flash, 0.5f);
#pragma once
#include <utility>

#include "engine/Object.h"

namespace Drovix::SimplePool {

/// The copy is active and at that place in the world. The caller may move it below another object. It has the
/// template's size.
Engine::Object& Spawn(const Engine::Object& p_template, Vector3 p_position, Quaternion p_rotation);
/// Puts the copy where the template is.
Engine::Object& Spawn(const Engine::Object& p_template);
/// Puts the copy below that object, without a pose of its own.
Engine::Object& Spawn(const Engine::Object& p_template, Engine::Object& p_parent);
/// The same for a component of the template. Returns that component of the copy.
template <std::derived_from<Engine::Component> T>
T& Spawn(const T& p_template) {
    return *Spawn(p_template.Owner()).template Find<T>();
}

/// Parks the object. Destroys it if it didn't come from a pool, or if its pool is gone. Does nothing if it is parked or
/// destroyed already.
void Despawn(Engine::Ref<Engine::Object> p_object);
/// Does so after p_delay seconds of game time, unless the object was despawned meanwhile.
void Despawn(Engine::Ref<Engine::Object> p_object, float p_delay);

/// An object that belongs to a view, and goes with it. It may come from a pool or not.
///
///     Views::UntilUnlinked<SimplePool::KeptObject> m_stars{*this};
class KeptObject {
public:
    KeptObject() = default;
    KeptObject(Engine::Object* p_object) : m_object(p_object) {}
    KeptObject(KeptObject&& p_other) noexcept : m_object(std::exchange(p_other.m_object, {})) {}
    KeptObject& operator=(KeptObject&& p_other) noexcept {
        End();
        m_object = std::exchange(p_other.m_object, {});
        return *this;
    }
    ~KeptObject() { End(); }

    void End() { Despawn(std::exchange(m_object, {})); }

    explicit operator bool() const { return static_cast<bool>(m_object); }
    Engine::Object* operator->() const { return &*m_object; }

private:
    Engine::Ref<Engine::Object> m_object;
};

/// Makes and parks p_count copies in advance.
void Preload(const Engine::Object& p_template, int p_count = 1);

/// Ends the pool of a template, and destroys the parked copies. Active copies stay, unless p_destroyActiveOnes is true.
void Destroy(const Engine::Object& p_template, bool p_destroyActiveOnes = false);

}
