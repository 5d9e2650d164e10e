// All servers of a world count the same ticks. The leader says which tick belongs to which second, and the others
// follow.
#include "gameplay/world/sharing/WorldClock.h"

#include <chrono>

#include "core/base/Format.h"
#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/life/TimeHelpers.h"
#include "core/systems/DrovSystem.h"
#include "core/systems/Scheduled.h"
#include "data/world/Worlds.h"
#include "gameplay/world/sharing/Sharing.h"

namespace Drovix::Worlds {

Provided<std::function<int64_t()>> ClockAPI::GetTimestamp{[] {
    return std::chrono::floor<std::chrono::seconds>(std::chrono::system_clock::now().time_since_epoch()).count();
}};

struct WorldClockSync : DrovSystem {
    // In whole seconds.
    static constexpr int64_t MAX_LEADER_DRIFT = 2, MAX_FOLLOWER_DRIFT = 5;

    void Execute() {
        if (Sharing::IsAwaited(Role())) return;
        const bool isLeader = DB().Is<WorldLeader>();
        const bool isFirstLook = !std::exchange(m_hasLooked, true);
        const int64_t now = ClockAPI::GetTimestamp();
        const uint32_t tick = TimeHelpers::Now(Role());
        WorldEntity* entity = NewestClock(isLeader);
        if (!entity) {
            if (isLeader) World().CreateEntity().Add<WorldClock>({now, tick});
            return;
        }

        const int64_t rate = TimeHelpers::SecondsToTicks(1);
        const uint32_t expected = ExpectedTick(entity->Get<WorldClock>(), now, rate);
        const int64_t drift = std::abs((int64_t{tick} - expected) / rate);
        // A leader that has restarted continues with the world's tick. With its own low tick it would set back all
        // others, and their timers would stand still for hours.
        if (isLeader ? isFirstLook : drift > MAX_FOLLOWER_DRIFT) {
            JDebug::Log(Format("Joined the world's clock: tick %u becomes %u", tick, expected));
            Game().ReplaceUnique<Times::Tick>({expected});
            // Move the creation ticks too, so that the players don't seem to have been here for longer.
            for (GameEntity& player : Game().GetGroup(AllOf<Times::CreationTick>()))
                player.Replace<Times::CreationTick>({player.Get<Times::CreationTick>().Tick + expected - tick});
        } else if (isLeader && drift > MAX_LEADER_DRIFT) {
            entity->Replace<WorldClock>({now, tick});
        }
    }

private:
    static uint32_t ExpectedTick(const WorldClock& p_clock, int64_t p_now, int64_t p_rate) {
        // The computation is unsigned, because the timestamp comes from outside and may have any value.
        const auto ticks = static_cast<int64_t>(uint64_t(p_rate) * (uint64_t(p_now) - uint64_t(p_clock.Timestamp)));
        return p_clock.Tick + static_cast<uint32_t>(ticks % UINT32_MAX);
    }

    /// There can be several clocks, when two servers were leaders at the same time. All servers choose the same one,
    /// and a leader deletes the others.
    WorldEntity* NewestClock(bool p_deletesOthers) const {
        const auto age = [](const WorldEntity& p_clock) {
            return std::pair(p_clock.Get<WorldClock>().Timestamp, p_clock.Get<WorldId>().Value);
        };
        WorldEntity* newest = nullptr;
        for (WorldEntity& clock : World().GetGroup(AllOf<WorldClock>())) {
            WorldEntity* older = !newest || age(*newest) < age(clock) ? std::exchange(newest, &clock) : &clock;
            if (older && p_deletesOthers) older->Set<Destroyed>(true);
        }
        return newest;
    }

    bool m_hasLooked = false;
};

}

SCHEDULED(Worlds::WorldClockSync)
