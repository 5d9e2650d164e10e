// badnet PROFILE PORT TARGET_PORT: callers that connect to PORT reach TARGET_PORT of this machine through a bad
// network.
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <system_error>

#include "tools/BadNetwork.h"

using namespace Drovix::Networking;

int main(int p_count, char** p_arguments) {
    const std::string_view name = p_count == 4 ? p_arguments[1] : "";
    // The search compares the Name field of each known profile with the first argument. Reaching
    // the end means no profile matched, and the usage text then lists the names that would.
    const auto* profile = std::ranges::find(NETWORK_PROFILES, name, &NetworkProfile::Name);
    if (profile == std::end(NETWORK_PROFILES)) {
        std::fprintf(stderr, "badnet PROFILE PORT TARGET_PORT, with a profile of:");
        for (const NetworkProfile& known : NETWORK_PROFILES) std::fprintf(stderr, " %s", known.Name.data());
        std::fprintf(stderr, "\n");
        // Wrong usage ends with 2 and a network that can't be set up with 1, so a script can tell
        // the two apart.
        return 2;
    }
    const auto port = static_cast<uint16_t>(std::atoi(p_arguments[2]));
    const auto target = static_cast<uint16_t>(std::atoi(p_arguments[3]));
    try {
        // The network lives as long as this block, and the endless pause below keeps the block
        // from ending.
        const BadNetwork network(*profile, port, MakeEndpoint(LOOPBACK, target));
        std::printf("%s: port %d to port %d\n", p_arguments[1], port, target);
        // Output to a pipe or a file is buffered, and this process doesn't end by itself. Without
        // the flush, a script waiting for this line might never see it.
        std::fflush(stdout);
        while (true) pause();
    } catch (const std::system_error& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
}
