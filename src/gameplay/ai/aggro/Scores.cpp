// Scores say how much each NPC wants to fight each target. These systems raise, lower and delete them.
#include "core/components/Components.h"
#include "core/components/TransformComponents.h"
#include "core/math/Vectors.h"
#include "core/systems/Scheduled.h"
#include "core/views/WorldTransformComputer.h"
#include "data/ai/AIState.h"
#include "data/combat/Damage.h"
#include "data/world/Factions.h"
#include "gameplay/ai/aggro/AIMemory.h"
#include "gameplay/combat/CombatUtility.h"

namespace Drovix::AI::Aggro {

using Alteration = AggroScoreAlteratorComponent;
using Combat::Damages::Damage;
using Factions::FactionRef;
using Transforms::Position;
using WorldTransformComputer::GetWorldPosition;

// Keeps hits until AttackTrigger next runs, since the command itself may be gone by then.
struct HitNoter : DrovSystem {
    static constexpr auto Whom = AllOf<Damage>().NoneOf<Inactive>();
    void Update(CommandsEntity& p_command) {
        const auto& damage = p_command.Get<Damage>();
        Role().State<AIMemory>().Hits.push_back({damage.TargetId, damage.AttackerId});
    }
};

struct AttackTrigger : DrovSystem {
    void Execute() {
        auto& hits = Role().State<AIMemory>().Hits;
        for (const auto [victim, attacker] : hits) React(victim, attacker);
        hits.clear();
    }

private:
    // AttackDecreaseScore is added like the increase, so it must be negative to lower a score.
    // With +5 and -3, a new attacker gets 5 and another target goes from 10 to 7. The changes are
    // records that AggroScoreAlterator applies, so the rows stay as they are during the loop.
    void React(uint32_t p_victim, uint32_t p_attacker) {
        const GameEntity* victim = Game().Find<Indices::Id>(p_victim);
        if (!victim || !(victim->Is<Soldier>() || victim->Is<PlayerBot>())) return;
        const auto& config = Config().Unique<AggroConfigComponent>();
        CreateRecord(Game(), Alteration{p_victim, p_attacker, config.AttackIncreaseScore});
        CreateRecord(Game(), AlertNearby{p_victim, p_attacker, config.AlertRange});
        for (const GameEntity& row : Game().Find<Indices::AggroScoreEntityRef>(p_victim))
            if (const uint32_t other = row.Get<AggroScore>().TargetRef; other != p_attacker)
                CreateRecord(Game(), Alteration{p_victim, other, config.AttackDecreaseScore});
    }
};

// Null when the NPC has no score for the target. Apply looks here first, so that a pair doesn't
// get two rows.
static GameEntity* FindScore(GameContext& p_game, uint32_t p_npc, uint32_t p_target) {
    for (GameEntity& row : p_game.Find<Indices::AggroScoreEntityRef>(p_npc))
        if (row.Get<AggroScore>().TargetRef == p_target) return &row;
    return nullptr;
}

/// Sightings and alerts are repeated in every tick, so nearly always the score exists already.
static void CreateScore(GameContext& p_game, uint32_t p_npc, uint32_t p_target, float p_score) {
    // `true` makes the change create-only. Sight and alert may both ask for the same pair before
    // Apply runs: with scores of 10 and 4, the first one applied counts and the other does
    // nothing, so the sum of 14 doesn't arise.
    if (!FindScore(p_game, p_npc, p_target)) CreateRecord(p_game, Alteration{p_npc, p_target, p_score, true});
}

// Seeing a target starts a score but doesn't raise it, however long the sight lasts.
struct VisionTrigger : DrovSystem {
    static constexpr auto Whom = AllOf<VisibleBy>();
    void Update(GameEntity& p_sighting) {
        const auto& config = Config().Unique<AggroConfigComponent>();
        const auto [npc, target] = p_sighting.Get<VisibleBy>();
        CreateScore(Game(), npc, target, config.VisionScore);
        CreateRecord(Game(), AlertNearby{npc, target, config.AlertRange});
    }
};

// Gives soldiers near the caller a score for its target. They don't pass the alert on, so word
// goes no further than one range from an NPC that sees the target or was hit.
struct AlertTrigger : DrovSystem {
    static constexpr auto Whom = AllOf<AlertNearby>();

    void Initialize() { m_soldiers = Game().GetGroup(AllOf<Soldier, Position, AIState>()); }

    void Update(GameEntity& p_alert) {
        const auto [npc, targetId, range] = p_alert.Get<AlertNearby>();
        const GameEntity *caller = Game().Find<Indices::Id>(npc), *target = Game().Find<Indices::Id>(targetId);
        if (!caller || !target) return;
        const Vector3 place = GetWorldPosition(caller);
        const auto* faction = caller->TryGet<FactionRef>();
        for (const GameEntity& soldier : m_soldiers) {
            if (Vector3Util::SqrDistance(place, soldier.Get<Position>().Value) > range * range) continue;
            const auto* own = soldier.TryGet<FactionRef>();
            // The caller is left out because the trigger that sent the alert sees to its score.
            // Factions part two soldiers only when both have one.
            if (&soldier == caller || (faction && own && faction->FactionId != own->FactionId)) continue;
            // Robots have no faction, so they also hear a minion or a bot that they have hit themselves.
            if (Combat::CombatUtility::IgnoreCollision(soldier, *target)) continue;
            CreateScore(Game(), soldier.Get<Id>().Value, targetId, Config().Unique<AggroConfigComponent>().AlertScore);
        }
    }

private:
    GroupOf<In::Game> m_soldiers;
};

struct AggroScoreAlterator : DrovSystem {
    void Initialize() { m_alterations = Game().GetGroup(AllOf<Alteration>()); }

    void Execute() {
        auto& waiting = Role().State<AIMemory>().Alterations;
        // TargetSwitcher left these after this system had run. They are cleared so that they don't
        // count twice; the entities below are deleted by AIEventsCleaner for the same reason.
        for (const Alteration& alteration : waiting) Apply(alteration);
        waiting.clear();
        for (const GameEntity& alteration : m_alterations) Apply(alteration.Get<Alteration>());
    }

private:
    // Keeps stored scores above 0. A missing row starts at 0, so a change of +5 makes 5. An
    // existing 3 with a change of -5 would be -2, so the row is marked for deletion instead.
    void Apply(const Alteration& p_alteration) {
        const auto [npc, target, change, isCreateOnly] = p_alteration;
        GameEntity* row = FindScore(Game(), npc, target);
        if (row && isCreateOnly) return;
        if (!row) row = &CreateRecord(Game(), AggroScore{npc, target, 0});
        if (const float score = row->Get<AggroScore>().Score + change; score > 0)
            row->Replace<AggroScore>({npc, target, score});
        else
            row->Set<Destroyed>(true);
    }

    GroupOf<In::Game> m_alterations;
};

// CanFight is false for null too, so scores from or for entities that are gone are deleted here as
// well.
struct AggroScoreRemover : DrovSystem {
    static constexpr auto Whom = AllOf<AggroScore>();
    bool IsReady() { return Config().HasUnique<AggroConfigComponent>(); }
    void Update(GameEntity& p_row) {
        const auto [npc, target, score] = p_row.Get<AggroScore>();
        if (!CanFight(Game().Find<Indices::Id>(npc)) || !CanFight(Game().Find<Indices::Id>(target)))
            p_row.Set<Destroyed>(true);
    }
};

// Ends a chase by how far the target, not the NPC, is from the NPC's home. Once the row is gone,
// AITargetRemover finds no score for the target and sets the NPC to IDLE.
struct AwayFromSpawnAggroScoreRemover : DrovSystem {
    static constexpr auto Whom = AllOf<AggroScore>();
    bool IsReady() { return Config().HasUnique<AggroConfigComponent>(); }
    void Update(GameEntity& p_row) {
        const GameEntity* npc = Game().Find<Indices::Id>(p_row.Get<AggroScore>().EntityRef);
        const GameEntity* target = Game().Find<Indices::Id>(p_row.Get<AggroScore>().TargetRef);
        // An NPC without a home has no limit.
        if (!npc || !target || !npc->Has<SpawnPosition>()) return;
        const Vector2 away = Vector2Util::ToVector2XZ(GetWorldPosition(target) - npc->Get<SpawnPosition>().Value);
        if (away.Length() >= Config().Unique<AggroConfigComponent>().OutOfRangeDistance) p_row.Set<Destroyed>(true);
    }
};

// Scores aren't among these and stay. A VisibleBy that was left would make TargetVisibilityUpdater
// skip the pair, and the target would count as seen even after it had hidden.
struct AIEventsCleaner : DrovSystem {
    static constexpr auto Whom = AnyOf<VisibleBy, TargetUnset, Alteration, AISwitchTarget, AlertNearby>();
    void Cleanup(GameEntity& p_event) { p_event.Set<Destroyed>(true); }
};

}

SCHEDULED(AI::Aggro::HitNoter)
SCHEDULED(AI::Aggro::AttackTrigger)
SCHEDULED(AI::Aggro::VisionTrigger)
SCHEDULED(AI::Aggro::AlertTrigger)
SCHEDULED(AI::Aggro::AggroScoreAlterator)
SCHEDULED(AI::Aggro::AggroScoreRemover)
SCHEDULED(AI::Aggro::AwayFromSpawnAggroScoreRemover)
SCHEDULED(AI::Aggro::AIEventsCleaner)
