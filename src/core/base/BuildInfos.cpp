/*
 * Reads the build's notes from a JSON file into a map and answers lookups from memory. Instance
 * does this once, so later changes to the file go unnoticed. Without a usable file the map stays
 * absent, and lookups give no value.
 */
#include "core/base/BuildInfos.h"

#include <fstream>
#include <nlohmann/json.hpp>

#include "core/base/ContentFolder.h"
#include "core/base/JDebug.h"

namespace Drovix {

const BuildInfos& BuildInfos::Instance() {
    static const BuildInfos instance = Read(ContentFolder() / FILE_NAME);
    return instance;
}

BuildInfos BuildInfos::Read(const std::filesystem::path& p_file) {
    BuildInfos infos;
    std::ifstream file(p_file);
    if (!file) return infos;
    try {
        // A value that is no text throws before the assignment, so no half-read map remains.
        infos.m_fileData = nlohmann::json::parse(file).get<std::map<std::string, std::string>>();
    } catch (const nlohmann::json::exception& error) {
        JDebug::LogWarning(p_file.string() + " is ignored, it must be a JSON object of texts: " + error.what());
    }
    return infos;
}

BuildInfos::Text BuildInfos::Get(const std::string& p_key) const {
    if (!m_fileData) return std::nullopt;
    const auto found = m_fileData->find(p_key);
    return found == m_fileData->end() ? std::nullopt : Text(found->second);
}

BuildInfos::Text BuildInfos::GitCommitShort() const {
    Text commit = GitCommit();
    // Without the minimum, resize would pad a shorter commit with null characters.
    if (commit) commit->resize(std::min<size_t>(commit->size(), 7));
    return commit;
}

}
