// Options that depend on the version of the client. Main thread only.
#pragma once
#include <string_view>

namespace Drovix {

struct VersionOptions {
    static inline bool IsTcpAvailable = false;
    static inline bool IsPasswordAuthAvailable = false;

    /// The minimum and the present version, from the world's record. No version has either of them so far.
    static void SetVersion(std::string_view /*p_minimum*/, std::string_view /*p_current*/) {
        IsTcpAvailable = false;
        IsPasswordAuthAvailable = false;
    }
};

}
