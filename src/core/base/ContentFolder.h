#pragma once
#include <filesystem>

namespace Drovix {

/// The file in the content folder that lists the catalogues.
constexpr const char* CONTENT_CATALOGS_LIST = "addressable_catalogs.json";

/// The folder with the authored files: the one that the environment variable DROVIX_CONTENT names, or else "content" in
/// the working directory, beside the program, or in a folder above it.
std::filesystem::path ContentFolder();

/// The folder with the files that the build has made from the content.
std::filesystem::path BakedFolder();

}
