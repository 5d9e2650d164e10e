// Things that lie about. When a player uses one, it is thrown, and lands on the ground a few steps ahead.
#include "core/components/NetworkComponents.h"
#include "core/components/TransformComponents.h"
#include "core/systems/Scheduled.h"
#include "core/views/DrovPhysics.h"
#include "core/views/WorldTransformComputer.h"
#include "data/body/Physics.h"
#include "data/combat/Holdables.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::Holdables::Pickables {

using Networking::Snapshots::Authority;

struct PickableDropper : DrovSystem {
    static constexpr auto Whom = AllOf<Pickable, HoldableOwner, HoldableInFocus, Authority>();
    void Update(GameEntity& p_item) {
        CreateCommand<Inputs::DropHoldable>(Role(), {}, p_item.Get<HoldableOwner>().OwnerId);
    }
};

struct PickableDroppedLauncher : DrovSystem {
    static constexpr float AHEAD = 3, ABOVE = 5, MAX_FALL = 12;
    static constexpr auto Whom = AllOf<HoldableDropped, Pickable, Authority>();

    void Update(GameEntity& p_item) {
        LayerMask ground;
        for (const char* name : {"Walkable", "Road", "Default"})
            if (const int32_t layer = Engine::LayerNamed(name); layer >= 0) ground.Value |= 1 << layer;
        const auto [place, rotation] = WorldTransformComputer::GetWorldTransform(&p_item);
        for (const Vector3 from : {place + UP * ABOVE + rotation * (FORWARD * AHEAD), place}) {
            const auto hit = DrovPhysics(Role()).Raycast(from, -UP, MAX_FALL, {ground});
            if (!hit || IsBehindSomething(place, hit->Point)) continue;
            p_item.Replace<Transforms::Position>({hit->Point});
            return p_item.Replace<Transforms::Rotation>({});
        }
    }

private:
    /// Nobody could reach a thing that has landed inside of a house. A bench is so low that the thing flies over it.
    bool IsBehindSomething(Vector3 p_feet, Vector3 p_place) const {
        const LayerMask obstacles = Config().Unique<Physics::LayersConfigComponent>().ObstacleLayers;
        const Vector3 eyes = p_feet + UP * 1.7f, way = p_place + UP * 0.6f - eyes;
        return DrovPhysics(Role()).Raycast(eyes, way.Normalized(), way.Length(), {obstacles}).has_value();
    }
};

}

SCHEDULED(Holdables::Pickables::PickableDropper)
SCHEDULED(Holdables::Pickables::PickableDroppedLauncher)
