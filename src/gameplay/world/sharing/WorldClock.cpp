// All servers of a world count the same ticks. The leader says which tick belongs to which second, and the others
// follow.
#include "gameplay/world/sharing/WorldClock.h"

#include <algorithm>
#include <chrono>
#include <ranges>

#include "core/base/Format.h"
#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/life/TimeHelpers.h"
#include "core/systems/DrovSystem.h"
#include "core/systems/Scheduled.h"
#include "core/types/Json.h"
#include "core/types/TypeTable.h"
#include "data/combat/AttackGate.h"
#include "data/world/Worlds.h"
#include "gameplay/common/WorldUtil.h"
#include "gameplay/world/sharing/Sharing.h"

namespace Drovix::Worlds {

Provided<std::function<int64_t()>> ClockAPI::GetTimestamp{[] {
    return std::chrono::floor<std::chrono::seconds>(std::chrono::system_clock::now().time_since_epoch()).count();
}};

/// The names of fields say which hold ticks of the clock: "EndTick", or "LastCreationTicks" for a list. Lengths are
/// Durations.
static bool HoldsTicks(const TypeRecord& p_type, const TypeMembers::Field& p_field) {
    return (p_field.Type == &InfoOf<uint32_t>() && p_field.Name.ends_with("Tick")) ||
           (p_field.Type == &InfoOf<std::vector<uint32_t>>() && p_field.Name.ends_with("Ticks")) ||
           &p_type.Info == &InfoOf<Combat::Weapon::WeaponLastShoot>();
}

/// 0 and the largest tick mean "none" and "never".
static void MoveTick(uint32_t& p_tick, uint32_t p_by) {
    if (p_tick != 0 && p_tick != UINT32_MAX) p_tick += p_by;
}

/// A copy whose ticks are so much later. Empty for a component without ticks.
static AnyComponent Later(const TypeRecord& p_type, const AnyComponent& p_component, uint32_t p_by) {
    const auto holdsTicks = [&](const TypeMembers::Field& p_field) { return HoldsTicks(p_type, p_field); };
    const std::vector<TypeMembers::Field>& fields = p_type.Info.Members().Fields;
    if (std::ranges::none_of(fields, holdsTicks)) return {};
    std::string text;
    int zeroed = 0;  // a number that JSON can't hold, such as infinity, becomes 0
    WriteJson(p_type.Info, p_type.ValueOf(p_component), text, {.ZeroedNumbers = &zeroed});
    AnyComponent later = p_type.FromJson(text);
    for (const TypeMembers::Field& field : fields | std::views::filter(holdsTicks)) {
        // Nobody else can see the copy yet.
        char* place = static_cast<char*>(const_cast<void*>(p_type.ValueOf(later))) + field.Offset;
        if (field.Type == &InfoOf<uint32_t>())
            MoveTick(*reinterpret_cast<uint32_t*>(place), p_by);
        else
            for (uint32_t& tick : *reinterpret_cast<std::vector<uint32_t>*>(place)) MoveTick(tick, p_by);
    }
    return later;
}

struct WorldClockSync : DrovSystem {
    // In whole seconds.
    static constexpr int64_t MAX_LEADER_DRIFT = 2, MAX_FOLLOWER_DRIFT = 5;

    void Execute() {
        if (Sharing::IsAwaited(Role())) return;
        const bool isLeader = DB().Is<WorldLeader>();
        const int64_t now = ClockAPI::GetTimestamp();
        const uint32_t tick = TimeHelpers::Now(Role());
        WorldEntity* entity = NewestClock(isLeader);
        if (!entity) {
            if (!isLeader) return;
            m_hasJoined = true;
            World().CreateEntity().Add<WorldClock>({now, tick});
            return;
        }
        const bool isJoining = !std::exchange(m_hasJoined, true);

        const int64_t rate = TimeHelpers::SecondsToTicks(1);
        const uint32_t expected = ExpectedTick(entity->Get<WorldClock>(), now, rate);
        const int64_t drift = std::abs((int64_t{tick} - expected) / rate);
        // A leader that has restarted continues with the world's tick. With its own low tick it would set back all
        // others, and their timers would stand still for hours.
        if (isLeader ? isJoining : drift > MAX_FOLLOWER_DRIFT) {
            JDebug::Log(Format("Joined the world's clock: tick %u becomes %u", tick, expected));
            Game().ReplaceUnique<Times::Tick>({expected});
            // A later jump forward is the leap of an administrator, who wants timers to end.
            const bool isLeap = !isJoining && static_cast<int32_t>(expected - tick) > 0;
            isLeap ? KeepAges(expected - tick) : MoveTicks(expected - tick);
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

    /// Moves the ticks of all components with the clock, so that a timer has as much time left as before. Otherwise a
    /// restored match would lose the time for which its server was away, and its players would be taken for long gone.
    void MoveTicks(uint32_t p_by) const {
        const GameMarkingDisabler unmarked;  // what the world knows of a player is in its own ticks already
        for (Context* context :
             {static_cast<Context*>(&Game()), static_cast<Context*>(&Cards()), static_cast<Context*>(&DBIO())}) {
            const ContextTypes& types = AllTypes().Of(context->Info().Name);
            for (Entity* entity : context->Entities())
                for (const ComponentNumber number : entity->Numbers())
                    if (types[number])
                        if (AnyComponent later = Later(*types[number], entity->Get(number), p_by))
                            entity->Put(number, std::move(later));
        }
    }
    /// Moves the ticks in which players came, so that the jump doesn't count as time that they have spent here.
    void KeepAges(uint32_t p_by) const {
        for (GameEntity& player : Game().GetGroup(AllOf<Times::CreationTick>()))
            player.Replace<Times::CreationTick>({player.Get<Times::CreationTick>().Tick + p_by});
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

    bool m_hasJoined = false;
};

}

SCHEDULED(Worlds::WorldClockSync)
