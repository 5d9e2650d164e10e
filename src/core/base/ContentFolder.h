#pragma once
#include <filesystem>

namespace Drovix {

/// In the folder of the authored files: which catalogues there are.
constexpr const char* CONTENT_CATALOGS_LIST = "addressable_catalogs.json";

/// Where the authored files are: in the folder that the environment variable DROVIX_CONTENT names, or else in "content"
/// in the working directory, beside the program, or in a folder above it.
std::filesystem::path ContentFolder();

/// What the build has made of the content.
std::filesystem::path BakedFolder();

}
