// The rules for hints: when each is shown, and the element at which it points.
#include "core/components/Components.h"
#include "core/components/ViewComponents.h"
#include "core/systems/Scheduled.h"
#include "data/audio/Voice.h"
#include "data/body/Players.h"
#include "data/cinematics/Cinematics.h"
#include "data/combat/Health.h"
#include "data/meta/Cards.h"
#include "data/meta/Leveling.h"
#include "data/ui/Hud.h"
#include "data/ui/Menus.h"
#include "data/world/Episodes.h"
#include "data/world/Moderation.h"
#include "data/world/Spawning.h"
#include "data/world/Teams.h"
#include "gameplay/avatars/CustoUtil.h"
#include "gameplay/common/EpisodeUtil.h"
#include "gameplay/world/episodes/OpeningHours.h"
#include "gameplay/world/teams/TeamsUtil.h"
#include "net/inputs/InputService.h"
#include "presentation/ui/guidance/Hints.h"

namespace Drovix::UI::Hints {

using enum EHintType;
using Episodes::InExploration;
using Episodes::InHQ;

static bool IsInHub(const GameEntity& p_player) { return p_player.Is<InHQ>() && !p_player.Is<InExploration>(); }
/// False after the end: a hint would lie on the results, and help nobody.
static bool IsInMatch(const GameEntity& p_player) {
    return !p_player.Is<InHQ>() && p_player.Is<InExploration>() && !EpisodeUtil::IsMatchOver(p_player);
}

static bool IsIdleInHub(const GameEntity& p_player, UIContext& p_ui) {
    return IsInHub(p_player) && !p_player.Has<Cinematics::CinematicRef>() && !p_ui.Is<CurrentMenu>();
}

struct ActivateMicrophoneHintSetter final : AHintSetter {
    ActivateMicrophoneHintSetter() : AHintSetter(ActivateMicrophone, HintShownActivateMicrophone()) {}
    /// The button must exist in the content, and somebody must be able to hear the player. A player who has already
    /// switched the microphone on must not read this hint, because the button would mute him. The hint itself stays
    /// after the press, so that it can be ticked off.
    bool ShouldShowHint(const GameEntity& p_player) const override {
        const UIEntity* button = UI().Find<Indices::HudElement>(EHudElement::MuteSelf);
        const bool isUseful =
            Network().Is<Audio::Voice::LocalPlayerMuted>() || HintsUtil::OverlayWith(UI(), ActivateMicrophone);
        return isUseful && IsIdleInHub(p_player, UI()) && button && button->Has<Views::ViewPrefabInstance>() &&
               !Network().GetGroup(AllOf<Audio::Voice::VoiceChannel>()).empty() &&
               !p_player.Is<Moderation::ForceMuted>();
    }
};

struct TapOnPlayHintSetter final : AHintSetter {
    TapOnPlayHintSetter() : AHintSetter(TapOnPlay, HintShownTapOnPlay()) {}
    bool ShouldShowHint(const GameEntity& p_player) const override {
        // The team is in the line as soon as a friend has pressed "Play"; its players follow when the services answer.
        const GameEntity* team = Teams::TeamOf(Game(), p_player);
        return IsIdleInHub(p_player, UI()) && team && !team->Has<Episodes::InWaitingLine>() &&
               !TimedSessions::IsClosed(Game());
    }
};

struct LevelUpHintSetter final : AHintSetter {
    LevelUpHintSetter() : AHintSetter(LevelUp, HintShownLevelUp()) {}
    /// The hint goes together with the button for a new card, as soon as the player has chosen one.
    bool ShouldShowHint(const GameEntity& p_player) const override {
        return IsInMatch(p_player) && p_player.Has<Cards::CardsEquipped>() && p_player.Has<Leveling::LevelUp>();
    }
};

struct TapOnShopHintSetter final : AHintSetter {
    TapOnShopHintSetter() : AHintSetter(TapOnShop, HintShownTapOnShop()) {}
    bool ShouldShowHint(const GameEntity& p_player) const override {
        const GameEntity* team = Teams::TeamOf(Game(), p_player);
        return IsInHub(p_player) && team && !team->Is<InExploration>() && p_player.Is<Episodes::PartOfOneExploration>();
    }
};

struct ExperienceHintSetter final : AHintSetter {
    ExperienceHintSetter() : AHintSetter(Experience, HintShownExperience()) {}
    bool ShouldShowHint(const GameEntity& p_player) const override {
        return IsInMatch(p_player) && UI().Is<Instructions::FirstInstructionShown>();
    }
};

struct LowLifeHintSetter final : AHintSetter {
    LowLifeHintSetter() : AHintSetter(LowLife, HintShownLowLife()) {}

    /// Most players are knocked out a moment after their health gets low. So the hint also comes after a fight that
    /// they have survived: then they can read it, and go home before the next one.
    bool ShouldShowHint(const GameEntity& p_player) const override {
        constexpr float LOW = 0.3f, LOW_FOR_THE_NEXT_FIGHT = 0.5f;
        constexpr int TICKS_AFTER_A_FIGHT = 75;
        const auto* full = p_player.TryGet<Combat::Damages::Health>();
        // The hint would be too late for a knocked-out player, and the base already heals those who are there.
        if (!IsInMatch(p_player) || !full || m_health <= 0 || p_player.Is<Combat::Damages::InHealthRegenerationArea>())
            return false;
        // With some cards the base heals nobody: they put that off until after the match.
        constexpr auto NEVER = Times::Duration::FromMinutes(30);
        if (p_player.GetOrDefault<Combat::Damages::HealthRegeneration>().Delay >= NEVER) return false;
        const bool isAfterAFight = m_ticksUnhurt >= TICKS_AFTER_A_FIGHT;
        // A hint that is on the screen stays through the next hit: it would blink otherwise.
        const bool isShown = HintsUtil::OverlayWith(UI(), LowLife);
        // A second press of the key would end the way home.
        if (!isShown && p_player.Has<Episodes::Spawning::TeleportingToSpawn>()) return false;
        return m_health / full->Value <= (isAfterAFight || isShown ? LOW_FOR_THE_NEXT_FIGHT : LOW);
    }
    void Execute() {
        const GameEntity* player = LocalPlayerOf(Game());
        const float health = player ? player->GetOrDefault<Combat::Damages::CurrentHealth>().Value : 0;
        const float before = std::exchange(m_health, health);
        m_ticksUnhurt = m_health < before ? 0 : m_ticksUnhurt + 1;
        AHintSetter::Execute();
        // The line above leaves a hint that a menu covers. But a knocked-out player no longer needs this one.
        UIEntity* overlay = HintsUtil::OverlayWith(UI(), LowLife);
        if (overlay && player && player->Has<Combat::Damages::KnockedOut>()) TakeAway(*overlay);
    }

private:
    float m_health = 0;
    int m_ticksUnhurt = 0;
};

struct CustomizationHintSetter final : AHintSetter {
    CustomizationHintSetter() : AHintSetter(Customization, HintShownCustomization()) {}
    bool ShouldShowHint(const GameEntity& p_player) const override {
        return IsInHub(p_player) && Avatars::Custo::LevelOf(Game(), p_player).value_or(0) > 1;
    }
};

template <EHintType TYPE, EHudElement ELEMENT>
struct AHudHighlighter : AHintHighlighter {
    AHudHighlighter() : AHintHighlighter(TYPE) {}
    UIEntity* TargetEntity() const final { return UI().Find<Indices::HudElement>(ELEMENT); }
};
struct ActivateMicrophoneHintHighlighter final : AHudHighlighter<ActivateMicrophone, EHudElement::MuteSelf> {};
struct LevelUpHintHighlighter final : AHudHighlighter<LevelUp, EHudElement::Exploration> {};
struct LowLifeHintHighlighter final : AHudHighlighter<LowLife, EHudElement::Exploration> {};

struct CustomizationHintHighlighter final : AHintHighlighter {
    CustomizationHintHighlighter() : AHintHighlighter(Customization) {}
    UIEntity* TargetEntity() const override { return UI().UniqueEntity<HQ::UI::HQOverlay>(); }
};

}

SCHEDULED(UI::Hints::ActivateMicrophoneHintSetter)
SCHEDULED(UI::Hints::TapOnPlayHintSetter)
SCHEDULED(UI::Hints::LevelUpHintSetter)
SCHEDULED(UI::Hints::TapOnShopHintSetter)
SCHEDULED(UI::Hints::ExperienceHintSetter)
SCHEDULED(UI::Hints::LowLifeHintSetter)
SCHEDULED(UI::Hints::CustomizationHintSetter)
SCHEDULED(UI::Hints::ActivateMicrophoneHintHighlighter)
SCHEDULED(UI::Hints::LevelUpHintHighlighter)
SCHEDULED(UI::Hints::LowLifeHintHighlighter)
SCHEDULED(UI::Hints::CustomizationHintHighlighter)
