#pragma once
#include <filesystem>
#include <string>
#include <vector>

namespace Drovix::Inspect {

/// The buttons that players would press whenever they walk, because a screen that is seen while playing gives them one
/// of the keys for walking; one line each.
std::vector<std::string> CheckHudKeys(const std::filesystem::path& p_folder);

}
