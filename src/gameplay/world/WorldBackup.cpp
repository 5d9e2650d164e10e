#include "gameplay/world/WorldBackup.h"

#include <ctime>

#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/device/DeviceFile.h"
#include "core/loop/GameRoles.h"
#include "core/systems/Scheduled.h"
#include "core/threads/IOThreadPool.h"
#include "data/backend/Channels.h"
#include "data/world/Worlds.h"
#include "engine/Clock.h"
#include "engine/Log.h"
#include "gameplay/modifiers/ModifierHelpers.h"
#include "replication/SyncComponents.h"
#include "replication/json/BackupJson.h"
#include "replication/json/ContextUtils.h"
#include "replication/mirror/GameContextData.h"

namespace Drovix::Backup {

using namespace Drovix::Serialization;
using Networking::Snapshots::ComponentMarks;
using Networking::Snapshots::SyncComponents;

/// The mirror of all components that a backup keeps.
class BackupData final : public AGameContextData {
public:
    explicit BackupData(Contexts& p_role) : AGameContextData(p_role.game, SelectionOf(p_role)) {}

    std::string Serialize() const { return Json::SerializableContextFormatter::Serialize(ToContext()); }

private:
    static Selection SelectionOf(Contexts& p_role) {
        return {
            .Tracked = SyncComponents::OfGame().Backup,
            .Mark = NUMBER<In::Game, BackupComponentsModified>,
            .GetChangedComponents = [](const GameEntity& p_entity) -> ComponentMarks& {
                return *p_entity.Get<BackupComponentsModified>().ChangedComponents;
            },
            .Excluding = NUMBER<In::Game, ExcludeFromBackup>,
            // The values are saved without modifiers. After a restart, the modifiers of cards are applied again, and
            // must not count twice.
            .ValueOf =
                [&p_role](const GameEntity& p_entity, ComponentNumber p_number) {
                    return Modifiers::ModifierHelpers::GetUnmodified(p_role, p_entity, p_number);
                },
        };
    }
};

struct WorldBackup : DrovSystem {
    void Initialize() {
        if (CLIOptions::BackupPath())
            m_writer.emplace(std::bind_front(LocalBackup, *CLIOptions::BackupPath()), "backup", 1);
    }

    void Execute() {
        if (!(m_writer || CLIOptions::OnlineBackup()) || !DB().HasUnique<Worlds::WorldInfos>()) return;
        if (m_isWriting) TakeResult();
        if (m_isWriting || !IsDue()) return;
        DB().ReplaceUnique<LastBackup>({static_cast<float>(Engine::SecondsSinceStart())});
        if (!m_writer) return JDebug::LogWarning("Backend service is disabled, can't save backup.");
        StartWriting();
    }

    /// Writes a last backup, with all changes since the one before.
    void TearDown() {
        if (!m_writer) return;
        FinishWriting();
        if (!DB().HasUnique<Worlds::WorldInfos>()) return;
        StartWriting();
        FinishWriting();
    }

private:
    /// Writes the backup. Returns an error, or none. The file is replaced in one step, so that a crash leaves the old
    /// one.
    static Text LocalBackup(const std::string& p_path, const BackupData* p_data) {
        try {
            WriteDeviceFile(p_path, p_data->Serialize());
            return std::nullopt;
        } catch (...) {
            return Engine::TextOf(std::current_exception());
        }
    }

    bool IsDue() const {
        const auto* last = DB().TryUnique<LastBackup>();
        return Engine::SecondsSinceStart() >
               (last ? last->Timestamp : 0) + Config().Unique<DB::BackendConfigComponent>().BackupDelay.Seconds();
    }

    void StartWriting() {
        // Changes are marked on their entities, so the mirror costs nothing between two backups.
        if (!m_backupData) m_backupData.emplace(Role());
        m_backupData->UpdateSerializableData();
        m_backupData->ReusePlacesDroppedBefore(UINT32_MAX);
        m_isWriting = true;
        m_writer->AddInput(&*m_backupData);
    }

    void FinishWriting() {
        m_writer->Wait();
        TakeResult();
    }

    void TakeResult() {
        for (const auto& done : m_writer->GetOuputs()) {
            m_isWriting = false;
            if (done->Output) JDebug::LogError("Backup failed: " + *done->Output);
        }
    }

    std::optional<BackupData> m_backupData;
    std::optional<IOThreadPool<const BackupData*, Text>> m_writer;  ///< must end before the data that it reads
    bool m_isWriting = false;
};

/// Renames the file: the next backup would overwrite it, and somebody may still want to repair it.
static void SetAside(const std::string& p_path, const std::string& p_reason) {
    const std::string aside = p_path + ".bad." + std::to_string(std::time(nullptr));
    JDebug::LogError("The backup " + p_path + " can't be restored and is kept as " + aside + ": " + p_reason);
    std::filesystem::rename(p_path, aside);
    // Creates an empty file, because the next start uses only a file that exists.
    WriteDeviceFile(p_path, "");
}

void LoadBackup(Contexts& p_server) {
    if (CLIOptions::OnlineBackup()) {
        JDebug::LogWarning(
            "This world is not saved: for that, backup= must name a file that exists; an empty one will do");
        if (CLIOptions::ServerName().value_or("").empty()) return JDebug::LogError("No server name");
        return JDebug::LogWarning("Backend service is disabled, can't load backup.");
    }
    if (!CLIOptions::BackupPath()) return;
    try {
        const std::string text = ReadDeviceFile(*CLIOptions::BackupPath()).value_or("");
        if (!text.empty()) ContextUtils::Deserialize(p_server.game, text);
    } catch (const std::exception& error) {
        SetAside(*CLIOptions::BackupPath(), error.what());
    }
}

void LoadBackup(const GameRoles& p_roles) {
    if (Contexts* server = p_roles.Find(ETarget::Server)) LoadBackup(*server);
}
}

SCHEDULED(Backup::WorldBackup)
