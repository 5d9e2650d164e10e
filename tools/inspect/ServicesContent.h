#pragma once
#include <filesystem>
#include <string>
#include <vector>

namespace Drovix::Inspect {

/// The faults in services/ of a content folder, also where it doesn't fit the game's content; one line each.
std::vector<std::string> CheckServicesContent(const std::filesystem::path& p_folder);

}
