// Quick chat and emotes. A button of the HUD opens a wheel, and the finger that has pressed the button chooses in it.
#include <algorithm>

#include "core/base/JDebug.h"
#include "core/systems/Scheduled.h"
#include "core/views/Listed.h"
#include "data/avatars/Animation.h"
#include "data/body/Players.h"
#include "data/ui/Hud.h"
#include "data/ui/Overlays.h"
#include "data/world/Episodes.h"
#include "gameplay/common/NotificationsUtil.h"
#include "net/commands/CommandHandler.h"
#include "net/inputs/InputService.h"
#include "presentation/audio/AudioManager.h"
#include "presentation/ui/elements/Displayables.h"
#include "presentation/ui/elements/UISpawner.h"
#include "presentation/ui/guidance/Hints.h"
#include "presentation/ui/widgets/Buttons.h"
#include "presentation/ui/widgets/RadialMenu.h"
#include "presentation/ui/widgets/View.h"

namespace Drovix::Communication::UI {

using namespace Inputs;
using Drovix::UI::Displayable;
using Drovix::UI::OverlayConfigComponent;
using Drovix::UI::RadialMenu;
using Drovix::UI::RadialMenuElementView;

template <auto TEMPLATE>
struct AOverlaySpawner : Drovix::UI::UISpawner<TEMPLATE> {
    // A wheel starts hidden. The handlers below replace this component, and the view of the wheel
    // reacts to it.
    void Adjust(UIEntity& p_overlay) override { p_overlay.Add<Displayable>({false}); }
};
struct CommunemotesOverlaySpawner final : AOverlaySpawner<&OverlayConfigComponent::Communemotes> {};
struct EmotesOverlaySpawner final : AOverlaySpawner<&OverlayConfigComponent::Emotes> {};

/// Both wheels open at the same place, and the mouse would choose in both.
static void CloseWheels(UIContext& p_ui) {
    // A wheel that has not been spawned yet is null and is left out.
    for (UIEntity* wheel : {p_ui.UniqueEntity<CommunemotesOverlay>(), p_ui.UniqueEntity<EmotesOverlay>()})
        if (wheel) Drovix::UI::SetDisplayed(*wheel, false);
}

// Shows or hides a wheel by replacing its Displayable, and the wheel's view does the rest. Handle
// uses the overlay without a check, so it relies on IsReady having found one.
template <class TCommand, class TOverlay, bool IS_VISIBLE>
struct AOverlaySwitch : CommandHandler<TCommand> {
    bool IsReady() override { return Overlay() != nullptr; }
    void Handle(const TCommand&, const Command&) override {
        // This must come before the replacement below, because it also closes the wheel that is
        // about to open.
        if (IS_VISIBLE) CloseWheels(this->UI());
        Overlay()->template Replace<Displayable>({IS_VISIBLE});
    }
    UIEntity* Overlay() const { return this->UI().template UniqueEntity<TOverlay>(); }
};
struct HideCommunemotesOverlayHandler final : AOverlaySwitch<HideCommunemotesOverlay, CommunemotesOverlay, false> {};
struct OpenEmotesOverlayHandler final : AOverlaySwitch<OpenEmotesOverlay, EmotesOverlay, true> {};
struct HideEmotesOverlayHandler final : AOverlaySwitch<HideEmotesOverlay, EmotesOverlay, false> {};

struct OpenCommunemotesOverlayHandler final : AOverlaySwitch<OpenCommunemotesOverlay, CommunemotesOverlay, true> {
    // Handle needs the local player to choose the phrases, so the command also has to wait for
    // one.
    bool IsReady() override { return Overlay() && Game().Is<Players::LocalPlayer>(); }
    void Handle(const OpenCommunemotesOverlay& p_open, const Command& p_command) override {
        const bool isInMatch = LocalPlayerOf(Game())->Is<Episodes::InExploration>();
        // The type is set before the base class makes the wheel visible, because the view reads
        // SelectedType when it draws.
        Overlay()->Replace<CommunemotesOverlay>({isInMatch ? ECommunemoteType::Exploration : ECommunemoteType::HQ});
        AOverlaySwitch::Handle(p_open, p_command);
    }
};

/// The wheel opens when the finger goes down, not at the click, because it needs that finger.
template <class TOpen>
class AWheelButtonView : public ViewOf<UIEntity> {
    void OnStart() final {
        Owner().template FindBelow<Drovix::UI::DrovButtonBase>()->OnFingerDown.Always(this, &AWheelButtonView::Open);
    }
    void Open() {
        // The press only creates an input. The wheel opens later, when the handler of that command
        // changes Displayable, and the finger may be gone by then.
        if (IsLinked()) CreateInput<TOpen>(Role());
    }
};
class CommunemotesView final : public AWheelButtonView<OpenCommunemotesOverlay> {};
class EmotesBtnView final : public AWheelButtonView<OpenEmotesOverlay> {};

struct WheelSettings {
    Times::Duration FadeAnimDuration{15};
    AssetReference OpenSound, ChooseSound;
    LocalizedString Advice;           ///< above the wheel
    LocalizedString TapNotification;  ///< shown when a player only taps the button, as with other buttons
};
FIELDS(WheelSettings, FadeAnimDuration, OpenSound, ChooseSound, Advice, TapNotification)

constexpr float LONGEST_TAP = 0.3f;  // seconds

// Runs a wheel from opening to closing. When Displayable turns visible, the view ties the wheel to
// a finger and draws it. The wheel then calls back with the chosen element or null, and the view
// sends the choice and a hide command. The view never hides the wheel by itself: the command
// changes Displayable, and OnChanged then switches the wheel off. Derived classes supply the
// button, the elements and the commands.
class AWheelView : public UIView<WheelSettings, Displayable> {
    virtual Drovix::UI::EHudElement Button() const = 0;
    /// Returns false when the wheel is empty.
    virtual bool Draw() = 0;
    virtual void Send(RadialMenuElementView& p_chosen) = 0;
    virtual void SendHide() = 0;

    void OnChanged(UIEntity&, const Displayable& p_displayable) final {
        if (!p_displayable.IsVisible) {
            m_wheel->Disable();
            return m_wheel->SetVisibility(false);
        }
        Engine::Finger* finger = YoungestFinger();
        // The finger was lifted before the command was handled, so there is nothing for the wheel
        // to follow. The player gets the advice for a tap, and the wheel closes without having
        // been shown.
        if (!finger) {
            TellToHold();
            return SendHide();
        }
        // The callback keeps its own hold on the finger, because it reads the age and the
        // cancelled state later, when the finger may no longer be in the list of touches.
        m_wheel->Enable(*finger, [this, held = finger->Keep()](RadialMenuElementView* p_chosen) {
            // The entity may have gone while the wheel was open, and both sending and the texts
            // need it.
            if (!IsLinked()) return;
            if (p_chosen) {
                Audio::AudioManager::Play(Get().ChooseSound);
                Send(*p_chosen);
            } else if (held->Age < LONGEST_TAP && !held->IsCancelled) {
                // With no choice made, a finger of 0.2 s counts as a tap and brings the advice,
                // while one of 0.5 s just closes the wheel. A cancelled finger brings no advice,
                // however short it was.
                TellToHold();
            }
            // This follows a choice, a tap and a cancelled finger alike, so no outcome leaves the
            // wheel open.
            SendHide();
        });
        // The elements are filled before the wheel is shown. When there is nothing to show, the
        // callback above still sends the hide command.
        if (!Draw()) return;
        m_advice->SetText(Drovix::UI::TextForControlsInUse(Get().Advice));
        m_wheel->SetVisibility(true);
        Audio::AudioManager::Play(Get().OpenSound);
    }

    /// A wheel goes with its button. Otherwise it would lie on the news that the player is knocked out, and on the
    /// scene after a match.
    void OnUpdate() final {
        if (!IsLinked() || !Drovix::UI::IsDisplayed(&Entity())) return;
        const UIEntity* button = Role().uI.Find<Indices::HudElement>(Button());
        // A button that isn't found does not close the wheel; only one that is there and hidden
        // does.
        if (button && !Drovix::UI::IsDisplayed(button)) SendHide();
    }

    void TellToHold() const {
        NotificationsUtil::CreateNotification(Role().uI, Drovix::UI::TextForControlsInUse(Get().TapNotification));
    }

    /// The finger that came last. The captured mouse does not count: it is a finger that is never lifted, so a wheel
    /// that follows it would never close.
    static Engine::Finger* YoungestFinger() {
        Engine::Finger* youngest = nullptr;
        // Equal ages go to the later finger in the list: with ages of 2, 0.1 and 0.1 seconds, the
        // third is chosen. Without any suitable finger the result is null, which OnChanged
        // handles.
        for (const auto& finger : Engine::Touches::Fingers())
            if (finger->Kind != Engine::EFingerKind::Look && (!youngest || finger->Age <= youngest->Age))
                youngest = finger.get();
        return youngest;
    }

    Part<RadialMenu> m_wheel{*this, "Wheel"};
    Part<Engine::Label> m_advice{*this, "Wheel/Advice"};
};

class CommunemotesOverlayView final : public AWheelView {
    using Element = Drovix::UI::CommunemoteRadialMenuElementView;

    Drovix::UI::EHudElement Button() const override { return Drovix::UI::EHudElement::Communemotes; }
    bool Draw() override {
        const std::span<const Communemote> phrases = Phrases();
        for (size_t i = 0; auto* element : Owner().FindAllBelow<Element>()) {
            // Elements beyond the last phrase get an empty one, so that nothing remains from a
            // longer category shown before. With 8 elements and 6 phrases, the last two are empty.
            element->Init(i < phrases.size() ? phrases[i] : Communemote{}, {}, Get().FadeAnimDuration);
            ++i;
        }
        return true;
    }
    void Send(RadialMenuElementView& p_chosen) override {
        CreateInput<Communication::Inputs::UseCommunemote>(Role(), {dynamic_cast<Element&>(p_chosen).Communemote()});
    }
    void SendHide() override { CreateInput<HideCommunemotesOverlay>(Role()); }

    // Returns the phrases of the first category with the selected type, or an empty span when
    // there is no config or no such category. The span points into the config and copies nothing.
    std::span<const Communemote> Phrases() const {
        if (const auto* config = Role().config.TryUnique<CommunemotesConfigComponent>())
            for (const CommunemoteCategory& category : config->Categories)
                if (category.Type == Entity().Get<CommunemotesOverlay>().SelectedType) return category.Communemotes;
        return {};
    }
};

class EmotesOverlayView final : public AWheelView {
    using Element = Drovix::UI::EmoteRadialMenuElementView;

    Drovix::UI::EHudElement Button() const override { return Drovix::UI::EHudElement::Emotes; }
    bool Draw() override {
        const auto* config = Role().config.TryUnique<EmotesConfigComponent>();
        if (!config) {
            JDebug::LogError("No Emote Config");
            return false;
        }
        const std::vector<AssetReference>& emotes = config->EmoteAssets;
        const auto elements = Owner().FindAllBelow<Element>();
        // The loop stops at the smaller of the two counts, so the index stays valid for both the
        // elements and the slots.
        for (size_t i = 0; i < std::min(elements.size(), m_emotes.size()); ++i) {
            // Elements without an emote are cleared, since they may still show one from an earlier
            // opening.
            if (i >= emotes.size())
                Empty(*elements[i]);
            else
                m_emotes[i].Want(emotes[i], [this, element = elements[i], i](Assets::AssetLoad& p_emote) {
                    Fill(*element, p_emote, static_cast<int32_t>(i));
                });
        }
        return true;
    }
    void Send(RadialMenuElementView& p_chosen) override {
        const auto& emote = dynamic_cast<Element&>(p_chosen);
        // An element with a negative index has nothing to play. The wheel still closes, as the
        // hide command is sent after this call.
        if (emote.EmoteIdx() < 0) return;
        // The name is made from the position in the config: index 3 gives Emote3. The duration
        // comes from the asset, through Fill.
        CreateInput<Avatars::Animation::PlayEmote>(Role(),
                                                   {"Emote" + std::to_string(emote.EmoteIdx()), emote.AnimDuration()});
    }
    void SendHide() override { CreateInput<HideEmotesOverlay>(Role()); }

    // If the load brought no EmoteAsset, the error is logged and the element is cleared, so the
    // other emotes can still be used.
    void Fill(Element& p_element, Assets::AssetLoad& p_loaded, int32_t p_index) const {
        if (const auto* emote = p_loaded.Get<Avatars::Animation::EmoteAsset>())
            return p_element.Init(emote->IconRef, emote->AnimationLength, p_index, {}, Get().FadeAnimDuration);
        JDebug::LogError("Cannot Load Emote Asset: " + p_loaded.Key());
        Empty(p_element);
    }
    static void Empty(Element& p_element) {
        p_element.SetVisibility(false);
        p_element.Reset();
    }

    // The size of this array is also the limit for a wheel: emotes after the eighth are not
    // loaded.
    Views::UntilUnlinked<std::array<Assets::AssetSlot, 8>> m_emotes{*this};
};

}

SCHEDULED(Communication::UI::CommunemotesOverlaySpawner)
SCHEDULED(Communication::UI::OpenCommunemotesOverlayHandler)
SCHEDULED(Communication::UI::HideCommunemotesOverlayHandler)
SCHEDULED(Communication::UI::EmotesOverlaySpawner)
SCHEDULED(Communication::UI::OpenEmotesOverlayHandler)
SCHEDULED(Communication::UI::HideEmotesOverlayHandler)
LISTED(Communication::UI::CommunemotesView)
LISTED(Communication::UI::EmotesBtnView)
LISTED(Communication::UI::CommunemotesOverlayView)
LISTED(Communication::UI::EmotesOverlayView)
