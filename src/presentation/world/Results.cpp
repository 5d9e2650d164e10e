// Shows the end of a match: victory or defeat, and then the rewards.
#include "core/base/Format.h"
#include "core/components/AssetComponents.h"
#include "core/components/ViewComponents.h"
#include "core/localization/NumberText.h"
#include "core/localization/TermTable.h"
#include "core/systems/Scheduled.h"
#include "core/views/Listed.h"
#include "data/cinematics/Cinematics.h"
#include "data/telemetry/Reports.h"
#include "data/ui/Overlays.h"
#include "data/world/Episodes.h"
#include "engine/tweens/AnimationSequence.h"
#include "engine/tweens/Tweens.h"
#include "gameplay/common/EpisodeUtil.h"
#include "presentation/audio/KeptSound.h"
#include "presentation/ui/elements/Opening.h"
#include "presentation/ui/widgets/GradientImage.h"
#include "presentation/ui/widgets/LinkedTween.h"
#include "presentation/ui/widgets/ScreenView.h"
#include "presentation/world/Standing.h"

namespace Drovix::Episodes::UI {

using namespace Drovix::UI;
using Audio::AudioManager;
using Engine::Routine;
using Engine::Seconds;

// Opens the result while the local player's match is over, and closes it otherwise. A player in a
// cinematic doesn't match Whom, so during that time the overlay is neither opened nor closed here.
struct EpisodeResultsOverlayUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<Players::LocalPlayer>().NoneOf<Cinematics::CinematicRef>();
    void Update(GameEntity& p_player) {
        if (!EpisodeUtil::IsMatchOver(p_player)) return Close<EpisodeResultsOverlay>(UI());
        UIEntity& overlay = Open<EpisodeResultsOverlay>(UI(), Config().Unique<OverlayConfigComponent>().EpisodeResults);
        SetDisplayed(overlay, true);
        ShowEntity(overlay, p_player);
    }
};

/// Closes open menus when the result appears, also when a cinematic shows it. Otherwise they would stay below the
/// result, and be there again in the hub. Only a menu in which the player writes a text stays. Until the result has its
/// view, the player can still open a menu.
struct MenusBelowResultsCloser : DrovSystem {
    static constexpr auto Whom = AllOf<EpisodeResultsOverlay, Views::ViewPrefabInstance>();
    static constexpr ETrigger When = ETrigger::Added;
    void Update(UIEntity&) {
        for (UIEntity& menu : UI().GetGroup(AllOf<Menu>().NoneOf<Reporting::UI::UserReportMenu>()))
            menu.Set<Destroyed>(true);
    }
};

// Hides the group at once and shows it after the delay. Whoever may have to cut the wait short
// must keep the tween and kill it; the group then stays hidden. The callback refers to the group,
// so the tween is bound to the group's owner.
static Engine::Tween ShowLater(Engine::CanvasGroup& p_group, Times::Duration p_delay) {
    p_group.Hide();
    return Engine::Tween::Sequence()
        .AppendInterval(p_delay.Seconds())
        .AppendCall([&p_group] { p_group.Show(); })
        .BoundTo(p_group.Owner());
}

// Both waits start at the same moment, so TimeBeforeContinue must be the shorter one. With the
// defaults, the button comes at 60 and the screen moves on at 150, which leaves the player 90 to
// press it.
struct GameOverSettings {
    AssetReference SuccessSoundAsset, FailedSoundAsset;
    LocalizedString LoseTerm, VictoryTerm;
    Times::Duration TimeBeforeContinue{60}, TimeBeforeAutoSkip{150};
};
FIELDS(GameOverSettings, SuccessSoundAsset, FailedSoundAsset, LoseTerm, VictoryTerm, TimeBeforeContinue,
       TimeBeforeAutoSkip)

class EpisodeGameOverOverlayView final
    : public Engine::ComponentWith<GameOverSettings, ScreenView<ViewOf<GameEntity, EpisodeGameOver>>> {
    void OnStart() override { SendOnClickOf<Episodes::Inputs::OpenEpisodeResults>("Continue"); }

    void OnChanged(GameEntity& p_player, const EpisodeGameOver& p_end) override {
        // Once the player has the results, a change of the verdict must not play its animation and
        // sound again over them.
        if (p_player.Has<EpisodeResults>()) return;
        // The verdict can change while it is shown. The old timer, sound and delayed button end
        // first, so that they don't run beside the new ones.
        Stop();
        m_success->SetAlpha(p_end.Victory ? 1 : 0);
        m_failed->SetAlpha(p_end.Victory ? 0 : 1);
        m_reason->SetText(Localization::TermTable::Translate(p_end.Victory ? Get().VictoryTerm : Get().LoseTerm));
        m_gameOverGroup->Show();
        m_gameOver->Play();
        m_sound = AudioManager::Play(p_end.Victory ? Get().SuccessSoundAsset : Get().FailedSoundAsset);
        // The result appears in the middle of a fight. A player who wants to press "Respawn" at that moment must not
        // skip it by mistake. The key for the next match waits as long in the village.
        m_offer = ShowLater(*m_continue, Get().TimeBeforeContinue);
        // Counts from the latest verdict, because Stop has ended the earlier wait.
        m_autoSkip.Start(SkipLater());
    }

    void OnRemoved(GameEntity&, Removed<EpisodeGameOver>) override {
        Stop();
        m_gameOverGroup->Hide();
        m_gameOver->Kill();
    }

    // Sends the same input as the button "Continue", so a player who does nothing gets to the
    // results in the same way.
    Routine SkipLater() {
        co_await Seconds(Get().TimeBeforeAutoSkip.Seconds());
        Send<Episodes::Inputs::OpenEpisodeResults>();
    }

    void Stop() {
        m_autoSkip.Stop();
        m_offer.Kill();
        m_sound.End();
    }

    Part<Engine::AnimationSequence> m_gameOver{*this, "GameOver"};
    Part<Engine::CanvasGroup> m_success{*this, "Success"};
    Part<Engine::CanvasGroup> m_failed{*this, "Failed"};
    Part<Engine::Label> m_reason{*this, "Reason"};
    // This is the same object as that of m_gameOver: one part plays its animation, the other makes
    // it visible. A new name for it has to be changed in both.
    Part<Engine::CanvasGroup> m_gameOverGroup{*this, "GameOver"};
    Part<Engine::CanvasGroup> m_continue{*this, "Continue"};
    Views::LinkedRoutine m_autoSkip{*this};
    LinkedTween m_offer{*this};
    Views::UntilUnlinked<Audio::KeptSound> m_sound{*this};
};

// With the defaults and a victory that shows all five lines, the wait of 15 and six fades of 9,
// the total included, end at 69 if no talk holds them back. TimeBeforeSkipAvailable counts from
// the start of the view and not from the results.
struct ResultsSettings {
    Times::Duration InitialDelay{15}, ElementAppearanceDuration{9}, TimeBeforeSkipAvailable{90};
    ColorPalette EvenLineBgColor, OddLineBgColor;
};
FIELDS(ResultsSettings, InitialDelay, ElementAppearanceDuration, TimeBeforeSkipAvailable, EvenLineBgColor,
       OddLineBgColor)

class EpisodeResultsOverlayView final
    : public Engine::ComponentWith<ResultsSettings, ScreenView<ViewOf<GameEntity, EpisodeResults>>> {
    // The parts of one line, found by the name of its object. "LevelLine" has its group and its
    // background on the object itself, and its texts at "LevelLine/Points" and "LevelLine/Count".
    struct Line {
        Line(Engine::Component& p_view, const std::string& p_name)
            : Group(p_view, p_name),
              Background(p_view, p_name),
              Points(p_view, p_name + "/Points"),
              Count(p_view, p_name + "/Count") {}

        Part<Engine::CanvasGroup> Group;
        Part<GradientImage> Background;
        Part<Engine::Label> Points, Count;
    };

    void OnStart() override {
        OnClickOf("Quit", [this] { Quit(); });
        ShowLater(*m_quit, Get().TimeBeforeSkipAvailable);
    }

    /// The player leaves when the services agree. While they are slow, the button would seem to be broken.
    void Quit() {
        constexpr float PATIENCE_SECONDS = 3;
        Send<Episodes::Inputs::QuitEpisodeResults>();
        // Each press sends the request again, but only the first one starts the wait. With presses
        // at 0, 1 and 2 seconds, the notice comes at 3. If each press started the wait anew, it
        // would come at 5.
        if (!m_delay.IsActive())
            m_delay = Engine::Tween::Sequence().AppendInterval(PATIENCE_SECONDS).AppendCall([this] {
                m_delayed->SetActive(true);
            });
    }

    /// Runs in each frame, because the points of this match arrive while the screen is open.
    void OnUpdate() override {
        // While the progress isn't known, the display keeps what it showed before.
        if (const auto pass = IsLinked() ? Standing::Pass(Role()) : std::nullopt) m_pass.Show(*pass);
    }

    void OnChanged(GameEntity&, const EpisodeResults& p_results) override {
        Hide();
        // Appear takes the results by value, because it goes on long after this call, when the
        // reference may no longer be valid.
        m_appearance.Start(Appear(p_results));
    }

    /// After the verdict there is a talk, which closes this screen and opens it again at its end. Before the talk, the
    /// results would only flash.
    Routine Appear(EpisodeResults p_results) {
        co_await Seconds(Get().InitialDelay.Seconds());
        co_await Engine::Until([this] {
            const auto* talk = OfLocalPlayer<Cinematics::CinematicRef>();
            const GameEntity* cinematic = talk ? Role().game.Find<Indices::Id>(talk->Id) : nullptr;
            // A cinematic whose entity isn't here or isn't set up yet also holds the results back,
            // since it can't be known whether another one follows. One that is set up and has no
            // next one lets them through.
            return !talk || (cinematic && cinematic->Is<Templates::EntityTemplateInstanceSetup>() &&
                             !cinematic->Has<Cinematics::NextCinematic>());
        });
        Show(p_results);
    }

    void Show(const EpisodeResults& p_results) {
        const auto plus = [](int32_t p_points) { return "+" + Localization::NumberText(p_points); };

        m_delayed->SetActive(false);
        m_won->Display(p_results.Victory);
        m_results->Show();
        // AddLine appends to this sequence, so it must exist before the first line. The lines then
        // appear one after the other in the order of the calls below.
        m_sequence = Engine::Tween::Sequence().BoundTo(Owner());
        m_displayedLines = 0;
        // A line without at least one point is left out, even if its count isn't zero. Beside the
        // points stands what they were given for, here the level.
        AddLine(m_level, p_results.LevelPoints >= 1, plus(p_results.LevelPoints), p_results.LevelReached);
        AddLine(m_victims, p_results.VictimsPoints >= 1, plus(p_results.VictimsPoints), p_results.VictimsCount);
        AddLine(m_revives, p_results.RevivedPoints >= 1, plus(p_results.RevivedPoints), p_results.RevivedCount);
        AddLine(m_victory, p_results.VictoryPoints >= 1, plus(p_results.VictoryPoints));
        // Has no count, and shows one decimal: 1.5 becomes "x1.5" and 2 becomes "x2.0".
        AddLine(m_multiplier, p_results.Victory,
                Localization::NumberText(Format("x%.1f", p_results.VictoryMultiplier)));
        m_totalPoints->SetText(Localization::NumberText(p_results.TotalPoints));
        m_sequence.Append(FadingIn(*m_total));
        // The fade of this group is only made at the end of the sequence, so until then it must be
        // made invisible by hand.
        m_progression->SetAlpha(0);
        // Asks only now, because the progress may have arrived while the lines appeared. If it is
        // still unknown at this moment, the group stays invisible.
        m_sequence.AppendCall([this] {
            if (Standing::Pass(Role())) FadingIn(*m_progression);
        });
    }

    void OnRemoved(GameEntity&, Removed<EpisodeResults>) override { Hide(); }

    // Serves both the removal of the results and a new start in OnChanged. The routine must stop
    // too: if it were still waiting, it would show results that are gone or outdated.
    void Hide() {
        m_appearance.Stop();
        m_sequence.Kill();
        m_results->Hide();
    }

    void AddLine(const Line& p_line, bool p_isShown, const std::string& p_points, std::optional<int> p_count = {}) {
        p_line.Group->Owner().SetActive(p_isShown);
        if (!p_isShown) return;
        p_line.Points->SetText(p_points);
        p_line.Count->SetText(p_count ? std::to_string(*p_count) : "");
        // Counts the visible lines only, so that the two colours alternate without a gap. If just
        // the lines of the level and the victory are shown, they get the numbers 0 and 1, and so
        // the even and the odd colour.
        p_line.Background->SetPalette(m_displayedLines++ % 2 == 0 ? Get().EvenLineBgColor : Get().OddLineBgColor);
        m_sequence.Append(FadingIn(*p_line.Group));
    }

    Engine::Tween FadingIn(Engine::CanvasGroup& p_group) const {
        return TweenAlpha(p_group, 1, Get().ElementAppearanceDuration.Seconds()).From(0.0f);
    }

    Standing::PassDisplay m_pass{*this};
    Part<Engine::CanvasGroup> m_quit{*this, "Quit"};
    Part<Engine::CanvasGroup> m_won{*this, "Won"};
    Part<Engine::CanvasGroup> m_results{*this, "Results"};
    Line m_level{*this, "LevelLine"}, m_victims{*this, "VictimsLine"}, m_revives{*this, "RevivesLine"};
    Line m_victory{*this, "VictoryLine"}, m_multiplier{*this, "MultiplierLine"};
    Part<Engine::CanvasGroup> m_total{*this, "Total"};
    Part<Engine::Label> m_totalPoints{*this, "Total/Points"};
    Part<Engine::CanvasGroup> m_progression{*this, "Progression"};
    Part<Engine::Object> m_delayed{*this, "Delayed"};
    LinkedTween m_sequence{*this}, m_delay{*this};
    Views::LinkedRoutine m_appearance{*this};
    int m_displayedLines = 0;
};

}

SCHEDULED(Episodes::UI::EpisodeResultsOverlayUpdater)
SCHEDULED(Episodes::UI::MenusBelowResultsCloser)
LISTED(Episodes::UI::EpisodeGameOverOverlayView)
LISTED(Episodes::UI::EpisodeResultsOverlayView)
