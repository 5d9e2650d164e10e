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
#include "engine/Clock.h"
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
    /// Ticks run out after four and a half years, and all timers would fail. So a world of half that age begins again,
    /// at a tick that leaves room for what happened shortly before.
    static constexpr uint32_t LAST_TICK = UINT32_MAX / 2, FIRST_TICK = 24 * 60 * 60 * 30;

    void Execute() {
        if (Sharing::IsAwaited(Role())) return;
        const bool isLeader = DB().Is<WorldLeader>();
        WorldEntity* entity = NewestClock(isLeader);
        if (!entity && !isLeader) return;
        const int64_t now = isLeader ? ClockAPI::GetTimestamp() : TimeSince(entity->Get<WorldClock>());
        const auto expected = entity ? ExpectedTick(entity->Get<WorldClock>(), now) : std::nullopt;
        const uint32_t tick = TimeHelpers::Now(Role());
        if (!expected) {
            if (!isLeader) return;
            m_hasJoined = true;
            if (tick > LAST_TICK) Join(FIRST_TICK, false);
            (entity ? *entity : World().CreateEntity()).Replace<WorldClock>({now, TimeHelpers::Now(Role())});
            return;
        }

        const bool isJoining = !std::exchange(m_hasJoined, true);
        const int64_t drift = std::abs((int64_t{tick} - *expected) / TimeHelpers::SecondsToTicks(1));
        // A leader that has restarted continues with the world's tick. With its own low tick it would set back all
        // others, and their timers would stand still for hours.
        if (isLeader ? isJoining : drift > MAX_FOLLOWER_DRIFT)
            // A later jump forward is the leap of an administrator, who wants timers to end.
            Join(*expected, !isJoining && *expected > tick);
        else if (isLeader && drift > MAX_LEADER_DRIFT)
            entity->Replace<WorldClock>({now, tick});
    }

private:
    /// None when the clock of a machine was wrong, then or now, and when the world is too old for its ticks.
    static std::optional<uint32_t> ExpectedTick(const WorldClock& p_clock, int64_t p_now) {
        const double seconds = static_cast<double>(p_now) - static_cast<double>(p_clock.Timestamp);
        const double tick = p_clock.Tick + seconds * TimeHelpers::SecondsToTicks(1);
        return tick >= 0 && tick <= LAST_TICK ? std::optional(static_cast<uint32_t>(tick)) : std::nullopt;
    }

    /// Returns the time of this machine, as if nobody had set its clock since the leader wrote the world's clock. If
    /// the leader's machine was set too, the leader soon writes the world's clock again. Without this
    /// correction, all timers would jump until then, and matches would end.
    int64_t TimeSince(const WorldClock& p_clock) {
        const int64_t now = ClockAPI::GetTimestamp();
        const double running = Engine::SecondsSinceStart();
        const int64_t jump =
            now - std::exchange(m_time, now) - static_cast<int64_t>(running - std::exchange(m_running, running));
        const std::pair written(p_clock.Timestamp, p_clock.Tick);
        if (std::exchange(m_written, written) != written)
            m_jumps = 0;
        else if (std::abs(jump) > MAX_FOLLOWER_DRIFT)
            m_jumps += jump;
        return now - m_jumps;
    }

    void Join(uint32_t p_tick, bool p_isLeap) const {
        const uint32_t before = TimeHelpers::Now(Role());
        JDebug::Log(Format("Joined the world's clock: tick %u becomes %u", before, p_tick));
        Game().ReplaceUnique<Times::Tick>({p_tick});
        p_isLeap ? KeepAges(p_tick - before) : MoveTicks(p_tick - before);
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
    // These members show whether somebody has set this machine's clock since the leader wrote the world's.
    std::pair<int64_t, uint32_t> m_written;
    int64_t m_time = 0, m_jumps = 0;
    double m_running = 0;
};

}

SCHEDULED(Worlds::WorldClockSync)
