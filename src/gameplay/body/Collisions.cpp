// When two entities touch in one tick's physics step, both list the contact during the next tick.
#include "core/life/Destruction.h"
#include "core/systems/Scheduled.h"
#include "core/views/Listed.h"
#include "core/views/SceneObjectExtension.h"
#include "data/body/Physics.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Contact.h"
#include "net/commands/CommandHandler.h"
#include "net/inputs/InputService.h"

namespace Drovix::Physics {

// Carries Collider changes to the engine and contacts back into the game. A contact isn't written
// to the entities here: it becomes a Trigger or Collision input, which the handlers below turn
// into list entries.
class ColliderView final : public Views::ReactiveObjectView<GameEntity, Collider> {
    void OnChanged(GameEntity&, const Collider& p_collider) override {
        for (Engine::Collider* collider : Owner().FindAll<Engine::Collider>()) collider->SetTrigger(p_collider.Trigger);
        // The mask keeps the layer between 0 and 31, so a 33 becomes layer 1.
        SceneObjectExtension::SetLayer(Owner(), p_collider.Layer & 31, false);
    }

    void OnContact(const Engine::Contact& p_contact) override {
        const auto* other = p_contact.Other.Owner().Find<ColliderView>();
        // Both colliders must belong to linked views of the same role, because an id is looked up
        // within one role's game. A contact with something that has no ColliderView is dropped
        // here.
        if (!IsLinked() || !other || !other->IsLinked() || &other->Role() != &Role()) return;
        // Replays create no reports, because the reports of a replayed tick are still there.
        if (Role().IsReplaying || !Entity().Has<Id>() || !other->Entity().Has<Id>()) return;
        const uint32_t own = Entity().Get<Id>().Value, others = other->Entity().Get<Id>().Value;
        const ECollisionStatus status = StatusOf(p_contact.Status);
        if (p_contact.IsTrigger)
            CreateInput<Trigger>(Role(), {own, others, status});
        else
            CreateInput<Collision>(Role(), {own, others, {p_contact.Points.begin(), p_contact.Points.end()}, status});
    }

    static ECollisionStatus StatusOf(Engine::EContactStatus p_status) {
        if (p_status == Engine::EContactStatus::Enter) return ECollisionStatus::Enter;
        return p_status == Engine::EContactStatus::Stay ? ECollisionStatus::Stay : ECollisionStatus::Exit;
    }
};

template <class TList>
static void ListOnBoth(GameContext& p_game, uint32_t p_first, uint32_t p_second,
                       const std::vector<ContactPoint>& p_points, ECollisionStatus p_status) {
    // The two passes swap the ids. For a contact of 7 and 9, entity 7 gets an entry that names 9,
    // then 9 gets one that names 7. If one of them no longer exists, the other still gets its
    // entry.
    for (const auto& [own, other] : {std::pair(p_first, p_second), std::pair(p_second, p_first)}) {
        GameEntity* entity = p_game.Find<Indices::Id>(own);
        if (!entity) continue;
        // A copy of the present list is extended and put back, so that several contacts in the
        // same tick add up instead of replacing one another.
        TList list = entity->GetOrDefault<TList>();
        list.CollisionData.push_back({other, p_points, p_status});
        entity->Replace<TList>(std::move(list));
    }
}

// ListOnBoth appends to whatever list it finds. Without this removal, contacts of earlier ticks
// would stay in the list and be read as new ones.
struct CollisionsCleanupSystem : AComponentRemover<GameEntity, Collisions> {
    static constexpr auto Whom = AllOf<Collisions>();
};

struct CollisionHandler : CommandHandler<Collision> {
    void Handle(const Collision& p_collision, const Command&) override {
        const auto& [first, second, points, status] = p_collision;
        ListOnBoth<Collisions>(Game(), first, second, points, status);
    }
};

struct TriggersCleanupSystem : AComponentRemover<GameEntity, Triggers> {
    static constexpr auto Whom = AllOf<Triggers>();
};

struct TriggerHandler : CommandHandler<Trigger> {
    void Handle(const Trigger& p_trigger, const Command&) override {
        // A trigger input carries no contact points, so its entries get an empty list of points.
        ListOnBoth<Triggers>(Game(), p_trigger.sourceId, p_trigger.otherId, {}, p_trigger.triggerStatus);
    }
};

}

LISTED(Physics::ColliderView)
SCHEDULED(Physics::CollisionsCleanupSystem)
SCHEDULED(Physics::CollisionHandler)
SCHEDULED(Physics::TriggersCleanupSystem)
SCHEDULED(Physics::TriggerHandler)
