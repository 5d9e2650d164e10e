#pragma once
#include <filesystem>
#include <string>
#include <vector>

namespace Drovix::Inspect {

/// What is wrong with services/ of a content folder, in itself and beside the game's content, one line each.
std::vector<std::string> CheckServicesContent(const std::filesystem::path& p_folder);

}
