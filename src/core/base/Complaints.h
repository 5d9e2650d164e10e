#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>

namespace Drovix::JDebug {

/// Warnings and errors that clients of a server cause. A changed client can cause hundreds a second. So the log gets
/// the first ten of each kind from each client, then the 100th, the 1000th ... After a minute without any, the count
/// begins again. Main thread only.
class Complaints {
public:
    /// While it lives, complaints that its thread logs count for that client.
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

    /// Counts a complaint. Returns the text to add to its line, or none when the line should not be logged. When no
    /// client is to blame, every line is logged.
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
