// The clocks of a role, and how well its loop keeps pace. All clocks are on one entity, which the first of these
// systems creates.
#include <algorithm>

#include "core/base/Format.h"
#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/components/TimeComponents.h"
#include "core/loop/GameUpdate.h"
#include "core/systems/Scheduled.h"
#include "engine/Clock.h"

namespace Drovix::Times {

using Networking::Time::PredictionDuration;
using Networking::Time::ServerTick;

/// Adds a clock to the entity that carries another one. A clock that came from a backup stays.
template <class T, class TBeside>
static void StartClock(GameContext& p_game, T p_start) {
    if (p_game.HasUnique<T>()) return;
    GameEntity* entity = p_game.UniqueEntity<TBeside>();
    (entity ? *entity : p_game.CreateEntity()).template Replace<T>(std::move(p_start));
}

struct LocalTickUpdater : DrovSystem {
    void Initialize() { StartClock<LocalTick, ServerTick>(Game(), {}); }
    void Execute() { Game().ReplaceUnique<LocalTick>({Game().Unique<LocalTick>().Current + 1}); }
};

struct ServerTickUpdater : DrovSystem {
    void Initialize() { StartClock<ServerTick, LocalTick>(Game(), {}); }
    void Execute() { Game().ReplaceUnique<ServerTick>({Game().Unique<ServerTick>().Current + 1}); }
};

/// Keeps the time that the timers of a context have left when the clock is set back.
template <class TContext>
static void SetTimersBack(TContext& p_context, uint32_t p_ticks) {
    for (auto& entity : p_context.GetGroup(AllOf<Timer>()))
        entity.template Change<Timer>([p_ticks](Timer& p_timer) {
            // No tick comes before 0. So a timer that would have begun earlier becomes shorter instead.
            const uint32_t missing = p_ticks - std::min(p_ticks, p_timer.StartTick);
            p_timer.StartTick -= p_ticks - missing;
            p_timer.Duration = p_timer.Duration - Duration{static_cast<int32_t>(missing)};
        });
}

/// A client simulates some ticks ahead of its server. Its clock jumps when it has drifted too far from that place.
struct TickUpdater : DrovSystem {
    static constexpr int32_t MAX_GAP = 2;

    void Initialize() { StartClock<Tick, LocalTick>(Game(), {}); }
    void Execute() {
        const uint32_t next = Game().Unique<Tick>().Current + 1, corrected = Corrected(next);
        if (const uint32_t back = next - corrected; static_cast<int32_t>(back) > 0) SetOwnTimersBack(back);
        Game().ReplaceUnique<Tick>({corrected});
    }

private:
    uint32_t Corrected(uint32_t p_next) const {
        const auto* ofServer = Game().TryUnique<ServerTick>();
        const auto* ahead = Game().TryUnique<PredictionDuration>();
        if (!ofServer || !ahead) return p_next;
        const uint32_t expected = ofServer->Current + ahead->Value;
        const auto gap = static_cast<int32_t>(expected - p_next);
        if (gap >= -MAX_GAP && gap <= MAX_GAP) return p_next;
        JDebug::LogWarning(Format("%s tick (Tick=%u ExpectedTick=%u)", gap > 0 ? "Jump" : "Rewind", expected, p_next));
        return expected;
    }

    /// A world that has lost its clock begins at 0 again. Without this, a notification of the client would stay for
    /// hours. The timers of the match come from the server.
    void SetOwnTimersBack(uint32_t p_ticks) const {
        SetTimersBack(Cards(), p_ticks);
        SetTimersBack(Commands(), p_ticks);
        SetTimersBack(Network(), p_ticks);
        SetTimersBack(UI(), p_ticks);
    }
};

struct TimeSystem : DrovSystem {
    void Initialize() { StartClock<Time, Tick>(Game(), Now(0)); }
    void Execute() {
        const float previous = Game().Unique<Time>().Frametime;
        Game().ReplaceUnique<Time>(Now(static_cast<float>(Engine::SecondsSinceStart()) - previous));
    }

private:
    static Time Now(float p_realDt) {
        return {static_cast<float>(Engine::SecondsSinceStart()), GameUpdate::Instance()->TickDurationSeconds, p_realDt};
    }
};

}

namespace Drovix {

struct FramerateInfoUpdater : DrovSystem {
    void Initialize() { Times::StartClock<FramerateInfo, Times::Tick>(Game(), {}); }
    void Execute() {
        const GameUpdate& update = *GameUpdate::Instance();
        Game().ReplaceUnique<FramerateInfo>({
            .ExecuteDuration = update.Stats.AvgPreRenderDuration(),
            .EngineDuration = update.Stats.AvgRenderDuration(),
            .WaitingTime = update.LateMilliseconds,
            .TickRate = update.Stats.AvgTickRate(),
            .TargetTickRate = update.TargetTickRate(),
            .RenderFrameRate = update.Stats.GetRenderFrameRate(),
        });
    }
};

}

SCHEDULED(Times::LocalTickUpdater)
SCHEDULED(Times::ServerTickUpdater)
SCHEDULED(Times::TickUpdater)
SCHEDULED(Times::TimeSystem)
SCHEDULED(FramerateInfoUpdater)
