// The game's interface to the voice service. Settings take effect, and news are seen, at the next `VoiceSdk::Pump`.
// Volumes are adjustments from -50, which is silence, to 50; ten more are twice as much. Main thread only.
#pragma once
#include "presentation/audio/voice/VoiceStreams.h"

namespace Drovix::Audio::Voice {

enum class ELoginState : uint8_t { LoggedOut, LoggedIn, LoggingIn };
enum class EConnectionState : uint8_t { Disconnected, Connecting, Connected };
enum class ETransmissionMode : uint8_t { None, Single, All };

struct Participant {
    std::string UserId;
    bool SpeechDetected = false;
    bool LocalMute = false;
    int32_t LocalVolumeAdjustment = 0;
};

class ChannelSession {
public:
    ChannelSession(uint32_t p_seatId, const VoiceChatChannelInfo& p_info) : m_seat{p_seatId}, m_stream{p_info} {}

    std::string Name() const { return m_stream.Info.ChannelName.value_or(""); }
    bool IsPositional() const { return m_stream.Info.ChannelType == EChannelType::Positionnal; }
    /// The state returns to Disconnected when the service refuses the token, or when the login ends.
    EConnectionState AudioState() const { return m_state; }

    void BeginConnect(const std::string& p_token);
    void Disconnect();
    /// The rights of the last token run out soon, or don't fit any more: the player is elsewhere, or may speak now.
    bool NeedsNewToken() const;
    void Renew(const std::string& p_token);
    void Set3DPosition(Vector3 p_speaker, Vector3 p_listener, Vector3 p_forward, Vector3 p_up);
    /// Filters all voices in this channel.
    void SetFilter(EFilterType p_type, float p_hertz);

    /// The local user, the nearest other users, and all that are heard.
    std::vector<Participant> Participants;

private:
    friend class LoginSession;
    void Hear(const Voip::Roster& p_roster, const std::string& p_ownUser);
    Participant& Ensure(const std::string& p_user);

    Voip::Seat m_seat;
    Voip::Rights m_rights;
    double m_sinceToken = 0;
    StreamSettings m_stream;
    EConnectionState m_state = EConnectionState::Disconnected;
    bool m_hasChanged = false;
};

class LoginSession {
public:
    LoginSession(std::shared_ptr<VoiceStreams> p_streams, std::string p_user)
        : m_streams(std::move(p_streams)), m_user(std::move(p_user)) {}

    /// The state returns to LoggedOut when the service doesn't answer for some seconds, even after a successful login.
    ELoginState State() const { return m_state; }
    /// Throws a std::runtime_error when the text is no token.
    void BeginLogin(const std::string& p_endPoint, const std::string& p_token);
    void Logout();
    /// The server needs this in order to sign rights. It is known from the end of the login on.
    const std::string& ServiceTime() const { return m_serviceTime; }

    /// The session of a channel. It is made at the first call.
    std::shared_ptr<ChannelSession> GetChannelSession(const VoiceChatChannelInfo& p_channel);
    void DeleteChannelSession(const std::string& p_name);
    void SetTransmissionMode(ETransmissionMode p_mode, std::string p_singleChannel = {});

private:
    friend class VoiceSdk;
    void Update(VoiceStreams::Settings p_settings, double p_elapsedSeconds);
    void Hear(const VoiceStreams::News& p_news);
    void SayPresence();

    const std::shared_ptr<VoiceStreams> m_streams;
    const std::string m_user;
    ELoginState m_state = ELoginState::LoggedOut;
    std::map<std::string, std::shared_ptr<ChannelSession>> m_channels;
    ETransmissionMode m_mode = ETransmissionMode::None;
    std::string m_singleChannel;
    uint32_t m_lastSeatId = 0;
    static inline uint32_t s_counter = 0;  // for all logins, because two logins within a second have the same token
    double m_sincePresence = 0, m_sinceAnswer = 0;
    std::string m_proof;  // shows the service that this client gets its datagrams
    std::string m_serviceTime;
};

struct AudioDevices {
    bool Muted = false;
    bool IsOpen = false;     ///< the microphone hears the player
    bool IsMissing = false;  ///< it should hear the player, but there is none at present
    int32_t VolumeAdjustment = 0;
};

class VoiceSdk {
public:
    VoiceSdk() = default;
    ~VoiceSdk();
    VoiceSdk(const VoiceSdk&) = delete;
    VoiceSdk& operator=(const VoiceSdk&) = delete;

    /// Only one user can be logged in: the session of another user is logged out.
    std::shared_ptr<LoginSession> GetLoginSession(const std::string& p_user);
    void Pump(double p_elapsedSeconds);
    /// Unlike other settings, this takes effect at once: nobody may hear a player who reads that he is muted.
    void MuteInput();
    IVoiceHardware& Hardware() { return m_streams->Hardware(); }

    /// The microphone is open only while somebody is logged in and the input is not muted.
    AudioDevices InputDevices{.Muted = true}, OutputDevices;

private:
    const std::shared_ptr<VoiceStreams> m_streams = std::make_shared<VoiceStreams>();
    std::shared_ptr<LoginSession> m_login;
};

}
