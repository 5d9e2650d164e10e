// NPCs choose their targets by the scores. Only so many NPCs attack one target; the others support them until a place
// is free.
#include <algorithm>

#include "core/components/Components.h"
#include "core/systems/Scheduled.h"
#include "data/ai/AIState.h"
#include "data/ai/Arena.h"
#include "data/world/Teams.h"
#include "gameplay/ai/aggro/AIMemory.h"

namespace Drovix::AI::Aggro {

using Combat::Damages::KnockedOut;
using enum EAIState;

class AggroDistributorBase : public DrovSystem {
public:
    /// Teams have PlayerBot too, and must be left out. Minions attack the nearest enemy, so they must not take the
    /// places of robots around a player who has hit them.
    static constexpr auto Whom = AnyOf<Soldier, PlayerBot>().NoneOf<KnockedOut, Inactive, Teams::Team, Arena::Minion>();

    void Initialize() { m_npcs = Game().GetGroup(Whom); }

protected:
    static EAIState StateOf(const GameEntity& p_npc) { return p_npc.GetOrDefault<AIState>().State; }

    /// Includes NPCs that have chosen the target in this tick. Bots and robots don't take each other's places: a bot
    /// whom the player has hit may be far away.
    int32_t GetNumberOfSoldiersOnTarget(const GameEntity& p_asker, uint32_t p_target, EAIState p_state) {
        const auto counts = [&](const GameEntity& p_npc) {
            return StateOf(p_npc) == p_state && p_npc.Is<PlayerBot>() == p_asker.Is<PlayerBot>();
        };
        int32_t count = 0;
        for (const GameEntity& npc : m_npcs) count += npc.GetOrDefault<AITarget>().EntityRef == p_target && counts(npc);
        for (const GameEntity& request : Game().Find<Indices::AISwitchTarget>(p_target)) {
            const GameEntity* npc = Game().Find<Indices::Id>(request.Get<AISwitchTarget>().EntityRef);
            count += npc && counts(*npc);
        }
        return count;
    }

    bool HasRoom(const GameEntity& p_asker, uint32_t p_target) {
        return GetNumberOfSoldiersOnTarget(p_asker, p_target, ATTACK) <
               Config().Unique<AggroConfigComponent>().MaxNumberOfAttackers;
    }

    /// The scores of an NPC, sorted; equal ones stay in the order in which they came. Valid until the next call.
    template <class TOrder>
    const std::vector<AggroScore>& ScoresOf(const GameEntity& p_npc, TOrder p_order) {
        m_scores.clear();
        for (const GameEntity& row : Game().Find<Indices::AggroScoreEntityRef>(p_npc.Get<Id>().Value)) {
            const auto& score = row.Get<AggroScore>();
            m_scores.insert(std::ranges::upper_bound(m_scores, score.Score, p_order, &AggroScore::Score), score);
        }
        return m_scores;
    }

    void Assign(GameEntity& p_npc, EAIState p_state, uint32_t p_target) {
        p_npc.Replace<AIState>({p_state});
        CreateRecord(Game(), AISwitchTarget{p_npc.Get<Id>().Value, p_target});
    }

private:
    GroupOf<In::Game> m_npcs;
    std::vector<AggroScore> m_scores;
};

struct AggroDistributorAttack : AggroDistributorBase {
    void Update(GameEntity& p_npc) {
        if (StateOf(p_npc) != IDLE) return;
        for (const AggroScore& score : ScoresOf(p_npc, std::greater()))
            if (HasRoom(p_npc, score.TargetRef)) return Assign(p_npc, ATTACK, score.TargetRef);
    }
};

struct AggroDistributorSupport : AggroDistributorBase {
    void Update(GameEntity& p_npc) {
        if (StateOf(p_npc) != IDLE) return;
        uint32_t loneliest = 0;
        int32_t fewest = INT32_MAX;
        for (const AggroScore& score : ScoresOf(p_npc, std::greater())) {
            const int32_t supporters = GetNumberOfSoldiersOnTarget(p_npc, score.TargetRef, SUPPORT);
            if (supporters >= fewest) continue;
            fewest = supporters;
            loneliest = score.TargetRef;
        }
        if (loneliest != 0) Assign(p_npc, SUPPORT, loneliest);
    }
};

struct AggroDistributorSupportToAttack : AggroDistributorBase {
    void Update(GameEntity& p_npc) {
        if (StateOf(p_npc) == SUPPORT && p_npc.Has<AITarget>() && HasRoom(p_npc, p_npc.Get<AITarget>().EntityRef))
            p_npc.Replace<AIState>({ATTACK});
    }
};

/// Changes to the next better target, not directly to the best one.
struct AggroDistributorAttackToAttack : AggroDistributorBase {
    void Update(GameEntity& p_npc) {
        if (!p_npc.Has<AITarget>()) return;
        if (p_npc.Has<AIState>() && StateOf(p_npc) != ATTACK && StateOf(p_npc) != SUPPORT) return;
        const uint32_t target = p_npc.Get<AITarget>().EntityRef;
        const auto& scores = ScoresOf(p_npc, std::less());
        const auto current = std::ranges::find(scores, target, &AggroScore::TargetRef);
        if (current == scores.end() || !Game().Find<Indices::Id>(target)) return;
        for (const AggroScore& score : scores)
            if (score.Score > current->Score && HasRoom(p_npc, score.TargetRef))
                return Assign(p_npc, ATTACK, score.TargetRef);
    }
};

struct TargetSwitcher : DrovSystem {
    static constexpr auto Whom = AllOf<AISwitchTarget>();

    void Update(GameEntity& p_request) {
        const auto [id, target] = p_request.Get<AISwitchTarget>();
        GameEntity* npc = Game().Find<Indices::Id>(id);
        if (!npc) return;
        const auto* before = npc->TryGet<AITarget>();
        if (before && before->EntityRef == target) return;
        // The system that applies alterations has already run in this tick, so these wait for the next one.
        const auto& config = Config().Unique<AggroConfigComponent>();
        auto& alterations = Role().State<AIMemory>().Alterations;
        if (before) alterations.push_back({id, before->EntityRef, config.TargetSwitchDecreaseScore});
        alterations.push_back({id, target, config.TargetSwitchIncreaseScore});
        npc->Replace<AITarget>({target});
    }
};

static void DropTarget(GameEntity& p_npc) {
    p_npc.Remove<AITarget>();
    p_npc.Replace<AIState>({IDLE});
}

struct AITargetRemover : DrovSystem {
    static constexpr auto Whom = AllOf<AITarget>();

    void Update(GameEntity& p_npc) {
        const uint32_t target = p_npc.Get<AITarget>().EntityRef;
        if (CanFight(Game().Find<Indices::Id>(target)))
            for (const GameEntity& row : Game().Find<Indices::AggroScoreTargetRef>(target))
                if (row.Get<AggroScore>().EntityRef == p_npc.Get<Id>().Value) return;
        DropTarget(p_npc);
    }
};

struct AgentKnockOutUnsetter : DrovSystem {
    static constexpr auto Whom = AllOf<AITarget, Soldier, KnockedOut>();
    void Update(GameEntity& p_soldier) { DropTarget(p_soldier); }
};

}

SCHEDULED(AI::Aggro::AggroDistributorAttack)
SCHEDULED(AI::Aggro::AggroDistributorSupport)
SCHEDULED(AI::Aggro::AggroDistributorSupportToAttack)
SCHEDULED(AI::Aggro::AggroDistributorAttackToAttack)
SCHEDULED(AI::Aggro::TargetSwitcher)
SCHEDULED(AI::Aggro::AITargetRemover)
SCHEDULED(AI::Aggro::AgentKnockOutUnsetter)
