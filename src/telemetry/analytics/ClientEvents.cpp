// The events that a client reports about its own user, who may not have signed in yet.
#include <charconv>

#include "backend/calls/Endpoints.h"
#include "backend/users/UserDBUtil.h"
#include "core/base/CLIOptions.h"
#include "core/base/JDebug.h"
#include "core/components/NetworkComponents.h"
#include "core/device/KeyStore.h"
#include "core/device/Permissions.h"
#include "core/life/TimeHelpers.h"
#include "core/views/Listed.h"
#include "data/audio/Sounds.h"
#include "data/audio/Voice.h"
#include "data/cinematics/Cinematics.h"
#include "data/cinematics/Graphics.h"
#include "data/meta/CardInputs.h"
#include "data/meta/Cards.h"
#include "data/meta/CardsUI.h"
#include "data/meta/Leveling.h"
#include "data/telemetry/Analytics.h"
#include "data/telemetry/Reports.h"
#include "data/world/Episodes.h"
#include "engine/Clock.h"
#include "gameplay/world/sharing/WorldClock.h"
#include "presentation/account/onboarding/OnboardingStep.h"
#include "telemetry/analytics/Creators.h"

namespace Drovix::Analytics::Events {

using Audio::Voice::Inputs::VoiceLocalMute;
using Leveling::PlayerExperience;
using Players::LocalPlayer;

namespace {

// The order decides when several states hold at once. Onboarding comes first because it can run
// before there is a player, and a cinematic during exploration counts as "Cinematic".
const char* GetPlayerContext(Contexts& p_client) {
    if (p_client.uI.HasUnique<Users::UI::Onboarding>()) return "Onboarding";
    const GameEntity* player = LocalPlayerOf(p_client.game);
    if (!player) return "Loading";
    if (player->Has<Cinematics::CinematicRef>()) return "Cinematic";
    if (player->Is<Episodes::InExploration>()) return "Exploration";
    return player->Is<Episodes::InHQ>() ? "HQ" : "Other";
}

// True on ticks 9000, 18000 and so on. Tick 0 is a multiple too, so it is excluded by hand. When a
// caller lacks its data on such a tick, that sample is lost until the next multiple.
bool IsTimeForSample(GameContext& p_game) {
    constexpr uint32_t FREQUENCY = 9000;
    const auto* tick = p_game.TryUnique<Times::LocalTick>();
    return tick && tick->Current != 0 && tick->Current % FREQUENCY == 0 && !CLIOptions::IsBot();
}

// Null when the card isn't known on this client, or its entity has no Card yet.
const Cards::Card* CardOf(Contexts& p_client, const Text& p_instanceId) {
    const CardsEntity* card = p_client.cards.Find<Indices::CardOwnerInstanceId>(View(p_instanceId));
    return card ? card->TryGet<Cards::Card>() : nullptr;
}

// Shared by two creators: the start of the second session sets it, and the end of the second
// session is reported only if it is set.
constexpr const char* SECOND_SESSION = "Analytics.SecondSessionStart";

/// True when this device gets this key for the first time.
bool IsFirst(const char* p_key) {
    // Asking also marks the key as used, so call this last in a condition, once all else is
    // certain. Otherwise the one chance to report is spent without an event.
    KeyChainBool wasSent(p_key, false, false);
    if (wasSent.Value()) return false;
    wasSent.SetValue(true);
    return true;
}

// False for everybody while no local user is known.
bool IsLocalUser(Contexts& p_client, const Text& p_userId) {
    const auto* user = DB::UserDBUtil::Local(p_client.dB);
    return user && p_userId == user->Id;
}

}

// On a fresh installation both events are reported, the install first.
struct AppOpenEventCreator : DrovSystem {
    void Initialize() {
        if (AnalyticsUtil::IsFreshInstall()) Report<AppInstallEvent>(Role());
        Report<AppOpenEvent>(Role());
    }
};

struct DebugMemoryEventCreator : DrovSystem {
    void Execute() {
        const auto* memory = Game().TryUnique<Reporting::MemoryInfo>();
        // Without MemoryInfo there is nothing to sample, so the event is skipped rather than sent
        // with zeros.
        if (!IsTimeForSample(Game()) || !memory) return;
        // The names bind to the fields of MemoryInfo by position, so a change of their order there
        // changes the meaning here without an error.
        const auto [heap, used, allocated, reserved] = *memory;
        Report<DebugMemoryEvent>(
            Role(), {static_cast<int32_t>(heap), static_cast<int32_t>(used), static_cast<int32_t>(allocated),
                     static_cast<int32_t>(reserved), GetPlayerContext(Role())});
    }
};

struct DebugPerformanceEventCreator : DrovSystem {
    void Execute() {
        using Networking::Time::PredictionDuration;
        const auto* pace = Game().TryUnique<FramerateInfo>();
        const auto* ahead = Game().TryUnique<PredictionDuration>();
        // All sources must be there, and the traffic below too; a partial sample is never
        // reported.
        if (!IsTimeForSample(Game()) || !pace || !ahead) return;
        const std::optional<AnalyticsUtil::Traffic> traffic = AnalyticsUtil::RecentTraffic(Role());
        if (!traffic) return;
        Report<DebugPerformanceEvent>(
            Role(), {static_cast<int32_t>(pace->TickRate), ahead->Value, static_cast<int32_t>(traffic->Received),
                     static_cast<int32_t>(traffic->Sent), TextOf(Native::ThermalStateForIOS::CurrentState()),
                     GetPlayerContext(Role())});
    }
};

/// A player counts only when the game is started on exactly that day.
struct RetentionEventsCreator final : DelayedInitSystem {
    // Setup uses the local user without a check, so it has to wait until there is one.
    bool IsReady() override { return DB::UserDBUtil::Local(DB()); }
    void Setup() override {
        using namespace std::chrono;
        const system_clock::time_point now{seconds(Worlds::ClockAPI::GetTimestamp())};
        // Counts calendar days in UTC, not spans of 24 hours: created at 23:00 and started at
        // 01:00 gives day 1. A user without CreatedAt gets day 0.
        const auto day = (floor<days>(now) - floor<days>(DB::UserDBUtil::Local(DB())->CreatedAt.value_or(now))).count();
        KeyChainString entry("Analytics.RetentionEvents");
        const std::string text = entry.Value().value_or("0");
        int32_t handled = 0;
        // The whole text must be a number. For "3x" the parse stops before the end, which is
        // logged, and nothing is reported or stored.
        const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), handled);
        if (error != std::errc() || end != text.data() + text.size()) return JDebug::LogError("Couldn't parse " + text);
        // The entry holds the last day handled, 0 at first, so the day of creation and a second
        // start on the same day report nothing.
        if (handled >= day) return;
        // Stored on days without an event as well. Starts on days 1, 1, 5 and 7 report day 1 once,
        // nothing on day 5, and then day 7.
        entry.SetValue(std::to_string(day));
        if (day == 1) Report<RetentionD1Event>(Role());
        if (day == 3) Report<RetentionD3Event>(Role());
        if (day == 7) Report<RetentionD7Event>(Role());
        if (day == 30) Report<RetentionD30Event>(Role());
    }
};

/// A player who comes back to a match after a lost connection is still in the same session. Between two sessions, every
/// player is in the hub.
struct AdventureFirstSessionsStartEventCreator : Creator<> {
    // Looks for the change from the hub to exploration. m_isTold lets one visit to a match be
    // handled once, and only the hub resets it; a missing player or any other state leaves both
    // flags as they are.
    void Execute() {
        const GameEntity* player = LocalPlayerOf(Game());
        if (!player) return;
        if (!player->Is<Episodes::InExploration>()) {
            if (player->Is<Episodes::InHQ>()) m_wasInHub = true, m_isTold = false;
            return;
        }
        if (std::exchange(m_isTold, true)) return;
        if (IsFirst("Analytics.FirstSessionStart")) return Report<AdventureFirstSessionStartEvent>(Role());
        // m_wasInHub tells a new session from a return. When the app restarts in the middle of the
        // first session, the player lands in the match without seeing the hub, and this must not
        // count as the second.
        if (m_wasInHub && IsFirst(SECOND_SESSION)) Report<AdventureSecondSessionStartEvent>(Role());
    }

private:
    bool m_wasInHub = false, m_isTold = false;
};

// The results mark the end of a session. The first ones on this device end the first session,
// whatever the start has reported.
struct AdventureFirstSessionsEndEventCreator : OnAdded<LocalPlayer, Episodes::EpisodeResults> {
    void Update(GameEntity&) {
        if (IsFirst("Analytics.FirstSessionEnd")) return Report<AdventureFirstSessionEndEvent>(Role());
        // Only reads the key, without setting it, so the start can still be reported later.
        // Without this check, an end could be reported for a session that never had a start.
        const bool hasBegun = KeyChainBool(SECOND_SESSION, false, false).Value();
        if (hasBegun && IsFirst("Analytics.SecondSessionEnd")) Report<AdventureSecondSessionEndEvent>(Role());
    }
};

// Reports that the card menu was opened during a session, and each card that was on offer.
struct AdventureMidsessionDrawLevelEventCreator : OnCommand<Cards::UI::Inputs::OpenCardSelectionMenu, false> {
    void Handle(const Cards::UI::Inputs::OpenCardSelectionMenu&, const Command&) override {
        const uint32_t now = TimeHelpers::RunTicks(Role());
        const GameEntity* player = LocalPlayerOf(Game());
        // Several commands in one tick count as one. The tick is stored even when a later check
        // fails. m_toldAt is empty at first, so tick 0 isn't mistaken for a repeat.
        if (std::exchange(m_toldAt, now) == now || !player || !player->Has<PlayerExperience>() || !TimeInSession())
            return;
        const int32_t level = player->Get<PlayerExperience>().Level;
        Report<AdventureMidsessionDrawLevelEvent>(Role(), {level, *TimeInSession()});
        // Without a LevelUp no cards were drawn, and the opening alone is reported. Drawn cards
        // that this client doesn't know are left out.
        if (!player->Has<Leveling::LevelUp>()) return;
        for (const Cards::CardInstance& drawn : player->Get<Leveling::LevelUp>().CardsDrawn)
            if (const Cards::Card* card = CardOf(Role(), drawn.InstanceId))
                Report<CardsDrawnEvent>(Role(), {card->Name, TextOf(card->Rarity), level, *TimeInSession()});
    }

private:
    std::optional<uint32_t> m_toldAt;
};

struct CardsEquippedEventCreator : OnAdded<LocalPlayer, Cards::CardsEquipped> {
    // Reports a change of the equipped cards, but only the last card of the list. An empty list
    // reports nothing, yet it is remembered, so equipping the same cards after it counts as a
    // change.
    void Update(GameEntity& p_player) {
        const std::vector<Cards::EquippedCard>& cards = p_player.Get<Cards::CardsEquipped>().Cards;
        // A replay adds the same cards again.
        if (std::exchange(m_told, cards) == cards || cards.empty()) return;
        const Cards::Card* card = CardOf(Role(), cards.back().InstanceId);
        if (!card || !p_player.Has<PlayerExperience>() || !TimeInSession()) return;
        Report<CardsEquippedEvent>(Role(), {card->Name, TextOf(card->Rarity), p_player.Get<PlayerExperience>().Level,
                                            *TimeInSession(), cards.back().IsUpgrade});
    }

private:
    std::vector<Cards::EquippedCard> m_told;
};

// The command carries only a template ID, so name, rarity and price come from the list of
// templates. Without the list, or for an ID that isn't in it, nothing is reported.
struct CardsPurchasedEventCreator : OnCommand<Cards::Inputs::CardAcquired, false> {
    void Handle(const Cards::Inputs::CardAcquired& p_card, const Command&) override {
        const auto* known = DB().TryUnique<DB::Cards::CardTemplatesList>();
        if (!known) return;
        const auto found = known->CardTemplates.find(p_card.TemplateId.value_or(""));
        if (found == known->CardTemplates.end()) return;
        const auto& card = found->second;
        // The rarity is stored as a plain value; the cast gives it the same text as in the other
        // card events.
        Report<CardsPurchasedEvent>(Role(),
                                    {card.Name, TextOf(static_cast<Cards::ECardRarity>(card.Rarity)), card.Price});
    }
};

// These two run before the voice chat carries out the command, because they compare it with the old state.
struct SocialMuteUnmuteOtherPlayerEventCreator : OnCommand<VoiceLocalMute, false, true> {
    // Handles mutes of other participants, while UIMuteUnmuteMicEventCreator takes those of the
    // local user, so one command never leads to both kinds of event.
    void Handle(const VoiceLocalMute& p_mute, const Command&) override {
        const GameEntity* other = Game().Find<Indices::VoiceParticipantByUser>(View(p_mute.UserId));
        if (!other || IsLocalUser(Role(), p_mute.UserId)) return;
        // The participant still has the old state here. If it equals the wanted one, nothing
        // changes and nothing is reported.
        if (other->Get<Audio::Voice::VoiceChatParticipant>().IsLocalMuted == p_mute.Value) return;
        p_mute.Value ? Report<SocialMuteotherplayerEvent>(Role(), {p_mute.UserId})
                     : Report<SocialUnmuteotherplayerEvent>(Role(), {p_mute.UserId});
    }
};

struct UIMuteUnmuteMicEventCreator : OnCommand<VoiceLocalMute, false, true> {
    void Handle(const VoiceLocalMute& p_mute, const Command&) override {
        // Without a voice client there is no microphone to mute, so the command has no effect
        // worth reporting.
        if (!IsLocalUser(Role(), p_mute.UserId) || !Network().HasUnique<Audio::Voice::VoiceClient>()) return;
        if (Network().Is<Audio::Voice::LocalPlayerMuted>() == p_mute.Value) return;
        p_mute.Value ? Report<UIMuteMicEvent>(Role()) : Report<UIUnmuteMicEvent>(Role());
    }
};

/// A choice from before the start is not reported. The server hears of the choice again and again, because
/// each server makes a new player.
struct UIMuteUnmuteWalkieTalkieEventCreator : OnAdded<Audio::AudioSettingsComponent> {
    void Update(GameEntity& p_settings) {
        // The setting says that the walkie-talkie is on, the events say that it is muted, hence
        // the negation.
        const bool isMuted = !p_settings.Get<Audio::AudioSettingsComponent>().WalkieTalkieActivated;
        // On the first call m_wasMuted is empty, and value_or makes old and new equal, so nothing
        // is sent. The exchange comes before the check of the session, so a change outside a
        // session is remembered and not reported later.
        if (std::exchange(m_wasMuted, isMuted).value_or(isMuted) == isMuted || !TimeInSession()) return;
        isMuted ? Report<UIMutedWalkieTalkieEvent>(Role(), {*TimeInSession()})
                : Report<UIUnmutedWalkieTalkieEvent>(Role(), {*TimeInSession()});
    }

private:
    std::optional<bool> m_wasMuted;
};

/// The first quality is not reported, nor the better avatars during a cinematic.
struct UIQualityEventCreator : OnAdded<Rendering::GraphicSettings> {
    void Update(GameEntity& p_settings) {
        const auto& settings = p_settings.Get<Rendering::GraphicSettings>();
        // The component is added again for any change of the settings, but only a different
        // Quality passes. As above, value_or silences the first call.
        if (std::exchange(m_quality, settings.Quality).value_or(settings.Quality) == settings.Quality) return;
        Report<UIQualityEvent>(Role(), {Translate(settings.QualityTerm)});
    }

private:
    std::optional<Rendering::EGraphicQuality> m_quality;
};

}

// Parts of the first start's screens and cinematics.
namespace Drovix::Analytics {

using namespace Events;
using Users::UI::OnboardingStep;

/// Reports from the client that shows the object.
template <class TEvent>
static void ReportFrom(const Engine::Object& p_object, TEvent p_event = {}) {
    // An object that no role shows reports nothing.
    if (Contexts* client = Views::RoleBehind(p_object)) Report(*client, std::move(p_event));
}

// Every click reports, also when the sign-in that follows fails. The event is copied into the
// handler, but the screen is held by reference, so it must live as long as its button can be
// clicked.
template <class TEvent>
static void ReportClicks(Engine::Object& p_screen, const char* p_button, TEvent p_event = {}) {
    Engine::PartOf<Drovix::UI::DrovButtonBase>(p_screen, p_button).OnClick.Always([&p_screen, p_event] {
        ReportFrom(p_screen, p_event);
    });
}

// A component on the screen of an onboarding step, which is told when that step ends.
struct AStepListener : Engine::Component, Users::UI::IOnboardingStepEnded {};

// For steps whose end is all there is to report; TEvent needs no values.
template <class TEvent>
struct WhenStepEnds : AStepListener {
    void OnboardingStepEnded(OnboardingStep&) override { ReportFrom<TEvent>(Owner()); }
};
struct FTUECodeOfConductEventCreator final : WhenStepEnds<FTUECodeOfConductEvent> {};
struct FTUEDiscordSigninEventCreator final : WhenStepEnds<FTUEDiscordSigninEvent> {};

struct FTUEAuthEventsCreator final : AStepListener {
    void OnStart() override {
        // The names must match the buttons in the screen. The last value says which way of signing
        // in was tried.
        ReportClicks<FTUETrySignInEvent>(Owner(), "Apple", {"Apple"});
        ReportClicks<FTUETrySignInEvent>(Owner(), "Google", {"Google"});
        ReportClicks<FTUETrySignInEvent>(Owner(), "SignIn", {"Password"});
    }
    void OnboardingStepEnded(OnboardingStep& p_step) override {
        // The pointer form of the cast gives null for a step that isn't a sign-in, and the step is
        // then ignored. Signing in to an existing account reports nothing.
        const auto* signIn = dynamic_cast<Users::UI::IAuthStep*>(&p_step);
        if (signIn && signIn->NewAccount) ReportFrom<FTUEAccountCreationEvent>(Owner());
    }
};

struct FTUEApprovalsEventCreator final : AStepListener {
    void OnboardingStepEnded(OnboardingStep& p_step) override {
        // The cast to a reference throws for any other kind of step, so this component belongs
        // only on the screen that asks for approvals.
        ReportFrom<FTUEApprovalsEvent>(
            Owner(), {.Notifications = dynamic_cast<Users::UI::IOnboardingApprovalStep&>(p_step).IsNotifAuthorized});
    }
};

struct FTUEClubPickingEventCreator final : AStepListener {
    void OnboardingStepEnded(OnboardingStep& p_step) override {
        // Here too the cast throws for a different step, so place it only on the screen where the
        // club is picked.
        ReportFrom<FTUEClubPickingEvent>(Owner(),
                                         {dynamic_cast<Users::UI::IOnboardingServerPickingStep&>(p_step).FactionName});
    }
};

struct FTUESelectRegionEventCreator final : AStepListener {
    void OnboardingStepEnded(OnboardingStep&) override {
        ReportFrom<FTUESelectRegionEvent>(Owner(), {DB::DBUtil::PreferedRegion()});
        // The region is reported twice: as an event, and as a property on an entity of its own.
        ReportFrom<Properties::NetworkServerRegionProperty>(Owner(), {DB::DBUtil::PreferedRegion()});
    }
};

// Reports that a cinematic was shown, and when its object goes, possibly that the first start is
// over.
template <class TEvent>
struct ACinematicEventCreator : Engine::Component {
    void OnStart() override {
        m_client = Views::RoleBehind(Owner());  // at the end, nobody shows the sequence any more
        // After a lost connection, the player sees the same cinematic again.
        if (m_client && !std::exchange(m_client->State<Told>().IsTold, true)) Report<TEvent>(*m_client);
    }
    // Uses the role kept by OnStart, which must still exist. Told plays no part here: a cinematic
    // that is shown again can still report the end.
    void OnDestroy() override {
        if (m_client && IsEndOfFirstStart(*m_client))
            Report<FTUEEndOfFTUEEvent>(*m_client, {static_cast<float>(Engine::SecondsSinceStart())});
    }
    // By default, the end of the cinematic is the end of the first start. Override it where the
    // object can also vanish earlier.
    virtual bool IsEndOfFirstStart(Contexts&) const { return true; }

private:
    // Nested in the template, so each TEvent has a type, and thus a flag, of its own in the role's
    // state. It outlasts the component, which is new each time the cinematic is shown.
    struct Told {
        bool IsTold = false;
    };
    Contexts* m_client = nullptr;
};

struct FTUECinematic1EventCreator final : ACinematicEventCreator<FTUECinematic1Event> {
    /// Without a player, the connection was lost, and the cinematic isn't over.
    bool IsEndOfFirstStart(Contexts& p_client) const override {
        // A player who still has the CinematicRef hasn't finished either, so both checks are
        // needed before the first start counts as over.
        const GameEntity* player = LocalPlayerOf(p_client.game);
        return player && !player->Has<Cinematics::CinematicRef>();
    }
};
// Keeps the default, so its end counts even when there is no player.
struct FTUECinematic2EventCreator final : ACinematicEventCreator<FTUECinematic2Event> {};

struct DiscordEventCreator final : Engine::Component {
    void OnStart() override { ReportClicks<UIDiscordEvent>(Owner(), "Discord"); }
};

}

SCHEDULED(Analytics::Events::AppOpenEventCreator)
SCHEDULED(Analytics::Events::DebugMemoryEventCreator)
SCHEDULED(Analytics::Events::DebugPerformanceEventCreator)
SCHEDULED(Analytics::Events::RetentionEventsCreator)
SCHEDULED(Analytics::Events::AdventureFirstSessionsStartEventCreator)
SCHEDULED(Analytics::Events::AdventureFirstSessionsEndEventCreator)
SCHEDULED(Analytics::Events::AdventureMidsessionDrawLevelEventCreator)
SCHEDULED(Analytics::Events::CardsEquippedEventCreator)
SCHEDULED(Analytics::Events::CardsPurchasedEventCreator)
SCHEDULED(Analytics::Events::SocialMuteUnmuteOtherPlayerEventCreator)
SCHEDULED(Analytics::Events::UIMuteUnmuteMicEventCreator)
SCHEDULED(Analytics::Events::UIMuteUnmuteWalkieTalkieEventCreator)
SCHEDULED(Analytics::Events::UIQualityEventCreator)
LISTED(Analytics::FTUECodeOfConductEventCreator)
LISTED(Analytics::FTUEDiscordSigninEventCreator)
LISTED(Analytics::FTUEAuthEventsCreator)
LISTED(Analytics::FTUEApprovalsEventCreator)
LISTED(Analytics::FTUEClubPickingEventCreator)
LISTED(Analytics::FTUESelectRegionEventCreator)
LISTED(Analytics::FTUECinematic1EventCreator)
LISTED(Analytics::FTUECinematic2EventCreator)
LISTED(Analytics::DiscordEventCreator)
