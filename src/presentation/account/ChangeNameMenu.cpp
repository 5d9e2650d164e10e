// The menu in which a player chooses a name: when it plays for the first time, or when a moderator has asked for
// another name.
#include "backend/users/UserDBUtil.h"
#include "core/assets/AssetsExtensions.h"
#include "core/base/JDebug.h"
#include "core/life/Deadline.h"
#include "core/localization/LocalizedText.h"
#include "core/systems/Scheduled.h"
#include "core/views/Listed.h"
#include "data/body/Players.h"
#include "data/cinematics/Cinematics.h"
#include "data/telemetry/SessionEvents.h"
#include "data/ui/Menus.h"
#include "data/world/Users.h"
#include "engine/ui/Label.h"
#include "engine/ui/controls/TextField.h"
#include "net/commands/CommandHandler.h"
#include "net/inputs/InputService.h"
#include "presentation/account/TypedNames.h"
#include "presentation/ui/widgets/ScreenView.h"

namespace Drovix::Players::UI {

using Drovix::UI::MenuConfigComponent;
using Localization::LocalizedTextProvider;
using Users::RefusedName;

struct OpenChangeNameMenuHandler : CommandHandler<Players::UI::Inputs::OpenChangeNameMenu> {
    bool IsReady() override { return Config().HasUnique<MenuConfigComponent>(); }

    void Handle(const Players::UI::Inputs::OpenChangeNameMenu&, const Command&) override {
        // The menu's entity exists some ticks before it has the components of its template.
        if (m_menu || UI().HasUnique<ChangeNameMenu>()) return;
        m_menu = AddEntityTemplateInstance(UI().CreateEntity(), Config().Unique<MenuConfigComponent>().ChangeName);
    }

private:
    EntityHandle<UIEntity> m_menu;
};

struct ChangeNameTerms {
    LocalizedString InvalidNameError, TakenNameError, NameLengthError, EmptyNameError, SetNameFailedError;
};
FIELDS(ChangeNameTerms, InvalidNameError, TakenNameError, NameLengthError, EmptyNameError, SetNameFailedError)

class ChangeNameMenuView final : public Engine::ComponentWith<ChangeNameTerms, Drovix::UI::ScreenView<>> {
    static constexpr double TIME_OUT_SECONDS = 10;

    void OnStart() override {
        m_field->OnValueChanged.Always([this](const std::string&) { ShowError(""); });
        m_field->OnEndEdit.Always([this](const std::string&) { CheckName(); });
        m_field->OnSubmit.Always([this](const std::string&) { m_validate->ClickByKey(); });
        m_validate->OnClick.Always(this, &ChangeNameMenuView::Validate);
        m_understood->OnClick.Always([this] {
            m_notice->Hide();
            ShowForm();
        });
    }

    void Initialize() override {
        const bool isFirstTime = OfLocalPlayer<InFTUe>();
        m_notice->Display(!isFirstTime);
        m_backdrop->Display(!isFirstTime);
        m_form->Hide();
        ShowError("");
        if (!isFirstTime) return;
        if (UserName().empty() || UserName().starts_with("player"))
            ShowForm();
        else
            m_routine.Start(ResumeCinematic());
    }

    void ShowForm() {
        m_form->Show();
        m_wantsFocus = true;
    }

    /// A field can't keep the focus before its menu is fully open.
    void OnUpdate() override {
        if (m_field->IsInteractable() && std::exchange(m_wantsFocus, false)) m_field->SetFocus(true);
    }

    /// Corrects the form of the name. True when it may be sent.
    bool CheckName() {
        if (!IsLinked()) return false;
        m_field->SetText(Users::UI::NormalizedName(m_field->Text()));
        const std::string error = ErrorOf(m_field->Text());
        ShowError(error);
        return error.empty();
    }

    std::string ErrorOf(const std::string& p_name) const {
        const auto [min, max] = Entity().Get<ChangeNameMenu>();
        const auto length = Users::UI::LengthOfName(p_name);
        if (p_name.empty()) return TextOf(Get().EmptyNameError);
        if (length < min || length > max)
            return LocalizedTextProvider::WithTerm(Get().NameLengthError)
                .WithLocalVariable("MIN", std::to_string(min))
                .WithLocalVariable("MAX", std::to_string(max))
                .GetText();
        return p_name == "Bot" || p_name == "Player" ? TextOf(Get().InvalidNameError) : "";
    }

    void Validate() {
        // The key Enter has removed the focus, and the player must be able to type again.
        m_wantsFocus = !CheckName();
        if (m_wantsFocus || m_field->IsFocused() || m_routine.IsRunning()) return;
        CreateInput<Users::UI::Inputs::SetUserDisplayName>(Role(), {m_field->Text()});
        m_routine.Start(WaitForName(m_field->Text()));
    }

    Engine::Routine WaitForName(std::string p_name) {
        // Without a cinematic, the first start may be over before the client hears of the new name.
        const bool isFirstTime = OfLocalPlayer<InFTUe>();
        m_validate->SetInteractable(false, false);
        const Deadline deadline(TIME_OUT_SECONDS);
        const Users::UI::NameAttempt attempt(p_name, OfLocalPlayer<RefusedName>());
        const RefusedName* refused = nullptr;
        while (UserName() != p_name && !refused && !deadline.HasPassed()) {
            co_await Engine::NextFrame();
            refused = attempt.RefusalIn(OfLocalPlayer<RefusedName>());
        }
        if (UserName() != p_name) {
            if (!refused) JDebug::LogError("Setting name timed out");
            const auto& [invalid, taken, length, empty, failed] = Get();
            ShowError(TextOf(!refused ? failed : refused->IsTaken ? taken : invalid));
            m_validate->SetInteractable(true);
            m_wantsFocus = true;
            co_return;
        }
        m_form->Hide();
        if (isFirstTime) Role().analytics.CreateEntity().Set<Analytics::Events::FTUENamePickingEvent>(true);
        // The cinematic of a first start has opened the menu, and closes it. Any other menu is closed here.
        if (OfLocalPlayer<InFTUe>() && OfLocalPlayer<Cinematics::CinematicRef>())
            co_await ResumeCinematic();
        else
            CreateInput<Users::UI::Inputs::BackToPreviousMenu>(Role());
    }

    /// Sends the input until the cinematic closes the menu, because its pause may begin only after the first one.
    Engine::Routine ResumeCinematic() {
        co_await Engine::Seconds(0.2);
        for (;; co_await Engine::Seconds(0.5))
            if (const auto* cinematic = OfLocalPlayer<Cinematics::CinematicRef>())
                CreateInput<Cinematics::Inputs::CinematicResume>(Role(), {cinematic->Id});
    }

    std::string UserName() const {
        // Nobody tells a client that a moderator has removed its name, but the server's player has lost it.
        if (const auto* name = OfLocalPlayer<PlayerName>(); name && IsEmpty(name->Value)) return "";
        const auto* user = DB::UserDBUtil::Local(Role().dB);
        return user ? user->DisplayName : "";
    }

    static std::string TextOf(const LocalizedString& p_term) {
        return LocalizedTextProvider::WithTerm(p_term).GetText();
    }
    void ShowError(const std::string& p_text) const { m_error->SetText(p_text); }

    Part<Engine::Label> m_error{*this, "Error"};
    Part<Engine::TextField> m_field{*this, "NameField"};
    Part<Drovix::UI::DrovButtonBase> m_validate{*this, "Validate"};
    Part<Drovix::UI::DrovButtonBase> m_understood{*this, "Understood"};
    Part<Engine::CanvasGroup> m_notice{*this, "Notice"};
    Part<Engine::CanvasGroup> m_backdrop{*this, "Backdrop"};
    Part<Engine::CanvasGroup> m_form{*this, "Form"};
    Views::LinkedRoutine m_routine{*this};
    bool m_wantsFocus = false;
};

}

SCHEDULED(Players::UI::OpenChangeNameMenuHandler)
LISTED(Players::UI::ChangeNameMenuView)
