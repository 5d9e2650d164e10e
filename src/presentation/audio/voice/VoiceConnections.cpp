// The client's connections to the voice service. They start, log in, and join and leave channels as the server decides.
#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/systems/Scheduled.h"
#include "data/body/Players.h"
#include "data/net/Connections.h"
#include "data/replication/Snapshots.h"
#include "data/world/Users.h"
#include "engine/Loop.h"
#include "engine/Routine.h"
#include "engine/input/Input.h"
#include "net/transport/NetworkManager.h"
#include "presentation/audio/voice/TokenRequest.h"
#include "presentation/audio/voice/VoiceSystem.h"

namespace Drovix::Audio::Voice {

using Networking::NetworkHolder;

/// After each failure, the pause before the next try is twice as long.
class Backoff {
public:
    bool IsDue() const { return Engine::GameTime() >= m_due; }
    bool HasFailed() const { return m_pause > 0; }
    void Fail() {
        // The pauses are 1, 2, 4, 8, 16 and 32 seconds, then 60: doubling 0 gives 0, which is
        // raised to 1, and 64 is cut.
        m_pause = std::clamp(2 * m_pause, 1.0, 60.0);
        m_due = Engine::GameTime() + m_pause;
    }

private:
    double m_pause = 0, m_due = 0;
};

/// State of a client's role.
struct VoiceChannelOperations {
    // Set while Connect runs. The initializer then puts off its teardown, the disconnector rests,
    // and no second connection starts.
    bool AreBusy = false;
};

/// While it lives, no other channel operation of the client starts.
class VoiceChannelOperation {
public:
    static constexpr double PATIENCE_SECONDS = 10;
    // It doesn't look whether another operation is running, so the caller must check AreBusy
    // first. As a local of Connect, it keeps the flag set over each wait and clears it on every
    // way out.
    explicit VoiceChannelOperation(Contexts& p_client) : m_operations(p_client.State<VoiceChannelOperations>()) {
        m_operations.AreBusy = true;
    }
    ~VoiceChannelOperation() { m_operations.AreBusy = false; }

private:
    VoiceChannelOperations& m_operations;
};

struct VoiceClientInitializer : AVoiceSystem {
    static constexpr double RESTART_SECONDS = 2;

    void Execute() {
        // When a world has no channels, it has no voice service.
        const bool shouldRun = Network().Is<VoiceEnabled>() && Engine::GameTime() >= m_lastStop + RESTART_SECONDS &&
                               IsConnected() && !Game().GetGroup(AllOf<VoiceChatChannelInfo>()).empty();
        if (shouldRun && !Sdk()) {
            JDebug::Log("Initialize Voice");
            Network().SetUnique<VoiceClient>({std::make_shared<VoiceSdk>()});
        } else if (!shouldRun && Sdk() && !Role().State<VoiceChannelOperations>().AreBusy) {
            // A pending Connect still works with a session of this client, so the teardown waits
            // for a later tick. The pause before the next start counts from here.
            JDebug::Log("Uninitialize Voice");
            TearDown();
            m_lastStop = Engine::GameTime();
        }
    }
    // The channels go first, because they hold sessions of the client that is destroyed after
    // them. Each round takes the first channel anew, since destroying one changes the group.
    void TearDown() {
        while (!Channels().empty()) Network().Destroy(*Channels().begin());
        if (Sdk()) Network().DestroyUnique<VoiceClient>();
    }

private:
    bool IsConnected() const {
        for (const NetworkEntity& holder : Network().GetGroup(AllOf<NetworkHolder>().NoneOf<Destroyed>()))
            if (const auto& manager = holder.Get<NetworkHolder>().NetworkManager;
                manager && manager->IsClient() && manager->IsConnected())
                return true;
        return false;
    }

    double m_lastStop = 0;
};

struct VoiceLoginSystem : AVoiceSystem {
    static constexpr double PATIENCE = 10;  // seconds for the token

    void Execute() {
        const std::string user = LocalUserId();
        // A login in progress belongs to the client that is gone. This comes before the returns
        // below, so it also happens when there is no snapshot.
        if (!Sdk()) m_routine.Stop();
        // Before the first snapshot of a new server, the player of the last server still exists, and the new server
        // doesn't know it.
        if (!Game().HasUnique<Networking::Snapshots::LastSnapshotAppliedTick>()) return;
        const auto* config = Config().TryUnique<VoiceConfigComponent>();
        if (!Sdk() || !Engine::Input::HasFocus() || !config || user.empty()) return;
        // Another user may have signed in while the client was busy with a channel.
        const bool isIn = Login() && Login()->State() != ELoginState::LoggedOut &&
                          Network().Unique<VoiceSession>().AccountId.Name == user;
        if (m_routine.IsRunning() || !m_backoff.IsDue() || isIn) return;
        Network().UniqueEntity<VoiceClient>()->Replace<VoiceSession>(
            {{config->Issuer, user, config->Domain}, Sdk()->GetLoginSession(user)});
        JDebug::Log("Start Voice Login");
        m_routine.Start(LogIn(Network().Unique<VoiceSession>(), config->EndPoint));
    }

private:
    // The parameters are values because the routine runs on over many frames, in which the session
    // and the config of the caller may be replaced. A missing token and a failed login both throw,
    // so that the message and the pause are handled in one place.
    Engine::Routine LogIn(VoiceSession p_session, Text p_endPoint) {
        TokenRequest request(Role(), p_session.AccountId.Name);
        const double limit = Engine::GameTime() + PATIENCE;
        while (!request.Poll() && Engine::GameTime() < limit) co_await Engine::NextFrame();
        try {
            // Gives the answer that ended the wait, or null when the time ran out. An answer
            // without a token is a refusal and ends the same way.
            const auto* answer = request.Poll();
            if (!answer || !answer->Token) throw std::runtime_error("the server gives no token");
            const std::string endPoint(View(IsEmpty(p_endPoint) ? answer->EndPoint : p_endPoint));
            p_session.Session->BeginLogin(endPoint, *answer->Token);
            while (p_session.Session->State() == ELoginState::LoggingIn) co_await Engine::NextFrame();
            if (p_session.Session->State() != ELoginState::LoggedIn)
                throw std::runtime_error("no answer from " + endPoint);
            m_backoff = {};
            m_isTold = false;
        } catch (const std::runtime_error& error) {
            JDebug::LogError(std::string("Voice Login Error: ") + error.what());
            // Without this message, the player would go on speaking although nobody can hear it. Where UDP is blocked,
            // a player who only listens must also learn why everybody is silent.
            const bool isBlocked = IsUdpBlocked(Role()), isAway = isBlocked || m_backoff.HasFailed();
            if (isAway && !std::exchange(m_isTold, true) && (isBlocked || !Network().Is<LocalPlayerMuted>()))
                TellThatVoiceIsAway(Role());
            // Comes after the test of HasFailed, so that one failure alone stays quiet unless UDP
            // is blocked: otherwise the message comes at the second in a row at the earliest.
            m_backoff.Fail();
        }
    }

    Engine::RunningRoutine m_routine;
    Backoff m_backoff;
    bool m_isTold = false;
};

/// Leaving a channel needs no answer from the service, so it ends at once.
struct VoiceChannelDisconnector : AVoiceSystem {
    static constexpr auto Whom = AllOf<VoiceChannel>();
    bool IsReady() const { return Login() && !Role().State<VoiceChannelOperations>().AreBusy; }
    void Update(NetworkEntity& p_channel) {
        const ChannelSession& session = SessionOf(p_channel);
        // A copy, because the last log line needs the name after the session and its entity are
        // gone.
        const std::string name = session.Name();
        // A wanted channel that has lost its sound is left as well. With its entity gone, the
        // connector can join it anew.
        if (IsWanted(name) && session.AudioState() == EConnectionState::Connected) return;
        JDebug::Log("Start disconnecting from " + name);
        Login()->DeleteChannelSession(name);
        Network().Destroy(p_channel);
        JDebug::Log("End disconnecting from " + name);
    }
};

struct VoiceChannelConnector : AVoiceSystem {
    static constexpr auto Whom = AllOf<VoiceChatChannelInfo, VoiceChatEnabled>();
    bool IsReady() const { return Login() && Login()->State() == ELoginState::LoggedIn; }
    void Update(GameEntity& p_channel) {
        const VoiceChatChannelInfo& info = p_channel.Get<VoiceChatChannelInfo>();
        if (Role().State<VoiceChannelOperations>().AreBusy || !info.ChannelName || ChannelNamed(*info.ChannelName))
            return;
        if (!m_backoffs[*info.ChannelName].IsDue()) return;
        if (info.ChannelType != EChannelType::Positionnal && info.ChannelType != EChannelType::NonPositionnal) return;
        m_routine.Start(Connect(Network().Unique<VoiceSession>(), info));
    }

private:
    Engine::Routine Connect(VoiceSession p_login, VoiceChatChannelInfo p_info) {
        const VoiceChannelOperation busy(Role());
        const std::string name = *p_info.ChannelName;
        JDebug::Log("Start connecting to " + name);
        const std::shared_ptr<ChannelSession> session = p_login.Session->GetChannelSession(p_info);
        TokenRequest request(Role(), p_login.AccountId.Name, p_info.ChannelName, p_login.Session->ServiceTime());
        // One limit for the token and the connection together: if the token takes 4 seconds, 6 are
        // left to connect.
        const double limit = Engine::GameTime() + VoiceChannelOperation::PATIENCE_SECONDS;
        const auto isLate = [limit] { return Engine::GameTime() >= limit; };
        while (!request.Poll() && !isLate()) co_await Engine::NextFrame();
        if (const auto* answer = request.Poll(); answer && answer->Token) session->BeginConnect(*answer->Token);
        while (session->AudioState() == EConnectionState::Connecting && !isLate()) co_await Engine::NextFrame();

        if (session->AudioState() == EConnectionState::Connected) {
            // The entity is made only now, so the systems that go through the channels don't meet
            // one that is half connected.
            NetworkEntity& channel = Network().CreateEntity();
            channel.Add<VoiceChannel>({name, session});
            channel.Set<VoiceChannelAudioConnected>(true);
            JDebug::Log("End connecting to " + name);
            // One success ends the pauses of all channels, so those refused before may be tried
            // again at once.
            m_backoffs.clear();
            co_return;
        }
        p_login.Session->DeleteChannelSession(name);
        Backoff& backoff = m_backoffs[name];
        const std::string text = "Failed to connect to " + name + ": ";
        // A single refusal is no warning: a player who has just left the channel's place may be refused before the
        // client knows the reason.
        if (isLate())
            JDebug::LogError(text + "Timeout");
        else if (backoff.HasFailed())
            JDebug::LogWarning(text + "Refused");
        else
            JDebug::Log(text + "Refused");
        // Comes after the log above, which asks for earlier failures: the first refusal is a plain
        // line, the second in a row a warning.
        backoff.Fail();
    }

    Engine::RunningRoutine m_routine;
    /// By channel: the server may refuse one that the player has just left, and the next one must not wait for that.
    std::map<std::string, Backoff> m_backoffs;
};

/// The rights that the server signs last a minute, and count only near one place. So the client asks for new ones in
/// time.
struct VoiceRightsRenewer : AVoiceSystem {
    static constexpr double SECONDS_TO_NEXT = 0.2, SECONDS_AFTER_REFUSAL = 2;
    static constexpr auto Whom = AllOf<VoiceChannel>();

    void UpdateAll(NetworkEntities p_channels) {
        // Forgets channels that were left, along with their open requests. A late answer then
        // reaches nobody, and a channel joined again starts without a pause.
        std::erase_if(m_renewals, [this](const auto& p_one) { return !ChannelNamed(p_one.first); });
        for (const NetworkEntity* channel : p_channels) Renew(SessionOf(*channel));
    }

private:
    struct Renewal {
        std::unique_ptr<TokenRequest> Request;
        double NextAt = 0;
    };

    // Runs in steps over many ticks. Without a request, it waits for NextAt and for the session's
    // need, then makes one; with a request, it polls until the answer comes, which also repeats
    // lost inputs. A token goes to the session, and both a token and a refusal set the next time.
    void Renew(ChannelSession& p_session) {
        auto& [request, nextAt] = m_renewals[p_session.Name()];
        if (!request && (Engine::GameTime() < nextAt || !p_session.NeedsNewToken())) return;
        if (!request)
            request = std::make_unique<TokenRequest>(Role(), LocalUserId(), p_session.Name(), Login()->ServiceTime());
        const Inputs::VoiceTokenAnswer* answer = request->Poll();
        if (!answer) return;
        if (answer->Token) p_session.Renew(*answer->Token);
        nextAt = Engine::GameTime() + (answer->Token ? SECONDS_TO_NEXT : SECONDS_AFTER_REFUSAL);
        // Must come last, because answer points into the request. Without it, Poll would return
        // the same old answer in every later tick.
        request.reset();
    }

    std::map<std::string, Renewal> m_renewals;  // by channel
};

struct VoiceChatEnabledUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<VoiceChatChannelInfo>();
    bool IsReady() const { return Game().Is<Players::LocalPlayer>(); }
    // VoiceChatEnabled says two things: its presence means that the local player is a member of
    // the channel, and its value whether the player also transmits there. The connector joins only
    // channels that have it.
    void Update(GameEntity& p_channel) {
        const uint32_t player = LocalPlayerOf(Game())->Get<Id>().Value;
        const GameEntity* membership = Game().Find<Indices::VoiceChatMember>({player, p_channel.Get<Id>().Value});
        if (membership)
            p_channel.ReplaceIfDifferent<VoiceChatEnabled>({membership->Get<VoiceChatMember>().IsTransmitting});
        else
            p_channel.TryRemove<VoiceChatEnabled>();
    }
};

struct VoiceRunner : AVoiceSystem {
    void Execute() {
        // Counts on while there is no client, so the first Pump of a new one gets only the time
        // since the last tick, not the whole break.
        const double elapsed = Engine::GameTime() - std::exchange(m_last, Engine::GameTime());
        try {
            if (Sdk()) Sdk()->Pump(elapsed);
        } catch (const std::exception& error) {
            JDebug::LogError(std::string("Voice Exception: ") + error.what());
        }
    }

private:
    double m_last = 0;
};

struct VoiceChannelsTransmissionUpdater : AVoiceSystem {
    void Execute() {
        using enum ETransmissionMode;
        if (!Login()) return;
        std::vector<std::string> names;
        for (const GameEntity& channel : Game().GetGroup(AllOf<VoiceChatChannelInfo, VoiceChatEnabled>())) {
            const std::string name(View(channel.Get<VoiceChatChannelInfo>().ChannelName));
            // A channel that isn't joined yet is left out, so the mode changes once the connector
            // is done with it.
            if (channel.Get<VoiceChatEnabled>().IsTransmitting && ChannelNamed(name)) names.push_back(name);
        }
        // No name gives None, one gives Single with that name, and two or more give All.
        if (names.size() == 1)
            Login()->SetTransmissionMode(Single, names.front());
        else
            Login()->SetTransmissionMode(names.empty() ? None : All);
    }
};

}

SCHEDULED(Audio::Voice::VoiceClientInitializer)
SCHEDULED(Audio::Voice::VoiceLoginSystem)
SCHEDULED(Audio::Voice::VoiceChannelDisconnector)
SCHEDULED(Audio::Voice::VoiceChannelConnector)
SCHEDULED(Audio::Voice::VoiceRightsRenewer)
SCHEDULED(Audio::Voice::VoiceChatEnabledUpdater)
SCHEDULED(Audio::Voice::VoiceRunner)
SCHEDULED(Audio::Voice::VoiceChannelsTransmissionUpdater)
