// The settings menu. It leads to the controls and to our web pages, and signs the player out.
#include "backend/api/Accounts.h"
#include "backend/auth/AuthService.h"
#include "backend/calls/Call.h"
#include "backend/users/UserDBUtil.h"
#include "core/assets/AssetsExtensions.h"
#include "core/base/BuildInfos.h"
#include "core/localization/LocalizedText.h"
#include "core/localization/TermTable.h"
#include "core/systems/Scheduled.h"
#include "core/views/Listed.h"
#include "data/body/Controls.h"
#include "data/ui/Menus.h"
#include "data/world/Users.h"
#include "data/world/Worlds.h"
#include "engine/Loop.h"
#include "engine/devices/Desktop.h"
#include "engine/ui/Label.h"
#include "engine/ui/controls/Button.h"
#include "engine/ui/controls/TextField.h"
#include "gameplay/common/NotificationsUtil.h"
#include "net/commands/CommandHandler.h"
#include "net/inputs/InputService.h"
#include "presentation/ui/elements/Opening.h"
#include "presentation/ui/widgets/ScreenView.h"
#include "presentation/world/Invitation.h"

namespace Drovix::UI {

using UI::Inputs::OpenSettingsMenu;

// MenuOpener does all the work. The last argument points to the field of the menu configuration
// that this menu is opened from.
struct OpenSettingsMenuHandler : MenuOpener<OpenSettingsMenu, SettingsMenu, &MenuConfigComponent::Settings> {};

/// This view can be on any menu with a button "Back".
class BackToPreviousMenuView final : public ScreenView<> {
    void OnStart() override { SendOnClickOf<Users::UI::Inputs::BackToPreviousMenu>("Back"); }
};

class SettingsBtnView final : public ScreenView<> {
    void OnStart() override { SendOnClickOf<OpenSettingsMenu>("Settings"); }
};

// The popups for signing out and for deletion only ask. Their "Yes" buttons start the action, and
// both actions end in Logout while the menu is still open.
class SettingsMenuView final : public ScreenView<> {
    void OnStart() override {
        SendOnClickOf<Users::UI::Inputs::BackToPreviousMenu>("Back");
        SendOnClickOf<Controls::UI::Inputs::OpenControlsSettingsMenu>("Controls");
        // Nobody can set a new password. A player who has forgotten it would lose the account.
        OnClickOf("Logout", [this] { m_logoutPopup->Show(); });
        OnClickOf("LogoutPopup/No", [this] { m_logoutPopup->Hide(); });
        OnClickOf("LogoutPopup/Yes", [this] {
            m_logoutPopup->Hide();
            Logout();
        });
        OnClickOf("LogoutDone/Close", [this] { m_logoutDone->Hide(); });
        OnClickOf("DeleteAccount", [this] { AskToDelete(); });
        OnClickOf("DeletePopup/No", [this] { m_deletePopup->Hide(); });
        OnClickOf("DeletePopup/Yes", [this] { DeleteAccount(); });
    }

    void Initialize() override {
        // The world may not be known yet, and then the instance is an empty text.
        const std::string instance = Role().dB.UniqueOrDefault<Worlds::WorldInfos>().WorldInstance.value_or("");
        // The inner brackets build a string first, so the sum also works if VERSION is a plain
        // character array. An instance "north" adds " (north)", and a build file adds its name in
        // square brackets.
        std::string text = BuildInfos::VERSION + (" (" + instance + ")");
        if (BuildInfos::Instance().FileExist())
            text += " [" + BuildInfos::Instance().BuildDisplayName().value_or("") + "]";
        m_build->SetPlainText(text);
    }

    // The argument is the key of a term, not the text itself. Deletion passes its own key, so that
    // both cases share one closing panel.
    void Logout(const char* p_news = "Settings.LoggedOut") {
        Role().State<DB::Auth::AuthService>().LogOut();
        m_logoutNews->SetText(Localization::TermTable::Translate({p_news}));
        m_logoutDone->Show();
    }

    /// The question names the account, because a family may share the device.
    void AskToDelete() {
        // If the user isn't known, the question is still shown, with an empty name. DeleteAccount
        // checks again after "Yes" and refuses.
        const auto* user = DB::UserDBUtil::Local(Role().dB);
        m_deleteQuestion->SetPlainText(Localization::LocalizedTextProvider::WithTerm({"Settings.DeleteQuestion"})
                                           .WithLocalVariable("PLAYER_NAME", user ? user->DisplayName : "")
                                           .GetText());
        m_deletePopup->Show();
    }

    void DeleteAccount() {
        m_deletePopup->Hide();
        const auto* user = DB::UserDBUtil::Local(Role().dB);
        // Without a user or the means to call, nothing is sent, and the player gets the same
        // message as after a failed call.
        if (!user || !DB::CanCall(Role().dBIO, Api::Users::Delete)) return TellFailure();
        const auto deletion = DB::Call(Role().dBIO, Api::Users::Delete, {user->Id}, "Failed to delete the account");
        // The routine is handed to the engine's loop and not to a member of this view, so closing
        // the menu doesn't stop it. It shares ownership of the service for the same reason, and
        // holds the menu only as a reference that it tests before use.
        Engine::LetRun(LogoutAfter(deletion, Role().ShareState<DB::Auth::AuthService>(), this));
    }

    /// This also happens when the menu is closed meanwhile, because neither the device nor the running game may sign in
    /// to a deleted account.
    static Engine::Routine LogoutAfter(AsyncOperation<Api::Empty> p_deletion,
                                       std::shared_ptr<DB::Auth::AuthService> p_service,
                                       Engine::Ref<SettingsMenuView> p_menu) {
        co_await p_deletion;
        if (!p_deletion.HasFailed()) {
            // The mark is set before either way of signing out, so LogOut already finds it.
            p_service->IsDeleted = true;
            // With the menu still open, its Logout also shows the news. Otherwise only the service
            // signs out, and no panel appears.
            p_menu ? p_menu->Logout("Settings.Deleted") : p_service->LogOut();
        } else if (p_menu) {
            // After a failure the player stays signed in. If the menu has gone, the failure isn't
            // announced here.
            p_menu->TellFailure();
        }
    }

    void TellFailure() const {
        NotificationsUtil::CreateNotification(Role().uI, Localization::TermTable::Translate({"Settings.DeleteFailed"}));
    }

    Part<Engine::Label> m_build{*this, "Build"};
    Part<Engine::CanvasGroup> m_logoutPopup{*this, "LogoutPopup"};
    Part<Engine::CanvasGroup> m_logoutDone{*this, "LogoutDone"};
    Part<Engine::Label> m_logoutNews{*this, "LogoutDone/News"};
    Part<Engine::CanvasGroup> m_deletePopup{*this, "DeletePopup"};
    Part<Engine::Label> m_deleteQuestion{*this, "DeletePopup/Question"};
};

struct SocialSettings {
    std::string TermsUrl;
};
FIELDS(SocialSettings, TermsUrl)

class SocialSettingView final : public Engine::ComponentWith<SocialSettings, ScreenView<>> {
    void OnStart() override {
        OnClickOf("InviteFriends", [this] { Worlds::InviteFriends(Role()); });
        // The address is read at the click, from the settings of this object, so each use of the
        // view can lead to its own page.
        OnClickOf("Terms", [this] { Engine::Desktop::OpenAddress(Get().TermsUrl); });
    }
};

struct InviteSettings {
    std::string InviteUrl;
};
FIELDS(InviteSettings, InviteUrl)

class DiscordInviteOpener final : public Engine::ComponentWith<InviteSettings, ScreenView<>> {
    void OnStart() override {
        OnClickOf("Discord", [this] { Engine::Desktop::OpenAddress(Get().InviteUrl); });
    }
};

struct LinkSettings {
    std::string Link;
};
FIELDS(LinkSettings, Link)

/// A click on the plain button of its object opens a web page.
class ClickableLink final : public Engine::ComponentWith<LinkSettings> {
    // This class isn't a ScreenView, so it listens to the button's own event instead of naming the
    // button in OnClickOf.
    void OnStart() override {
        m_button->OnClick.Always([this] { Engine::Desktop::OpenAddress(Get().Link); });
    }

    Part<Engine::Button> m_button{*this};
};

/// Lets an admin enter any name, without the rules of the players' menu. The server decides.
class AdminNameChangePanelView final : public ScreenView<> {
    // How long to wait for the new name to appear before the attempt counts as failed, measured in
    // game time.
    static constexpr double PATIENCE_SECONDS = 2;

    void OnStart() override {
        // The field must be emptied before CheckNameValidity runs below, so that "Validate" starts
        // hidden.
        m_field->SetText("");
        m_field->OnEndEdit.Always([this](const std::string&) { CheckNameValidity(); });
        OnClickOf("Validate", [this] { ValidateName(); });
        CheckNameValidity();
        SetError("");
    }

    // Only an empty name is held back. This runs at the start and when editing ends, not with each
    // letter.
    void CheckNameValidity() { m_validate->SetActive(!m_field->Text().empty()); }

    void ValidateName() {
        SetError("");
        CreateInput<Users::UI::Inputs::SetUserDisplayName>(Role(), {m_field->Text()});
        // The routine gets its own copy of the name, because the field may be edited while it
        // waits.
        m_waiting.Start(WaitForName(m_field->Text()));
    }

    Engine::Routine WaitForName(std::string p_name) {
        const double deadline = Engine::GameTime() + PATIENCE_SECONDS;
        while (!IsNamed(p_name) && Engine::GameTime() < deadline) co_await Engine::NextFrame();
        // The loop ends either with the name or at the deadline, so the name is tested once more
        // to tell which. A name that the user already has succeeds at once, without waiting for a
        // frame.
        IsNamed(p_name) ? m_form->Hide() : SetError(Localization::TermTable::Translate({"Failed to set name"}));
    }

    // The input brings back no answer of its own. Success is seen only when the local user's
    // record carries the exact name, so a name that the server altered counts as a failure.
    bool IsNamed(const std::string& p_name) const {
        const auto* user = DB::UserDBUtil::Local(Role().dB);
        return user && user->DisplayName == p_name;
    }
    void SetError(const std::string& p_text) { m_error->SetText(p_text); }

    Part<Engine::CanvasGroup> m_form{*this, "Form"};
    Part<Engine::Label> m_error{*this, "Error"};
    Part<Engine::TextField> m_field{*this, "NameField"};
    Part<Engine::Object> m_validate{*this, "Validate"};
    Views::LinkedRoutine m_waiting{*this};
};

}

SCHEDULED(UI::OpenSettingsMenuHandler)
LISTED(UI::SettingsBtnView)
LISTED(UI::SettingsMenuView)
LISTED(UI::BackToPreviousMenuView)
LISTED(UI::SocialSettingView)
LISTED(UI::DiscordInviteOpener)
LISTED(UI::ClickableLink)
LISTED(UI::AdminNameChangePanelView)
