// The loading screen covers the game while something that the player needs is missing. Each reason has a request of its
// own.
#include <algorithm>

#include "backend/auth/AuthService.h"
#include "backend/users/Login.h"
#include "core/assets/AssetSlot.h"
#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/components/ViewComponents.h"
#include "core/life/TimeHelpers.h"
#include "core/localization/LocalizationConfig.h"
#include "core/localization/LocalizedText.h"
#include "core/localization/TermTable.h"
#include "core/systems/Scheduled.h"
#include "core/views/Listed.h"
#include "core/views/ViewScenes.h"
#include "data/backend/Channels.h"
#include "data/body/Players.h"
#include "data/cinematics/Cinematics.h"
#include "data/net/Connections.h"
#include "data/realm/Realms.h"
#include "data/replication/Snapshots.h"
#include "data/ui/Overlays.h"
#include "data/world/Episodes.h"
#include "data/world/Users.h"
#include "engine/Loop.h"
#include "engine/devices/Display.h"
#include "engine/render/Texture.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "gameplay/realm/RealmUtil.h"
#include "net/transport/NetworkManager.h"
#include "presentation/rendering/LoadingWork.h"
#include "presentation/ui/elements/Displayables.h"
#include "presentation/ui/elements/UISpawner.h"
#include "presentation/ui/widgets/ProgressBars.h"
#include "presentation/ui/widgets/ScreenView.h"

namespace Drovix::UI {

using Networking::EConnectionErrorType;
using Networking::LastConnectionError;

struct LoadingScreenSpawner final : UISpawner<&OverlayConfigComponent::LoadingScreen> {};

struct LoadingScreenDisplayer : DrovSystem {
    static constexpr auto Whom = AllOf<LoadingScreen>();

    void Initialize() {
        m_group = UI().GetGroup(AllOf<LoadingScreenRequest>());
        m_connections = Network().GetGroup(AllOf<Networking::NetworkHolder>());
        m_calls = Network().GetGroup(AllOf<Networking::NetworkOptions>());
        m_missedSince = Engine::GameTime();
    }

    void Update(UIEntity& p_screen) {
        FollowConnection();
        m_group.CopyTo(m_requests);
        SetDisplayed(p_screen, !m_requests.empty());
        if (m_requests.empty()) return;
        UIEntity& first = **std::ranges::min_element(
            m_requests, {}, [](const UIEntity* p_one) { return p_one->Get<LoadingScreenRequest>().Reason; });
        const LoadingScreenRequest request = first.Get<LoadingScreenRequest>();
        if (request.Delay > 0 && !first.Has<Times::Timer>()) TimeHelpers::AddTimer(first, Role(), request.Delay);

        p_screen.ReplaceIfDifferent<LoadingScreen>(
            {request.BackgroundTexture, request.Text.value_or(""), Obstacle(), request.Icon});
    }

private:
    /// Why the game doesn't go on, if the player should know.
    std::string Obstacle() {
        const auto& news = Role().State<Users::LoginNews>();
        if (Engine::GameTime() < news.PlaysElsewhereUntil)
            return Localization::TermTable::Translate({"Start.PlaysElsewhere"});
        if (Engine::GameTime() < news.OtherVersionUntil)
            return Localization::TermTable::Translate(
                {news.Server == EWireAge::Newer ? "Start.TooOld" : "Start.ServerTooOld"});
        if (m_failures > 0 && m_lastError.ErrorType == EConnectionErrorType::Full)
            return Localization::TermTable::Translate({"Start.ServerFull"});
        // This text does not name the address of the services. The player has reached them before, so the address is
        // right. It may be that of a home, and others may watch the screen.
        if (m_failures > 0 && m_lastError.ErrorType == EConnectionErrorType::Services)
            return Localization::TermTable::Translate({"Start.Unreachable"});
        if (m_failures > 0 && m_lastError.ErrorType == EConnectionErrorType::Routing)
            return Localization::TermTable::Translate({"Start.NoServer"});
        // Servers also end a connection to send the player to another server. So a single failure is no news.
        constexpr double PATIENCE_SECONDS = 5;
        if (m_failures < 2 && Engine::GameTime() < m_missedSince + PATIENCE_SECONDS) return "";
        return Localization::LocalizedTextProvider::WithTerm({"Start.ServerAway"})
            .WithLocalVariable("PORT", std::to_string(m_port))
            .GetText();
    }
    /// Counts the failures since the last connection, and the time without one. Both go on during a new attempt: it
    /// takes a moment, and the text must not blink.
    void FollowConnection() {
        for (const NetworkEntity& call : m_calls) m_port = call.Get<Networking::NetworkOptions>().Port;
        const auto* error = Network().TryUnique<LastConnectionError>();
        if (error && (m_failures == 0 || error->Time != m_lastError.Time)) {
            ++m_failures;
            m_lastError = *error;
        }
        bool isConnected = false;
        for (const NetworkEntity& holder : m_connections)
            isConnected |= !error && holder.Get<Networking::NetworkHolder>().NetworkManager->IsConnected();
        if (isConnected) m_failures = 0;
        const bool isMissed = !isConnected && (m_failures > 0 || !m_calls.empty());
        if (!isMissed) m_missedSince = Engine::GameTime();
    }

    GroupOf<In::UI> m_group;
    std::vector<UIEntity*> m_requests;
    GroupOf<In::Network> m_connections, m_calls;
    LastConnectionError m_lastError;
    int m_failures = 0;
    double m_missedSince = 0;
    int32_t m_port = 0;
};

struct LoadingScreenRequestTimerHandler : DrovSystem {
    static constexpr auto Whom = AllOf<LoadingScreenRequest, Times::TimerFinished>();
    void Update(UIEntity& p_request) { p_request.Set<Destroyed>(true); }
};

namespace {

/// Keeps a request with its reason as long as the screen is needed.
class ALoadingRequest : public DrovSystem {
public:
    explicit ALoadingRequest(ELoadingScreenReason p_reason) : m_reason(p_reason) {}
    virtual ~ALoadingRequest() = default;

    void Execute() {
        const auto requests = UI().Find<Indices::LoadingScreenRequest>(m_reason);
        if (!IsNeeded(!requests.empty())) {
            for (UIEntity& request : requests) request.Set<Destroyed>(true);
        } else if (requests.empty()) {
            LoadingScreenRequest request = Look();
            request.Reason = m_reason;
            UI().CreateEntity().Add(std::move(request));
        }
    }

protected:
    virtual bool IsNeeded(bool p_isUp) = 0;
    virtual LoadingScreenRequest Look() { return {}; }

    bool IsOnboarding() const {
        const UIEntity* screens = UI().UniqueEntity<Users::UI::Onboarding>();
        return screens && screens->Has<Views::ViewPrefabInstance>() && !screens->Is<Destroyed>();
    }
    std::string Loading() {
        const auto* texts = Config().TryUnique<Localization::LocalizationConfigComponent>();
        return texts ? Localization::TermTable::Translate(texts->Loading) : "";
    }

private:
    const ELoadingScreenReason m_reason;
};

}

struct WorldLoadingRequest final : ALoadingRequest {
    WorldLoadingRequest() : ALoadingRequest(ELoadingScreenReason::CurrentTileLoading) {}

private:
    bool IsNeeded(bool p_isUp) override {
        if (IsOnboarding() || !Config().HasUnique<LoadingScreenConfigComponent>()) return false;
        const bool isMissing = !DB().Is<Users::LocalUser>() || !DBIO().HasUnique<DB::AuthToken>() ||
                               !Realms::RealmUtil::IsWorldLoaded(Game());
        if (isMissing || (p_isUp && !Role().State<Rendering::LoadingWork>().IsDone)) {
            m_ticksHeld = 0;
            return true;
        }
        // Waits until the game runs smoothly after a load. There is a limit, because players with a slow machine must
        // get in too.
        constexpr float LEAST_TICK_RATE = 20;
        constexpr auto LONGEST_HOLD = Times::Duration::FromSeconds(5);
        const auto* pace = Game().TryUnique<FramerateInfo>();
        return p_isUp && m_ticksHeld++ < LONGEST_HOLD.Ticks && pace && pace->TickRate < LEAST_TICK_RATE;
    }

    LoadingScreenRequest Look() override {
        return {Config().Unique<LoadingScreenConfigComponent>().WorldLoadingBg, Loading(), {}};
    }

    int32_t m_ticksHeld = 0;
};

struct CinematicTilesLoadingRequest final : ALoadingRequest {
    CinematicTilesLoadingRequest() : ALoadingRequest(ELoadingScreenReason::CinematicTilesLoading) {}

private:
    bool IsNeeded(bool) override {
        const GameEntity* player = LocalPlayerOf(Game());
        if (IsOnboarding() || !player || !player->Has<Cinematics::CinematicRef>()) return false;
        if (Game().Is<Realms::LoadTileAroundPlayer>() || Game().HasUnique<Cinematics::InCinematicSequence>())
            return false;
        return !Realms::RealmUtil::AreTilesLoaded(Game().GetGroup(AllOf<Realms::Tile, Views::ShouldLoadView>()),
                                                  Game());
    }
};

struct NetworkLoadingRequest final : ALoadingRequest {
    NetworkLoadingRequest() : ALoadingRequest(ELoadingScreenReason::NetworkConnection) {}
    void Initialize() { m_holders = Network().GetGroup(AllOf<Networking::NetworkHolder>()); }

private:
    bool IsNeeded(bool) override {
        if (Network().HasUnique<LastConnectionError>()) return true;
        for (const NetworkEntity& holder : m_holders)
            if (holder.Get<Networking::NetworkHolder>().NetworkManager->IsConnected())
                return !Game().HasUnique<Networking::Snapshots::LastSnapshotAppliedTick>();
        return !m_holders.empty();
    }
    LoadingScreenRequest Look() override { return {.Text = Loading()}; }

    GroupOf<In::Network> m_holders;
};

/// With an icon, the text stands beside it; without one, it stands below the logo.
class LoadingScreenView final : public ScreenView<ViewOf<UIEntity, LoadingScreen>> {
    void OnChanged(UIEntity&, const LoadingScreen& p_screen) override {
        // The picture is large, so don't load it when there is no display.
        WantBackground(Engine::Display::IsOpen() ? p_screen.BackgroundTexture : AssetReference{});

        const bool hasIcon = static_cast<bool>(p_screen.Icon);
        m_icon->SetSprite(p_screen.Icon);
        m_icon->SetEnabled(hasIcon);
        m_logo->SetActive(!hasIcon);
        const std::string text = p_screen.Text.value_or("");
        m_iconText->SetText(hasIcon ? text : "");
        m_message->SetText(hasIcon ? "" : text);
        m_additionalText->SetText(hasIcon ? "" : p_screen.AdditionalText.value_or(""));
    }

    void OnAwake() override { ShowBackground(nullptr); }
    void OnStart() override {
        OnClickOf("OtherAccount", [this] { Role().State<DB::Auth::AuthService>().LeaveAccount(); });
    }

    void OnUpdate() override {
        // The button helps when a guest has signed in here, whose own computer still plays at home. Otherwise this
        // device would wait for that computer, and each new start would sign the guest in again.
        m_otherAccount->SetActive(IsLinked() &&
                                  Engine::GameTime() < Role().State<Users::LoginNews>().PlaysElsewhereUntil);
        // On the way home from a match, nobody needs to be told about its goal.
        const GameEntity* player = Player();
        m_goal->SetActive(!player || !player->Is<Episodes::InHQ>() || !player->Is<Episodes::PartOfOneExploration>());
        const auto& picture = m_picture->GetTexture();
        if (!picture) return;
        // The picture covers screens of any shape.
        const Vector2 size{static_cast<float>(picture->Size().X), static_cast<float>(picture->Size().Y)},
            room = m_screen->Size();
        m_place->SetSize(size * std::max(room.X / size.X, room.Y / size.Y));
    }

    /// If a request has no picture, the last one stays, because several requests may follow each other within a second.
    void WantBackground(const AssetReference& p_picture) {
        if (!p_picture) return;
        if (std::exchange(m_backgroundKey, p_picture.RuntimeKey()) == p_picture.RuntimeKey()) return;
        ShowBackground(nullptr);
        m_background.Want(p_picture, [this](Assets::AssetLoad& p_load) {
            // The picture is never drawn much smaller than it is, so mipmaps would only take memory.
            if (auto pixels = p_load.GetShared<Engine::Pixels>())
                ShowBackground(
                    std::make_shared<Engine::Texture>(std::move(pixels), Engine::Sampling{.HasMipmaps = false}));
            else
                JDebug::LogError("Error while fetching background image - " + p_load.Key() + " gave no picture");
            m_background.Clear();  // the texture has the picture
        });
    }

    void ShowBackground(std::shared_ptr<Engine::Texture> p_texture) {
        m_picture->SetEnabled(p_texture != nullptr);
        m_picture->SetTexture(std::move(p_texture));
    }

    Part<Engine::Object> m_logo{*this, "Logo"}, m_goal{*this, "Goal"}, m_otherAccount{*this, "OtherAccount"};
    Part<Engine::Image> m_icon{*this, "Icon"};
    Part<Engine::Label> m_iconText{*this, "IconText"}, m_message{*this, "Message"};
    Part<Engine::Label> m_additionalText{*this, "AdditionalText"};
    Part<Engine::RawImage> m_picture{*this, "Background"};
    Part<Engine::RectTransform> m_screen{*this}, m_place{*this, "Background"};
    Text m_backgroundKey;
    Assets::AssetSlot m_background;
};

struct LoadingProgressSettings {
    float MaxProgressPerSecond = 0.5f;
};
FIELDS(LoadingProgressSettings, MaxProgressPerSecond)

class LoadingScreenProgressView final : public UIView<LoadingProgressSettings> {
    void OnLateUpdate() override {
        const bool wasShown = std::exchange(m_isShown, IsLinked() && IsDisplayed(&Entity()));
        if (!m_isShown) return;
        if (!wasShown) m_tracker.Reset();
        const float fill = wasShown ? m_progress->CurrentFill() : 0,
                    step = Get().MaxProgressPerSecond * Engine::FrameSeconds();
        m_progress->SetProgress(fill + Clamp(m_progress->Interpolate(m_tracker.GetProgress()) - fill, -step, step));
    }

    Part<FilledProgressBar> m_progress{*this, "Progress"};
    Views::Scenes::ScenesLoadingProgress m_tracker;
    bool m_isShown = false;
};

}

SCHEDULED(UI::LoadingScreenSpawner)
SCHEDULED(UI::LoadingScreenDisplayer)
SCHEDULED(UI::WorldLoadingRequest)
SCHEDULED(UI::CinematicTilesLoadingRequest)
SCHEDULED(UI::NetworkLoadingRequest)
SCHEDULED(UI::LoadingScreenRequestTimerHandler)
LISTED(UI::LoadingScreenView)
LISTED(UI::LoadingScreenProgressView)
