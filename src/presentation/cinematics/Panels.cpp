// Panels with the texts of a sequence: speech, the objective, the team, free text, and the names over its characters.
#include "core/components/Components.h"
#include "core/localization/LocalizedText.h"
#include "core/views/Listed.h"
#include "data/cinematics/CinematicUI.h"
#include "data/world/Teams.h"
#include "engine/tweens/Tweens.h"
#include "presentation/audio/recording/CameraRecording.h"
#include "presentation/avatars/AvatarPreview.h"
#include "presentation/ui/widgets/ScreenView.h"
#include "presentation/ui/widgets/TextRevealer.h"

namespace Drovix::Cinematics::UI {

using Engine::CanvasGroup;
using Engine::Tween;
using Times::Duration;

// Shows the text components of the overlay entity in panels, and draws name labels over objects of
// the sequence. A panel view fills and opens its panel in OnChanged, and closes or empties it in
// OnRemoved. The objective and the team share a base that fades their lines in one after the
// other. The name label does not use the overlay: it works from its own settings and a camera
// found nearby, and is placed anew each frame.
template <class T>
using APanelView = Drovix::UI::ScreenView<ViewOf<UIEntity, T>>;

// PopDuration is used for both opening and closing the box; FadeDuration is for the text while the
// box closes.
struct DialogBoxSettings {
    Duration PopDuration{6}, FadeDuration{4};
};
FIELDS(DialogBoxSettings, PopDuration, FadeDuration)

class CinematicUIDialogBoxView final
    : public Engine::ComponentWith<DialogBoxSettings, APanelView<CinematicUIDialogBox>> {
    void OnChanged(UIEntity&, const CinematicUIDialogBox& p_speech) override {
        // Has to come before the new text is set: the closing animation empties the text and hides
        // the box when it completes, which must not happen to the new speech.
        m_animation.Kill(true);
        m_speech->SetColor(p_speech.TextColor);
        m_revealer->RestartWithText(Localization::LocalizedTextProvider::WithTerm(p_speech.Text).GetText());
        // An open box stays as it is and only its text changes; the pop is for a box that was
        // hidden.
        if (m_dialogBoxGroup->IsVisible()) return m_revealer->RevealNextParagraph();
        m_dialogBoxGroup->SetAlpha(1);
        // The box grows from nothing to full size, and the text starts to appear only after that.
        m_animation = TweenScale(*m_dialogBox, ONE, Get().PopDuration.Seconds())
                          .From(Vector3{})
                          .Ease(Engine::EEase::OutBack)
                          .OnComplete([this] { m_revealer->RevealNextParagraph(); });
    }

    void OnRemoved(UIEntity&, Removed<CinematicUIDialogBox>) override {
        // The shrinking and the fading of the text start together. With the default durations of 6
        // and 4 the text is gone before the box is.
        m_animation = Tween::Sequence()
                          .Append(TweenScale(*m_dialogBox, {}, Get().PopDuration.Seconds()).From(ONE))
                          .Join(TweenAlpha(*m_speech, 0, Get().FadeDuration.Seconds()))
                          .BoundTo(Owner())
                          .OnComplete([this] {
                              // Hiding the group at the end makes IsVisible false, so the next
                              // speech pops the box up again.
                              m_revealer->RestartWithText("");
                              m_dialogBoxGroup->SetAlpha(0);
                          });
    }

    Part<Drovix::UI::TextRevealer> m_revealer{*this, "Speech"};
    Part<Engine::Object> m_dialogBox{*this, "DialogBox"};
    Part<Engine::Label> m_speech{*this, "Speech"};
    Part<CanvasGroup> m_dialogBoxGroup{*this, "DialogBox"};
    Engine::RunningTween m_animation;
};

struct LinesSettings {
    Duration Delay{15};  ///< before each line
};
FIELDS(LinesSettings, Delay)

/// A panel whose lines appear one after the other.
template <class T>
class ALinesView : public Engine::ComponentWith<LinesSettings, APanelView<T>> {
protected:
    // Hides the panel, shows it again and schedules a fade for each line. A change while lines
    // still appear therefore starts again from the first one.
    void Unfold(CanvasGroup& p_panel, std::span<Engine::Object* const> p_lines) {
        constexpr float FADE_SECONDS = 0.15f;
        Fold(p_panel);
        p_panel.SetAlpha(1);
        // Owner is reached through this-> because the base class depends on T; without it the name
        // would not be found. The same goes for Get.
        m_unfolding = Tween::Sequence().BoundTo(this->Owner());
        for (float start = 0; Engine::Object * line : p_lines) {
            // The delay is added before the first line too: with 0.5 s the lines begin at 0.5, 1.0
            // and 1.5 s.
            start += this->Get().Delay.Seconds();
            // Insert takes a time from the start of the sequence, so the fades overlap when the
            // delay is shorter than one fade.
            m_unfolding.Insert(start, TweenAlpha(Engine::Ensure<CanvasGroup>(*line), 1, FADE_SECONDS).From(0.f));
        }
    }
    // Kills the schedule before hiding, so that no line goes on fading in a closed panel.
    void Fold(CanvasGroup& p_panel) {
        m_unfolding.Kill();
        p_panel.SetAlpha(0);
    }

private:
    Engine::RunningTween m_unfolding;
};

class CinematicUIObjectiveView final : public ALinesView<CinematicUIObjective> {
    // Reads nothing from the component: its presence opens the panel, and the lines are the
    // children found below it.
    void OnChanged(UIEntity&, const CinematicUIObjective&) override { Unfold(*m_panel, m_objectiveLines->Children()); }
    void OnRemoved(UIEntity&, Removed<CinematicUIObjective>) override { Fold(*m_panel); }

    Part<CanvasGroup> m_panel{*this, "Objective"};
    Part<Engine::Object> m_objectiveLines{*this, "Objective/Lines"};
};

/// When the team is not full, the layout closes the gaps.
class CinematicUITeammatesView final : public ALinesView<CinematicUITeammates> {
    void OnChanged(UIEntity&, const CinematicUITeammates&) override {
        const auto* reference = OfLocalPlayer<Teams::TeamRef>();
        const GameEntity* team = reference ? Role().game.Find<Indices::Id>(reference->TeamId) : nullptr;
        // Without a team or its players the panel is left as it is.
        if (!team || team->GetOrDefault<Teams::TeamPlayers>().PlayersData.empty()) return;
        const auto& members = team->Get<Teams::TeamPlayers>().PlayersData;
        const auto lines = m_teammatesLines->Children();
        m_portraits.clear();
        // Walks the lines and the members side by side. With four lines and two members, the first
        // two lines are filled and the others switched off; members beyond the last line are not
        // shown.
        for (auto member = members.begin(); Engine::Object * line : lines) {
            line->SetActive(member != members.end());
            // Also guards the code below, which must not dereference the end of the members.
            if (!line->IsActive()) continue;
            line->FindBelow<Engine::Label>()->SetPlainText(View(member->DisplayName));
            // Steps to the next member, so it has to stay the last use of this one.
            m_portraits.emplace_back(&PartOf<Avatars::AvatarPreview>(*line, "UserPicture"), member++->UserId);
        }
        Unfold(*m_panel, lines);
    }
    void OnRemoved(UIEntity&, Removed<CinematicUITeammates>) override {
        Fold(*m_panel);
        // The list is emptied by the exchange, so OnUpdate no longer sets the old users, and each
        // portrait is then given an empty one.
        for (const auto& [portrait, user] : std::exchange(m_portraits, {})) portrait->Follow(Role(), {});
    }
    void OnUpdate() override {
        for (const auto& [portrait, user] : m_portraits) portrait->Follow(Role(), user);
    }

    Part<CanvasGroup> m_panel{*this, "Teammates"};
    Part<Engine::Object> m_teammatesLines{*this, "Teammates/Lines"};
    std::vector<std::pair<Avatars::AvatarPreview*, Text>> m_portraits;  // with the user that each shows
};

class CinematicUITextView final : public APanelView<CinematicUIText> {
    void OnChanged(UIEntity&, const CinematicUIText& p_text) override {
        m_freeText->SetText(p_text.Text.value_or(""));
        m_freeText->SetColor(p_text.Color);
        m_freeText->SetSize(p_text.FontSize);
        const int column = static_cast<int>(p_text.HorizontalAlignment),
                  row = static_cast<int>(p_text.VerticalAlignment);
        // Alignments are numbered three to a row, with the rows in reverse order: column 1 gives 7
        // in row 0 and 1 in row 2. For a column or row of 3 or more the previous alignment is
        // kept.
        if (column < 3 && row < 3) m_freeText->SetAlign(static_cast<Engine::EAlign>((2 - row) * 3 + column));
    }
    void OnRemoved(UIEntity&, Removed<CinematicUIText>) override { m_freeText->SetText(""); }

    Part<Engine::Label> m_freeText{*this, "FreeText"};
};

}

namespace Drovix::Cinematics {

struct NameLabelSettings {
    std::string NpcName;  ///< empty: no label
    Color NameColor{0, 0, 0, 1};
    PartName LabelParent = "NameLabel", Camera = "Camera";
    // Without a curve the label is opaque at each distance.
    std::optional<Curve> AlphaForDistance;
};
FIELDS(NameLabelSettings, NpcName, NameColor, LabelParent, Camera, AlphaForDistance)

/// The label stays upright above the object, at its authored height, and faces the camera of the sequence.
class CinematicNPCNameLabelView final : public Engine::ComponentWith<NameLabelSettings> {
    void OnStart() override {
        m_camera = Engine::FindNearest(Owner(), Get().Camera);
        m_text = m_label ? m_label->FindBelow<Engine::Label>(Engine::ESearch::All) : nullptr;
        // A found text implies a label, so this check covers m_label as well.
        if (!m_text || !m_camera) throw std::runtime_error("\"" + Owner().Name() + "\" needs a label and a camera");
        // The height is read once, before OnLateUpdate begins to move the label.
        m_height = m_label->LocalPosition().Y;
        m_text->SetPlainText(Get().NpcName);
    }

    void OnLateUpdate() override {
        // At least one of them is empty when OnStart has thrown.
        if (!m_text || !m_camera) return;
        m_label->SetActive(!Get().NpcName.empty() && !Recording::AreLabelsHidden());
        const Vector3 feet = Owner().WorldPosition(), eye = m_camera->WorldPosition();
        // The height is added along the world's up axis, so a tilted object does not tilt its
        // label. The position must be set first, because the rotation is computed from it.
        m_label->SetWorldPosition(feet + UP * m_height);
        m_label->SetWorldRotation(Quaternion::LookRotation(m_label->WorldPosition() - eye));
        Color color = Get().NameColor;
        // Replaces the alpha of NameColor. The distance is measured from the object's position and
        // not from the label.
        color.A = Get().AlphaForDistance ? Get().AlphaForDistance->Evaluate(Distance(feet, eye)) : 1;
        m_text->SetColor(color);
    }

    OptionalPart<Engine::Object> m_label{*this, &Settings::LabelParent};
    Engine::Ref<Engine::Object> m_camera;
    Engine::Ref<Engine::Label> m_text;
    float m_height = 0;
};

}

LISTED(Cinematics::UI::CinematicUIDialogBoxView)
LISTED(Cinematics::UI::CinematicUIObjectiveView)
LISTED(Cinematics::UI::CinematicUITeammatesView)
LISTED(Cinematics::UI::CinematicUITextView)
LISTED(Cinematics::CinematicNPCNameLabelView)
