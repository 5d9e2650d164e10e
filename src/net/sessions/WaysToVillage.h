#pragma once
#include <set>
#include <string>
#include <utility>

#include "data/net/Connections.h"

namespace Drovix::Networking {

/// State of a client: the endpoints that lead to the village, which are the server's own one and those of its relays.
/// A client that changes from one of them to another still has the same server. So it must not drop the inputs that
/// wait for that server.
class WaysToVillage {
public:
    void Note(const ServerInfos& p_way, bool p_leadsToVillage) {
        const Way way(View(p_way.Address), p_way.Port);
        if (p_leadsToVillage)
            m_ways.insert(way);
        else
            m_ways.erase(way);
    }
    bool LeadToSameServer(const LastServerEndpoint& p_last, const ServerInfos& p_next) const {
        const Way last(View(p_last.Address), p_last.Port), next(View(p_next.Address), p_next.Port);
        return last == next || (m_ways.contains(last) && m_ways.contains(next));
    }

private:
    using Way = std::pair<std::string, int32_t>;
    std::set<Way> m_ways;
};

}
