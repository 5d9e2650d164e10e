// The rules for hints: when each is shown, and the element at which it points.
#include "core/components/Components.h"
#include "core/components/ViewComponents.h"
#include "core/systems/Scheduled.h"
#include "data/audio/Voice.h"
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
#include "presentation/ui/guidance/Hints.h"

namespace Drovix::UI::Hints {

using enum EHintType;
using Episodes::InExploration;
using Episodes::InHQ;

// IsInHub and IsInMatch can't both be true, and both are false while a player has both flags or
// neither. Every IsGoodAdvice below asks one of them, so in such a state no hint starts, and one
// that is up is taken back.
static bool IsInHub(const GameEntity& p_player) { return p_player.Is<InHQ>() && !p_player.Is<InExploration>(); }
static bool IsInMatch(const GameEntity& p_player) {
    return !p_player.Is<InHQ>() && p_player.Is<InExploration>() && !EpisodeUtil::IsMatchOver(p_player);
}
// Asked only before a hint starts. A menu that opens later doesn't take the hint back;
// HintsOverlayVisibilityUpdater hides it until the menu has closed.
static bool IsIdle(const GameEntity& p_player, UIContext& p_ui) {
    return !p_player.Has<Cinematics::CinematicRef>() && !p_ui.Is<CurrentMenu>();
}

struct ActivateMicrophoneHintSetter final : AHintSetter {
    // The second argument carries only a type: AHintSetter makes its two accessors for the flag on
    // the overlay from it. Each setter needs a flag type of its own, or one hint would mark
    // another as done.
    ActivateMicrophoneHintSetter() : AHintSetter(ActivateMicrophone, HintShownActivateMicrophone()) {}
    bool ShouldShowHint(const GameEntity& p_player) const override { return IsIdle(p_player, UI()); }
    /// The button must be there, and somebody must be able to hear the player. When the microphone is on, the button
    /// would mute it.
    bool IsGoodAdvice(const GameEntity& p_player) const override {
        // The entity of the button isn't enough. It must also have its view instance, or the hint
        // would point at nothing.
        const UIEntity* button = UI().Find<Indices::HudElement>(EHudElement::MuteSelf);
        return IsInHub(p_player) && button && button->Has<Views::ViewPrefabInstance>() &&
               Network().Is<Audio::Voice::LocalPlayerMuted>() && !p_player.Is<Moderation::ForceMuted>() &&
               !Network().GetGroup(AllOf<Audio::Voice::VoiceChannel>()).empty();
    }
};

struct TapOnPlayHintSetter final : AHintSetter {
    TapOnPlayHintSetter() : AHintSetter(TapOnPlay, HintShownTapOnPlay()) {}
    bool ShouldShowHint(const GameEntity& p_player) const override { return IsIdle(p_player, UI()); }
    /// In the waiting line, the same button leads out of it. The whole team is there as soon as a friend has pressed
    /// it.
    bool IsGoodAdvice(const GameEntity& p_player) const override {
        // A player without a team gets no hint. When the team joins the waiting line, this turns
        // false and the setter takes back a hint that nobody has acknowledged, so it can come
        // again after the team has left the line.
        const GameEntity* team = Teams::TeamOf(Game(), p_player);
        return IsInHub(p_player) && team && !team->Has<Episodes::InWaitingLine>() && !TimedSessions::IsClosed(Game());
    }
};

struct LevelUpHintSetter final : AHintSetter {
    LevelUpHintSetter() : AHintSetter(LevelUp, HintShownLevelUp()) {}
    bool ShouldShowHint(const GameEntity& p_player) const override { return p_player.Has<Cards::CardsEquipped>(); }
    /// The button for a new card goes when the player has chosen one.
    bool IsGoodAdvice(const GameEntity& p_player) const override {
        return IsInMatch(p_player) && p_player.Has<Leveling::LevelUp>();
    }
};

struct TapOnShopHintSetter final : AHintSetter {
    TapOnShopHintSetter() : AHintSetter(TapOnShop, HintShownTapOnShop()) {}
    bool ShouldShowHint(const GameEntity& p_player) const override {
        // The team's flag is asked here and the player's own in IsGoodAdvice, so the hint waits
        // until both are out of the exploration.
        const GameEntity* team = Teams::TeamOf(Game(), p_player);
        return team && !team->Is<InExploration>() && p_player.Is<Episodes::PartOfOneExploration>();
    }
    bool IsGoodAdvice(const GameEntity& p_player) const override { return IsInHub(p_player); }
};

struct ExperienceHintSetter final : AHintSetter {
    ExperienceHintSetter() : AHintSetter(Experience, HintShownExperience()) {}
    // Execute holds new hints back while an instruction is on its overlay, so even when this flag
    // is set early, the hint doesn't start on top of the first instruction.
    bool ShouldShowHint(const GameEntity&) const override { return UI().Is<Instructions::FirstInstructionShown>(); }
    bool IsGoodAdvice(const GameEntity& p_player) const override { return IsInMatch(p_player); }
};

struct LowLifeHintSetter final : AHintSetter {
    LowLifeHintSetter() : AHintSetter(LowLife, HintShownLowLife()) {}
    bool ShouldShowHint(const GameEntity& p_player) const override {
        constexpr float LOW = 0.3f;
        const auto* health = p_player.TryGet<Combat::Damages::CurrentHealth>();
        const auto* full = p_player.TryGet<Combat::Damages::Health>();
        // Compares a fraction, not points: 25 of 100 gives 0.25 and starts the hint, 40 of 100
        // gives 0.4 and doesn't. Healing above the limit later doesn't take the hint back, because
        // only IsGoodAdvice decides that.
        return health && full && health->Value / full->Value <= LOW;
    }
    /// The hint sends the player home. On the way there, the same button would end the way. With some cards, the base
    /// heals nobody until after the match.
    bool IsGoodAdvice(const GameEntity& p_player) const override {
        // A delay of 30 minutes or more before healing counts as no healing at all. A delay of
        // five seconds passes the test below, one of an hour fails it.
        constexpr auto NEVER = Times::Duration::FromMinutes(30);
        return IsInMatch(p_player) && !p_player.Has<Combat::Damages::KnockedOut>() &&
               !p_player.Has<Episodes::Spawning::TeleportingToSpawn>() &&
               !p_player.Is<Combat::Damages::InHealthRegenerationArea>() &&
               p_player.GetOrDefault<Combat::Damages::HealthRegeneration>().Delay < NEVER;
    }
};

struct CustomizationHintSetter final : AHintSetter {
    CustomizationHintSetter() : AHintSetter(Customization, HintShownCustomization()) {}
    bool ShouldShowHint(const GameEntity& p_player) const override {
        // A player without a known level counts as level 0, so the hint starts at level 2.
        return Avatars::Custo::LevelOf(Game(), p_player).value_or(0) > 1;
    }
    bool IsGoodAdvice(const GameEntity& p_player) const override { return IsInHub(p_player); }
};

// Looks the element up again in each run, because HUD elements come and go. While it is absent,
// the result is null and AHintHighlighter does nothing.
template <EHintType TYPE, EHudElement ELEMENT>
struct AHudHighlighter : AHintHighlighter {
    AHudHighlighter() : AHintHighlighter(TYPE) {}
    UIEntity* TargetEntity() const final { return UI().Find<Indices::HudElement>(ELEMENT); }
};
struct ActivateMicrophoneHintHighlighter final : AHudHighlighter<ActivateMicrophone, EHudElement::MuteSelf> {};
// This hint and LowLife mark the same element. That works because the overlay holds one hint at a
// time, and each highlighter removes only a mark of its own type.
struct LevelUpHintHighlighter final : AHudHighlighter<LevelUp, EHudElement::Exploration> {};
struct LowLifeHintHighlighter final : AHudHighlighter<LowLife, EHudElement::Exploration> {};

// Marks the overlay as a whole, not a single button. Which arrow appears there is up to the
// Targets of the HintArrowView that is linked to it, which are searched by hint type.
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
