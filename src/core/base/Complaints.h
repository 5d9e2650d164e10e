#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>

namespace Drovix::JDebug {

/// Warnings and errors that clients of a server cause. A changed client can cause hundreds a second, so of each
/// kind the first ten are told for each client, then the 100th, the 1000th ... A minute of silence makes it news again.
/// Main thread only.
class Complaints {
public:
    /// While it lives, what its thread logs is that client's doing.
    class About {
    public:
        About(Complaints& p_complaints, uint16_t p_clientId);
        ~About();
        About(const About&) = delete;
        About& operator=(const About&) = delete;

    private:
        friend Complaints;
        Complaints& m_complaints;
        const uint16_t m_clientId;
    };

    /// What to add to such a line; none when it needs no further line. Without a client to blame each line is news.
    static std::optional<std::string> Count(std::string_view p_kind);

private:
    struct Kind {
        uint64_t Count = 0;
        double LastTime = 0;
    };

    std::optional<std::string> CountFor(uint16_t p_clientId, std::string_view p_kind);

    std::map<std::pair<uint16_t, std::string>, Kind> m_kinds;
};

}
