/*
 * Keeps the state of the login and its channels, and trades it with VoiceStreams at each Pump.
 * Pump sets the microphone and calls LoginSession::Update, which hands over gains and stream
 * settings, takes in the news and sends a presence when something has changed or half a second is
 * over. Rosters in the news move the login and the channels from connecting to connected, or end a
 * channel. BeginLogin must come before any of this has an effect on the service.
 */
#include "presentation/audio/voice/VoiceSdk.h"

#include <algorithm>
#include <cmath>

namespace Drovix::Audio::Voice {

using enum EConnectionState;

static constexpr double PRESENCE_SECONDS = 0.5, PATIENCE_SECONDS = 8;

// Ten steps double the gain: 0 gives 1, 10 gives 2, and 50, the most, gives 32. At -50 the formula
// would still give about 0.03, so silence is a case of its own.
static float GainOf(int32_t p_adjustment, bool p_isMuted) {
    return p_isMuted || p_adjustment <= -50 ? 0 : std::exp2(static_cast<float>(std::min(p_adjustment, 50)) / 10);
}

void ChannelSession::BeginConnect(const std::string& p_token) {
    // Renew marks the channel as changed, so the next Update sends its seat. The state is left at
    // Connecting until a roster admits the user.
    Renew(p_token);
    m_state = Connecting;
}

bool ChannelSession::NeedsNewToken() const {
    // The client asks early, because an answer or two may be lost.
    constexpr double MOST_SECONDS = Voip::Rights::SECONDS / 3;
    constexpr float MOST_METRES = Voip::Rights::TOLERANCE / 3;
    // The second case occurs when the transmission mode turns to a channel whose token only allows
    // listening.
    return m_sinceToken > MOST_SECONDS || (m_stream.IsTransmitting && !m_rights.MaySpeak) ||
           (IsPositional() && Distance(m_seat.Position, m_rights.Place) > MOST_METRES);
}

void ChannelSession::Renew(const std::string& p_token) {
    // The client reads the rights only to know when NeedsNewToken should ask again.
    if (const std::optional<Voip::Token> token = Voip::Token::Parse(p_token)) m_rights = token->Claims.Rights;
    m_seat.Token = p_token;
    m_sinceToken = 0;
    m_hasChanged = true;
}

void ChannelSession::Disconnect() {
    m_state = Disconnected;
    Participants.clear();
}

void ChannelSession::Set3DPosition(Vector3 p_speaker, Vector3 p_listener, Vector3 p_forward, Vector3 p_up) {
    // Only the speaker's position is part of the presence, so only its change calls for a new one.
    // The listener's place and direction stay in the local stream.
    m_hasChanged = m_hasChanged || m_seat.Position != p_speaker;
    m_seat.Position = p_speaker;
    m_stream.ListenerPosition = p_listener;
    // With up (0, 1, 0) and forward (0, 0, 1) this gives (1, 0, 0).
    m_stream.ListenerRight = Cross(p_up, p_forward).Normalized();
}

void ChannelSession::SetFilter(EFilterType p_type, float p_hertz) {
    m_stream.FilterType = p_type;
    m_stream.FilterFrequency = p_hertz;
}

void ChannelSession::Hear(const Voip::Roster& p_roster, const std::string& p_ownUser) {
    if (!p_roster.IsAdmitted) return Disconnect();
    m_state = Connected;
    // Someone who is still speaking stays even if the roster no longer names him. Whoever is
    // dropped loses his mute and volume, which must be set again if he returns.
    std::erase_if(Participants, [&](const Participant& p_known) {
        return p_known.UserId != p_ownUser && !p_known.SpeechDetected &&
               std::ranges::count(p_roster.Users, p_known.UserId) == 0;
    });
    Ensure(p_ownUser);
    for (const std::string& user : p_roster.Users) Ensure(user);
}

// Finds the user's entry or adds one. The reference holds only until the next entry is added or
// removed.
Participant& ChannelSession::Ensure(const std::string& p_user) {
    const auto known = std::ranges::find(Participants, p_user, &Participant::UserId);
    return known != Participants.end() ? *known : Participants.emplace_back(p_user);
}

void LoginSession::BeginLogin(const std::string& p_endPoint, const std::string& p_token) {
    const std::optional<Voip::Token> token = Voip::Token::Parse(p_token);
    // This is checked first, so a bad token leaves the current login untouched.
    if (!token) throw std::runtime_error("the token has an unknown form");
    m_streams->Connect(p_endPoint, *token);
    m_state = ELoginState::LoggingIn;
    m_sinceAnswer = 0;
    SayPresence();
}

void LoginSession::Logout() {
    // A second call does nothing. The channel sessions are kept but disconnected, and each needs a
    // new BeginConnect.
    if (std::exchange(m_state, ELoginState::LoggedOut) == ELoginState::LoggedOut) return;
    m_streams->Send({++s_counter, true, {}, m_proof});
    for (const auto& [name, channel] : m_channels) channel->Disconnect();
}

std::shared_ptr<ChannelSession> LoginSession::GetChannelSession(const VoiceChatChannelInfo& p_channel) {
    std::shared_ptr<ChannelSession>& session = m_channels[p_channel.ChannelName.value_or("")];
    // Seats count from 1, because a roster with seat 0 speaks for the login itself. If the name is
    // known already, the rest of the given information is ignored.
    if (!session) session = std::make_shared<ChannelSession>(++m_lastSeatId, p_channel);
    return session;
}

void LoginSession::DeleteChannelSession(const std::string& p_name) {
    if (const auto channel = m_channels.extract(p_name)) channel.mapped()->Disconnect();
    // A removed channel can no longer report a change, so this makes the next Update send a
    // presence without its seat.
    m_sincePresence = PRESENCE_SECONDS;
}

void LoginSession::SetTransmissionMode(ETransmissionMode p_mode, std::string p_singleChannel) {
    m_mode = p_mode;
    m_singleChannel = std::move(p_singleChannel);
}

void LoginSession::Update(VoiceStreams::Settings p_settings, double p_elapsedSeconds) {
    bool hasChanged = false;
    for (const auto& [name, channel] : m_channels) {
        hasChanged |= std::exchange(channel->m_hasChanged, false);
        channel->m_sinceToken += p_elapsedSeconds;
        // This is set for unconnected channels too, because NeedsNewToken reads it.
        channel->m_stream.IsTransmitting =
            m_mode == ETransmissionMode::All || (m_mode == ETransmissionMode::Single && name == m_singleChannel);
        if (channel->m_state != Connected) continue;
        StreamSettings& stream = p_settings.Seats[channel->m_seat.Id] = channel->m_stream;
        for (const Participant& participant : channel->Participants)
            stream.Gains[participant.UserId] = GainOf(participant.LocalVolumeAdjustment, participant.LocalMute);
    }
    const VoiceStreams::News news = m_streams->Exchange(std::move(p_settings), p_elapsedSeconds);
    // The exchange above takes place even when logged out, so that the streams learn that no seats
    // are left.
    if (m_state == ELoginState::LoggedOut) return;
    // The time of a long frame must not count as silence of the service.
    m_sinceAnswer += std::min(p_elapsedSeconds, PRESENCE_SECONDS);
    m_sincePresence += p_elapsedSeconds;
    Hear(news);
    // This follows Hear, so an answer from this very update still counts. As one update adds at
    // most 0.5 seconds, at least 17 updates without a roster must pass before the logout.
    if (m_sinceAnswer > PATIENCE_SECONDS) return Logout();
    if (hasChanged || m_sincePresence >= PRESENCE_SECONDS) SayPresence();
}

void LoginSession::Hear(const VoiceStreams::News& p_news) {
    if (!p_news.Rosters.empty()) m_sinceAnswer = 0;
    for (const Voip::Roster& roster : p_news.Rosters) {
        if (roster.SeatId != 0) continue;
        // The service waits for its new proof, so the next presence must follow at once.
        if (std::exchange(m_proof, roster.Proof) != roster.Proof) m_sincePresence = PRESENCE_SECONDS;
        // A roster without a time can bring a new proof, but it does not complete the login.
        if (roster.Time.empty()) continue;
        m_serviceTime = roster.Time;
        m_state = ELoginState::LoggedIn;
    }
    for (const auto& [name, channel] : m_channels) {
        const auto roster = std::ranges::find(p_news.Rosters, channel->m_seat.Id, &Voip::Roster::SeatId);
        // A late roster must not revive a channel that was disconnected meanwhile. The channel
        // hears it before the speech flags are cleared below, so it still knows who spoke last.
        if (channel->m_state != Disconnected && roster != p_news.Rosters.end()) channel->Hear(*roster, m_user);
        if (channel->m_state != Connected) continue;
        for (Participant& participant : channel->Participants) participant.SpeechDetected = false;
        channel->Ensure(m_user).SpeechDetected = p_news.IsSpeaking && channel->m_stream.IsTransmitting;
        for (const auto& [seat, user] : p_news.Speakers)
            if (seat == channel->m_seat.Id) channel->Ensure(user).SpeechDetected = true;
    }
}

void LoginSession::SayPresence() {
    Voip::Presence presence{.Counter = ++s_counter, .Proof = m_proof};
    // Leaving a seat out is how a disconnected channel disappears from the presence.
    for (const auto& [name, channel] : m_channels)
        if (channel->m_state != Disconnected) presence.Seats.push_back(channel->m_seat);
    m_streams->Send(presence);
    m_sincePresence = 0;
}

VoiceSdk::~VoiceSdk() {
    if (m_login) m_login->Logout();
    // Others may still hold the login session, and with it the streams, so the microphone is
    // closed explicitly.
    m_streams->SetMicrophone(false);
}

std::shared_ptr<LoginSession> VoiceSdk::GetLoginSession(const std::string& p_user) {
    if (m_login && m_login->m_user == p_user) return m_login;
    // All logins share the same streams, so the old one must end first.
    if (m_login) m_login->Logout();
    return m_login = std::make_shared<LoginSession>(m_streams, p_user);
}

void VoiceSdk::MuteInput() {
    // Without the flag, the next Pump would open the microphone again.
    InputDevices.Muted = true;
    m_streams->SetMicrophone(false);
}

void VoiceSdk::Pump(double p_elapsedSeconds) {
    constexpr float HEADROOM = 0.5f;  // with the usual output volume of 10, a voice is as loud as it was spoken
    if (!m_login) return;
    m_streams->SetMicrophone(!InputDevices.Muted && m_login->State() == ELoginState::LoggedIn);
    const std::optional<bool> hasMicrophone = m_streams->HasMicrophone();
    // While the microphone is being opened there is no value, which equals neither true nor false,
    // so both flags are false.
    InputDevices.IsOpen = hasMicrophone == true;
    InputDevices.IsMissing = hasMicrophone == false;
    m_login->Update({GainOf(InputDevices.VolumeAdjustment, false),
                     HEADROOM * GainOf(OutputDevices.VolumeAdjustment, OutputDevices.Muted)},
                    p_elapsedSeconds);
}

}
