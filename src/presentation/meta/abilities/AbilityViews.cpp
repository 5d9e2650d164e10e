// The buttons of the local player's abilities. They only send requests, and show the server's state.
#include "core/base/Format.h"
#include "core/localization/LocalizedText.h"
#include "core/localization/NumberText.h"
#include "core/systems/Scheduled.h"
#include "data/cinematics/Cinematics.h"
#include "data/meta/Abilities.h"
#include "data/ui/Overlays.h"
#include "presentation/combat/CombatViews.h"
#include "presentation/ui/elements/Opening.h"
#include "presentation/ui/widgets/ScreenView.h"

namespace Drovix::Abilities::UI {

using Drovix::UI::ScreenView;
using Engine::Image;

// Opens the overlay and then only shows or hides it, so a menu or a cinematic doesn't close it
// here. The state is worked out anew on each pass, so nothing needs to tell this system about a
// change.
struct AbilitiesOverlayUpdater : DrovSystem {
    void Execute() {
        using namespace Drovix::UI;
        const auto* config = Config().TryUnique<OverlayConfigComponent>();
        if (!config) return;
        UIEntity& overlay = Open<AbilitiesOverlay>(UI(), config->Abilities);
        const GameEntity* player = LocalPlayerOf(Game());
        SetDisplayed(overlay, player && !UI().Is<CurrentMenu>() && player->Has<Combat::Weapon::CurrentWeapon>() &&
                                  !player->Has<Cinematics::CinematicRef>());
    }
};

/// Each object below "Slots" shows one ability, in the order of their ids.
class AbilitiesOverlayView final : public ViewOf<GameEntity> {
    /// When the player has lost the connection, the abilities come back as new entities, but with the same ids.
    void Initialize() override { m_abilities.clear(); }
    // Gathers the ids of the abilities, and links the slots again only when that list has changed.
    // With the ids 7 and 3, the first slot shows 3, the second shows 7, and a third is deactivated
    // and its views are unlinked.
    void OnUpdate() override {
        if (!IsLinked()) return;
        m_present.clear();
        // Wait until the template has added the ability's components, because the views of a slot read its kind only
        // once.
        for (const GameEntity& ability : Game().Find<Indices::PlayerAbility>(Entity().Get<Id>().Value))
            if (ability.Has<Ability>()) m_present.push_back(ability.Get<Id>().Value);
        // The sorted order gives each ability its slot, and keeps another order in the index from
        // looking like a new list.
        std::ranges::sort(m_present);
        if (m_present == m_abilities) return;
        m_abilities = m_present;
        // i only moves on while there are ids left, so the remaining slots get null. When there
        // are more abilities than slots, those with the highest ids aren't shown.
        for (size_t i = 0; Engine::Object * slot : m_slots->Children()) {
            GameEntity* ability = i < m_abilities.size() ? Game().Find<Indices::Id>(m_abilities[i++]) : nullptr;
            slot->SetActive(ability);
            for (auto* view : slot->FindAll<Views::AObjectView>())
                if (ability)
                    view->Link(Role(), ability);
                else
                    view->Unlink();
        }
    }

    Part<Engine::Object> m_slots{*this, "Slots"};
    // m_abilities has the sorted ids for which the slots were last linked. m_present is filled
    // anew in each update, and as a member it keeps its memory between them.
    std::vector<uint32_t> m_abilities, m_present;
};

class AbilityView final : public ScreenView<ViewOf<GameEntity, Ability>> {
    void OnChanged(GameEntity&, const Ability& p_ability) override { m_activateIcon->SetSprite(p_ability.Icon); }

    Part<Image> m_activateIcon{*this, "Activate/Icon"};
};

// Both buttons only send a request. Their look changes when AbilityActivated arrives or goes, so a
// request without effect leaves them as they are.
class AbilityActivatedView final : public ScreenView<ViewOf<GameEntity, AbilityActivated>> {
    void OnAwake() override {
        OnClickOf("Activate", [this] {
            if (!Entity().Is<AbilityActivated>() && !Entity().Has<AbilityInCooldown>())
                Send<ActivateAbility>({Entity().Get<Id>().Value});
        });
        OnClickOf("Stop", [this] {
            if (Entity().Is<AbilityActivated>()) Send<CancelAbility>({Entity().Get<Id>().Value});
        });
    }

    /// After a lost connection, the client hears again of an ability that was activated before.
    void Initialize() override { m_wasReady = false; }
    // The sound needs m_wasReady, which OnRemoved sets. An ability that is already running when
    // the view is linked therefore turns its button on in silence, and later activations can be
    // heard.
    void OnChanged(GameEntity& p_ability, const AbilityActivated&) override {
        if (const auto& sound = p_ability.Get<Ability>().ActivationSound; sound && m_wasReady) {
            JDebug::Log("Play activation sfx");
            CombatViews::PlaySound(sound);
        }
        ShowRunning(true);
    }
    void OnRemoved(GameEntity&, Removed<AbilityActivated>) override {
        m_wasReady = true;
        ShowRunning(false);
    }

    // A running ability that can be cancelled has "Stop" in place of "Activate". One that can't be
    // cancelled keeps "Activate", with the toggle switched on, and clicks on it send nothing until
    // the ability ends.
    void ShowRunning(bool p_isRunning) {
        m_activate->UpdateState(p_isRunning);
        const bool offersCancel = p_isRunning && Entity().Get<Ability>().CanBeCanceled;
        m_activateGroup->Display(!offersCancel);
        m_stop->Display(offersCancel);
    }

    Part<Drovix::UI::DrovButtonToggle> m_activate{*this, "Activate"};
    Part<Engine::CanvasGroup> m_activateGroup{*this, "Activate"};
    Part<Engine::CanvasGroup> m_stop{*this, "Stop"};
    bool m_wasReady = false;  ///< the view has seen the ability at rest
};

// The component only says when the cooldown ends, so each update works out the rest from the
// current tick.
class AbilityInCooldownView final : public ScreenView<ViewOf<GameEntity, AbilityInCooldown>> {
    void OnChanged(GameEntity&, const AbilityInCooldown&) override { ShowCooling(true); }
    void OnRemoved(GameEntity&, Removed<AbilityInCooldown>) override { ShowCooling(false); }
    void ShowCooling(bool p_isCooling) {
        m_activateIcon->SetEnabled(!p_isCooling);
        m_cooldown->SetActive(p_isCooling);
    }

    void OnUpdate() override {
        if (!IsLinked() || !Entity().Has<AbilityInCooldown>()) return;
        const float left =
            std::max(Times::Duration::Between(Now(), Entity().Get<AbilityInCooldown>().EndTick).Seconds(), 0.0f);
        const auto seconds = static_cast<int>(left);
        // Parts of a second are cut off: 75.9 seconds left give 75, shown as 1:15.
        m_countdown->SetText(Format("%d:%02d", seconds / 60 % 60, seconds % 60));
        // The image fills up as time passes: with 5 of 20 seconds left, it is at 1 - 5 / 20 =
        // 0.75. The lower limit of one second avoids a division by zero.
        m_recharge->SetFillAmount(1 - left / std::max(Entity().Get<Ability>().Cooldown.Seconds(), 1.0f));
    }

    Part<Image> m_activateIcon{*this, "Activate/Icon"};
    Part<Image> m_recharge{*this, "Recharge"};
    Part<Engine::Object> m_cooldown{*this, "Cooldown"};
    Part<Engine::Label> m_countdown{*this, "Countdown"};
};

struct SupershootSettings {
    LocalizedString Term;
};
FIELDS(SupershootSettings, Term)

class SupershootView final : public ScreenView<GameView<SupershootSettings, AbilityActivated>> {
    // The view follows AbilityActivated, which other abilities have too, so those without
    // Supershoot leave the label untouched.
    void OnChanged(GameEntity& p_ability, const AbilityActivated&) override {
        using enum Modifiers::EModifierOperation;
        if (!p_ability.Has<Supershoot>()) return;
        const auto [operation, value] = p_ability.Get<Supershoot>();
        auto text = Localization::LocalizedTextProvider::WithTerm(Get().Term);
        // Multiply with 2 gives "x2", AddPercentage with 25 gives "+25%", and the other operations
        // give "+25". A Divide sets no variable.
        if (operation != Divide)
            text.WithLocalVariable("MODIFIER",
                                   Localization::NumberText(Format("%s%g%s", operation == Multiply ? "x" : "+", value,
                                                                   operation == AddPercentage ? "%" : "")));
        m_bonus->SetText(text.GetText());
        m_bonusGroup->SetAlpha(1);
    }
    void OnRemoved(GameEntity&, Removed<AbilityActivated>) override { m_bonusGroup->SetAlpha(0); }

    Part<Engine::Label> m_bonus{*this, "Bonus"};
    Part<Engine::CanvasGroup> m_bonusGroup{*this, "Bonus"};
};

}

SCHEDULED(Abilities::UI::AbilitiesOverlayUpdater)
LISTED(Abilities::UI::AbilitiesOverlayView)
LISTED(Abilities::UI::AbilityView)
LISTED(Abilities::UI::AbilityActivatedView)
LISTED(Abilities::UI::AbilityInCooldownView)
LISTED(Abilities::UI::SupershootView)
