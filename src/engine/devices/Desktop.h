// Handing things to other programs. Main thread only.
#pragma once
#include <filesystem>
#include <string>
#include <vector>

#include "engine/JAction.h"

namespace Drovix::Engine::Desktop {

/// In the browser or the mail program. False, and an error in the log, for anything but http, https and mailto: an
/// address may come from a server, and others start programs.
bool OpenAddress(const std::string& p_address);

struct SharedThings {
    std::string Text;
    std::vector<std::filesystem::path> Files;
};
/// What stands in for a phone's share sheet: the text goes to the clipboard, the folder of the first file is shown.
void Share(const SharedThings& p_things);

/// With each address that is handed to the system, or would be if there were a window.
inline JAction<std::string> OnOpened;

}
