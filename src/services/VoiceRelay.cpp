#include "services/VoiceRelay.h"

#include <algorithm>
#include <cstdlib>

#include "services/Secrets.h"

namespace Drovix::Services {

using namespace Voip;

static constexpr size_t MOST_SEATS = 4;
static constexpr size_t MOST_LISTED = 28;  // user ids in one datagram
static constexpr int64_t SILENCE_SECONDS = 10;
static constexpr size_t MOST_PAST_LOGINS = 100;
/// A client speaks 50 packets a second, and tells its place up to 30 times. Some come late, all at once.
static constexpr int MOST_PACKETS_A_SECOND = 200;

VoiceRelay::VoiceRelay(std::string p_key, Sender p_send)
    : m_key(std::move(p_key)), m_proofKey(NewSecret()), m_send(std::move(p_send)) {}

void VoiceRelay::Receive(const Address& p_from, std::string_view p_datagram, int64_t p_now) {
    if (std::exchange(m_lastSweep, p_now) != p_now) ForgetSilent(p_now);
    if (const std::optional<Claims> claims = ClaimsOf(p_datagram)) {
        const Token login = Token::Sign(*claims, m_key);
        const std::optional<Packet> packet = claims->Channel.empty() ? Open(p_datagram, login.Signature) : std::nullopt;
        if (const auto* presence = packet ? std::get_if<Presence>(&*packet) : nullptr)
            Greet(p_from, login, *presence, p_now);
    } else if (const auto user = m_userAt.find(p_from); user != m_userAt.end()) {
        Member& speaker = m_members.at(user->second);
        const std::optional<Packet> packet = Open(p_datagram, speaker.Login.Signature);
        const auto* spoken = packet ? std::get_if<Spoken>(&*packet) : nullptr;
        if (spoken && spoken->Opus.size() <= MOST_OPUS_BYTES && HasBudget(speaker, p_now))
            Forward(speaker, *spoken, p_now);
    }
}

std::string VoiceRelay::ProofFor(const Address& p_address, const Token& p_login) const {
    return HashOfSecret(p_address + std::string(p_login.Signature.begin(), p_login.Signature.end()), m_proofKey)
        .substr(0, 32);
}

/// Each packet of speech goes to many others, so a flood would be much larger on its way out.
bool VoiceRelay::HasBudget(Member& p_member, int64_t p_now) {
    if (std::exchange(p_member.Second, p_now) != p_now) p_member.PacketsInSecond = 0;
    return ++p_member.PacketsInSecond <= MOST_PACKETS_A_SECOND;
}

/// A user can enter with a login as long as it is valid, and may stay after that. The last of several logins counts.
/// The times in them don't tell which one came last: they may come from servers with different clocks.
bool VoiceRelay::IsNewer(const Member* p_known, const Token& p_login, uint32_t p_counter, int64_t p_now) {
    if (p_known && p_known->Login.Signature == p_login.Signature) return p_counter > p_known->Counter;
    return p_login.Claims.Expires > p_now &&
           (!p_known || std::ranges::find(p_known->PastLogins, p_login.Signature) == p_known->PastLogins.end());
}

void VoiceRelay::Greet(const Address& p_from, const Token& p_login, const Presence& p_presence, int64_t p_now) {
    const std::string& user = p_login.Claims.User;
    const auto known = m_members.find(user);
    const bool isNewer =
        IsNewer(known == m_members.end() ? nullptr : &known->second, p_login, p_presence.Counter, p_now);
    if (!isNewer || p_presence.Seats.size() > MOST_SEATS) return;
    Roster answer{.IsAdmitted = true, .Proof = ProofFor(p_from, p_login)};
    // Anybody can write any sender into a datagram. So until the client has shown that it is there, it gets only this
    // answer, which is smaller than the question.
    if (p_presence.Proof != answer.Proof) return m_send(p_from, Seal(answer, p_login));

    Member& member = m_members[user];
    if (!HasBudget(member, p_now)) return;
    if (const auto old = m_userAt.find(member.Address); old != m_userAt.end() && old->second == user)
        m_userAt.erase(old);
    if (known != m_members.end() && member.Login.Signature != p_login.Signature) {
        member.PastLogins.push_back(member.Login.Signature);
        if (member.PastLogins.size() > MOST_PAST_LOGINS) member.PastLogins.pop_front();
    }
    member.Login = p_login;
    member.LoginsEnd = std::max(member.LoginsEnd, p_login.Claims.Expires);
    member.Address = p_from;
    member.Counter = p_presence.Counter;
    member.LastHeard = p_now;
    m_userAt[p_from] = user;
    if (p_presence.IsLeaving) return Reseat(member, {}, p_now);
    answer.Time = SignTime(p_now, m_key);
    Tell(member, answer);
    Reseat(member, p_presence.Seats, p_now);
    // A walking player tells its place five times a second. In a crowd, a new list each time would take this thread too
    // long.
    for (auto& [channel, place] : member.Places)
        if (std::exchange(place.LastRoster, p_now) != p_now) Tell(member, RosterOf(member, channel));
}

void VoiceRelay::Reseat(Member& p_member, const std::vector<Voip::Seat>& p_seats, int64_t p_now) {
    const std::map<std::string, Place> before = std::exchange(p_member.Places, {});
    for (const Voip::Seat& seat : p_seats) {
        if (std::optional<Place> place = Seat(p_member, seat, p_now)) {
            const std::string& channel = place->Claims.Channel;
            if (const auto old = before.find(channel); old != before.end() && old->second.SeatId == place->SeatId)
                place->LastRoster = old->second.LastRoster;
            m_channels[channel].insert(&p_member);
            p_member.Places[channel] = *place;
        } else {
            Tell(p_member, Roster{.SeatId = seat.Id});
        }
    }
    for (const auto& [name, place] : before) {
        if (p_member.Places.contains(name)) continue;
        const auto channel = m_channels.find(name);
        channel->second.erase(&p_member);
        if (channel->second.empty()) m_channels.erase(channel);
    }
}

/// Returns no place when the token doesn't give the member a right.
std::optional<VoiceRelay::Place> VoiceRelay::Seat(const Member& p_member, const Voip::Seat& p_seat,
                                                  int64_t p_now) const {
    const std::optional<Token> token = Token::Parse(p_seat.Token);
    const bool isValid = token && token->IsSignedWith(m_key) && !token->Claims.Channel.empty() &&
                         token->Claims.User == p_member.Login.Claims.User && token->Claims.Expires > p_now;
    if (!isValid) return std::nullopt;
    const Claims& claims = token->Claims;
    const bool isNear = Distance(p_seat.Position, claims.Rights.Place) <= Rights::TOLERANCE;
    return Place{p_seat.Id, claims, isNear ? p_seat.Position : claims.Rights.Place};
}

Roster VoiceRelay::RosterOf(const Member& p_member, const std::string& p_channel) const {
    const Place& own = p_member.Places.at(p_channel);
    std::vector<std::pair<float, std::string_view>> others;
    for (const Member* other : m_channels.at(p_channel))
        if (other != &p_member)
            others.emplace_back(Distance(own.Position, other->Places.at(p_channel).Position), other->Login.Claims.User);
    const size_t count = std::min(others.size(), MOST_LISTED);
    std::ranges::partial_sort(others, others.begin() + static_cast<ptrdiff_t>(count));
    others.resize(count);
    Roster roster{own.SeatId, true};
    for (const auto& [distance, user] : others) roster.Users.emplace_back(user);
    return roster;
}

/// Nobody understands more than a dozen voices at once, so each hears the nearest. A village in which everybody speaks
/// would otherwise take all the time of this thread, and the voices of the matches would break off too.
bool VoiceRelay::TakesVoice(Member& p_listener, const Member& p_speaker, float p_distance, int64_t p_now) {
    constexpr size_t MOST_VOICES = 12;
    auto& voices = p_listener.Voices;
    std::erase_if(voices, [&](const auto& p_entry) { return std::abs(p_now - p_entry.second.LastHeard) > 1; });
    if (!voices.contains(&p_speaker) && voices.size() >= MOST_VOICES) {
        const auto farthest =
            std::ranges::max_element(voices, {}, [](const auto& p_entry) { return p_entry.second.Distance; });
        if (farthest->second.Distance <= p_distance) return false;
        voices.erase(farthest);
    }
    voices[&p_speaker] = {p_now, p_distance};
    return true;
}

void VoiceRelay::Forward(const Member& p_speaker, const Spoken& p_spoken, int64_t p_now) const {
    // Somebody who doesn't renew the rights must lose them too.
    const auto isEntitled = [&](const Place& p_place) { return p_place.Claims.Expires > p_now; };
    for (const auto& [name, place] : p_speaker.Places) {
        if (!place.Claims.Rights.MaySpeak || !isEntitled(place) ||
            std::ranges::count(p_spoken.SeatIds, place.SeatId) == 0)
            continue;
        for (Member* listener : m_channels.at(name)) {
            const Place& theirs = listener->Places.at(name);
            const float range = theirs.Claims.Rights.Range;
            const float distance = range == 0 ? 0 : Distance(theirs.Position, place.Position);
            if (listener != &p_speaker && isEntitled(theirs) && (range == 0 || distance < range) &&
                TakesVoice(*listener, p_speaker, distance, p_now))
                Tell(*listener, Heard{theirs.SeatId, p_speaker.Login.Claims.User, place.Position, p_spoken.Sequence,
                                      p_spoken.Opus});
        }
    }
}

/// Silent members lose their seats, but are remembered as long as one of their logins is valid. Otherwise an old login
/// could come back. After somebody has set the clock back, those who left before seem to be heard in the future: they
/// are silent, too.
void VoiceRelay::ForgetSilent(int64_t p_now) {
    const auto isSilent = [&](const Member& p_member) {
        return std::abs(p_now - p_member.LastHeard) > SILENCE_SECONDS;
    };
    std::erase_if(m_userAt, [&](const auto& p_entry) { return isSilent(m_members.at(p_entry.second)); });
    for (auto& [user, member] : m_members)
        if (isSilent(member)) Reseat(member, {}, p_now);
    std::erase_if(m_members,
                  [&](const auto& p_entry) { return isSilent(p_entry.second) && p_entry.second.LoginsEnd <= p_now; });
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

std::string VoiceKey(const std::filesystem::path& p_folder) { return KeptSecret(p_folder / "voice.env", KEY_VARIABLE); }

}
