// The game's buttons. A press belongs to the finger that went down on the button's own object, so that object has the
// touchable image. Settings name parts below it. Main thread only.
#pragma once
#include "core/math/Times.h"
#include "engine/JAction.h"
#include "engine/Routine.h"
#include "engine/ui/Canvas.h"
#include "presentation/ui/widgets/GradientImage.h"

namespace Drovix::UI {

struct DrovButtonSettings {
    std::string InactiveStateGroup = "Inactive";                     ///< the overlay that greys it out, if it has one
    std::string FingerDownAnim = "Press", FingerUpAnim = "Release";  ///< animation sequences of its object, if any
};
FIELDS(DrovButtonSettings, InactiveStateGroup, FingerDownAnim, FingerUpAnim)

class DrovButtonBase : public Engine::Authored<DrovButtonSettings> {
public:
    /// The finger went down on it and was lifted on it, and it is interactable then.
    JAction<> OnClick;
    JAction<> OnFingerDown;
    /// After the click, if it has a press animation. Also when a scroll view takes the finger away.
    JAction<> OnFingerUp;

    bool IsInteractable() const { return Group().IsInteractable(); }
    /// Without p_greyout, a button that is switched off keeps its look.
    void SetInteractable(bool p_isInteractable, bool p_greyout = true);
    void SetVisible(bool p_isVisible) { Group().SetAlpha(p_isVisible ? 1 : 0); }
    void HideCanvasGroup() { Group().Hide(); }
    void ShowCanvasGroup() { Group().Show(); }

protected:
    virtual void ExecuteClick() { OnClick.Invoke(); }
    void OnAwake() override;
    void OnDestroy() override;

private:
    friend class ButtonFingers;
    Engine::CanvasGroup& Group() const { return Engine::Ensure<Engine::CanvasGroup>(Owner()); }
    void Press();
    void Release();
    Engine::Routine _WaitingForStartAnimToFinish();

    Engine::RunningRoutine m_waitToPlayEndAnim;
    bool m_animSequenceInProgress = false;
};

struct DrovButtonToggleSettings : DrovButtonSettings {
    bool ToggleOnClick = true;
};
DERIVED_FIELDS(DrovButtonToggleSettings, DrovButtonSettings, ToggleOnClick)

/// Listeners of its click still read the old state.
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
};

struct DrovButtonToggleBgFontSettings : DrovButtonToggleBgColorSettings {
    PartName Text = "Text";
    std::string OffFont, OnFont;
};
DERIVED_FIELDS(DrovButtonToggleBgFontSettings, DrovButtonToggleBgColorSettings, Text, OffFont, OnFont)

class DrovButtonToggleBgFont final : public Engine::Extending<DrovButtonToggleBgFontSettings, DrovButtonToggleBgColor> {
public:
    void UpdateState(bool p_newState) override;
};

struct DrovButtonToggleIconSettings : DrovButtonToggleSettings {
    PartName Icon = "Icon";
    SpriteReference OffIcon, OnIcon;
};
DERIVED_FIELDS(DrovButtonToggleIconSettings, DrovButtonToggleSettings, Icon, OffIcon, OnIcon)

class DrovButtonToggleIcon final : public Engine::Extending<DrovButtonToggleIconSettings, DrovButtonToggle> {
public:
    void UpdateState(bool p_newState) override;
};

struct DrovButtonToggleTextColorSettings : DrovButtonToggleSettings {
    PartName Text = "Text";
    ColorPalette OffColor, OnColor;
};
DERIVED_FIELDS(DrovButtonToggleTextColorSettings, DrovButtonToggleSettings, Text, OffColor, OnColor)

class DrovButtonToggleTextColor final : public Engine::Extending<DrovButtonToggleTextColorSettings, DrovButtonToggle> {
public:
    void UpdateState(bool p_newState) override;
};

struct ShopButtonSettings : DrovButtonSettings {
    PartName ButtonGroup = ".", AlreadyBoughtGroup = "Bought", PriceText = "Text", PriceBackground = ".";
    LocalizedString FreeTerm;
    ColorPalette AvailablePalette, UnavailablePalette, FreePalette;
};
DERIVED_FIELDS(ShopButtonSettings, DrovButtonSettings, ButtonGroup, AlreadyBoughtGroup, PriceText, PriceBackground,
               FreeTerm, AvailablePalette, UnavailablePalette, FreePalette)

/// Shows a price. It never hides its badge again.
class ShopButton final : public Engine::Extending<ShopButtonSettings, DrovButtonBase> {
public:
    void Setup(int32_t p_price, int64_t p_userMoney, bool p_alreadyBought);
    void UpdateAvailability(int64_t p_userMoney, bool p_alreadyBought);
    void AlreadyBoughtUpdated(bool p_alreadyBought);
    void SetVisibility(bool p_isVisible);

private:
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

/// The hub's pair of play and cancel, with the time that the player has waited.
class PlayButton final : public Engine::Authored<PlayButtonSettings> {
public:
    JAction<bool> OnClick;  ///< true for play

    void SetPlayState(bool p_wantToPlay);
    void UpdateWaitingTimer(const std::string& p_waitingTimeText);

private:
    void OnAwake() override;
    void OnUpdate() override;

    Engine::Ref<Engine::Image> m_filling;  // none while the player doesn't wait
};

struct ButtonSoundSettings {
    AssetReference OnFingerDownSfx, OnFingerUpSfx, OnClickSfx;
    PartName Button = ".";
};
FIELDS(ButtonSoundSettings, OnFingerDownSfx, OnFingerUpSfx, OnClickSfx, Button)

class DrovButtonInteractionFeedback final : public Engine::Authored<ButtonSoundSettings> {
private:
    void OnStart() override;
};

}
