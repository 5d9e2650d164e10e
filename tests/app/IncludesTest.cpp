/*
 * Reads the sources as text and fails when a file includes a header from a folder that stands
 * later in the order. The order of the folders comes from `CMakeLists.txt`, the finer one within
 * engine and core from `INSIDE`, and `MayInclude` judges by both. One test checks that judgement
 * on made-up paths, the other applies it to all of `src`. Paths are relative, so the tests must
 * run in the folder that holds `CMakeLists.txt` and `src`.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <regex>
#include <string>
#include <vector>

namespace Drovix {
namespace {

/// The folders of src/, lowest first, as CMakeLists.txt lists them.
std::vector<std::string> Folders() {
    std::vector<std::string> folders;
    std::ifstream file("CMakeLists.txt");
    const std::regex row(R"(^drovix_folder\(([^ )]+))");
    std::smatch match;
    for (std::string line; std::getline(file, line);)
        if (std::regex_search(line, match, row)) folders.push_back(match[1].str() + "/");
    return folders;
}

/// The place of a file's folder in that order; -1 for a file that is in none.
int RankOf(const std::string& p_path) {
    static const std::vector<std::string> folders = Folders();
    const auto found =
        std::ranges::find_if(folders, [&](const auto& p_folder) { return p_path.starts_with(p_folder); });
    return found == folders.end() ? -1 : static_cast<int>(found - folders.begin());
}

/// The folders inside of engine/ and core/, lowest first. The scene and its loop come after all that they serve.
constexpr std::string_view INSIDE[] = {
    "engine",           "engine/input",        "engine/behaviour",   "engine/physics",    "engine/render",
    "engine/sound",     "engine/voice",        "engine/devices",     "engine/art",        "engine/animation",
    "engine/video",     "engine/video/module", "engine/navigation",  "engine/ui/drawing", "engine/ui/text",
    "engine/ui",        "engine/tweens",       "engine/ui/controls", "engine/timeline",   "engine/scene",
    "core/collections", "core/base",           "core/math",          "core/types",        "core/threads",
    "core/systems",     "core/device",         "core/localization",  "core/components",   "core/assets",
    "core/loop",        "core/views",          "core/life"};

int RankInside(const std::string& p_path) {
    // Compares the whole parent folder, not a prefix as `RankOf` does, so "engine/ui/text/A.h"
    // ranks 14 and "engine/ui/A.h" 15. A folder that is not listed gets -1.
    const auto found = std::ranges::find(INSIDE, std::filesystem::path(p_path).parent_path().string());
    return found == std::end(INSIDE) ? -1 : static_cast<int>(found - INSIDE);
}

bool MayInclude(const std::string& p_file, const std::string& p_header) {
    if (p_file.starts_with("services/"))
        return p_header.starts_with("services/") || p_header.starts_with("engine/") ||
               p_header.starts_with("backend/protocol/");
    // Outside of engine and core both inner ranks are -1, so files of one folder may include each
    // other freely. A new subfolder of engine or core belongs in `INSIDE`: with -1, its neighbours
    // could all include it, but it could include none of those listed.
    if (RankOf(p_header) == RankOf(p_file)) return RankInside(p_header) <= RankInside(p_file);
    // Without the first condition, a header in no listed folder would pass, since -1 is below
    // every real rank.
    return RankOf(p_header) >= 0 && RankOf(p_header) < RankOf(p_file);
}

TEST(Includes, KnowTheOrderOfTheFolders) {
    EXPECT_TRUE(MayInclude("gameplay/combat/A.cpp", "data/ui/B.h"));
    EXPECT_FALSE(MayInclude("gameplay/body/A.cpp", "gameplay/combat/B.h"));
    EXPECT_FALSE(MayInclude("presentation/audio/A.cpp", "presentation/ui/B.h"));
    EXPECT_FALSE(MayInclude("data/body/A.h", "net/B.h"));
    // Scene has rank 19 and ui 15, so this may be included. In the next line the file has rank 0
    // and the header 15.
    EXPECT_TRUE(MayInclude("engine/scene/A.cpp", "engine/ui/B.h"));
    EXPECT_FALSE(MayInclude("engine/A.h", "engine/ui/B.h"));
    EXPECT_FALSE(MayInclude("services/A.cpp", "core/B.h"));
    EXPECT_FALSE(MayInclude("app/A.cpp", "services/B.h"));
}

TEST(Includes, GoOnlyToTheOwnFolderAndThoseBeforeIt) {
    const std::string start = "#include \"";
    for (const auto& entry : std::filesystem::recursive_directory_iterator("src")) {
        const std::string path = entry.path().lexically_relative("src").string();
        if (!path.ends_with(".h") && !path.ends_with(".cpp")) continue;
        if (!path.starts_with("services/")) {
            EXPECT_GE(RankOf(path), 0) << path << " is in no folder of the build";
        }
        std::ifstream file(entry.path());
        for (std::string line; std::getline(file, line);) {
            // Only quoted includes at the very start of a line are checked, not indented ones or
            // those in angle brackets.
            if (!line.starts_with(start)) continue;
            // For "core/base/Guid.h" the closing quote is found at 26, and 26 less the 10
            // characters of `start` leaves the 16 of the path.
            const std::string header = line.substr(start.size(), line.find('"', start.size()) - start.size());
            // Headers that the build generates have no folder.
            if (header.find('/') == std::string::npos) continue;
            EXPECT_TRUE(MayInclude(path, header)) << path << " includes " << header;
        }
    }
}

}
}
