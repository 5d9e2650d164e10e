/*
 * Reads the allowed dependencies out of CMakeLists.txt and checks the quoted includes of the
 * sources against them. AllowedIncludes builds a set for each folder, FolderOf finds the folder a
 * path belongs to, and the test compares the two. The build file and the folders are opened by
 * relative path, so the test must run from the directory that holds them.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <map>
#include <regex>
#include <set>
#include <sstream>
#include <string>

namespace Drovix {
namespace {

using Folders = std::map<std::string, std::set<std::string>>;

/// What CMakeLists.txt lets each folder include: the folders it uses, and what these use.
Folders AllowedIncludes() {
    std::ifstream file("CMakeLists.txt");
    std::stringstream text;
    text << file.rdbuf();
    const std::string content = text.str();
    const std::regex row(R"(drovix_folder\((\S+?)(?:\s+USES\s+([^)]*?))?(?:\s+LIBRARIES[^)]*)?\))");
    Folders allowed;
    for (std::sregex_iterator match(content.begin(), content.end(), row), end; match != end; ++match) {
        std::set<std::string>& folders = allowed[(*match)[1]];
        folders.insert((*match)[1]);
        std::istringstream uses((*match)[2]);
        for (std::string name; uses >> name;) {
            folders.insert(name);
            // What a used folder uses in turn is known only if its row came earlier in
            // CMakeLists.txt; for a later row this set is still empty.
            folders.insert(allowed[name].begin(), allowed[name].end());
        }
    }
    return allowed;
}

/// "gameplay/body" for "gameplay/body/Pose.h"; empty for a header that isn't ours.
std::string FolderOf(const std::string& p_path, const Folders& p_folders) {
    std::string best;
    for (const auto& [folder, uses] : p_folders)
        if (p_path.starts_with(folder + "/") && folder.size() > best.size()) best = folder;
    return best;
}

TEST(Includes, GoOnlyWhereTheBuildSays) {
    const Folders allowed = AllowedIncludes();
    // Without any rows the loops below would check nothing and pass.
    ASSERT_GT(allowed.size(), 10u);
    const std::regex include("#include \"([^\"]+)\"");
    for (const auto& [top, uses] : allowed) {
        for (const auto& entry : std::filesystem::recursive_directory_iterator(top)) {
            const std::string path = entry.path().string();
            if (!path.ends_with(".h") && !path.ends_with(".cpp")) continue;
            // Files of a nested folder with its own row are checked on that row's turn, against
            // its own set.
            if (FolderOf(path, allowed) != top) continue;
            std::ifstream file(path);
            for (std::string line; std::getline(file, line);) {
                std::smatch match;
                if (!std::regex_search(line, match, include)) continue;
                const std::string target = FolderOf(match[1], allowed);
                EXPECT_TRUE(target.empty() || uses.contains(target)) << path << " includes " << match[1];
            }
        }
    }
}

}
}
