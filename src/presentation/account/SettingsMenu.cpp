// The settings: the way to the controls, and out of the account.
#include "backend/api/Accounts.h"
#include "backend/auth/AuthService.h"
#include "backend/calls/Call.h"
#include "backend/users/UserDBUtil.h"
#include "core/assets/AssetsExtensions.h"
#include "core/base/BuildInfos.h"
#include "core/systems/Scheduled.h"
#include "core/views/Listed.h"
#include "data/body/Controls.h"
#include "data/ui/Menus.h"
#include "data/world/Users.h"
#include "data/world/Worlds.h"
#include "engine/ui/Label.h"
#include "net/commands/CommandHandler.h"
#include "net/inputs/InputService.h"
#include "presentation/ui/widgets/Buttons.h"

namespace Drovix::UI {

using Engine::Named;
using UI::Inputs::OpenSettingsMenu;

struct OpenSettingsMenuHandler : CommandHandler<OpenSettingsMenu> {
    bool IsReady() override { return Config().HasUnique<MenuConfigComponent>(); }
    void Handle(const OpenSettingsMenu&, const Command&) override {
        if (UI().Is<SettingsMenu>()) return;
        AddEntityTemplateInstance(UI().CreateEntity(), Config().Unique<MenuConfigComponent>().Settings)
            .Set<SettingsMenu>(true);
    }
};

namespace {

class AButtonsView : public Views::ObjectView<UIEntity> {
protected:
    /// Call it once, at the start.
    void OnClickOf(const char* p_button, std::function<void()> p_action) {
        Named<DrovButtonBase>(Owner(), p_button).OnClick += [this, p_action] {
            if (IsLinked()) p_action();
        };
    }
    template <class TInput>
    void SendOnClickOf(const char* p_button) {
        OnClickOf(p_button, [this] { Role().Inputs->Create<TInput>(); });
    }
};

}

class SettingsBtnView final : public AButtonsView {
    void OnStart() override { SendOnClickOf<OpenSettingsMenu>("Settings"); }
};

class SettingsMenuView final : public AButtonsView {
    void OnStart() override {
        SendOnClickOf<Users::UI::Inputs::BackToPreviousMenu>("Back");
        SendOnClickOf<Controls::UI::Inputs::OpenControlsSettingsMenu>("Controls");
        OnClickOf("Logout", [this] { Logout(); });
        OnClickOf("LogoutDone/Close", [this] { Group("LogoutDone").Hide(); });
        OnClickOf("DeleteAccount", [this] { Group("DeletePopup").Show(); });
        OnClickOf("DeletePopup/No", [this] { Group("DeletePopup").Hide(); });
        OnClickOf("DeletePopup/Yes", [this] { DeleteAccount(); });
    }

    void Initialize() override {
        const DBEntity* world = Role().dB.UniqueEntity<Worlds::WorldInfos>();
        const std::string instance(world ? View(world->Get<Worlds::WorldInfos>().WorldInstance) : "");
        std::string text = BuildInfos::VERSION + (" (" + instance + ")");
        if (BuildInfos::Instance().FileExist())
            text += " [" + BuildInfos::Instance().BuildDisplayName().value_or("") + "]";
        Named<Engine::Label>(Owner(), "Build").SetPlainText(text);
    }

    void Logout() {
        DB::Auth::AuthUtil::ClearCredentials();
        Group("LogoutDone").Show();
    }

    void DeleteAccount() {
        Group("DeletePopup").Hide();
        const auto* user = DB::UserDBUtil::Local(Role().dB);
        if (!user || !DB::CanCall(Role().dBIO, Api::Users::Delete)) return;
        Engine::StartRoutine(
            LogoutAfter(DB::Call(Role().dBIO, Api::Users::Delete, {user->Id}, "Failed to delete the account"), this));
    }

    /// Also when the menu is closed by then: the device must not keep the key of an account that is gone.
    static Engine::Routine LogoutAfter(AsyncOperation<Api::Empty> p_deletion, Engine::Ref<SettingsMenuView> p_menu) {
        co_await p_deletion;
        if (p_deletion.HasFailed()) co_return;
        p_menu ? p_menu->Logout() : DB::Auth::AuthUtil::ClearCredentials();
    }

    Engine::CanvasGroup& Group(const char* p_name) const { return Named<Engine::CanvasGroup>(Owner(), p_name); }
};

}

SCHEDULED(UI::OpenSettingsMenuHandler)
LISTED(UI::SettingsBtnView)
LISTED(UI::SettingsMenuView)
