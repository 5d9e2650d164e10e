/*
 * Owns all scenes and objects, calls the hooks of their components, and frees what was destroyed.
 * A new component waits in m_unstarted and stands in the lists of the frame hooks; StartAndUpdate
 * first starts those that wait, then updates. Destruction has two steps: MarkDestroyed only marks
 * a tree and queues it, and RemoveDestroyed later runs the last hooks, clears the lists and frees
 * the memory. So a pointer to an object stays valid between the two. The memory of objects comes
 * from a list of free pieces.
 */
#include "engine/ObjectTable.h"

#include <algorithm>
#include <bitset>
#include <typeinfo>

#include "engine/Failure.h"
#include "engine/Loop.h"
#include "engine/RareUpdates.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Contact.h"
#include "engine/physics/RigidBody.h"

namespace Drovix::Engine {

// Hooks may add components and objects at any time: the loops below count by index, and look at the size each time.

ObjectTable::ObjectTable() {
    // The order counts: Scene::Default and Scene::Templates find these two by their index.
    Add(std::unique_ptr<Scene>(new Scene("Default", Scene::EPhysics::Own, true)));
    Add(std::unique_ptr<Scene>(new Scene("Templates", Scene::EPhysics::Own, false)));
}

ObjectTable& ObjectTable::Instance() {
    // Never deleted, so code that runs while the program exits still finds the table.
    static ObjectTable& instance = *new ObjectTable;
    return instance;
}

#ifdef __SANITIZE_ADDRESS__
// Each object has its own allocation here, because the sanitizer can't notice the use of a freed
// object whose memory goes back to a pool.
void* ObjectMemory::Take() { return ::operator new(sizeof(Object)); }
void ObjectMemory::operator()(Object* p_object) const { delete p_object; }
#else
// The link lies in the free memory itself, so the list costs nothing.
struct FreeObject {
    FreeObject* Next;
};
static FreeObject* g_freeObjects = nullptr;

// Gives raw memory, in which the caller constructs the object. An empty list is first filled with
// a block of COUNT pieces.
void* ObjectMemory::Take() {
    // Shifted by so much, an object has its flags, children and colliders in two cache lines. A movement tells all
    // objects below, and needs nothing else of them.
    constexpr size_t LINE = 64, OFFSET = 24, COUNT = 256, SIZE = (sizeof(Object) + LINE - 1) / LINE * LINE;
    // SIZE is a multiple of LINE, so each piece has the same shift: an object of 200 bytes would
    // take 256. The additional LINE in the allocation makes room for the shift of the last piece.
    static_assert(OFFSET % alignof(Object) == 0);
    if (!g_freeObjects) {
        auto* block = static_cast<std::byte*>(::operator new(COUNT* SIZE + LINE, std::align_val_t(LINE))) + OFFSET;
        // Counts down, so that the piece with the lowest address is first in the list and new
        // objects follow each other in memory.
        for (size_t i = COUNT; i-- > 0;) g_freeObjects = new (block + i * SIZE) FreeObject{g_freeObjects};
    }
    return std::exchange(g_freeObjects, g_freeObjects->Next);
}

// The link overwrites the object, so the destructor has to run before. Blocks stay allocated, and
// the piece freed last is the next one taken.
void ObjectMemory::operator()(Object* p_object) const {
    p_object->~Object();
    g_freeObjects = new (p_object) FreeObject{g_freeObjects};
}
#endif

Object& ObjectTable::Add(OwnedObject p_object) {
    // The slot is the object's index in m_objects. RemoveDestroyed finds the owning pointer by it,
    // without a search.
    p_object->m_slot = m_objects.size();
    return *m_objects.emplace_back(std::move(p_object));
}

// The scene leaves the list at once but lives on until RemoveDestroyed, because its destroyed
// objects still refer to it. It must be in m_scenes.
void ObjectTable::EndScene(Scene& p_scene) {
    const auto found = std::ranges::find(m_scenes, &p_scene, &std::unique_ptr<Scene>::get);
    m_endedScenes.push_back(std::move(*found));
    m_scenes.erase(found);
}

// Must be called while an exception is handled, because it logs the current one.
void ObjectTable::LogException(const Component& p_component, const char* p_hook) {
    LogFailure(NameOfType(typeid(p_component)) + "::" + p_hook, std::current_exception(), p_component.m_owner);
}

void ObjectTable::RunContact(const Contact& p_contact) {
    const Object& object = p_contact.Own.Owner();
    RunContact(object, p_contact);
    const RigidBody* body = p_contact.Own.Body();
    // The body may belong to another object than the collider, for example one above it. Then both
    // get the contact, but a shared object gets it once.
    if (body && &body->Owner() != &object) RunContact(body->Owner(), p_contact);
}

void ObjectTable::RunContact(const Object& p_object, const Contact& p_contact) {
    for (size_t i = 0; i < p_object.m_components.size(); ++i) {
        Component& component = *p_object.m_components[i];
        // Asked anew before each call, because an earlier hook may have disabled or destroyed this
        // component.
        if (component.m_running && component.m_phase != Component::EPhase::Destroyed)
            Run<const Contact&>(component, "OnContact", &Component::OnContact, p_contact);
    }
}

void ObjectTable::Add(Component& p_component) {
    m_unstarted.push_back(&p_component);
    // Types that are known to lack a hook don't enter its list. Update finds them out.
    for (FrameHook* hook : {&m_update, &m_lateUpdate})
        if (!hook->Without.contains(&typeid(p_component))) hook->Components.push_back({&p_component});
}

void ObjectTable::StartAndUpdate() {
    // The flag is cleared before Start, so a hook that sets it again gets another Start in the
    // next frame.
    if (std::exchange(m_canSomeStart, false)) Start();
    Update(m_update);
}

void ObjectTable::Start() {
    // Components that are added by an OnStart wait for the next call.
    const size_t olderThanThisFrame = m_unstarted.size();
    for (size_t i = 0; i < olderThanThisFrame; ++i) {
        Component& component = *m_unstarted[i];
        if (!component.m_running || component.m_phase != Component::EPhase::Awake) continue;
        component.m_phase = Component::EPhase::Started;
        Run(component, "OnStart", &Component::OnStart);
    }
    // Erased only after the loop, whose indices would shift otherwise. Components that couldn't
    // start yet remain.
    std::erase_if(m_unstarted, [](const Component* p_one) { return p_one->m_phase == Component::EPhase::Started; });
}

static float g_pause = 0;  // of the component that is updated

void PauseUpdates(float p_seconds) { g_pause = p_seconds; }

// Calls one hook on the started components. A type whose IsThere is false after a call joins
// Without, and its components leave the list at the end.
void ObjectTable::Update(FrameHook& p_hook) {
    const size_t known = p_hook.Without.size();
    const double now = GameTime();
    for (size_t i = 0; i < p_hook.Components.size(); ++i) {
        // The memory of the next components comes into the cache while others are updated: first the component itself,
        // then the pose of its object.
        constexpr size_t AHEAD = 4;
        const auto comes = [&](size_t p_ahead) {
            return i + p_ahead < p_hook.Components.size() && p_hook.Components[i + p_ahead].PausesUntil <= now;
        };
        // With AHEAD = 4, component 12 is fetched at i = 4. At i = 8 its m_owner can be read
        // without waiting, to fetch the object.
        if (comes(2 * AHEAD)) __builtin_prefetch(p_hook.Components[i + 2 * AHEAD].One);
        if (comes(AHEAD)) __builtin_prefetch(&p_hook.Components[i + AHEAD].One->m_owner->m_isPoseOld);
        // The pause stands in the list, so a pausing component costs no access to its own memory.
        if (p_hook.Components[i].PausesUntil > now) continue;
        Component& component = *p_hook.Components[i].One;
        if (!component.m_running || component.m_phase != Component::EPhase::Started) continue;
        // Otherwise the pause of the component before would count for this one too.
        g_pause = 0;
        Run(component, p_hook.Name, p_hook.Call);
        // Looked up by index again, because the hook may have added components and so moved the
        // list. With now = 10 and a pause of 0.5, calls resume when the game time reaches 10.5.
        if (g_pause > 0) p_hook.Components[i].PausesUntil = now + g_pause;
        if (!(component.*p_hook.IsThere)) p_hook.Without.insert(&typeid(component));
    }
    if (p_hook.Without.size() == known) return;
    std::erase_if(p_hook.Components, [&](const Component* p_one) { return p_hook.Without.contains(&typeid(*p_one)); });
}

/// The lists have tens of thousands of components, and something is destroyed in many ticks. So this compares only
/// addresses: asking each component would fetch its memory.
void ObjectTable::ForgetDestroyedComponents() {
    constexpr size_t BITS = 4096;
    // A quick filter: a clear bit proves that a component isn't destroyed. A set bit may come from
    // another address, so the binary search decides. Address 0x12340 gives 0x1234 = 4660, and bit
    // 564.
    std::bitset<BITS> some;
    const auto bitOf = [](const Component* p_one) { return reinterpret_cast<uintptr_t>(p_one) / 16 % BITS; };
    PooledVector<const Component*> destroyed;
    for (const Object* object : m_destroyed)
        for (const auto& component : object->m_components) {
            destroyed.push_back(component.get());
            some.set(bitOf(component.get()));
        }
    std::ranges::sort(destroyed);
    const auto isDestroyed = [&](const Component* p_one) {
        return some.test(bitOf(p_one)) && std::ranges::binary_search(destroyed, p_one);
    };
    std::erase_if(m_unstarted, isDestroyed);
    for (FrameHook* hook : {&m_update, &m_lateUpdate}) std::erase_if(hook->Components, isDestroyed);
}

static void MarkTree(Object& p_object, auto&& p_mark) {
    p_mark(p_object);
    for (Object* child : p_object.Children()) MarkTree(*child, p_mark);
}

// Only the top object leaves its siblings; those below stay attached to it. An object enters
// m_destroyed once, which RemoveDestroyed relies on when it takes the owning pointer.
void ObjectTable::MarkDestroyed(Object& p_object) {
    if (p_object.m_destroyed) return;
    p_object.LeaveSiblings();
    MarkTree(p_object, [this](Object& p_marked) {
        p_marked.m_destroyed = true;
        p_marked.m_anchor.Clear();
        for (APhysical* physical : p_marked.m_physicals) physical->Withdraw();
        for (const auto& component : p_marked.m_components) component->MarkDestroyed();
        m_destroyed.push_back(&p_marked);
    });
}

void ObjectTable::MarkAllDestroyed() {
    // The list of roots is taken away first, because MarkDestroyed would otherwise erase from the
    // list that is being walked.
    for (const auto& scene : m_scenes)
        for (Object* root : std::exchange(scene->m_roots, {})) MarkDestroyed(*root);
}

void ObjectTable::RemoveDestroyed() {
    if (DestroyLater::IsAsked()) return;
    // Makes calls from within the hooks and destructors below return at once; the loop handles
    // what they destroy.
    const DestroyLater later;
    while (!m_destroyed.empty() || !m_endedScenes.empty()) {
        // Objects that are destroyed by these hooks join the end of the list and have their turn
        // in the same round.
        for (size_t i = 0; i < m_destroyed.size(); ++i) m_destroyed[i]->RunLastHooks();
        ForgetDestroyedComponents();
        // The memory is freed last, because a destructor may destroy more objects, and they need another round.
        const auto scenes = std::exchange(m_endedScenes, {});
        // Declared after the scenes, so it is destroyed before them: objects go first, then the
        // scenes they refer to.
        PooledVector<OwnedObject> freed;
        for (const Object* object : std::exchange(m_destroyed, {})) {
            const size_t slot = object->m_slot;
            // The last object fills the gap, so nothing else shifts. With five objects, freeing
            // slot 1 moves the one from slot 4 there, and its m_slot becomes 1.
            std::swap(m_objects[slot], m_objects.back());
            m_objects[slot]->m_slot = slot;
            freed.push_back(std::move(m_objects.back()));
            m_objects.pop_back();
        }
    }
}

}
