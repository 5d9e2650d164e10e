#pragma once
#include <filesystem>
#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace Drovix::Assets {

/// Reads all of a content folder and lists what is broken, missing or there twice, one line each. p_used gets the names
/// of the components that its objects have.
std::vector<std::string> CheckContent(const std::filesystem::path& p_folder,
                                      std::set<std::string_view>* p_used = nullptr);

}
