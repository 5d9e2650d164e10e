// The notes that tools/build.sh writes about this build.
#pragma once
#include <filesystem>
#include <map>
#include <optional>
#include <string>

namespace Drovix {

class BuildInfos {
public:
    using Text = std::optional<std::string>;

    static constexpr const char* VERSION = "1.1.0";
    static constexpr const char* FILE_NAME_WITHOUT_EXTENTION = "build-infos";
    static constexpr const char* FILE_NAME = "build-infos.json";

    /// The notes about this program, read on first use.
    static const BuildInfos& Instance();

    /// A missing file is normal: a build by hand has none. A broken one counts as missing, with a warning.
    static BuildInfos Read(const std::filesystem::path& p_file);

    bool FileExist() const { return m_fileData.has_value(); }
    bool KeyExist(const std::string& p_key) const { return Get(p_key).has_value(); }
    Text Get(const std::string& p_key) const;

    Text GitBranch() const { return Get("GIT_BRANCH"); }
    Text GitCommit() const { return Get("GIT_COMMIT"); }
    Text GitCommitShort() const;
    Text BuildId() const { return Get("BUILD_ID"); }
    Text BuildDisplayName() const { return Get("BUILD_DISPLAY_NAME"); }

private:
    std::optional<std::map<std::string, std::string>> m_fileData;
};

}
