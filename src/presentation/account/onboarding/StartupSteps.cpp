// The steps with a video, and with the rules to which a new player must agree.
#include "backend/api/Worlds.h"
#include "backend/auth/AuthService.h"
#include "backend/calls/BadCertificate.h"
#include "backend/calls/Call.h"
#include "core/base/ContentFolder.h"
#include "core/base/VersionOptions.h"
#include "core/device/Device.h"
#include "core/device/KeyStore.h"
#include "core/device/PushNotifications.h"
#include "core/localization/TermTable.h"
#include "core/views/Listed.h"
#include "data/world/Worlds.h"
#include "engine/devices/Desktop.h"
#include "engine/tweens/Tweens.h"
#include "engine/ui/Image.h"
#include "engine/video/VideoPlayer.h"
#include "presentation/account/onboarding/AppVersion.h"
#include "presentation/account/onboarding/OnboardingStep.h"
#include "presentation/ui/elements/ServicesAway.h"
#include "presentation/ui/widgets/TextRevealer.h"

namespace Drovix::Users::UI {

using Engine::Routine;
using Engine::Seconds;
using Engine::Until;

struct SplashSettings : StepSettings {
    float FadeDuration = 0.3f, PulseScale = 1, PulseDuration = 0.4f, AnimInterval = 0.2f, DelayStartEnd = 0.5f;
};
DERIVED_FIELDS(SplashSettings, StepSettings, FadeDuration, PulseScale, PulseDuration, AnimInterval, DelayStartEnd)

class SplashScreenStep final : public StepWith<SplashSettings> {
    Routine StartStep() override {
        const Engine::Tween show = Engine::Tween::Sequence()
                                       .AppendInterval(Own().DelayStartEnd)
                                       .Append(TweenAlpha(*m_logoGroup, 1, Own().FadeDuration))
                                       .AppendInterval(Own().AnimInterval)
                                       .Append(TweenScale(*m_logo, ONE * Own().PulseScale, Own().PulseDuration / 2))
                                       .Append(TweenScale(*m_logo, ONE, Own().PulseDuration / 2))
                                       .AppendInterval(Own().AnimInterval)
                                       .Append(TweenAlpha(*m_logoGroup, 0, Own().FadeDuration))
                                       .AppendInterval(Own().DelayStartEnd)
                                       .BoundTo(Owner());
        while (show.IsPlaying()) co_await Engine::NextFrame();
        NextStep();
    }

    Part<Engine::Object> m_logo{*this, "Logo"};
    Part<Engine::CanvasGroup> m_logoGroup{*this, "LogoGroup"};
};

struct FadingStepSettings : StepSettings {
    float FadeDuration = 0.5f;
};
DERIVED_FIELDS(FadingStepSettings, StepSettings, FadeDuration)

class TitleStep final : public StepWith<FadingStepSettings> {
    bool ShouldSkip() const override { return HasAccount(); }
    Routine StartStep() override {
        // The flag is cleared as it is read, so the notice about the deleted account is shown
        // once.
        if (std::exchange(Role().State<DB::Auth::AuthService>().IsDeleted, false))
            m_motto->SetText(Localization::TermTable::Translate({"Start.Deleted"}));
        co_await Fade("Logo", 1, Own().FadeDuration);
        co_await Seconds(1);
        co_await Fade("Play", 1, Own().FadeDuration / 2);
        co_await Click();
        // Not awaited: the button fades in half the time while the logo already fades out, and the
        // step ends with the longer fade.
        TweenAlpha(*m_play, 0, Own().FadeDuration / 2);
        co_await Fade("Logo", 0, Own().FadeDuration);
        NextStep();
    }

    Part<Engine::CanvasGroup> m_play{*this, "Play"};
    Part<Engine::Label> m_motto{*this, "Motto"};
};

struct VideoStepSettings : StepSettings {
    std::string File;              ///< below the content's folder; without one there is no video
    std::string Screen = "Video";  ///< the object with the player and a raw image, in the middle of its parent
};
DERIVED_FIELDS(VideoStepSettings, StepSettings, File, Screen)

class VideoOnboardingStep : public StepWith<VideoStepSettings> {
protected:
    bool ShouldSkip() const override { return HasAccount(); }
    // PlayVideo returns at the first picture, so the loop waits for the rest of the video. Without
    // a file both are over at once, and the step goes on.
    Routine StartStep() override {
        co_await PlayVideo();
        while (IsPlaying()) co_await Engine::NextFrame();
        End();
    }

    bool HasVideo() const { return !Own().File.empty(); }
    // HasVideo is asked first, because without a file Screen names no object that m_player could
    // point to.
    bool IsPlaying() const { return HasVideo() && m_player->IsPlaying(); }

    /// Plays the video, and waits until its first picture is shown.
    Routine PlayVideo() {
        if (!HasVideo()) co_return;
        m_player->Play(ContentFolder() / Own().File);
        // The size stays 0 until there is a picture. A video that stops without ever having one
        // would keep the step waiting forever if the second condition were missing.
        co_await Until([this] { return m_player->Size().X > 0 || !m_player->IsPlaying(); });
        if (m_player->Size().X == 0) co_return;
        const Vector2 size{static_cast<float>(m_player->Size().X), static_cast<float>(m_player->Size().Y)};
        const Vector2 room = Engine::Ensure<Engine::RectTransform>(*m_player->Owner().Parent()).Size();
        // The larger ratio makes the picture cover its parent without distortion. A video of 1600
        // x 900 in a room of 800 x 900 has the ratios 0.5 and 1, so it keeps its size, and 400
        // stand out on the left and on the right.
        m_screen->SetSize(size * std::max(room.X / size.X, room.Y / size.Y));
        Show(m_player->Output(), Engine::WHITE);
    }

    // The picture gives up the player's texture and turns transparent, so that no last frame stays
    // behind for the next steps.
    void End() {
        if (HasVideo()) {
            m_player->Stop();
            Show(nullptr, {0, 0, 0, 0});
        }
        NextStep();
    }

private:
    void Show(std::shared_ptr<Engine::Texture> p_texture, Color p_color) const {
        m_picture->SetTexture(std::move(p_texture));
        m_picture->SetColor(p_color);
    }

    std::string Screen() const { return HasVideo() ? Own().Screen : ""; }

    // The three links follow Screen, so the player, the rectangle and the picture must all be on
    // the object it names.
    Linked<Engine::VideoPlayer> m_player{*this, [this] { return Screen(); }};
    Linked<Engine::RectTransform> m_screen{*this, [this] { return Screen(); }};
    Linked<Engine::RawImage> m_picture{*this, [this] { return Screen(); }};
};

/// Starts a video that runs behind the next steps, or ends the present one.
class BackgroundVideoStep final : public VideoOnboardingStep {
    // The base class skips players with an account. This step must run even then, since the player
    // may have signed in while the video was running, and it still has to be ended.
    bool ShouldSkip() const override { return false; }
    Routine StartStep() override {
        // Two steps can name the same screen: the first finds it idle and starts the video, the
        // second finds it playing and ends it.
        if (IsPlaying()) co_return End();
        co_await PlayVideo();
        NextStep();
    }
};

class VersionCheckStep final : public VideoOnboardingStep {
    Routine StartStep() override {
        while (!DB::CanCall(Role().dBIO, Api::Worlds::Get)) co_await Engine::NextFrame();
        const Api::WorldName name{Role().dB.Unique<Worlds::WorldInfos>().World.value_or("")};
        AsyncOperation<Api::World> world;
        for (;;) {
            world = DB::Call(Role().dBIO, Api::Worlds::Get, name, "Error getting world");
            co_await world;
            m_unreachable->Display(world.HasFailed());
            if (!world.HasFailed()) break;
            m_reason->SetPlainText(Drovix::UI::ToldOfServicesAway(world.ErrorMessage().ends_with(DB::BAD_CERTIFICATE)));
            co_await Seconds(DB::RETRY_SECONDS);
        }
        VersionOptions::SetVersion(world.Result().MinVersion, world.Result().CurrentVersion);
        // Compares numbers, not text: 1.10 is 0x010A0000 and 1.9 is 0x01090000, so 1.10 is the
        // newer one.
        if (AppVersion(Device::AppVersion()) >= AppVersion(world.Result().MinVersion)) co_return NextStep();
        m_waiting->SetActive(false);
        m_tooOld->Show();
        // The routine ends without NextStep, so a player whose app is too old can't get past this
        // screen.
        co_await PlayVideo();
    }

    Part<Engine::CanvasGroup> m_unreachable{*this, "Unreachable"};
    Part<Engine::Label> m_reason{*this, "Reason"};
    Part<Engine::CanvasGroup> m_tooOld{*this, "TooOld"};
    Part<Engine::Object> m_waiting{*this, "Waiting"};
};

struct TermsSettings : FadingStepSettings {
    std::string TermsUrl, PrivacyUrl;  ///< without an address there is no button for it
};
DERIVED_FIELDS(TermsSettings, FadingStepSettings, TermsUrl, PrivacyUrl)

class TermsAndConditionsStep final : public StepWith<TermsSettings> {
    bool ShouldSkip() const override { return HasAccount(); }
    Routine StartStep() override {
        m_terms->SetActive(!Own().TermsUrl.empty());
        m_privacy->SetActive(!Own().PrivacyUrl.empty());
        co_await Fade("Popup", 1, Own().FadeDuration);
        for (;;) {
            co_await Click();
            if (Clicked() == "Accept") co_return NextStep();
            // Each button other than Accept and Terms ends up at the privacy address, so a further
            // button needs a case of its own. The loop then waits again, because reading a text is
            // not agreeing to it.
            Engine::Desktop::OpenAddress(Clicked() == "Terms" ? Own().TermsUrl : Own().PrivacyUrl);
        }
    }

    Part<Engine::Object> m_terms{*this, "Terms"};
    Part<Engine::Object> m_privacy{*this, "Privacy"};
};

struct RulesSettings : StepSettings {
    float FadeDuration = 0.4f, WaitTimeBeforeButton = 5;
};
DERIVED_FIELDS(RulesSettings, StepSettings, FadeDuration, WaitTimeBeforeButton)

class RulesStep final : public StepWith<RulesSettings> {
    /// The key stores the user who has accepted the rules, because another account on this device must read them too.
    static constexpr const char* PK_RULES = "Rules";

    // Before anybody has signed in there is no id to compare, so the rules are shown.
    bool ShouldSkip() const override {
        return HasDisplayName() || (LocalUser() && SettingsStore::GetString(PK_RULES) == LocalUser()->Id);
    }
    Routine StartStep() override {
        auto& body = *m_body;
        body.RestartWithText(m_bodyLabel->Text());
        co_await Fade("Popup", 1, Own().FadeDuration);
        body.RevealNextParagraph();
        co_await Until([&body] { return body.IsFullyRevealed(); });
        co_await Seconds(Own().WaitTimeBeforeButton);
        co_await Fade("Accept", 1, 0.1f);
        // Click comes after the fade and forgets earlier clicks, so a click during the text or the
        // wait doesn't accept the rules.
        co_await Click();
        if (LocalUser()) SettingsStore::SetString(PK_RULES, LocalUser()->Id);
        co_await Fade("Popup", 0, Own().FadeDuration);
        co_await Seconds(0.3);
        NextStep();
    }

    Part<Drovix::UI::TextRevealer> m_body{*this, "Body"};
    Part<Engine::Label> m_bodyLabel{*this, "Body"};
};

class PermissionsStep final : public SimpleOnboardingStep, public IOnboardingApprovalStep {
    using EStatus = Native::EPermissionStatus;
    static auto& Service() { return **PushNotifications::PushNotificationsService; }

    // Once the player has answered, either way, the status is no longer NotDetermined, and the
    // step doesn't ask again.
    bool ShouldSkip() const override { return Service().GetPermissionStatus() != EStatus::NotDetermined; }
    Routine StartStep() override {
        JDebug::Log("Prompt for notifications permission");
        // Copies of an operation share one state, so the callback completes the one that is
        // awaited below. It holds a copy and not a reference, because the answer may come when the
        // routine was stopped and its variables are gone.
        const AsyncOperation<EStatus> answer;
        Service().PromptPermission([answer](EStatus p_status) { answer.Complete(p_status); });
        co_await answer;
        // Must be set before NextStep, which calls the listeners that can read it through
        // IOnboardingApprovalStep.
        IsNotifAuthorized = answer.Result() == EStatus::Authorized;
        JDebug::Log(IsNotifAuthorized ? "Notifications accepted" : "Notifications refused");
        if (IsNotifAuthorized && LocalUser()) Service().SetUserId(LocalUser()->Id);
        NextStep();
    }
};

}

LISTED(Users::UI::SplashScreenStep)
LISTED(Users::UI::TitleStep)
LISTED(Users::UI::VideoOnboardingStep)
LISTED(Users::UI::BackgroundVideoStep)
LISTED(Users::UI::VersionCheckStep)
LISTED(Users::UI::TermsAndConditionsStep)
LISTED(Users::UI::RulesStep)
LISTED(Users::UI::PermissionsStep)
