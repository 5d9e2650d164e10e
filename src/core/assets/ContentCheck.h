#pragma once
#include <filesystem>
#include <string>
#include <vector>

namespace Drovix::Assets {

/// Reads all of a content folder and lists what is broken, missing or there twice, one line each.
std::vector<std::string> CheckContent(const std::filesystem::path& p_folder);

}
