// Updates the overlays for hits on the local player, for its own hits, and for its knock-out.
#include "core/assets/AssetsExtensions.h"
#include "core/components/Components.h"
#include "core/systems/Scheduled.h"
#include "data/body/Players.h"
#include "data/cinematics/Cinematics.h"
#include "data/combat/CombatUI.h"
#include "data/combat/Health.h"
#include "data/ui/Elements.h"
#include "data/ui/Overlays.h"
#include "data/world/Episodes.h"
#include "gameplay/combat/CombatUtility.h"
#include "gameplay/common/EpisodeUtil.h"
#include "presentation/ui/elements/UISpawner.h"

namespace Drovix::Combat::Damages {

using Drovix::UI::Displayable;
using Drovix::UI::GameEntityRef;
using Drovix::UI::OverlayConfigComponent;
using Players::LocalPlayer;
using UI::DamageDealt;
using UI::KnockedOutOverlay;
using UI::KOFeedbackOverlay;
using UI::PlayKOFeedback;

// Keeps the overlays of the local player in step with the state of the game. Two spawners bring in
// the overlays for hits taken and for knock-out feedback, while the knock-out overlay is created
// and destroyed as the player's state demands. The player's own hits are gathered into DamageDealt
// on the weapon overlay. A knock-out by the player raises PlayKOFeedback on the feedback overlay,
// and a cleanup lowers it again, so it works as a signal and not as a lasting state.
struct HitOverlaySpawner final : Drovix::UI::PlayerUISpawner<&OverlayConfigComponent::Hit> {};

struct KOFeedbackOverlayCreator final : Drovix::UI::UISpawner<&OverlayConfigComponent::KOFeedbackOverlay> {
    // The overlay as a whole is displayable from the start. PlayKOFeedback only starts the
    // animation of its badge.
    void Adjust(UIEntity& p_overlay) override { p_overlay.Replace<Displayable>({true}); }
};

// Compares the wanted state with the present one on each run instead of reacting to events, so it
// does not matter which of the conditions has ended.
struct KnockOutOverlayUpdater : DrovSystem {
    void Execute() {
        const GameEntity* player = LocalPlayerOf(Game());
        UIEntity* overlay = UI().UniqueEntity<KnockedOutOverlay>();
        if (!player || !IsWaitingForHelp(*player)) {
            if (overlay) overlay->Set<Destroyed>(true);
            return;
        }
        if (!overlay) {
            overlay =
                &AddEntityTemplateInstance(UI().CreateEntity(), Config().Unique<OverlayConfigComponent>().KnockOut);
            overlay->Add<Displayable>({true});
            // UniqueEntity finds the overlay by this mark on the next run. Without it, each run
            // would create another one.
            overlay->Set<KnockedOutOverlay>(true);
        }
        // Tells the overlay whose knock-out to show. It is checked on each run, but written only
        // when the id differs, so that an unchanged id sets off no reaction.
        overlay->ReplaceIfDifferent<GameEntityRef>({player->Get<Id>().Value});
    }

private:
    // A cinematic or the end of the match takes the overlay away although the player is still
    // knocked out. After a cinematic, a new overlay is created if the player still lies there.
    static bool IsWaitingForHelp(const GameEntity& p_player) {
        return p_player.Has<KnockedOut>() && !p_player.Has<Cinematics::CinematicRef>() &&
               !EpisodeUtil::IsMatchOver(p_player);
    }
};

struct DamageDealtAdder : DrovSystem {
    static constexpr auto Whom = AllOf<Combat::UI::WeaponOverlay>();
    void Initialize() { m_confirmed = Game().GetGroup(AllOf<DamageRegistered>()); }
    // Update uses the local player without a test for null, so it must not run before there is
    // one.
    bool IsReady() { return Game().Is<LocalPlayer>(); }
    void Update(UIEntity& p_overlay) {
        const uint32_t player = LocalPlayerOf(Game())->Get<Id>().Value;
        const auto& victims = Game().Find<Indices::DamageTaken>(player);
        // Collects the parts of all victims in one mask: a head hit on one and a back hit on
        // another set both bits.
        int32_t parts = 0;
        for (const GameEntity& victim : victims) parts |= static_cast<int32_t>(victim.Get<DamageTaken>().HitParts);
        // A hit is shown at once, but only the server knows that it is critical.
        for (const GameEntity& victim : m_confirmed)
            if (CombatUtility::IsCriticalHitOf(player, victim.Get<DamageRegistered>()))
                parts |= static_cast<int32_t>(CombatUtility::Add({}, EHitPart::Critical));
        // A hit may name no part, so a mask of 0 does not mean that nothing was hit. Conversely, a
        // confirmed critical hit counts even if no victim was found for the player.
        if (!victims.empty() || parts != 0)
            p_overlay.Replace<DamageDealt>({static_cast<EHitPartMask>(parts)});
        else
            p_overlay.TryRemove<DamageDealt>();
    }

private:
    GroupOf<In::Game> m_confirmed;
};

/// Gives feedback for knock-outs by the local player, not for those by a friend who hit the same target. The command of
/// the player's last hit must still exist: the target may have come into sight long after its fall.
struct PlayKOFeedbackAdder : DrovSystem {
    static constexpr auto Whom = AllOf<KnockedOut>().NoneOf<LocalPlayer>();
    static constexpr ETrigger When = ETrigger::Added;
    void Update(GameEntity& p_fallen) {
        const GameEntity* player = LocalPlayerOf(Game());
        UIEntity* overlay = UI().UniqueEntity<KOFeedbackOverlay>();
        // KnockedOut names the attacker who caused the fall, which rules out a target that the
        // player hit but somebody else brought down.
        if (!player || !overlay || p_fallen.Get<KnockedOut>().AttackerId != player->Get<Id>().Value) return;
        // Several commands may name the same target. Setting the flag again changes nothing, so
        // the loop needs no early end.
        for (const CommandsEntity& hit : Commands().Find<Indices::DamageAttackerId>(player->Get<Id>().Value))
            if (hit.Get<Damage>().TargetId == p_fallen.Get<Id>().Value) overlay->Set<PlayKOFeedback>(true);
    }
};

struct PlayKOFeedbackCleanup : DrovSystem {
    static constexpr auto Whom = AllOf<PlayKOFeedback>();
    // Lowers the flag so that the next knock-out can raise it anew. The badge's animation is a
    // tween held by its view and does not need the flag to go on.
    void Cleanup(UIEntity& p_overlay) { p_overlay.Set<PlayKOFeedback>(false); }
};

}

SCHEDULED(Combat::Damages::HitOverlaySpawner)
SCHEDULED(Combat::Damages::KOFeedbackOverlayCreator)
SCHEDULED(Combat::Damages::KnockOutOverlayUpdater)
SCHEDULED(Combat::Damages::DamageDealtAdder)
SCHEDULED(Combat::Damages::PlayKOFeedbackAdder)
SCHEDULED(Combat::Damages::PlayKOFeedbackCleanup)
