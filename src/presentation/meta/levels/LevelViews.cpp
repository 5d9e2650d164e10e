// Shows on the HUD the local player's level, its progress to the next one, each gain of experience, and the button for
// a new card.
#include "core/localization/LocalizedText.h"
#include "core/localization/NumberText.h"
#include "data/meta/CardsUI.h"
#include "data/meta/Leveling.h"
#include "engine/Loop.h"
#include "engine/tweens/AnimationSequence.h"
#include "engine/tweens/Tweens.h"
#include "net/commands/InputCommandInjector.h"
#include "presentation/combat/CombatViews.h"
#include "presentation/meta/cards/CardWidget.h"
#include "presentation/ui/widgets/LinkedTween.h"
#include "presentation/ui/widgets/ScreenView.h"

namespace Drovix::Leveling {

using Engine::AnimationSequence;
using Engine::Image;
using Engine::Tween;
using UI::ScreenView;

// Draws three things for the player's entity: the level-up banner with its card button, the level
// number with its progress bar, and the gains of experience. LevelUpView takes the banner from the
// level in PlayerExperience and the button from the LevelUp component, and the end of the banner
// leads to the button. PlayerExperienceView redraws when PlayerExperience changes.
// PlayerExperiencePointsAddedView polls commands in each frame, shows a gain or adds it to the one
// on the screen, and then marks its command as destroyed. The views share no fields and don't call
// each other.
struct LevelUpSettings {
    AssetReference LevelUpSound;
};
FIELDS(LevelUpSettings, LevelUpSound)

/// Shows first the banner, and then the button. They would overlap, so the button of an earlier level makes way, too.
class LevelUpView final : public ScreenView<GameView<LevelUpSettings, LevelUp>> {
    void OnAwake() override { SendOnClickOf<Cards::UI::Inputs::OpenCardSelectionMenu>("ChooseCard"); }

    void OnChanged(GameEntity&, const LevelUp&) override {
        // Puts AwaitedUntil back to its default, so that an earlier choice no longer keeps the
        // button hidden in OnUpdate.
        Role().State<Cards::UI::CardChoice>() = {};
        // Must come before the check below: a new level starts the banner in here, and the offer
        // then waits for the banner's end.
        FollowLevel();
        if (!m_levelUpBanner->IsPlaying()) ShowOffer();
    }
    /// A player who has several cards to choose gets one offer after the other. So an offer doesn't tell of a new
    /// level.
    void FollowLevel() {
        const int32_t level = Entity().GetOrDefault<PlayerExperience>().Level;
        // Stores the level in any case. OnChanged and OnUpdate both call this, and only the first
        // call after a gain gets past the next line.
        const int32_t before = std::exchange(m_level, level);
        // A level of 0 means that none was known before. A player first seen at level 4 gets no
        // banner, going from 4 to 5 plays it, and a fall from 9 to 1 is only stored.
        if (before == 0 || level <= before) return;
        m_levelUpOfferGroup->Hide();
        m_levelUpBannerGroup->SetAlpha(1);
        CombatViews::PlaySound(Get().LevelUpSound);
        m_levelUpBanner->Play();
        m_levelUpBanner->OnEnd.Always([this] {
            if (IsLinked() && Entity().Has<LevelUp>()) ShowOffer();
        });
    }
    void ShowOffer() const {
        m_levelUpOfferGroup->Show();
        // A repeated call during the animation lets it go on instead of starting it anew.
        if (!m_levelUpOffer->IsPlaying()) m_levelUpOffer->Play();
    }
    void OnRemoved(GameEntity&, Removed<LevelUp>) override {
        Role().State<Cards::UI::CardChoice>() = {};
        // Only the offer is stopped here. A running banner may play on, because its end looks for
        // LevelUp again.
        m_levelUpOffer->Kill();
        m_levelUpOfferGroup->Hide();
    }
    /// Hides the button while the menu is open. It would be visible through the menu's title, and after a choice it
    /// would still offer the same cards, until the server has answered.
    void OnUpdate() override {
        if (!IsLinked()) return;
        // The level and LevelUp are separate components, so a higher level is noticed here even
        // when LevelUp hasn't changed.
        FollowLevel();
        m_chooseCard->SetActive(!Role().uI.Is<Cards::UI::CardSelectionMenu>() &&
                                Engine::GameTime() >= Role().State<Cards::UI::CardChoice>().AwaitedUntil);
    }

    Part<AnimationSequence> m_levelUpBanner{*this, "LevelUpBanner"};
    Part<AnimationSequence> m_levelUpOffer{*this, "LevelUpOffer"};
    Part<Engine::Object> m_chooseCard{*this, "ChooseCard"};
    Part<Engine::CanvasGroup> m_levelUpBannerGroup{*this, "LevelUpBanner"};
    Part<Engine::CanvasGroup> m_levelUpOfferGroup{*this, "LevelUpOffer"};
    int32_t m_level = 0;
};

struct ExperienceSettings {
    Times::Duration IncreaseDuration{60}, LevelUpTextScaleDuration{15};
};
FIELDS(ExperienceSettings, IncreaseDuration, LevelUpTextScaleDuration)

class PlayerExperienceView final : public ScreenView<GameView<ExperienceSettings, PlayerExperience>> {
    void OnChanged(GameEntity&, const PlayerExperience& p_experience) override {
        m_experience->Show();
        ShowLevel(std::to_string(p_experience.Level));
        // With 30 of 120 points, the bar is a quarter full. The lower limit of 1 avoids a division
        // by zero.
        ShowProgress(static_cast<float>(p_experience.Points) / std::max(p_experience.NextLevelPoints, 1));
    }
    void OnRemoved(GameEntity&, Removed<PlayerExperience>) override {
        m_experience->Hide();
        m_levelUpTextTween.Kill(true);
        m_progressTween.Kill();
        // An empty number tells ShowLevel that the next level is the first one, which then appears
        // without a punch.
        m_levelNumber->SetText("");
        m_progression->SetFillAmount(0);
        m_comingProgression->SetFillAmount(0);
        // Has to match the emptied bar, or ShowProgress could take the next value for an unchanged
        // one.
        m_previousProgress = 0;
    }

    void ShowLevel(const std::string& p_level) {
        if (!m_levelNumber->Get().Text.empty() && m_levelNumber->Get().Text != p_level) {
            // A punch that was cut short may have left another scale, so the new one starts from
            // the normal size.
            m_levelNumber->Owner().SetLocalScale(ONE);
            m_levelUpTextTween =
                Engine::PunchScale(m_levelNumber->Owner(), ONE * 0.3f, Get().LevelUpTextScaleDuration.Seconds());
        }
        m_levelNumber->SetText(p_level);
    }

    void ShowProgress(float p_progress) {
        // Compares with the last value that was animated, so tiny steps aren't lost: with steps of
        // 0.0004, the third one gets through.
        if (std::abs(p_progress - m_previousProgress) < 0.001f) return;
        m_previousProgress = p_progress;
        Image &bar = *m_progression, &coming = *m_comingProgression;
        const float seconds = Get().IncreaseDuration.Seconds();
        // While progress grows, the coming part jumps to the goal at once and the bar catches up
        // with it.
        if (bar.FillAmount() < p_progress) {
            coming.SetFillAmount(p_progress);
            m_progressTween = TweenFill(bar, p_progress, seconds);
            return;
        }
        // The goal isn't above the bar, as after a new level. From 0.8 to 0.2, the bar first fills
        // to 1, is emptied, and then grows to 0.2, with half of the time for each way.
        coming.SetFillAmount(1);
        m_progressTween = Tween::Sequence()
                              .BoundTo(Owner())
                              .Append(TweenFill(bar, 1, seconds / 2))
                              .AppendCall([&, p_progress] {
                                  // Runs after this method has returned, which is why p_progress
                                  // is captured as a copy.
                                  coming.SetFillAmount(p_progress);
                                  bar.SetFillAmount(0);
                              })
                              .Append(TweenFill(bar, p_progress, seconds / 2));
    }

    Part<Image> m_progression{*this, "Progression"};
    Part<Image> m_comingProgression{*this, "ComingProgression"};
    Part<Engine::CanvasGroup> m_experience{*this, "Experience"};
    Part<Engine::Label> m_levelNumber{*this, "LevelNumber"};
    Engine::RunningTween m_levelUpTextTween, m_progressTween;
    float m_previousProgress = 0;
};

/// Gains of one reason add up while they are shown. Another reason waits until the last one could be read.
class PlayerExperiencePointsAddedView final : public ScreenView<ViewOf<GameEntity, PlayerExperience>> {
    void Initialize() override {
        m_handling = Role().State<Networking::InputCommandInjector>().RegisterHandler(
            NUMBER<In::Commands, PlayerExperiencePointsAdded>);
        m_gains = Role().commands.GetGroup(AllOf<PlayerExperiencePointsAdded>().NoneOf<Destroyed>());
    }
    void OnUnlinked() override { Forget(); }
    // Nothing to draw here: the gains come as commands, and OnUpdate collects them.
    void OnChanged(GameEntity&, const PlayerExperience&) override {}
    void OnRemoved(GameEntity&, Removed<PlayerExperience>) override { Forget(); }
    /// The match is over. Gains that nobody has read would be shown in the next one.
    void Forget() {
        m_gains.CopyTo(m_waiting);
        for (CommandsEntity* command : m_waiting) command->Set<Destroyed>(true);
        m_tween.Kill();
        m_gain->SetAlpha(0);
    }

    void OnUpdate() override {
        if (!IsLinked()) return;
        // Goes through a copy, because marking a command as Destroyed takes it out of m_gains
        // during the loop.
        m_gains.CopyTo(m_waiting);
        for (CommandsEntity* command : m_waiting) {
            PlayerExperiencePointsAdded gain = command->Get<PlayerExperiencePointsAdded>();
            // Gains of 50 and then 20 for the same reason show 50 and then 70. Once the tween is
            // no longer active, the same reason starts again from its own points.
            const bool addsUp = m_tween.IsActive() && gain.Reason == m_shown.Reason;
            // The command isn't marked, so it stays in the group and comes up again in the next
            // frame.
            if (!addsUp && Engine::GameTime() < m_readAt) continue;
            if (addsUp) gain.Points += m_shown.Points;
            Display(gain);
            command->Set<Destroyed>(true);
        }
    }

    void Display(const PlayerExperiencePointsAdded& p_gain) {
        constexpr float FADE = 0.3f, SECONDS_TO_READ = 1;
        m_shown = p_gain;
        // Counted anew for each display, so a sum that keeps growing also keeps other reasons
        // waiting.
        m_readAt = Engine::GameTime() + SECONDS_TO_READ;
        const auto& config = Role().config.Unique<LevelingConfigComponent>();
        const auto reason =
            std::ranges::find(config.PointsAddedReasons, p_gain.Reason, &ExperienceReasonConfig::Reason);
        // A reason without an entry in the config shows its points alone.
        m_gainReason->SetText(
            reason == config.PointsAddedReasons.end() ? "" : Localization::LocalizedText(reason->LocalizedText).Text());
        m_gainPoints->SetText("+" + Localization::NumberText(p_gain.Points));
        m_tween = Tween::Sequence()
                      .Append(TweenAlpha(*m_gain, 1, FADE).From(0.0f))
                      .AppendInterval(config.PointsAddedUIDuration.Seconds())
                      .Append(TweenAlpha(*m_gain, 0, FADE));
    }

    Part<Engine::CanvasGroup> m_gain{*this, "Gain"};
    Part<Engine::Label> m_gainReason{*this, "GainReason"};
    Part<Engine::Label> m_gainPoints{*this, "GainPoints"};
    Views::UntilUnlinked<Networking::HandlerRegistration> m_handling{*this};
    GroupOf<In::Commands> m_gains;
    std::vector<CommandsEntity*> m_waiting;
    // Holds the sum so far, not just the last gain, so that the next one can be added to it.
    PlayerExperiencePointsAdded m_shown;
    double m_readAt = 0;
    Drovix::UI::LinkedTween m_tween{*this};
};

}

LISTED(Leveling::LevelUpView)
LISTED(Leveling::PlayerExperienceView)
LISTED(Leveling::PlayerExperiencePointsAddedView)
