// The clocks of a role, and how well its loop keeps pace. All clocks are on one entity, which the first of these
// systems creates.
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

/// A client simulates some ticks ahead of its server. Its clock jumps when it has drifted too far from that place.
struct TickUpdater : DrovSystem {
    static constexpr int32_t MAX_GAP = 2;

    void Initialize() { StartClock<Tick, LocalTick>(Game(), {}); }
    void Execute() { Game().ReplaceUnique<Tick>({NextTick()}); }

private:
    uint32_t NextTick() const {
        const uint32_t next = Game().Unique<Tick>().Current + 1;
        const auto* ofServer = Game().TryUnique<ServerTick>();
        const auto* ahead = Game().TryUnique<PredictionDuration>();
        if (!ofServer || !ahead) return next;
        const uint32_t expected = ofServer->Current + ahead->Value;
        const auto gap = static_cast<int32_t>(expected - next);
        if (gap >= -MAX_GAP && gap <= MAX_GAP) return next;
        JDebug::LogWarning(Format("%s tick (Tick=%u ExpectedTick=%u)", gap > 0 ? "Jump" : "Rewind", expected, next));
        return expected;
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
