#pragma once
#include <filesystem>

#include "net/transport/Plugin.h"

namespace Drovix::Networking::Snapshots {

/// For developers, who add it to a network manager: writes each snapshot as it arrived to "Tick[300].json".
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
