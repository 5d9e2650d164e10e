// Hands things to other programs. Main thread only.
#pragma once
#include <filesystem>
#include <string>
#include <vector>

#include "engine/JAction.h"

namespace Drovix::Engine::Desktop {

/// Opens an address in the browser or the mail program. Takes only http, https and mailto, and returns false with an
/// error in the log for others: an address may come from a server, and other kinds start programs.
bool OpenAddress(const std::string& p_address);

struct SharedThings {
    std::string Text;
    std::vector<std::filesystem::path> Files;
};
/// Does what a phone's share sheet would do: the text goes to the clipboard, and the folder of the first file is shown.
void Share(const SharedThings& p_things);

/// Raised with each address that is handed to the system, or would be if there were a window.
inline JAction<std::string> OnOpened;

}
