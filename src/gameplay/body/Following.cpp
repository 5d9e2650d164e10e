// A follower copies the pose of its leader. It has the same parent, so that the same values mean the same place.
#include "data/body/Following.h"

#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/components/TransformComponents.h"
#include "core/systems/Scheduled.h"
#include "engine/Equality.h"

namespace Drovix::Transforms {

using Networking::Snapshots::Authority;

// Gives the follower its leader's parent, because the two systems below copy values that are
// relative to a parent.
struct FollowParentSystem : DrovSystem {
    static constexpr auto Whom = AllOf<Authority>().AnyOf<FollowPosition, FollowRotation>();

    void Cleanup(GameEntity& p_follower) {
        // If the follower has both components and they name different leaders, the one of
        // FollowRotation decides about the parent.
        const GameEntity* leader =
            Game().Find<Indices::Id>(p_follower.Has<FollowRotation>() ? p_follower.Get<FollowRotation>().IdToFollow
                                                                      : p_follower.Get<FollowPosition>().IdToFollow);
        // A follower that is above its leader keeps its parent. If leader 8 is a child of follower
        // 5, taking over the parent would make 5 its own parent.
        if (!leader || ParentOf(*leader) == ParentOf(p_follower) || IsAbove(p_follower, *leader)) return;
        if (leader->Has<Parent>())
            p_follower.Put(leader->Share<Parent>());
        else
            p_follower.Remove<Parent>();
        // The old values were relative to the old parent and would mean another place under the
        // new one. The leader's pose is taken without an offset, even if the follower copies just
        // the position or just the rotation. The systems below apply the offsets.
        if (p_follower.Has<Position>() && leader->Has<Position>()) p_follower.Put(leader->Share<Position>());
        if (p_follower.Has<Rotation>() && leader->Has<Rotation>()) p_follower.Put(leader->Share<Rotation>());
    }

private:
    // Without a parent, the default id is used, so two entities without parents count as having
    // the same one.
    static uint32_t ParentOf(const GameEntity& p_entity) { return p_entity.GetOrDefault<Parent>().Id; }

    bool IsAbove(const GameEntity& p_ancestor, const GameEntity& p_entity) const {
        const GameEntity* entity = &p_entity;
        // Climbs from parent to parent. MAX_PARENTS ends the climb even if the parents form a
        // ring, and a parent that no longer exists ends it too.
        for (int level = 0; level < MAX_PARENTS && entity && entity->Has<Parent>(); ++level) {
            entity = Game().Find<Indices::Id>(entity->Get<Parent>().Id);
            if (entity == &p_ancestor) return true;
        }
        return false;
    }
};

struct FollowPositionSystem : DrovSystem {
    static constexpr auto Whom = AllOf<Position, FollowPosition, Authority>();

    void Cleanup(GameEntity& p_follower) {
        // The binding holds a copy, so turning the offset below doesn't change the component.
        auto [id, offset, space] = p_follower.Get<FollowPosition>();
        const GameEntity* leader = Game().Find<Indices::Id>(id);
        if (!leader || !leader->Has<Position>()) return;
        // In Self space, the offset turns with the leader: if the leader is turned by 180 degrees
        // around the up axis, (0, 0, -2) becomes (0, 0, 2). A leader without a rotation gets the
        // offset unturned.
        if (space == ESpace::Self && leader->Has<Rotation>()) offset = leader->Get<Rotation>().Value * offset;
        const Vector3 wanted = leader->Get<Position>().Value + offset;
        p_follower.ReplaceIfDifferent<Position>({wanted});
    }
};

struct FollowRotationSystem : DrovSystem {
    static constexpr auto Whom = AllOf<Rotation, FollowRotation, Authority>();

    void Cleanup(GameEntity& p_follower) {
        const auto [id, offset, space] = p_follower.Get<FollowRotation>();
        const GameEntity* leader = Game().Find<Indices::Id>(id);
        if (!leader || !leader->Has<Rotation>()) return;
        Quaternion wanted = leader->Get<Rotation>().Value;
        // The order of the factors matters: with the offset on the right it turns around the
        // leader's own axes, on the left around those of the space that the leader's rotation is
        // given in.
        if (!AreEqual(offset, Quaternion::IDENTITY)) wanted = space == ESpace::Self ? wanted * offset : offset * wanted;
        // The comparison is exact, because a difference that AreEqual ignores is three pixels for a player who aims.
        if (p_follower.Get<Rotation>().Value != wanted) p_follower.Replace<Rotation>({wanted});
    }
};

// Frees children whose parent no longer exists. Their position and rotation keep their numbers,
// which from then on are no longer relative to a parent.
struct EmptyParentRemover : DrovSystem {
    static constexpr auto Whom = AllOf<Parent>();
    void Update(GameEntity& p_child) {
        if (!Game().Find<Indices::Id>(p_child.Get<Parent>().Id)) p_child.Remove<Parent>();
    }
};

}

SCHEDULED(Transforms::FollowParentSystem)
SCHEDULED(Transforms::FollowPositionSystem)
SCHEDULED(Transforms::FollowRotationSystem)
SCHEDULED(Transforms::EmptyParentRemover)
