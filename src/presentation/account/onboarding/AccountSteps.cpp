// The steps in which a player gets an account and a name.
#include "backend/auth/AuthService.h"
#include "backend/calls/Backoff.h"
#include "backend/calls/Call.h"
#include "core/base/CLIOptions.h"
#include "core/base/JDebug.h"
#include "core/base/VersionOptions.h"
#include "core/components/Components.h"
#include "core/device/KeyStore.h"
#include "core/life/Deadline.h"
#include "core/localization/LocalizedText.h"
#include "core/localization/TermTable.h"
#include "core/views/Listed.h"
#include "data/telemetry/SessionEvents.h"
#include "data/world/Moderation.h"
#include "data/world/Users.h"
#include "engine/Loop.h"
#include "engine/devices/Desktop.h"
#include "engine/ui/controls/TextField.h"
#include "presentation/account/TypedNames.h"
#include "presentation/account/onboarding/OnboardingStep.h"
#include "presentation/ui/elements/ServicesAway.h"

namespace Drovix::Users::UI {

using namespace DB::Auth;
using Engine::Routine;
using Engine::TextField;

/// While this entity exists, the screen for banned players is there. A player who leaves that screen destroys it.
static GameEntity& NoteBan(Contexts& p_role) {
    JDebug::Log("Banned");
    GameEntity& note = p_role.game.CreateEntity();
    note.Set<Moderation::Banned>(true);
    return note;
}

/// The English messages of these steps are also their terms. A message that no table has is shown in English.
static std::string Translated(const std::string& p_message) { return Localization::TermTable::Translate({p_message}); }

/// True when this device knows an account, but the services no longer take its sign-in. Somebody who comes back after
/// months must not think that the account is gone.
struct LapsedSignIn {
    bool Value = false;
};

class AutoLoginStep final : public SimpleOnboardingStep {
    bool ShouldSkip() const override { return HasAccount(); }

    void OnStart() override {
        OnClickOf("OtherAccount", [this] {
            Role().State<AuthService>().LeaveAccount();
            m_unreachable->Hide();
            NextStep();
        });
    }

    /// A player must not be asked for the password only because the backend can't be reached.
    Routine StartStep() override {
        DB::Backoff afterRefusal;
        EntityHandle<GameEntity> ban;
        AuthOperation signIn = Role().State<AuthService>().QuickSignIn();
        for (;; signIn = Role().State<AuthService>().QuickSignIn()) {
            co_await signIn;
            const bool isUnreachable = signIn.HasFailed() && ErrorOf(signIn) == EAuthError::Unreachable;
            if (isUnreachable) m_reason->SetPlainText(Drovix::UI::ToldOfServicesAway(false));
            m_unreachable->Display(isUnreachable);
            if (!signIn.HasFailed()) break;
            JDebug::Log("Cannot auto sign in: " + signIn.ErrorMessage());
            const EAuthError error = ErrorOf(signIn);
            if (error == EAuthError::Banned && !ban) ban = NoteBan(Role());
            // A banned player waits here, because the ban may be lifted. So does a test bot, for which nobody can fill
            // in the form.
            if (error != EAuthError::Banned && !isUnreachable && !CLIOptions::IsBot()) break;
            const double next = Engine::GameTime() + (isUnreachable ? DB::RETRY_SECONDS : afterRefusal.Next());
            const bool isBanned = error == EAuthError::Banned;
            co_await Engine::Until([&] { return Engine::GameTime() >= next || (isBanned && !ban); });
            if (isBanned && !ban) break;
        }
        if (!signIn.HasFailed()) JDebug::Log("Signed in as " + signIn.Result().UserId);
        Role().State<LapsedSignIn>().Value = signIn.HasFailed() && ErrorOf(signIn) == EAuthError::Refused;
        if (ban) ban.Get()->Set<Destroyed>(true);
        NextStep();
    }

    Part<Engine::CanvasGroup> m_unreachable{*this, "Unreachable"};
    Part<Engine::Label> m_reason{*this, "Reason"};
};

class AuthOnboardingStep final : public SimpleOnboardingStep, public IAuthStep {
    bool ShouldSkip() const override { return HasAccount(); }

    void OnStart() override {
        m_email->OnSubmit.Always([this](const std::string&) { m_password->SetFocus(true); });
        m_password->OnSubmit.Always([this](const std::string&) { m_signIn->OnClick.Invoke(); });
    }

    Routine StartStep() override {
        OfferMethods();
        const bool isKnown = LocalUser() || Role().State<LapsedSignIn>().Value;
        if (isKnown && !Service().HasLeft()) m_error->SetText(Translated("Please sign in again."));
        for (;;) {
            co_await Click();
            m_loading->Show();
            m_error->SetText("");
            JDebug::Log("Try to sign in or sign up");
            const AuthOperation signIn = SignIn();
            co_await signIn;
            m_loading->Hide();
            if (signIn.HasFailed()) {
                ShowFailure(signIn);
                if (ErrorOf(signIn) == EAuthError::Banned) co_await ShowBan();
                if (Clicked() == "SignIn") AskAgain(signIn);
                continue;
            }
            NewAccount = signIn.Result().UserCreated;
            // A mistyped address makes a second account, and the player would miss the first one for a long time.
            if (NewAccount && Clicked() == "SignIn") {
                m_error->SetText(Localization::LocalizedTextProvider::WithTerm({"Start.NewAccount"})
                                     .WithLocalVariable("EMAIL", Engine::EscapeMarkup(m_email->Text()))
                                     .GetText());
                co_await Engine::Seconds(3);
            }
            co_return NextStep();
        }
    }

    void OfferMethods() const {
        const bool hasApple = Service().SignInWithAppleAvailable(), hasGoogle = Service().SignInWithGoogleAvailable();
        const bool hasForm = VersionOptions::IsPasswordAuthAvailable || !(hasApple || hasGoogle);
        m_apple->SetActive(hasApple);
        m_google->SetActive(hasGoogle);
        m_form->SetActive(hasForm);
        if (hasForm) m_email->SetFocus(true);
    }

    AuthOperation SignIn() const {
        if (Clicked() == "Apple") return Service().SignInWithApple();
        if (Clicked() == "Google") return Service().SignInWithGoogle();
        return Service().SignInWithPassword(m_email->Text(), m_password->Text());
    }

    void ShowFailure(const AuthOperation& p_signIn) const {
        JDebug::Log("Failed to sign in: " + p_signIn.ErrorMessage());
        if (ErrorOf(p_signIn) != EAuthError::Banned) m_error->SetPlainText(Translated(p_signIn.ErrorMessage()));
        Role().analytics.CreateEntity().Add<Analytics::Events::FTUEFailedSignInEvent>({p_signIn.ErrorMessage()});
    }

    /// The key Enter has removed the focus, and the player wants to correct the text.
    void AskAgain(const AuthOperation& p_signIn) {
        const bool isAddressWrong =
            m_email->Text().empty() || p_signIn.ErrorMessage() == AuthService::INVALID_ARGUMENTS;
        // The password is shown as dots, so nobody can find the wrong letter in it.
        if (!isAddressWrong && ErrorOf(p_signIn) == EAuthError::Refused) m_password->SetText("");
        (isAddressWrong ? m_email : m_password)->SetFocus(true);
    }

    /// Waits until the player has left the screen, and wants to use another account.
    Routine ShowBan() const {
        const EntityHandle<GameEntity> ban = NoteBan(Role());
        co_await Engine::Until([&ban] { return !ban; });
        m_email->SetText("");
        m_password->SetText("");
    }

    AuthService& Service() const { return Role().State<AuthService>(); }

    Part<Engine::Object> m_apple{*this, "Apple"};
    Part<Engine::Object> m_google{*this, "Google"};
    Part<Engine::Object> m_form{*this, "Form"};
    Part<TextField> m_email{*this, "Email"}, m_password{*this, "Password"};
    Part<Drovix::UI::DrovButtonBase> m_signIn{*this, "SignIn"};
    Part<Engine::CanvasGroup> m_loading{*this, "Loading"};
    Part<Engine::Label> m_error{*this, "Error"};
};

struct DiscordSettings : StepSettings {
    std::string InviteUrl;  ///< without it there is no invitation
};
DERIVED_FIELDS(DiscordSettings, StepSettings, InviteUrl)

class DiscordOnboardingStep final : public StepWith<DiscordSettings> {
    static constexpr const char* PK_DISCORD_DONE = "DiscordOnboardingStep.Done";

    bool ShouldSkip() const override {
        return Own().InviteUrl.empty() || CLIOptions::IsBot() || SettingsStore::GetInt(PK_DISCORD_DONE) == 1;
    }
    Routine StartStep() override {
        co_await Click();
        SettingsStore::SetInt(PK_DISCORD_DONE, 1);
        if (Clicked() != "Join") co_return Skip();
        Engine::Desktop::OpenAddress(Own().InviteUrl);
        NextStep();
    }
};

/// The name is sent through a game server. So use this step only in a chain during which the client is connected to
/// one.
class NameOnboardingStep final : public SimpleOnboardingStep {
    static constexpr double TIME_OUT_SECONDS = 5;
    static constexpr float FADE_SECONDS = 0.4f;

    bool ShouldSkip() const override { return HasDisplayName(); }

    void OnStart() override {
        m_field->OnValueChanged.Always([this](const std::string&) { CheckName(); });
        m_field->OnSubmit.Always([this](const std::string&) { CountAsClick("Validate"); });
    }

    /// Slow services may store the name when the player has already read that it failed.
    void OnUpdate() override {
        if (HasDisplayName()) CountAsClick("Validate");
    }

    Routine StartStep() override {
        m_field->SetTextWithoutNotify("");
        m_field->Put(&Engine::TextFieldSettings::CharacterLimit, Entity().Get<Onboarding>().MaxNameCharacters);
        co_await Fade("Popup", 1, FADE_SECONDS);
        m_field->SetFocus(true);
        while (!HasDisplayName()) {
            co_await Click();
            if (HasDisplayName() || m_field->IsFocused() || !ErrorOf(m_field->Text()).empty()) continue;
            const std::string name = m_field->Text();
            Send<Inputs::SetUserDisplayName>({name});
            const Deadline deadline(TIME_OUT_SECONDS);
            const auto lastRefused = [this] {
                const GameEntity* player = LocalPlayerOf(Role().game);
                return player ? player->TryGet<RefusedName>() : nullptr;
            };
            const NameAttempt attempt(name, lastRefused());
            const RefusedName* refused = nullptr;
            while (!HasDisplayName() && !refused && !deadline.HasPassed()) {
                co_await Engine::NextFrame();
                refused = attempt.RefusalIn(lastRefused());
            }
            if (HasDisplayName()) break;
            if (!refused) JDebug::LogError("Setting name timed out");
            m_error->SetText(Translated(!refused           ? "Failed to set name"
                                        : refused->IsTaken ? "Another player has this name"
                                                           : "You can't use this name"));
        }
        co_await Fade("Popup", 0, FADE_SECONDS);
        NextStep();
    }

    void CheckName() const {
        const std::string name = NormalizedName(m_field->Text());
        // Setting the text is a change too, and calls this check again.
        if (name != m_field->Text()) return m_field->SetText(name);
        if (IsLinked()) m_error->SetText(Translated(ErrorOf(name)));
    }

    std::string ErrorOf(const std::string& p_name) const {
        const auto [min, max] = Entity().Get<Onboarding>();
        if (p_name.empty()) return "Name is empty";
        if (p_name == "Bot") return "You can't use this name";
        if (LengthOfName(p_name) < min) return "Your name is too short";
        return LengthOfName(p_name) > max ? "Your name too long" : "";
    }

    Part<TextField> m_field{*this, "NameField"};
    Part<Engine::Label> m_error{*this, "Error"};
};

}

LISTED(Users::UI::AutoLoginStep)
LISTED(Users::UI::AuthOnboardingStep)
LISTED(Users::UI::DiscordOnboardingStep)
LISTED(Users::UI::NameOnboardingStep)
