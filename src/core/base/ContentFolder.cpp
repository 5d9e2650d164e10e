/*
 * Finds the program's folders at run time, by the environment, the working directory and the
 * program's own place.
 */
#include "core/base/ContentFolder.h"

#include <cstdlib>

namespace Drovix {

std::filesystem::path ContentFolder() {
    // An empty variable counts as unset; a named folder is taken without looking for the list.
    if (const char* named = std::getenv("DROVIX_CONTENT"); named && *named) return named;
    const std::filesystem::path name = "content";
    std::error_code ignored;
    // A folder that only happens to have the name has no such list.
    const auto isThere = [&](const std::filesystem::path& p_folder) {
        return std::filesystem::exists(p_folder / name / CONTENT_CATALOGS_LIST, ignored);
    };
    if (isThere("")) return name;
    std::filesystem::path above = std::filesystem::read_symlink("/proc/self/exe", ignored);
    // From /opt/game/bin/server this tries /opt/game/bin, /opt/game, /opt and /. If the link can't
    // be read, the path is empty and the loop doesn't run.
    while (above.has_relative_path()) {
        above = above.parent_path();
        if (isThere(above)) return above / name;
    }
    return name;
}

std::filesystem::path BakedFolder() {
    return std::filesystem::read_symlink("/proc/self/exe").replace_filename("baked");
}

}
