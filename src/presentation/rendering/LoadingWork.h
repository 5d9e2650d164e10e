// Work that would hold up the first pictures of a place. A client does it behind the loading screen.
#pragma once

namespace Drovix::Rendering {

/// State of a client.
struct LoadingWork {
    /// False until the local player's place is loaded, and for some ticks after that. Only valid while the loading
    /// screen is up.
    bool IsDone = false;
};

}
