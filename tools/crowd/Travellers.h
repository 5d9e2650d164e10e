#pragma once
#include <array>
#include <list>
#include <map>

#include "tools/crowd/BotWorld.h"
#include "tools/crowd/ThinClient.h"

namespace Drovix::Crowd {

/// Thin players who go where the services send them: from the hub into a match, and back. Main thread only.
class Travellers {
public:
    /// Makes their accounts, so the services mustn't run yet.
    Travellers(const std::filesystem::path& p_folder, int p_players);

    void SignIn(const BotWorld& p_world);
    void RunFor(double p_seconds);
    /// The time is that of Engine::SecondsSinceStart.
    bool HaveAllPlayedSince(double p_time) const;

    /// The events since the last call.
    struct News {
        int Arrivals = 0;           ///< on a server, also on the same one after a loss
        double LongestAbsence = 0;  ///< seconds in which somebody didn't play, also on the way to another server
        double LongestStay = 0;     ///< seconds on the same server
    };
    News TakeNews() { return std::exchange(m_news, {}); }

private:
    struct Traveller : ThinClient {
        using ThinClient::ThinClient;
        double PlayedAt = 0, ArrivedAt = 0;  ///< 0 before the first time
        int CallsAtArrival = 0;
    };
    void Note(Traveller& p_player);

    std::vector<Services::Credential> m_accounts;
    std::array<Networking::Udp::SharedThread, 2> m_threads;
    std::list<Traveller> m_players;
    News m_news;
};

/// Reads the logs of a folder.
class LogWatch {
public:
    explicit LogWatch(std::filesystem::path p_folder) : m_folder(std::move(p_folder)) {}
    /// The errors that the logs have got since the last call, and how often. Numbers in them don't count.
    std::map<std::string, int> TakeErrors();

private:
    const std::filesystem::path m_folder;
    std::map<std::filesystem::path, std::streamoff> m_read;
};

}
