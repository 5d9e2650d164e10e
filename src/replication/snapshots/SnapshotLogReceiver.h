#pragma once
#include <filesystem>

#include "net/transport/Plugin.h"

namespace Drovix::Networking::Snapshots {

/// Writes each received snapshot to a file such as "Tick[300].json". Developers can add it to a network manager.
class SnapshotLogReceiver final : public TaggedMessagePlugin {
public:
    /// Beside the program's data folder.
    static constexpr std::string_view LOG_FOLDER_PATH = "/..//SnapshotLogs";

    /// Deletes the files of an earlier run.
    SnapshotLogReceiver();

private:
    void MessageReceivedWithTag(Peer&, const Packet& p_packet) override;

    const std::filesystem::path m_folderpath;
};

}
