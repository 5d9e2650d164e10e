// These objects are pooled, so each view must drop the data of its notification when it is unlinked.
#include <algorithm>

#include "core/assets/AssetSlot.h"
#include "core/components/Components.h"
#include "core/life/TimeHelpers.h"
#include "core/views/Listed.h"
#include "data/body/Players.h"
#include "data/cinematics/Cinematics.h"
#include "data/ui/Menus.h"
#include "data/ui/Notifications.h"
#include "data/world/Users.h"
#include "engine/ui/Label.h"
#include "engine/ui/controls/KeyBinding.h"
#include "net/inputs/InputService.h"
#include "presentation/audio/AudioManager.h"
#include "presentation/ui/elements/Displayables.h"
#include "presentation/ui/widgets/Buttons.h"
#include "presentation/ui/widgets/Signs.h"
#include "presentation/ui/widgets/View.h"

namespace Drovix::UI::Notifications {

// Draws notifications and arranges them in their overlay. The small views each follow components
// of one notification's entity and fill in its text, colours, answers or sound.
// NotificationOverlayView works on the child objects instead: it sorts them again when the
// children change, and in each late update it decides which are active. For that it asks the
// NotificationButtonsView of each child whether it is a question, and gives the keys to just one
// of them. Closing doesn't touch the entity here but goes out as an input with its Id.
static void Paint(GradientImage& p_image, const AssetReference& p_palette, Assets::AssetSlot& p_slot) {
    // The callback holds a reference to the image and may run after this function has returned, so
    // image and slot must belong to the same view. If the load yields no ColorPalette, the image
    // keeps the palette it had.
    p_slot.Want(p_palette, [&p_image](Assets::AssetLoad& p_load) {
        if (const auto* palette = p_load.Get<ColorPalette>()) p_image.SetPalette(*palette);
    });
}

/// The layout gives a notification the height that its text needs.
class NotificationTextView final : public ViewOf<UIEntity, NotificationText> {
    void OnChanged(UIEntity&, const NotificationText& p_text) override { Write(p_text.Value.value_or("")); }
    void OnRemoved(UIEntity&, Removed<NotificationText>) override { Write(""); }
    void Write(const std::string& p_text) { m_message->SetText(p_text); }

    Part<Engine::Label> m_message{*this, "Message"};
};

struct NotificationBackgroundSettings {
    bool OnlyForQuestions = false;  ///< news are plain text, and cover less of a fight
};
FIELDS(NotificationBackgroundSettings, OnlyForQuestions)

class NotificationBackgroundView final : public UIView<NotificationBackgroundSettings, NotificationBackground> {
    void OnChanged(UIEntity& p_notice, const NotificationBackground& p_background) override {
        m_image->SetEnabled(!Get().OnlyForQuestions || p_notice.Has<NotificationButtons>());
        Paint(*m_image, p_background.Color, m_palette);
    }
    void OnRemoved(UIEntity&, Removed<NotificationBackground>) override { m_image->SetEnabled(false); }

    Part<GradientImage> m_image{*this, "Background"};
    Views::UntilUnlinked<Assets::AssetSlot> m_palette{*this};
};

class NotificationButtonsView final : public ViewOf<UIEntity, NotificationButtons> {
public:
    // The overlay keeps references to these views between sorts, so one may be asked while it has
    // no entity. IsLinked must therefore come before Entity.
    bool Asks() const { return IsLinked() && Entity().Has<NotificationButtons>(); }
    /// Without its keys, the question only has buttons.
    void SetKeys(bool p_hasKeys) {
        for (Answer& answer : m_answers)
            answer.Binding->Put(&Engine::KeyBindingSettings::Key, p_hasKeys ? answer.Key : Engine::EKey::None);
    }

private:
    struct Answer {
        Answer(Views::AObjectView& p_view, const std::string& p_name)
            : Button(p_view, p_name),
              Binding(p_view, p_name),
              Icon(p_view, p_name + "/Icon"),
              Background(p_view, p_name),
              Palette(p_view) {}

        Part<DrovButtonBase> Button;
        Part<Engine::KeyBinding> Binding;
        Engine::EKey Key = Engine::EKey::None;
        Part<Engine::Image> Icon;
        Part<GradientImage> Background;
        Views::UntilUnlinked<Assets::AssetSlot> Palette;
        std::function<void()> Call;
    };

    void OnAwake() override {
        for (Answer& answer : m_answers) {
            // The key from the layout must be remembered before SetKeys first overwrites the
            // binding with None; there is no other copy to restore it from.
            answer.Key = answer.Binding->Get().Key;
            // Registered once per object; the handler reads Call at the click, so new buttons need
            // no new handler. It refers to an element of m_answers, which works because that array
            // is a member of fixed size and its elements don't move.
            answer.Button->OnClick.Always([&answer] {
                if (const auto call = answer.Call) call();  // a copy: it may replace the buttons
            });
        }
    }
    void OnChanged(UIEntity&, const NotificationButtons& p_buttons) override {
        Offer(m_answers[0], p_buttons.Button1, p_buttons.Button1Color, p_buttons.Button1Sprite);
        Offer(m_answers[1], p_buttons.Button2, p_buttons.Button2Color, p_buttons.Button2Sprite);
        const bool asks =
            std::ranges::any_of(m_answers, [](const Answer& p_answer) { return p_answer.Call != nullptr; });
        m_answersRow->SetActive(asks);
        // The object is used again for other notifications, so the rank must also go back: without
        // a question, the sign gets the rank from its own settings.
        m_sign->SetRank(asks ? ERank::Question : m_sign->Get().Rank);
    }
    // Empty buttons clear both calls, hide the row and restore the rank, all by the usual path.
    void OnRemoved(UIEntity& p_entity, Removed<NotificationButtons>) override { OnChanged(p_entity, {}); }
    void OnUnlinked() override {
        // A call may hold on to data of its notification, and a click on the unlinked object could
        // still run it.
        for (Answer& answer : m_answers) answer.Call = nullptr;
    }

    static void Offer(Answer& p_answer, const std::function<void()>& p_call, const AssetReference& p_color,
                      const SpriteReference& p_icon) {
        p_answer.Call = p_call;
        // A question with a single answer leaves the other call empty, which hides that button.
        p_answer.Button->Owner().SetActive(p_call && p_icon);
        p_answer.Icon->SetSprite(p_icon);
        Paint(*p_answer.Background, p_color, p_answer.Palette);
    }

    Part<Sign> m_sign{*this};
    Part<Engine::Object> m_answersRow{*this, "Answers"};
    Answer m_answers[2]{{*this, "Button1"}, {*this, "Button2"}};
};

/// The notification that stays longest comes first. Over a menu there is only room for that one and for one question.
/// Over a cinematic, only questions are shown.
class NotificationOverlayView final : public ViewOf<UIEntity> {
    void OnLateUpdate() override {
        if (!IsLinked()) return;
        const bool isInMenu = IsMenuOpen(Role().uI);
        // Sort also moves the children, so the two lists match until a child is added, removed or
        // moved. After this line m_sorted holds just the present children, and the loops below may
        // use its pointers.
        if (!std::ranges::equal(m_notices->Children(), m_sorted)) Sort();
        const GameEntity* player = LocalPlayerOf(Role().game);
        const bool isInCinematic =
            player && player->Has<Cinematics::CinematicRef>() && !Role().uI.Is<HQ::UI::HQOverlay>();
        // Only the question whose time ends first has the keys: one key can't answer two.
        const NotificationButtonsView* urgent = nullptr;
        // The order runs from the latest end to the earliest, so the last match wins: of questions
        // that end at ticks 900 and 400, the one of 400 gets the keys.
        for (const auto& view : m_questions)
            if (view && view->Asks()) urgent = view.Get();
        bool isFirst = true;
        for (size_t i = 0; i < m_sorted.size(); ++i) {
            NotificationButtonsView* view = m_questions[i].Get();
            if (view && view->Asks()) {
                view->SetKeys(view == urgent);
                m_sorted[i]->SetActive(view == urgent || !isInMenu);
            } else {
                // The exchange is only reached in a menu and outside a cinematic, so the first
                // notice in the order takes the one place. With notices A and B and one question
                // over a menu, A and the question are active and B is not. Questions don't use up
                // this place.
                m_sorted[i]->SetActive(!isInCinematic && (!isInMenu || std::exchange(isFirst, false)));
            }
        }
    }
    void Sort() {
        // A copy is needed, because SetSiblingIndex below changes the order of the children during
        // the loop.
        m_sorted.assign(m_notices->Children().begin(), m_notices->Children().end());
        std::ranges::stable_sort(m_sorted, std::greater(), [](const Engine::Object* p_child) {
            const UIEntity* shown = Views::EntityBehind<UIEntity>(*p_child);
            // Without an entity or a Timer, a child counts as ending at 0 and goes to the back.
            // Those with equal ticks keep their order, as the sort is stable.
            return shown && shown->Has<Times::Timer>() ? TimeHelpers::GetEndTick(shown->Get<Times::Timer>()) : 0;
        });
        m_questions.clear();
        for (size_t place = 0; place < m_sorted.size(); ++place) {
            m_sorted[place]->SetSiblingIndex(place);
            // An entry is added even when the child has no such view, since m_questions and
            // m_sorted are read with the same index.
            m_questions.emplace_back(m_sorted[place]->Find<NotificationButtonsView>());
            if (auto* sign = m_sorted[place]->Find<Sign>()) sign->SetDistance(static_cast<float>(place));
        }
    }

    Part<Engine::Object> m_notices{*this, "Notifications"};
    std::vector<Engine::Object*> m_sorted;  // only for comparison: some of these objects may be destroyed
    std::vector<Engine::Ref<NotificationButtonsView>> m_questions;  // the view of each of them
};

class NotificationSoundView final : public ViewOf<UIEntity, Displayable> {
    void OnChanged(UIEntity& p_entity, const Displayable& p_displayable) override {
        const auto* sound = p_entity.TryGet<NotificationSound>();
        // The exchange must stay last: a change that comes while the notification is hidden, or
        // has no sound yet, would otherwise use up its one chance to be heard. Later changes of
        // the Displayable don't repeat the sound.
        if (!p_displayable.IsVisible || !sound || std::exchange(m_soundPlayed, true)) return;
        if (sound->SoundAsset) Audio::AudioManager::Play(sound->SoundAsset);
    }
    void OnUnlinked() override { m_soundPlayed = false; }

    bool m_soundPlayed = false;
};

/// A question waits for its answer. An invitation would only come back at once.
class CloseNotificationButtonView final : public ViewOf<UIEntity> {
    void OnAwake() override {
        m_close->OnClick.Always([this] {
            if (IsLinked() && !Entity().Has<NotificationButtons>())
                CreateInput<Users::UI::Inputs::CloseNotification>(Role(), {Entity().Get<Id>().Value});
        });
    }

    Part<DrovButtonBase> m_close{*this, "Close"};
};

}

LISTED(UI::Notifications::NotificationTextView)
LISTED(UI::Notifications::NotificationOverlayView)
LISTED(UI::Notifications::NotificationBackgroundView)
LISTED(UI::Notifications::NotificationButtonsView)
LISTED(UI::Notifications::NotificationSoundView)
LISTED(UI::Notifications::CloseNotificationButtonView)
