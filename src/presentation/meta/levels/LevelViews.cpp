// Shows on the HUD the local player's level, its progress to the next one, each gain of experience, and the button for
// a new card.
#include "core/localization/LocalizedText.h"
#include "data/meta/CardsUI.h"
#include "data/meta/Leveling.h"
#include "engine/Loop.h"
#include "engine/tweens/AnimationSequence.h"
#include "engine/tweens/Tweens.h"
#include "net/commands/InputCommandInjector.h"
#include "presentation/combat/CombatViews.h"
#include "presentation/ui/widgets/ScreenView.h"

namespace Drovix::Leveling {

using CombatViews::GameView;
using Engine::AnimationSequence;
using Engine::Image;
using Engine::Tween;
using UI::ScreenView;

struct LevelUpSettings {
    AssetReference LevelUpSound;
};
FIELDS(LevelUpSettings, LevelUpSound)

/// Shows first the banner, and then the button.
class LevelUpView final : public ScreenView<GameView<LevelUpSettings, LevelUp>> {
    void OnAwake() override { SendOnClickOf<Cards::UI::Inputs::OpenCardSelectionMenu>("ChooseCard"); }

    void OnChanged(GameEntity&, const LevelUp&) override {
        Group("LevelUpBanner").SetAlpha(1);
        CombatViews::PlaySound(Get().LevelUpSound);
        AnimationSequence& banner = Part<AnimationSequence>("LevelUpBanner");
        banner.Play();
        banner.OnEnd += [this] {
            if (!IsLinked() || !Entity().Has<LevelUp>()) return;
            Group("LevelUpOffer").Show();
            if (auto& pulse = Part<AnimationSequence>("LevelUpOffer"); !pulse.IsPlaying()) pulse.Play();
        };
    }
    void OnRemoved(GameEntity&, Removed<LevelUp>) override {
        Part<AnimationSequence>("LevelUpOffer").Kill();
        Group("LevelUpOffer").Hide();
    }
    /// Hides the button while the menu is open. It would be visible through the menu's title, and after a choice it
    /// would still offer the same cards, until the server knows the choice.
    void OnUpdate() override {
        constexpr double WAY_TO_THE_SERVER = 0.5;
        if (!IsLinked()) return;
        if (Role().uI.Is<Cards::UI::CardSelectionMenu>()) m_hiddenUntil = Engine::GameTime() + WAY_TO_THE_SERVER;
        Part("ChooseCard").SetActive(Engine::GameTime() >= m_hiddenUntil);
    }

    double m_hiddenUntil = 0;
};

struct ExperienceSettings {
    Times::Duration IncreaseDuration{60}, LevelUpTextScaleDuration{15};
};
FIELDS(ExperienceSettings, IncreaseDuration, LevelUpTextScaleDuration)

class PlayerExperienceView final : public ScreenView<GameView<ExperienceSettings, PlayerExperience>> {
    void OnChanged(GameEntity&, const PlayerExperience& p_experience) override {
        Group("Experience").Show();
        ShowLevel(std::to_string(p_experience.Level));
        ShowProgress(static_cast<float>(p_experience.Points) / std::max(p_experience.NextLevelPoints, 1));
    }
    void OnRemoved(GameEntity&, Removed<PlayerExperience>) override {
        Group("Experience").Hide();
        m_levelUpTextTween.Kill(true);
        m_progressTween.Kill();
        Label("LevelNumber").SetText("");
        for (const char* bar : {"Progression", "ComingProgression"}) Part<Image>(bar).SetFillAmount(0);
        m_previousProgress = 0;
    }

    void ShowLevel(const std::string& p_level) {
        Engine::Label& number = Label("LevelNumber");
        if (!number.Get().Text.empty() && number.Get().Text != p_level) {
            m_levelUpTextTween.Kill();
            number.Owner().SetLocalScale(ONE);
            m_levelUpTextTween =
                Engine::PunchScale(number.Owner(), ONE * 0.3f, Get().LevelUpTextScaleDuration.Seconds());
        }
        number.SetText(p_level);
    }

    void ShowProgress(float p_progress) {
        if (std::abs(p_progress - m_previousProgress) < 0.001f) return;
        m_previousProgress = p_progress;
        m_progressTween.Kill();
        Image &bar = Part<Image>("Progression"), &coming = Part<Image>("ComingProgression");
        const float seconds = Get().IncreaseDuration.Seconds();
        if (bar.FillAmount() < p_progress) {
            coming.SetFillAmount(p_progress);
            m_progressTween = TweenFill(bar, p_progress, seconds);
            return;
        }
        coming.SetFillAmount(1);
        m_progressTween = Tween::Sequence()
                              .BoundTo(Owner())
                              .Append(TweenFill(bar, 1, seconds / 2))
                              .AppendCall([&, p_progress] {
                                  coming.SetFillAmount(p_progress);
                                  bar.SetFillAmount(0);
                              })
                              .Append(TweenFill(bar, p_progress, seconds / 2));
    }

    Tween m_levelUpTextTween, m_progressTween;
    float m_previousProgress = 0;
};

/// Shows one gain in each frame.
class PlayerExperiencePointsAddedView final : public ScreenView<Views::ObjectView<GameEntity>> {
    static constexpr ComponentNumber GAIN = NUMBER<In::Commands, PlayerExperiencePointsAdded>;

    void Initialize() override {
        m_injector = Role().InputCommandInjector.get();
        m_injector->RegisterHandler(GAIN);
        m_gains = Role().commands.GetGroup(AllOf<PlayerExperiencePointsAdded>().NoneOf<Destroyed>());
    }
    void OnUnlinked() override {
        m_injector->UnregisterHandler(GAIN);
        m_tween.Kill();
        Group("Gain").SetAlpha(0);
    }

    void OnUpdate() override {
        if (!IsLinked() || m_gains.empty()) return;
        CommandsEntity& command = *m_gains.begin();
        Display(command.Get<PlayerExperiencePointsAdded>());
        command.Set<Destroyed>(true);
    }

    void Display(PlayerExperiencePointsAdded p_gain) {
        constexpr float FADE = 0.3f;
        const auto& config = Role().config.Unique<LevelingConfigComponent>();
        const auto reason =
            std::ranges::find(config.PointsAddedReasons, p_gain.Reason, &ExperienceReasonConfig::Reason);
        Label("GainReason")
            .SetText(reason == config.PointsAddedReasons.end()
                         ? ""
                         : Localization::LocalizedText(reason->LocalizedText).Text());
        Label("GainPoints").SetText("+" + std::to_string(p_gain.Points));
        m_tween.Kill();
        m_tween = Tween::Sequence()
                      .Append(TweenAlpha(Group("Gain"), 1, FADE).From(0.0f))
                      .AppendInterval(config.PointsAddedUIDuration.Seconds())
                      .Append(TweenAlpha(Group("Gain"), 0, FADE));
    }

    Networking::InputCommandInjector* m_injector = nullptr;
    GroupOf<In::Commands> m_gains;
    Tween m_tween;
};

}

LISTED(Leveling::LevelUpView)
LISTED(Leveling::PlayerExperienceView)
LISTED(Leveling::PlayerExperiencePointsAddedView)
