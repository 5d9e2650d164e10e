/*
 * Fills a TypeTable with the types of the user interface: components, commands, configs and plain
 * structs nested in them. AddUITypes is the way in from outside; it hands the caller's table to a
 * static AddTypes for each area, and these name their types as template arguments. The table is
 * the only state they share. Nothing is discovered from the headers, so this code adds a new
 * struct only once it is named in a list.
 */
#include "data/ui/Types.h"

#include "core/types/TypeTable.h"
#include "data/ui/AvatarItems.h"
#include "data/ui/Communication.h"
#include "data/ui/Elements.h"
#include "data/ui/Guidance.h"
#include "data/ui/Hud.h"
#include "data/ui/Menus.h"
#include "data/ui/Notifications.h"
#include "data/ui/Overlays.h"
#include "data/ui/Pins.h"

namespace Drovix {

namespace UI {
// The functions can all be called AddTypes because each has its own namespace; the qualifier in
// AddUITypes picks one.
static void AddTypes(TypeTable& p_types) {
    // A type is named once even if it has several numbers: HudMaskModifier has 550 for .Game and
    // 172 for .UI.
    p_types.Add<UIRoot, UIGroup, UIElement, Displayable, Highlighted, GameEntityRef, CardsEntityRef, LinkToLocalPlayer,
                UIConfigComponent, ScreenEffectOverlay, ScreenFade, Vigneting, HudElementComponent, HudMaskComponent,
                HudMaskModifier, HidePinOverlay, HudConfigComponent, OverlayConfigComponent, LoadingScreen,
                LoadingScreenRequest, LoadingScreenConfigComponent, Menu, MenuHistory, CurrentMenu, SettingsMenu,
                MenuConfigComponent, CustoItemList, NewUnlockedItems>();
    p_types.Add<Avatars::AvatarPlaceOverlay>();
    p_types.Add<Inputs::OpenSettingsMenu>();
    // The first InfoWindow is the namespace, the second the struct in it.
    p_types.Add<InfoWindow::InfoWindow, InfoWindow::InfoWindowShown, InfoWindow::InfoWindowOverlay>();
}
}

namespace UI::Hints {
static void AddTypes(TypeTable& p_types) {
    // HintSettings has no COMPONENT row. It is listed as the element type of
    // HintsConfigComponent::HintsSettings.
    p_types.Add<HintsOverlay, Hint, HintChecked, HintHighlighted, HintShownActivateMicrophone, HintShownTapOnPlay,
                HintShownLevelUp, HintShownExperience, HintShownLowLife, HintShownCustomization, HintShownTapOnShop,
                ShowHint, CheckHint, HintSettings, HintsConfigComponent>();
    // Inputs means UI::Hints::Inputs here, because the inner namespace hides UI::Inputs.
    p_types.Add<Inputs::RemoveHint>();
}
}

namespace UI::Instructions {
static void AddTypes(TypeTable& p_types) {
    p_types
        .Add<InstructionContent, Instruction, FirstInstructionShown, InstructionsOverlay, InstructionConfigComponent>();
}
}

namespace UI::Notifications {
static void AddTypes(TypeTable& p_types) {
    p_types.Add<ServerNotification, Notification, NotificationText, NotificationBackground, NotificationButtons,
                NotificationSound, NotificationDuration, NotificationCreationTick, NotificationsOverlay,
                NotificationTypeConfig, NotificationConfigComponent>();
}
}

namespace Pins {
static void AddTypes(TypeTable& p_types) {
    // The lists go by subject: PinSpawner belongs here although its number is for .Game, not .UI.
    p_types.Add<Pin, PinsOverlay, PinSpawner, PinSpawned, PinFollowGameEntity, PinUIPositionOffset, PinDistance,
                PinDistanceModifier, PinVisibleAngle, PinVisible, PinObstacleCheck, PinBlocked, PinSteady, PinHide,
                PinSize, PinOpacity, PinSticking, PinStickingVisibility, PinInteractable, PinInteractDistance,
                PinInteractionBlocked, PinTap, PinTapFeedback, PinHold, PinHolding, PinHoldAction, PinHoldStartAction,
                PinHoldFeedback, PinIcon, PinBackground, PinBackgroundColor, PinColor, PinOutlineColor, PinGradient,
                PinLabel, PinLevel, PinText, PinProgression, PinMiniaturization, CrowdedNames>();
}
}

namespace Communication {
static void AddTypes(TypeTable& p_types) {
    p_types.Add<Communemote, EmoteLocalizedString, ActiveCommunemote, CommunemoteCategory, CommunemotesConfigComponent,
                EmotesConfigComponent>();
    p_types.Add<Inputs::UseCommunemote>();
    p_types.Add<UI::CommunemotesOverlay, UI::EmotesOverlay>();
    p_types.Add<UI::Inputs::OpenCommunemotesOverlay, UI::Inputs::HideCommunemotesOverlay, UI::Inputs::OpenEmotesOverlay,
                UI::Inputs::HideEmotesOverlay>();
}
}

namespace HQ {
static void AddTypes(TypeTable& p_types) {
    // Inside HQ, UI means HQ::UI and hides the outer one, so Menu would have to be written
    // Drovix::UI::Menu.
    p_types.Add<UI::HQOverlay, UI::ProfileMenu, UI::SocialMenu, UI::NewCardsInShop>();
    p_types.Add<UI::Inputs::OpenProfileMenu, UI::Inputs::OpenSocialMenu>();
}
}

void AddUITypes(TypeTable& p_types) {
    UI::AddTypes(p_types);
    UI::Hints::AddTypes(p_types);
    UI::Instructions::AddTypes(p_types);
    UI::Notifications::AddTypes(p_types);
    Pins::AddTypes(p_types);
    Communication::AddTypes(p_types);
    HQ::AddTypes(p_types);
    // Added directly, since no AddTypes above covers UI3D.
    p_types.Add<UI3D::UI3DConfigComponent>();
}

}
