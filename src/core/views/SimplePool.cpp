/*
 * Reuses copies of a template: Spawn takes a parked copy or has the template's Pool make one, and
 * Despawn switches it off and parks it again. g_pools finds the Pool by the template's address,
 * and the PoolMember on a copy leads back to its Pool. The flag and the counter in PoolMember keep
 * a copy from being parked twice, and a delayed despawn from ending a later use. Copies that
 * outlive their pool are destroyed by their next Despawn.
 */
#include "core/views/SimplePool.h"

#include <algorithm>
#include <unordered_map>

#include "engine/Routine.h"
#include "engine/ui/RectTransform.h"

namespace Drovix::SimplePool {
namespace {

using Engine::Object;
using Engine::Ref;

/// The pool of one template. It is a component of the object below which the copies are parked, and ends with that
/// object.
class Pool final : public Engine::Component {
public:
    explicit Pool(const Object& p_template) : m_template(p_template) {}

    bool IsOf(const Object& p_template) const { return m_template.IsTo(p_template); }
    const std::vector<Ref<Object>>& All() const { return m_all; }

    /// Null when none is parked.
    Object* Take() {
        // A parked copy may have been destroyed by somebody else, so dead references are dropped
        // until a live one turns up.
        while (!m_parked.empty()) {
            const Ref<Object> object = m_parked.back();
            m_parked.pop_back();
            if (object) return object.Get();
        }
        return nullptr;
    }
    Object& Make(Object& p_parent, EParentingMode p_mode);
    void Park(Object& p_object) {
        p_object.SetActive(false);
        p_object.SetParent(&Owner(), EParentingMode::Reset);
        m_parked.emplace_back(p_object);
    }

private:
    const Ref<const Object> m_template;
    int32_t m_nextId = 1;
    std::vector<Ref<Object>> m_parked;
    std::vector<Ref<Object>> m_all;
};

/// Stands on every object that a pool has made.
struct PoolMember final : Engine::Component {
    explicit PoolMember(Pool& p_pool) : MyPool(p_pool) {}

    const Ref<Pool> MyPool;
    bool IsParked = false;
    uint32_t Spawns = 0;  ///< tells one use of the object from the next
};

Object& Pool::Make(Object& p_parent, EParentingMode p_mode) {
    Object& object = m_template->Clone(&p_parent, m_template->Name() + " (" + std::to_string(m_nextId++) + ")", p_mode);
    object.Add<PoolMember>(*this);
    // Dead references are removed only when the list would have to grow. With 4 entries at
    // capacity 4, one of them dead, 3 remain and the new one fits without a reallocation.
    if (m_all.size() == m_all.capacity()) std::erase_if(m_all, [](const Ref<Object>& p_made) { return !p_made; });
    m_all.emplace_back(object);
    return object;
}

Ref<Object> g_poolsParent;
std::unordered_map<const Object*, Ref<Pool>> g_pools;

Pool* FindPool(const Object& p_template) {
    const auto found = g_pools.find(&p_template);
    // Another template may have been at that address.
    return found != g_pools.end() && found->second && found->second->IsOf(p_template) ? found->second.Get() : nullptr;
}

Pool& GetPool(const Object& p_template) {
    if (Pool* pool = FindPool(p_template)) return *pool;
    if (!g_poolsParent) {
        g_poolsParent = Object::Create("[ POOLS ]");
        g_poolsParent->KeepAcrossScenes();
    }
    Object& parent = Object::Create("[POOL] " + p_template.Name());
    parent.SetParent(g_poolsParent.Get());
    Pool& pool = parent.Add<Pool>(p_template);
    g_pools[&p_template] = pool;
    return pool;
}

// Expects a copy from Pool::Make, since the PoolMember is used without a check. The new count
// makes delayed despawns of the former use void.
Object& Activate(Object& p_object) {
    auto* member = p_object.Find<PoolMember>();
    member->IsParked = false;
    ++member->Spawns;
    p_object.SetActive(true);
    return p_object;
}

uint32_t SpawnsOf(const Object& p_object) {
    const auto* member = p_object.Find<PoolMember>();
    return member ? member->Spawns : 0;
}

// The object is taken by value because the routine goes on after its caller has returned. If the
// count was 3 and the copy has been reused since, it is 4 and nothing happens; a copy that is
// parked but not reused still has 3, and Despawn ignores it.
Engine::Routine DespawnLater(Ref<Object> p_object, float p_delay) {
    const uint32_t spawns = SpawnsOf(*p_object);
    co_await Engine::Seconds(p_delay);
    if (p_object && SpawnsOf(*p_object) == spawns) Despawn(p_object);
}

}

Object& Spawn(const Object& p_template, Vector3 p_position, Quaternion p_rotation) {
    Pool& pool = GetPool(p_template);
    Object* object = pool.Take();
    if (!object) object = &pool.Make(pool.Owner(), EParentingMode::KeepLocalValues);
    object->SetLocalScale(p_template.LocalScale());
    object->SetWorldPosition(p_position);
    object->SetWorldRotation(p_rotation);
    return Activate(*object);
}

Object& Spawn(const Object& p_template) {
    return Spawn(p_template, p_template.WorldPosition(), p_template.WorldRotation());
}

Object& Spawn(const Object& p_template, Object& p_parent) {
    Pool& pool = GetPool(p_template);
    Object* object = pool.Take();
    if (!object) return Activate(pool.Make(p_parent, EParentingMode::Reset));
    object->SetParent(&p_parent, EParentingMode::Reset);
    // An element of the interface must not be set to 0: it would take that for a move away from the place that its
    // layout gives it.
    if (auto* rect = object->Find<Engine::RectTransform>()) rect->Set(p_template.Find<Engine::RectTransform>()->Get());
    return Activate(*object);
}

void Despawn(Ref<Object> p_object) {
    if (!p_object) return;
    // IsParked is set before Park runs, so a repeated call, even one made during Park, can't list
    // the copy twice.
    auto* member = p_object->Find<PoolMember>();
    if (!member || !member->MyPool)
        p_object->Destroy();
    else if (!std::exchange(member->IsParked, true))
        member->MyPool->Park(*p_object);
}

void Despawn(Ref<Object> p_object, float p_delay) {
    if (p_object) Engine::LetRun(DespawnLater(p_object, p_delay));
}

// All copies are taken before the first is parked; otherwise each Spawn would get the same one
// back. Parked copies count: with 2 there and p_count 3, only 1 is made.
void Preload(const Object& p_template, int p_count) {
    std::vector<Ref<Object>> objects;
    for (int i = 0; i < p_count; ++i) objects.emplace_back(Spawn(p_template));
    for (const Ref<Object>& object : objects) Despawn(object);
}

void Destroy(const Object& p_template, bool p_destroyActiveOnes) {
    Pool* pool = FindPool(p_template);
    if (!pool) return;
    Object& parent = pool->Owner();
    // Runs over a copy of the list, because hooks may make further copies meanwhile. Active copies
    // still below the pool's object are moved out, as they would go with it.
    for (const Ref<Object>& object : std::vector<Ref<Object>>(pool->All())) {
        if (!object || object->Find<PoolMember>()->IsParked) continue;
        if (p_destroyActiveOnes)
            object->Destroy();
        else if (object->IsBelow(parent))
            object->SetParent(nullptr);
    }
    g_pools.erase(&p_template);
    parent.Destroy();
    if (g_poolsParent->Children().empty()) g_poolsParent->Destroy();
}

}
