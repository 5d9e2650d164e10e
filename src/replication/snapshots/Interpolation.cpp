#include "replication/snapshots/Interpolation.h"

#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/components/TimeComponents.h"
#include "core/components/TransformComponents.h"
#include "core/math/Vectors.h"
#include "core/systems/Contexts.h"
#include "data/net/NetworkConfig.h"
#include "data/replication/Snapshots.h"
#include "engine/Equality.h"
#include "net/time/RecentTicks.h"

namespace Drovix::Networking::Snapshots {

namespace {

bool AreClose(Vector3 p_left, Vector3 p_right) { return Vector3Util::Approximately(p_left, p_right); }
bool AreClose(Quaternion p_left, Quaternion p_right) { return AreEqual(p_left, p_right); }

/// True for a jump, which must not be shown as a movement: a player who respawns at the base must not be seen flying
/// there through the walls. Nothing moves so far between two snapshots. Stones are the fastest, and they fly only half
/// as far.
bool IsJump(Vector3 p_from, Vector3 p_to) { return Distance(p_from, p_to) > 15; }
bool IsJump(Quaternion, Quaternion) { return false; }

/// The ticks of a movement: it starts when a snapshot is applied, and ends when the entity stands where the snapshot
/// says.
struct Window {
    uint32_t Start = 0, End = 0;
};

/// Some snapshots take longer than others. If each movement ended when the next snapshot is due, other players would
/// stop whenever that one is late. So every movement ends as late as if its snapshot had taken as long as the slowest
/// ones of the last seconds. From the same delays, the server guesses what a shooter saw (net/time/ShownPast.cpp).
class WindowMaker {
public:
    Window Next(Contexts& p_client) {
        GameContext& game = p_client.game;
        const uint32_t now = game.Unique<Times::Tick>().Current;
        const uint32_t snapshot = game.Unique<LastSnapshotAppliedTick>().Value;
        // The delay is measured by the clock that nobody corrects. Otherwise each correction would look like a delay.
        const auto* ticksRun = game.TryUnique<Times::LocalTick>();
        const auto delay = static_cast<int32_t>((ticksRun ? ticksRun->Current : now) - snapshot);
        if (!m_delays.IsEmpty() && std::abs(delay - m_delays.Newest()) > CLOCK_WAS_SET) m_delays = {};
        m_delays.Note(delay);
        // A single snapshot that takes much longer than all others doesn't count.
        const int32_t longest =
            std::min(m_delays.ExceptLargest(m_delays.Count() / DELAYS), m_delays.Median() + MOST_JITTER);
        const int32_t interval = p_client.config.Unique<NetworkConfigComponent>().SnapshotFrequency;
        return {now, now + std::max(longest - delay + interval, 1)};
    }

private:
    static constexpr size_t DELAYS = 32;
    static constexpr int32_t CLOCK_WAS_SET = 60, MOST_JITTER = 6;
    Time::RecentTicks<DELAYS> m_delays;
};

template <class T, class TInterpolation>
class InterpolationUpdater final : public ISnapshotComponentReplaceListener {
public:
    explicit InterpolationUpdater(Contexts& p_contexts) : m_contexts(p_contexts) {}

    ComponentNumber ComponentIndex() const override { return NUMBER<In::Game, T>; }

    void SnapshotWillBeApplied() override { m_window = m_windows.Next(m_contexts); }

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
            const auto shown = p_entity.Get<T>().Value, former = running ? running->End : shown;
            const auto end = p_value.As<T>().Value;
            if (!AreClose(former, end) && !IsJump(former, end)) {
                // A movement that is not over goes on from the place that was shown in the last tick.
                if (running && running->EndTick > m_window.Start)
                    return p_entity.Replace<TInterpolation>({shown, end, m_window.Start - 1, m_window.End});
                return p_entity.Replace<TInterpolation>({former, end, m_window.Start, m_window.End});
            }
        }
        if (running) p_entity.Remove<TInterpolation>();
    }

private:
    Contexts& m_contexts;
    WindowMaker m_windows;
    Window m_window;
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
