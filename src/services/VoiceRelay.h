// The voice service: forwards speech between the members of a channel. Game servers sign who may hear and speak there,
// from where, and for the next minute only. It never decodes the speech.
#pragma once
#include <deque>
#include <filesystem>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <thread>

#include "engine/voice/UdpSocket.h"
#include "engine/voice/VoicePackets.h"

namespace Drovix::Services {

/// One thread at a time.
class VoiceRelay {
public:
    using Sender = std::function<void(const Voip::Address& p_to, std::string_view p_datagram)>;
    VoiceRelay(std::string p_key, Sender p_send);

    /// Handles a datagram from anybody. p_now is a Unix time. A datagram with any error gets no answer.
    void Receive(const Voip::Address& p_from, std::string_view p_datagram, int64_t p_now);

private:
    struct Place {
        uint32_t SeatId = 0;
        Voip::Claims Claims;
        Vector3 Position;
        int64_t LastRoster = 0;  ///< second in which the member got the list of this channel's users
    };
    struct Member {
        Voip::Token Login;
        std::deque<Voip::Signature> PastLogins;
        int64_t LoginsEnd = 0;  ///< from this time on, none of the logins is valid
        Voip::Address Address;
        uint32_t Counter = 0;
        int64_t LastHeard = 0;
        int64_t Second = 0;
        int PacketsInSecond = 0;
        std::map<std::string, Place> Places;  // by channel
        struct Voice {
            int64_t LastHeard = 0;
            float Distance = 0;
        };
        std::map<const Member*, Voice> Voices;  // that it hears; by speaker, who may have gone
    };

    void Greet(const Voip::Address& p_from, const Voip::Token& p_login, const Voip::Presence& p_presence,
               int64_t p_now);
    std::string ProofFor(const Voip::Address& p_address, const Voip::Token& p_login) const;
    static bool HasBudget(Member& p_member, int64_t p_now);
    static bool IsNewer(const Member* p_known, const Voip::Token& p_login, uint32_t p_counter, int64_t p_now);
    void Reseat(Member& p_member, const std::vector<Voip::Seat>& p_seats, int64_t p_now);
    std::optional<Place> Seat(const Member& p_member, const Voip::Seat& p_seat, int64_t p_now) const;
    Voip::Roster RosterOf(const Member& p_member, const std::string& p_channel) const;
    static bool TakesVoice(Member& p_listener, const Member& p_speaker, float p_distance, int64_t p_now);
    void Forward(const Member& p_speaker, const Voip::Spoken& p_spoken, int64_t p_now) const;
    void ForgetSilent(int64_t p_now);
    void Tell(const Member& p_member, const Voip::Packet& p_packet) const;

    const std::string m_key, m_proofKey;
    const Sender m_send;
    std::map<std::string, Member> m_members;  // by user
    std::map<Voip::Address, std::string> m_userAt;
    std::map<std::string, std::set<Member*>> m_channels;
    int64_t m_lastSweep = 0;
};

/// Runs a relay on a UDP port, on a thread of its own, for as long as it lives.
class VoiceHost {
public:
    /// Throws a std::runtime_error when it cannot listen there.
    VoiceHost(const std::string& p_endPoint, std::string p_key);
    int Port() const { return m_port; }

private:
    const Voip::Address m_address;
    Voip::UdpSocket m_socket;
    const int m_port;
    VoiceRelay m_relay;
    std::jthread m_thread;
};

/// The signing key in voice.env of that folder, made when there is none. Throws a std::runtime_error.
std::string VoiceKey(const std::filesystem::path& p_folder);

}
