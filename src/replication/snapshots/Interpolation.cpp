#include "replication/snapshots/Interpolation.h"

#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/components/TimeComponents.h"
#include "core/components/TransformComponents.h"
#include "core/math/Vectors.h"
#include "core/systems/Contexts.h"
#include "data/net/NetworkConfig.h"
#include "engine/Equality.h"

namespace Drovix::Networking::Snapshots {

namespace {

bool AreClose(Vector3 p_left, Vector3 p_right) { return Vector3Util::Approximately(p_left, p_right); }
bool AreClose(Quaternion p_left, Quaternion p_right) { return AreEqual(p_left, p_right); }

/// True for a jump, which must not be shown as a movement: a player who respawns at the base must not be seen flying
/// there through the walls. Nothing moves so far between two snapshots. Stones are the fastest, and they fly only half
/// as far.
bool IsJump(Vector3 p_from, Vector3 p_to) { return Distance(p_from, p_to) > 15; }
bool IsJump(Quaternion, Quaternion) { return false; }

template <class T, class TInterpolation>
class InterpolationUpdater final : public ISnapshotComponentReplaceListener {
public:
    explicit InterpolationUpdater(Contexts& p_contexts) : m_contexts(p_contexts) {}

    ComponentNumber ComponentIndex() const override { return NUMBER<In::Game, T>; }

    void SnapshotWillBeApplied() override {
        m_startTick = m_contexts.game.Unique<Times::Tick>().Current;
        m_endTick = m_startTick + m_contexts.config.Unique<NetworkConfigComponent>().SnapshotFrequency;
    }

    bool IsOnlyPassing(const GameEntity& p_entity, const AnyComponent& p_value) const override {
        // An entity that is simulated here is some ticks ahead, so it must get the exact value: a replay from a
        // slightly different one would add the same small difference again.
        if (p_entity.Is<Authority>()) return p_entity.Get<T>().Value != p_value.As<T>().Value;
        const auto* running = p_entity.TryGet<TInterpolation>();
        return running && !AreClose(running->End, p_value.As<T>().Value);
    }

    void ComponentWillBeReplaced(GameEntity& p_entity, const AnyComponent& p_value) override {
        const auto* running = p_entity.TryGet<TInterpolation>();
        if (p_entity.Has<T>() && !p_entity.Is<Authority>()) {
            // The movement starts at the end of the last one, even if the entity is not there yet, so that a late
            // snapshot adds no lag.
            const auto start = running ? running->End : p_entity.Get<T>().Value;
            const auto end = p_value.As<T>().Value;
            if (!AreClose(start, end) && !IsJump(start, end))
                return p_entity.Replace<TInterpolation>({start, end, m_startTick, m_endTick});
        }
        if (running) p_entity.Remove<TInterpolation>();
    }

private:
    Contexts& m_contexts;
    uint32_t m_startTick = 0;
    uint32_t m_endTick = 0;
};

using PositionInterpolationUpdater = InterpolationUpdater<Transforms::Position, InterpolatePosition>;
using RotationInterpolationUpdater = InterpolationUpdater<Transforms::Rotation, InterpolateRotation>;

}

std::vector<std::unique_ptr<ISnapshotComponentReplaceListener>> MakeInterpolationUpdaters(Contexts& p_client) {
    std::vector<std::unique_ptr<ISnapshotComponentReplaceListener>> updaters;
    updaters.push_back(std::make_unique<PositionInterpolationUpdater>(p_client));
    updaters.push_back(std::make_unique<RotationInterpolationUpdater>(p_client));
    return updaters;
}

}
