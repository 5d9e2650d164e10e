/*
 * Reads each snapshot datagram and writes its ticks and data as one JSON file, named by tick, into
 * a folder that the constructor creates and empties of files.
 */
#include "replication/snapshots/SnapshotLogReceiver.h"

#include "core/base/Format.h"
#include "core/device/DeviceFile.h"
#include "replication/json/BackupJson.h"
#include "replication/snapshots/SnapshotFormat.h"

namespace Drovix::Networking::Snapshots {

using namespace Drovix::Serialization;
namespace fs = std::filesystem;

// The += appends plain text; with / the constant's leading slash would discard the data folder.
// "/srv/app/Data" becomes "/srv/app/SnapshotLogs".
SnapshotLogReceiver::SnapshotLogReceiver()
    : TaggedMessagePlugin(Binary::SNAPSHOT_TAG),
      m_folderpath((fs::path(DeviceFolders::Current->Data) += LOG_FOLDER_PATH).lexically_normal()) {
    fs::create_directories(m_folderpath);
    for (const fs::directory_entry& entry : fs::directory_iterator(m_folderpath))
        if (!entry.is_directory()) fs::remove(entry);
}

void SnapshotLogReceiver::MessageReceivedWithTag(Peer&, const Packet& p_packet) {
    // A nil or broken body leaves no file. A broken container throws, and that passes on to the
    // caller.
    const auto message = Binary::ReadSnapshot(p_packet.Payload());
    if (!message) return;
    const auto& [tick, refTick, data] = *message;
    WriteDeviceFile(m_folderpath / Format("Tick[%u].json", tick),
                    Format(R"({"NetworkTick":%u,"SnapshotRefTick":%u,"Data":)", tick, refTick) +
                        (data ? Json::SerializableContextFormatter::Serialize(*data) : "null") + "}");
}

}
