#include "services/VoiceRelay.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <fstream>

#include "services/Secrets.h"

namespace Drovix::Services {

using namespace Voip;

static constexpr size_t MOST_SEATS = 4;
static constexpr size_t MOST_LISTED = 28;  // user ids in one datagram
static constexpr int64_t SILENCE_SECONDS = 10;

static bool Hears(const Seat& p_listener, const Seat& p_speaker) {
    return !p_listener.IsPositional ||
           (p_speaker.Range > 0 && Distance(p_listener.Position, p_speaker.Position) < p_listener.Range);
}

void VoiceRelay::Receive(const Address& p_from, std::string_view p_datagram, int64_t p_now) {
    if (std::exchange(m_lastSweep, p_now) != p_now) ForgetSilent(p_now);
    if (const std::optional<Claims> claims = ClaimsOf(p_datagram)) {
        const Token login = Token::Sign(*claims, m_key);
        const std::optional<Packet> packet = claims->Channel.empty() ? Open(p_datagram, login.Signature) : std::nullopt;
        if (const auto* presence = packet ? std::get_if<Presence>(&*packet) : nullptr)
            Greet(p_from, login, *presence, p_now);
    } else if (const auto user = m_userAt.find(p_from); user != m_userAt.end()) {
        const Member& speaker = m_members.at(user->second);
        const std::optional<Packet> packet = Open(p_datagram, speaker.Login.Signature);
        if (const auto* spoken = packet ? std::get_if<Spoken>(&*packet) : nullptr) Forward(speaker, *spoken);
    }
}

void VoiceRelay::Greet(const Address& p_from, const Token& p_login, const Presence& p_presence, int64_t p_now) {
    const std::string& user = p_login.Claims.User;
    const auto known = m_members.find(user);
    const int64_t expires = p_login.Claims.Expires,
                  before = known == m_members.end() ? 0 : known->second.Login.Claims.Expires;
    // A user can enter with a token as long as it is valid, and may stay after that. If there are two logins, the newer
    // one counts.
    const bool isFresh = known != m_members.end() && expires == before ? p_presence.Counter > known->second.Counter
                                                                       : expires > std::max(before, p_now);
    if (!isFresh || p_presence.Seats.size() > MOST_SEATS) return;

    Member& member = m_members[user];
    if (const auto old = m_userAt.find(member.Address); old != m_userAt.end() && old->second == user)
        m_userAt.erase(old);
    member.Login = p_login;
    member.Address = p_from;
    member.Counter = p_presence.Counter;
    member.LastHeard = p_now;
    m_userAt[p_from] = user;
    if (p_presence.IsLeaving) return Reseat(member, {}, p_now);
    Tell(member, Roster{.IsAdmitted = true});
    Reseat(member, p_presence.Seats, p_now);
    for (const auto& [channel, seat] : member.Seats) Tell(member, RosterOf(member, channel));
}

void VoiceRelay::Reseat(Member& p_member, const std::vector<Seat>& p_seats, int64_t p_now) {
    const std::map<std::string, Seat> before = std::exchange(p_member.Seats, {});
    for (const Seat& seat : p_seats) {
        const std::optional<Token> token = Token::Parse(seat.Token);
        const bool isGenuine = token && token->IsSignedWith(m_key) && !token->Claims.Channel.empty() &&
                               token->Claims.User == p_member.Login.Claims.User;
        if (isGenuine && (token->Claims.Expires > p_now || before.contains(token->Claims.Channel))) {
            p_member.Seats[token->Claims.Channel] = seat;
            m_channels[token->Claims.Channel].insert(&p_member);
        } else {
            Tell(p_member, Roster{.SeatId = seat.Id});
        }
    }
    for (const auto& [channel, seat] : before) {
        if (p_member.Seats.contains(channel)) continue;
        m_channels[channel].erase(&p_member);
        if (m_channels[channel].empty()) m_channels.erase(channel);
    }
}

Roster VoiceRelay::RosterOf(const Member& p_member, const std::string& p_channel) const {
    const Seat& own = p_member.Seats.at(p_channel);
    std::vector<std::pair<float, std::string_view>> others;
    for (const Member* other : m_channels.at(p_channel))
        if (other != &p_member)
            others.emplace_back(Distance(own.Position, other->Seats.at(p_channel).Position), other->Login.Claims.User);
    std::ranges::sort(others);
    others.resize(std::min(others.size(), MOST_LISTED));
    Roster roster{own.Id, true};
    for (const auto& [distance, user] : others) roster.Users.emplace_back(user);
    return roster;
}

void VoiceRelay::Forward(const Member& p_speaker, const Spoken& p_spoken) const {
    for (const auto& [channel, seat] : p_speaker.Seats) {
        if (std::ranges::count(p_spoken.SeatIds, seat.Id) == 0) continue;
        for (const Member* listener : m_channels.at(channel)) {
            const Seat& theirs = listener->Seats.at(channel);
            if (listener != &p_speaker && Hears(theirs, seat))
                Tell(*listener,
                     Heard{theirs.Id, p_speaker.Login.Claims.User, seat.Position, p_spoken.Sequence, p_spoken.Opus});
        }
    }
}

void VoiceRelay::ForgetSilent(int64_t p_now) {
    const auto isSilent = [&](const auto& p_entry) { return p_now - p_entry.second.LastHeard > SILENCE_SECONDS; };
    for (auto& entry : m_members)
        if (isSilent(entry)) Reseat(entry.second, {}, p_now);
    std::erase_if(m_members, isSilent);
    std::erase_if(m_userAt, [&](const auto& p_entry) { return !m_members.contains(p_entry.second); });
}

void VoiceRelay::Tell(const Member& p_member, const Packet& p_packet) const {
    m_send(p_member.Address, Seal(p_packet, p_member.Login));
}

VoiceHost::VoiceHost(const std::string& p_endPoint, std::string p_key)
    : m_address(UdpSocket::Resolve(p_endPoint)),
      m_socket(m_address),
      m_port(m_socket.Bind(m_address)),
      m_relay(std::move(p_key), std::bind_front(&UdpSocket::Send, &m_socket)),
      m_thread([this](const std::stop_token& p_stop) {
          while (!p_stop.stop_requested())
              if (const auto datagram = m_socket.Receive(100))
                  m_relay.Receive(datagram->From, datagram->Bytes, std::time(nullptr));
      }) {}

std::string VoiceKey(const std::filesystem::path& p_folder) {
    const std::filesystem::path path = p_folder / "voice.env";
    const std::string start = std::string(KEY_VARIABLE) + "=";
    std::string line;
    std::ifstream known(path);
    if (std::getline(known, line) && line.starts_with(start) && line != start) return line.substr(start.size());

    const std::string key = NewSecret();
    line = start + key + "\n";
    const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, S_IRUSR | S_IWUSR);
    const bool isWritten = file >= 0 && write(file, line.data(), line.size()) == std::ssize(line);
    if (file < 0 || close(file) != 0 || !isWritten) throw std::runtime_error(path.string() + " cannot be written");
    return key;
}

}
