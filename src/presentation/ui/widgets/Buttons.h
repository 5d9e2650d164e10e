// The game's buttons. A press belongs to the finger that has gone down on the button's own object, so the touchable
// image must be on that object. Names in the settings are parts below it. Main thread only.
#pragma once
#include "core/math/Times.h"
#include "engine/JAction.h"
#include "engine/Routine.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "presentation/ui/widgets/GradientImage.h"

namespace Drovix::UI {

struct DrovButtonSettings {
    std::string InactiveStateGroup = "Inactive";                     ///< the overlay that greys it out, if it has one
    std::string FingerDownAnim = "Press", FingerUpAnim = "Release";  ///< animation sequences of its object, if any
};
FIELDS(DrovButtonSettings, InactiveStateGroup, FingerDownAnim, FingerUpAnim)

class DrovButtonBase : public Engine::Authored<DrovButtonSettings> {
public:
    /// Called when a finger or a mouse button has pressed the button and lets go of it. A key clicks as soon as it goes
    /// down. A button that isn't interactable is never clicked.
    JAction<> OnClick;
    JAction<> OnFingerDown;  ///< also for the mouse and for keys
    /// Called after the click, if the button has a press animation. Also called when a scroll view takes the finger.
    JAction<> OnFingerUp;

    bool IsInteractable() const { return Group().IsInteractable(); }
    /// Without p_greyout, a disabled button keeps its look. A finger that has waited on the button presses it as soon
    /// as that is possible.
    void SetInteractable(bool p_isInteractable, bool p_greyout = true);
    /// Call it when a text field has taken the key Enter, which belongs to its form's button.
    void ClickByKey();
    void SetVisible(bool p_isVisible) { Group().SetAlpha(p_isVisible ? 1 : 0); }
    void HideCanvasGroup() { Group().Hide(); }
    void ShowCanvasGroup() { Group().Show(); }

protected:
    virtual void ExecuteClick() { OnClick.Invoke(); }
    void OnAwake() override;

private:
    friend class ButtonFingers;
    void OnDisable() override;
    Engine::CanvasGroup& Group() const { return Engine::Ensure<Engine::CanvasGroup>(Owner()); }
    void Press();
    void Release();
    Engine::Routine _WaitingForStartAnimToFinish();

    OptionalPart<Engine::CanvasGroup> m_inactive{*this, &Settings::InactiveStateGroup};
    Engine::RunningRoutine m_waitToPlayEndAnim;
    bool m_animSequenceInProgress = false;
};

struct DrovButtonToggleSettings : DrovButtonSettings {
    bool ToggleOnClick = true;
};
DERIVED_FIELDS(DrovButtonToggleSettings, DrovButtonSettings, ToggleOnClick)

/// When listeners of its click are called, the toggle still has the old state.
class DrovButtonToggle : public Engine::Extending<DrovButtonToggleSettings, DrovButtonBase> {
public:
    bool CurState() const { return m_curState; }
    virtual void UpdateState(bool p_newState) { m_curState = p_newState; }

protected:
    void ExecuteClick() override;

private:
    bool m_curState = false;
};

struct DrovButtonToggleBgColorSettings : DrovButtonToggleSettings {
    PartName Background = ".";
    ColorPalette OffColor, OnColor;
    std::string OutlineGroup = "Outline";  ///< if it has one
    bool ShowOutlineWhenOn = true;
};
DERIVED_FIELDS(DrovButtonToggleBgColorSettings, DrovButtonToggleSettings, Background, OffColor, OnColor, OutlineGroup,
               ShowOutlineWhenOn)

class DrovButtonToggleBgColor : public Engine::Extending<DrovButtonToggleBgColorSettings, DrovButtonToggle> {
public:
    void UpdateState(bool p_newState) override;

private:
    Part<GradientImage> m_background{*this, &Settings::Background};
    OptionalPart<Engine::CanvasGroup> m_outlineGroup{*this, &Settings::OutlineGroup};
};

struct DrovButtonToggleBgFontSettings : DrovButtonToggleBgColorSettings {
    PartName Text = "Text";
    std::string OffFont, OnFont;
};
DERIVED_FIELDS(DrovButtonToggleBgFontSettings, DrovButtonToggleBgColorSettings, Text, OffFont, OnFont)

class DrovButtonToggleBgFont final : public Engine::Extending<DrovButtonToggleBgFontSettings, DrovButtonToggleBgColor> {
public:
    void UpdateState(bool p_newState) override;

private:
    Part<Engine::Label> m_text{*this, &Settings::Text};
};

struct DrovButtonToggleIconSettings : DrovButtonToggleSettings {
    PartName Icon = "Icon";
    SpriteReference OffIcon, OnIcon;
};
DERIVED_FIELDS(DrovButtonToggleIconSettings, DrovButtonToggleSettings, Icon, OffIcon, OnIcon)

class DrovButtonToggleIcon final : public Engine::Extending<DrovButtonToggleIconSettings, DrovButtonToggle> {
public:
    void UpdateState(bool p_newState) override;

private:
    Part<Engine::Image> m_icon{*this, &Settings::Icon};
};

struct DrovButtonToggleTextColorSettings : DrovButtonToggleSettings {
    PartName Text = "Text";
    ColorPalette OffColor, OnColor;
};
DERIVED_FIELDS(DrovButtonToggleTextColorSettings, DrovButtonToggleSettings, Text, OffColor, OnColor)

class DrovButtonToggleTextColor final : public Engine::Extending<DrovButtonToggleTextColorSettings, DrovButtonToggle> {
public:
    void UpdateState(bool p_newState) override;

private:
    Part<Engine::Label> m_text{*this, &Settings::Text};
};

struct ShopButtonSettings : DrovButtonSettings {
    PartName ButtonGroup = ".", AlreadyBoughtGroup = "Bought", PriceText = "Text", PriceBackground = ".";
    LocalizedString FreeTerm;
    ColorPalette AvailablePalette, UnavailablePalette, FreePalette;
};
DERIVED_FIELDS(ShopButtonSettings, DrovButtonSettings, ButtonGroup, AlreadyBoughtGroup, PriceText, PriceBackground,
               FreeTerm, AvailablePalette, UnavailablePalette, FreePalette)

/// A button that shows a price. Once its badge is visible, it stays.
class ShopButton final : public Engine::Extending<ShopButtonSettings, DrovButtonBase> {
public:
    void Setup(int32_t p_price, int64_t p_userMoney, bool p_alreadyBought);
    void UpdateAvailability(int64_t p_userMoney, bool p_alreadyBought);
    void AlreadyBoughtUpdated(bool p_alreadyBought);
    void SetVisibility(bool p_isVisible);

private:
    Part<Engine::Label> m_priceText{*this, &Settings::PriceText};
    Part<GradientImage> m_priceBackground{*this, &Settings::PriceBackground};
    Part<Engine::CanvasGroup> m_alreadyBoughtGroup{*this, &Settings::AlreadyBoughtGroup};
    Part<Engine::CanvasGroup> m_buttonGroup{*this, &Settings::ButtonGroup};
    int32_t m_price = 0;
    int64_t m_userMoney = 0;
};

struct PlayButtonSettings {
    PartName PlayGroup = "Play", PlayButton = "Play", CancelGroup = "Cancel", CancelButton = "Cancel";
    PartName TimerText = "Timer", TimerFillImage = "TimerFill";
    Times::Duration TimerFillDuration{120};
};
FIELDS(PlayButtonSettings, PlayGroup, PlayButton, CancelGroup, CancelButton, TimerText, TimerFillImage,
       TimerFillDuration)

/// The hub's buttons "Play" and "Cancel", with the time for which the player has waited.
class PlayButton final : public Engine::Authored<PlayButtonSettings> {
public:
    JAction<bool> OnClick;  ///< true for play

    void SetPlayState(bool p_wantToPlay);
    void UpdateWaitingTimer(const std::string& p_waitingTimeText);

private:
    void OnAwake() override;
    void OnUpdate() override;

    Part<Engine::CanvasGroup> m_playGroup{*this, &Settings::PlayGroup};
    Part<Engine::CanvasGroup> m_cancelGroup{*this, &Settings::CancelGroup};
    Part<Engine::Image> m_timerFillImage{*this, &Settings::TimerFillImage};
    Part<Engine::Label> m_timerText{*this, &Settings::TimerText};
    Engine::Ref<Engine::Image> m_filling;  // null while the player doesn't wait
};

struct ButtonSoundSettings {
    AssetReference OnFingerDownSfx, OnFingerUpSfx, OnClickSfx;
    PartName Button = ".";
};
FIELDS(ButtonSoundSettings, OnFingerDownSfx, OnFingerUpSfx, OnClickSfx, Button)

class DrovButtonInteractionFeedback final : public Engine::Authored<ButtonSoundSettings> {
private:
    void OnStart() override;

    Part<DrovButtonBase> m_button{*this, &Settings::Button};
};

}
