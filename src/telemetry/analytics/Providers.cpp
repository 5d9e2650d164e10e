/*
 * Runs attribution and session recording for a client, and sets tags for push notifications. Start
 * attaches a state to the client that holds two routines, which wait frame by frame for the system
 * info, the configuration or the local user before they go on. They call the services through the
 * Provided objects, so another implementation can take the place of the defaults. While the
 * recording routine lives, two listeners turn added components into marks in the recording. A
 * stored flag lets a later start of the game continue a recording that was not finished. The tag
 * setters at the end work on their own and react only to components.
 */
#include "telemetry/analytics/Providers.h"

#include "backend/users/UserDBUtil.h"
#include "core/base/JDebug.h"
#include "core/components/ViewComponents.h"
#include "core/device/KeyStore.h"
#include "core/device/PushNotifications.h"
#include "core/loop/GameRoles.h"
#include "data/ai/Arena.h"
#include "data/combat/Health.h"
#include "data/net/Statistics.h"
#include "data/telemetry/Analytics.h"
#include "data/world/Episodes.h"
#include "ecs/ContextListener.h"
#include "engine/ui/controls/TextField.h"
#include "telemetry/analytics/Creators.h"

namespace Drovix::Analytics {
namespace {

using DB::UserDBUtil::Local;
using Engine::NextFrame;

struct LoggedAttribution final : IAttribution {
    AsyncOperation<bool> InitSession(bool p_mayTrack) override {
        JDebug::Log(p_mayTrack ? "Attribution: no provider" : "Attribution: no provider, tracking refused");
        // Completed before it is returned, so AttributionService does not wait forever for a
        // provider that is not there.
        const AsyncOperation<bool> started;
        started.Complete(true);
        return started;
    }
    void SetIdentity(const std::string& p_userId) override { JDebug::Log("Attribution: user " + p_userId); }
};

struct LoggedSessionRecording final : ISessionRecording {
    // The parameter has no name because the key must not appear in the log.
    void Setup(const std::string&) override { Log("no provider, nothing is filmed"); }
    void SetRecording(bool p_isRecording) override { Log(p_isRecording ? "start" : "stop"); }
    void SetUserIdentifier(const std::string& p_userId) override { Log("user " + p_userId); }
    void TrackCustomEvent(std::string_view p_name) override { Log(std::string(p_name)); }
    static void Log(const std::string& p_text) { JDebug::Log("Session recording: " + p_text); }
};

/// New values come every ten seconds, so only the first of each is logged.
struct LoggedCrashReports final : ICrashReports {
    void SetUserMetadata(const std::string& p_key, const std::string& p_value) override {
        // Add is true only for a new key. If one key is set to 60 and then to 58, only the 60 is
        // logged.
        if (Keys.Add(p_key)) JDebug::Log("Crash report metadata: " + p_key + " = " + p_value);
    }
    Set<std::string> Keys;
};

/// Marks events in the recording while it lives.
class MarksOfEvents final : AContextListener {
public:
    // Listening starts in the body, after m_info is bound, because OnAdded reads it. The reference
    // means that the context must outlive this object.
    explicit MarksOfEvents(AnalyticsContext& p_events) : m_info(p_events.Info()) { Listen(p_events); }

private:
    void OnAdded(Entity&, ComponentNumber p_number, const AnyComponent&) override {
        // The marks lack the suffix of the components: "CardsPurchased" matches the component
        // "CardsPurchasedEvent" and is sent without "Event". A new mark must be written here in
        // the same short form.
        constexpr std::string_view MARKED[] = {"AdventureFirstSessionEnd",
                                               "AdventureFirstSessionStart",
                                               "AdventureSecondSessionEnd",
                                               "AdventureSecondSessionStart",
                                               "CardsPurchased",
                                               "FTUEAccountCreation",
                                               "FTUECinematic1",
                                               "FTUEDiscordSignin",
                                               "FTUEEndOfFTUE",
                                               "FTUEFailedSignIn",
                                               "FTUENamePicking",
                                               "FTUESelectRegion",
                                               "FTUETrySignIn"};
        for (const std::string_view mark : MARKED)
            if (m_info.ComponentNames[p_number] == std::string(mark) + "Event")
                Providers::SessionRecording->TrackCustomEvent(mark);
    }

    const ContextInfo& m_info;
};

/// Marks moments of the match in the recording while it lives.
class MarksOfGame final : AContextListener {
public:
    explicit MarksOfGame(GameContext& p_game) : m_game(p_game) { Listen(p_game); }

private:
    // Called for whatever component is added to the game, so most calls end with an empty mark.
    // The cast relies on Listen being given only a GameContext.
    void OnAdded(Entity& p_entity, ComponentNumber p_number, const AnyComponent&) override {
        const std::string_view mark = MarkOf(static_cast<GameEntity&>(p_entity), p_number);
        if (!mark.empty()) Providers::SessionRecording->TrackCustomEvent(mark);
    }

    // Returns views of string literals, which stay valid after the call. An empty view means that
    // there is nothing to mark.
    std::string_view MarkOf(const GameEntity& p_entity, ComponentNumber p_number) const {
        using Combat::Damages::KnockedOut;
        const bool isLocal = p_entity.Is<Players::LocalPlayer>();
        if (p_number == NUMBER<In::Game, Episodes::InWaitingLine> && isLocal) return "UIClickedPlay";
        // The second test guards the Get below, which needs the component to be on the entity
        // still.
        if (p_number != NUMBER<In::Game, KnockedOut> || !p_entity.Has<KnockedOut>()) return {};
        if (isLocal) return "CombatKnockedOut";
        // The attacker may no longer exist, and then the knockout is not the player's own doing. A
        // minion brought down by the local player gives a mark; one brought down by somebody else
        // gives none.
        const GameEntity* attacker = m_game.Find<Indices::Id>(p_entity.Get<KnockedOut>().AttackerId);
        const bool isOwnDoing = attacker && attacker->Is<Players::LocalPlayer>();
        return isOwnDoing && p_entity.Has<Arena::Minion>() ? "CombatRobotDestruction" : "";
    }

    GameContext& m_game;
};

// The result phase alone is not enough: the player must have taken part in an exploration and be
// out of it again. Without a local player the answer is false, so the caller goes on waiting.
bool PlayerHasDoneAnExploration(GameContext& p_game) {
    const GameEntity* player = LocalPlayerOf(p_game);
    return player && EpisodeUtil::PhaseOf(p_game) == Episodes::EPhase::Result &&
           !player->Is<Episodes::InExploration>() && player->Is<Episodes::PartOfOneExploration>();
}

/// The fields for passwords on the first screens. They are searched for only when these screens are new.
class PasswordFields {
public:
    // Called every frame, so the costly search runs only when the view differs from the one last
    // searched. Whether a field is active is tested each time, because fields come and go within
    // the same screen.
    bool AreShown(Contexts& p_client) {
        const UIEntity* onboarding = p_client.uI.UniqueEntity<Users::UI::Onboarding>();
        const auto* view = onboarding ? onboarding->TryGet<Views::ViewPrefabInstance>() : nullptr;
        if (view && view->Instance != m_screen) FindOn(view->Instance);
        return std::ranges::any_of(m_fields,
                                   [](const auto& p_field) { return p_field && p_field->Owner().IsActiveInScene(); });
    }

private:
    // The screen is remembered even when it is null, and the old fields are dropped first, so that
    // fields of an earlier screen no longer count. Hidden fields are kept too, since they may be
    // shown later.
    void FindOn(const Engine::Ref<Engine::Object>& p_screen) {
        m_screen = p_screen;
        m_fields.clear();
        if (!p_screen) return;
        for (Engine::TextField* field : p_screen->FindAllBelow<Engine::TextField>(Engine::ESearch::All))
            if (field->Get().IsPassword) m_fields.emplace_back(field);
    }

    Engine::Ref<Engine::Object> m_screen;
    std::vector<Engine::Ref<Engine::TextField>> m_fields;
};

/// Nothing is filmed while a password can be typed.
Engine::Routine RecordUntilSignIn(Contexts& p_client) {
    PasswordFields passwords;
    // Starts as true because the caller has just switched the recording on. The loop ends only
    // when the user is known and the recording runs, so a pause for a password is always undone
    // before the caller continues.
    for (bool isRecording = true; !isRecording || !Local(p_client.dB);) {
        const bool mayRecord = !passwords.AreShown(p_client);
        // The exchange returns the previous state, so the service is called only on a change and
        // not in every frame.
        if (std::exchange(isRecording, mayRecord) != mayRecord) Providers::SessionRecording->SetRecording(mayRecord);
        co_await NextFrame();
    }
}

/// The client's role has this as a state, so the routines end with the role.
struct RunningProviders {
    explicit RunningProviders(Contexts& p_client)
        : Attribution(Providers::AttributionService(p_client)),
          SessionRecording(Providers::SessionRecordingService(p_client)) {}
    Engine::RunningRoutine Attribution, SessionRecording;
};

}

// These defaults let the routines call a service without testing for null.
Provided<std::shared_ptr<IAttribution>> Providers::Attribution{std::make_shared<LoggedAttribution>()};
Provided<std::shared_ptr<ISessionRecording>> Providers::SessionRecording{std::make_shared<LoggedSessionRecording>()};
Provided<std::shared_ptr<ICrashReports>> Providers::CrashReports{std::make_shared<LoggedCrashReports>()};

Engine::Routine Providers::AttributionService(Contexts& p_client) {
    JDebug::Log("Check tracking auth");
    while (!p_client.network.HasUnique<Networking::SystemInfo>()) co_await NextFrame();
    JDebug::Log("Starting attribution");
    const AsyncOperation<bool> session =
        Attribution->InitSession(p_client.network.Unique<Networking::SystemInfo>().TrackingEnabled);
    // The result may be read only after this wait. A failure ends the routine, so no identity is
    // set for a session that did not start.
    co_await session;
    if (session.HasFailed()) co_return JDebug::LogError("Failed to start attribution: " + session.ErrorMessage());
    while (!Local(p_client.dB)) co_await NextFrame();
    Attribution->SetIdentity(Local(p_client.dB)->Id);
    JDebug::Log("Succefully set identity");
}

Engine::Routine Providers::SessionRecordingService(Contexts& p_client) {
    KeyChainBool shouldRecord("SessionRecordingService.ShouldRecord", false, false);
    // Goes on for a fresh install, or when an earlier run left the flag set. The flag is set
    // before the first wait, so a game closed at any later point resumes at its next start.
    if (!AnalyticsUtil::IsFreshInstall() && !shouldRecord.Value()) co_return;
    shouldRecord.SetValue(true);
    while (!p_client.config.HasUnique<AnalyticsConfigComponent>()) co_await NextFrame();
    SessionRecording->Setup(p_client.config.Unique<AnalyticsConfigComponent>().SessionRecordingApiKey.value_or(""));
    SessionRecording->SetRecording(true);
    // A resumed recording skips this mark, as the installation was marked in an earlier run. It
    // follows SetRecording so that it falls within the recording.
    if (AnalyticsUtil::IsFreshInstall()) SessionRecording->TrackCustomEvent("AppInstall");

    // The listeners live in the routine's frame, so they end with it, also when it is stopped from
    // outside. Components added before this point get no mark.
    const MarksOfEvents marksOfEvents(p_client.analytics);
    const MarksOfGame marksOfGame(p_client.game);
    co_await RecordUntilSignIn(p_client);
    // Relies on the order of EUserPerms: users from Privileged upwards are not identified, and
    // their recording stops right after the sign-in. For others it runs on until the first result.
    if (Local(p_client.dB)->GetPerms() < Backend::UserAPI::V1::EUserPerms::Privileged) {
        SessionRecording->SetUserIdentifier(Local(p_client.dB)->Id);
        while (!PlayerHasDoneAnExploration(p_client.game)) co_await NextFrame();
    }
    SessionRecording->SetRecording(false);
    // Reached only when the recording is complete. From then on a start that is not a fresh
    // install returns at once.
    shouldRecord.SetValue(false);
}

void Providers::Start(const GameRoles& p_roles) {
    // Without a client, as on a dedicated server, Find gives null and nothing starts.
    if (Contexts* client = p_roles.Find(ETarget::Client)) client->State<RunningProviders>();
}

}

namespace Drovix::PushNotifications {

// LocalUser in the trigger keeps the records of other players from changing the tags of this
// device.
struct UserInfoTagsSetter : Analytics::OnAdded<Backend::UserAPI::V1::User, Users::LocalUser> {
    void Update(DBEntity& p_record) {
        const auto& user = p_record.Get<Backend::UserAPI::V1::User>();
        PushNotificationsService->SetTag("user_display_name", user.DisplayName);
        PushNotificationsService->SetTag("user_club", user.Faction);
    }
};

// Later explorations write the same value again, so no test for the first one is needed.
struct FirstSessionStartTagSetter : Analytics::OnAdded<Players::LocalPlayer, Episodes::InExploration> {
    void Update(GameEntity&) { PushNotificationsService->SetTag("first_session_start", "True"); }
};

struct FirstSessionEndTagSetter : Analytics::OnAdded<Players::LocalPlayer, Episodes::EpisodeResults> {
    void Update(GameEntity&) { PushNotificationsService->SetTag("first_session_end", "True"); }
};

}

SCHEDULED(PushNotifications::UserInfoTagsSetter)
SCHEDULED(PushNotifications::FirstSessionStartTagSetter)
SCHEDULED(PushNotifications::FirstSessionEndTagSetter)
