// On the server: knock-outs and loot give experience, experience gives levels, and each level an offer of cards.
#include "data/meta/Leveling.h"

#include <algorithm>

#include "core/components/Components.h"
#include "core/components/TransformComponents.h"
#include "core/life/Destruction.h"
#include "core/math/Random.h"
#include "core/systems/Scheduled.h"
#include "data/ai/Arena.h"
#include "data/body/Players.h"
#include "data/combat/Health.h"
#include "data/net/Connections.h"
#include "data/world/Episodes.h"
#include "data/world/Factions.h"
#include "gameplay/meta/levels/LevelingUtil.h"
#include "net/commands/CommandHandler.h"
#include "net/inputs/InputService.h"

namespace Drovix::Leveling {

using Cards::CardsEquipped;
using Cards::ExplorationCards;
using Combat::Damages::KnockedOut;
using Episodes::InExploration;
using Factions::FactionRef;
using LevelingUtil::GetNextLevelPoints;
using Players::Player;
using Transforms::Position;

// Gains travel as AddPlayerExperience commands: a knock-out creates them for the attacker and
// nearby allies, and their handler adds the points to PlayerExperience. One system then turns
// enough points into a level, and another compares the level with the number of equipped cards to
// decide whether a LevelUp offer is due. PlayerExperience is added to players with InExploration
// and removed without it, so the progress kept here ends with the exploration.
struct CombatXpGiver : DrovSystem {
    static constexpr auto Whom = AllOf<Position, KnockedOut, XpGiver>().NoneOf<KnockedOutXpGiven>();

    void Update(GameEntity& p_victim) {
        // The mark comes before the early returns, so a knock-out whose attacker is gone or has no
        // faction is settled too. KnockedOutXpGivenRemover takes it off once KnockedOut has ended,
        // and the next knock-out pays again.
        p_victim.Set<KnockedOutXpGiven>(true);
        const GameEntity* attacker = Game().Find<Indices::Id>(p_victim.Get<KnockedOut>().AttackerId);
        if (!attacker || !attacker->Has<FactionRef>()) return;
        const XpGiver reward = p_victim.Get<XpGiver>();
        const EExperienceReason reason = p_victim.Is<Player>()           ? EExperienceReason::Player
                                         : p_victim.Has<Arena::Turret>() ? EExperienceReason::Turret
                                                                         : EExperienceReason::Robot;
        if (attacker->Is<Player>()) Give(*attacker, {reward.MainXP, reason});
        if (reward.AssistXP <= 0) return;
        for (const GameEntity& ally : Game().GetGroup(ASSISTANTS))
            if (&ally != attacker && ally.Get<FactionRef>().FactionId == attacker->Get<FactionRef>().FactionId &&
                Distance(ally.Get<Position>().Value, p_victim.Get<Position>().Value) < reward.AssistDistance)
                Give(ally, {reward.AssistXP, reason});
    }

private:
    // Leaving out KnockedOut also leaves out the victim, who stands at distance 0 and could
    // otherwise earn an assist when it shares the attacker's faction.
    static constexpr auto ASSISTANTS =
        AllOf<Player, Position, FactionRef, Combat::Damages::Alive>().NoneOf<KnockedOut>();

    void Give(const GameEntity& p_player, AddPlayerExperience p_gain) {
        CreateCommand(Role(), p_gain, p_player.Get<Id>().Value);
    }
};

struct KnockedOutXpGivenRemover : AComponentRemover<GameEntity, KnockedOutXpGiven> {
    static constexpr auto Whom = AllOf<KnockedOutXpGiven, XpGiver>().NoneOf<KnockedOut>();
};

struct PlayerExperienceAdder : DrovSystem {
    static constexpr auto Whom = AllOf<Player, InExploration>().NoneOf<PlayerExperience>();
    void Update(GameEntity& p_player) { p_player.Add<PlayerExperience>({1, 0, GetNextLevelPoints(1)}); }
};

struct AddPlayerExperienceHandler : CommandHandler<AddPlayerExperience, {.NeedCommandTarget = true}> {
    void Handle(const AddPlayerExperience& p_gain, const Command& p_command) override {
        GameEntity& player = p_command.Target();
        // Points for a player without PlayerExperience are dropped, not kept for later.
        if (!player.Has<PlayerExperience>()) return;
        player.Change<PlayerExperience>([&](PlayerExperience& p_own) { p_own.Points += p_gain.Points; });
        if (const auto* client = player.TryGet<Networking::NetworkClientRef>())
            CreateInput<PlayerExperiencePointsAdded>(Role(), {p_gain.Points, p_gain.Reason}, client->Id);
    }
};

/// A player gains at most one level in a tick.
struct PlayerExperienceLevelUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<PlayerExperience>();

    void Update(GameEntity& p_player) {
        const auto [level, points, needed] = p_player.Get<PlayerExperience>();
        // The surplus carries over. With 700 points at level 1, where 250 are needed, the player
        // gets level 2 with 450 of 350, and the next update makes that level 3 with 100 of 450.
        if (points >= needed)
            p_player.Replace<PlayerExperience>({level + 1, points - needed, GetNextLevelPoints(level + 1)});
    }
};

struct PlayerExperienceRemover : AComponentRemover<GameEntity, PlayerExperience> {
    static constexpr auto Whom = AllOf<Player, PlayerExperience>().NoneOf<InExploration>();
};

/// The offered cards stay in the draw pile until the player has chosen.
struct LevelUpUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<Player, PlayerExperience, CardsEquipped, ExplorationCards>().NoneOf<LevelUp>();

    void Update(GameEntity& p_player) {
        // Level 1 owes no card, so level 3 owes two. Missing cards are offered one choice after
        // another, since Whom shuts out players with an open LevelUp.
        if (std::ssize(p_player.Get<CardsEquipped>().Cards) >= p_player.Get<PlayerExperience>().Level - 1) return;
        // A negative setting would turn into a huge size_t, and the whole pile would be offered.
        const size_t wanted = std::max(Config().Unique<LevelingConfigComponent>().NumberOfCardsToDraw, 0);
        auto [pile, discarded] = p_player.Get<ExplorationCards>();
        std::vector<Cards::CardInstance> offer = pile;
        if (pile.size() < wanted && !discarded.empty()) {
            // The discarded cards become the new draw pile, in front of what is left of the old one.
            ListUtil::Shuffle(discarded);
            // The offer must grow before the old pile is appended to discarded, or the old cards
            // would be in it twice. With A, B in the pile, discarded cards shuffled to E, C, D and
            // three wanted, the offer is A, B, E and the new pile E, C, D, A, B.
            offer.insert(offer.end(), discarded.begin(), discarded.end());
            discarded.insert(discarded.end(), pile.begin(), pile.end());
            p_player.Replace<ExplorationCards>({std::move(discarded), {}});
        }
        offer.resize(std::min(offer.size(), wanted));
        if (!offer.empty()) p_player.Add<LevelUp>({std::move(offer)});
    }
};

}

SCHEDULED(Leveling::CombatXpGiver)
SCHEDULED(Leveling::KnockedOutXpGivenRemover)
SCHEDULED(Leveling::PlayerExperienceAdder)
SCHEDULED(Leveling::AddPlayerExperienceHandler)
SCHEDULED(Leveling::PlayerExperienceLevelUpdater)
SCHEDULED(Leveling::PlayerExperienceRemover)
SCHEDULED(Leveling::LevelUpUpdater)
