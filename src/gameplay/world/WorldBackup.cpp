#include "gameplay/world/WorldBackup.h"

#include "core/assets/Catalogues.h"
#include "core/assets/EntityTemplate.h"
#include "core/base/JDebug.h"
#include "core/components/AssetComponents.h"
#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/components/TimeComponents.h"
#include "core/components/ViewComponents.h"
#include "core/loop/GameRoles.h"
#include "core/systems/Scheduled.h"
#include "core/threads/IOThreadPool.h"
#include "data/ai/Arena.h"
#include "data/backend/Channels.h"
#include "data/backend/Whitelist.h"
#include "data/body/Players.h"
#include "data/combat/Damage.h"
#include "data/combat/Health.h"
#include "data/combat/Weapons.h"
#include "data/meta/Cards.h"
#include "data/meta/Leveling.h"
#include "data/world/Episodes.h"
#include "data/world/Worlds.h"
#include "engine/Clock.h"
#include "engine/Log.h"
#include "gameplay/modifiers/ModifierHelpers.h"
#include "gameplay/world/BackupFile.h"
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
            // The values are saved without modifiers. After a restart, the modifiers are applied again, and must not
            // count twice.
            .ValueOf =
                [&p_role](const GameEntity& p_entity, ComponentNumber p_number) {
                    return Modifiers::ModifierHelpers::GetUnmodified(p_role, p_entity, p_number);
                },
        };
    }
};

/// State of a server's role.
class BackupWriter {
public:
    explicit BackupWriter(Contexts& p_role) : m_role(p_role) {
        if (CLIOptions::BackupPath())
            m_writer.emplace(std::bind_front(LocalBackup, *CLIOptions::BackupPath()), "backup", 1);
    }

    void Update() {
        if (!(m_writer || CLIOptions::OnlineBackup()) || !m_role.dB.HasUnique<Worlds::WorldInfos>()) return;
        if (m_isWriting) TakeResult();
        if (m_isWriting || !IsDue()) return;
        m_role.dB.ReplaceUnique<LastBackup>({static_cast<float>(Engine::SecondsSinceStart())});
        if (!m_writer) return JDebug::LogWarning("Backend service is disabled, can't save backup.");
        StartWriting();
    }

    /// Writes a last backup, with all changes since the one before, and returns when the file is there.
    void Finish() {
        if (!m_writer) return;
        FinishWriting();
        if (m_role.dB.HasUnique<Worlds::WorldInfos>()) {
            StartWriting();
            FinishWriting();
        }
        m_writer.reset();
    }

private:
    /// Returns an error, or none.
    static Text LocalBackup(const std::string& p_path, const BackupData* p_data) {
        try {
            WriteBackup(p_path, p_data->Serialize());
            return std::nullopt;
        } catch (...) {
            return Engine::TextOf(std::current_exception());
        }
    }

    bool IsDue() const {
        return Engine::SecondsSinceStart() >
               m_role.dB.UniqueOrDefault<LastBackup>().Timestamp +
                   m_role.config.Unique<DB::BackendConfigComponent>().BackupDelay.Seconds();
    }

    void StartWriting() {
        Templates::NoteRemovedComponents(m_role.game);
        Modifiers::ModifierHelpers::NoteModifiers(m_role);
        // Changes are marked on their entities, so the mirror costs nothing between two backups.
        if (!m_backupData) m_backupData.emplace(m_role);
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

    Contexts& m_role;
    std::optional<BackupData> m_backupData;
    std::optional<IOThreadPool<const BackupData*, Text>> m_writer;  ///< must end before the data that it reads
    bool m_isWriting = false;
};

/// After a restart, nothing in a match can be hurt for a while. The players' clients must first notice the restart, and
/// load the world again. Until then, enemies would knock out players who were in the middle of a fight, and bots would
/// destroy the buildings of the side with more players.
struct Truce {
    static constexpr auto TIME_TO_RETURN = Times::Duration::FromSeconds(15);
    /// This is no tick of the clock: the clock soon jumps to that of the world, and shields jump with it.
    int32_t TicksLeft = 0;
};

/// Makes everything in the match immortal until the end of the truce. This runs in each tick, because players and
/// minions also come during the truce.
static void KeepTruce(Contexts& p_server) {
    using Combat::Damages::Immortal;
    const int32_t left = p_server.State<Truce>().TicksLeft;
    if (left == 0) return;
    const uint32_t end = p_server.game.UniqueOrDefault<Times::Tick>().Current + left;
    for (GameEntity& fighter : p_server.game.GetGroup(AllOf<Combat::Damages::Health>())) {
        if (fighter.Is<Players::Player>() && !fighter.Is<Episodes::InExploration>()) continue;
        const auto* shield = fighter.TryGet<Immortal>();
        if (!shield || (shield->EndTick != 0 && shield->EndTick < end)) fighter.Replace<Immortal>({end});
    }
}

struct WorldBackup : DrovSystem {
    void Execute() {
        // The truce counts down only after this server has reached the backend: nobody can come back before that.
        int32_t& left = Role().State<Truce>().TicksLeft;
        if (left > 0) left = DB().HasUnique<DB::WhitelistUsers>() ? left - 1 : Truce::TIME_TO_RETURN.Ticks;
        KeepTruce(Role());
        Role().State<BackupWriter>().Update();
    }
    void TearDown() { Role().State<BackupWriter>().Finish(); }
};

void SaveLastBackup(const GameRoles& p_roles) {
    if (Contexts* server = p_roles.Find(ETarget::Server)) server->State<BackupWriter>().Finish();
}

static void Report(const ContextUtils::Misfits& p_misfits) {
    for (const auto& [misfit, entities] : p_misfits) {
        const std::string others =
            entities.size() > 1 ? " and " + std::to_string(entities.size() - 1) + " others" : std::string();
        JDebug::LogWarning("Not restored from the backup: " + misfit + " (entity " + entities[0] + others + ")");
    }
}

/// A match goes on without the cards that the content has lost. If such a card was offered to a player, there is a new
/// offer.
static void RemoveLostCards(GameContext& p_game, const auto& p_isGone) {
    const auto isGone = [&](const auto& p_card) { return p_isGone(p_card.TemplateId); };
    for (GameEntity& player : p_game.GetGroup(AllOf<Cards::ExplorationCards>())) {
        auto piles = player.Get<Cards::ExplorationCards>();
        std::erase_if(piles.DrawPile, isGone);
        std::erase_if(piles.DiscardPile, isGone);
        player.ReplaceIfDifferent(std::move(piles));
    }
    for (GameEntity& player : p_game.GetGroup(AllOf<Cards::CardsEquipped>())) {
        auto equipped = player.Get<Cards::CardsEquipped>();
        std::erase_if(equipped.Cards, isGone);
        player.ReplaceIfDifferent(std::move(equipped));
    }
    for (GameEntity& player : p_game.GetGroup(AllOf<Leveling::LevelUp>()))
        if (std::ranges::any_of(player.Get<Leveling::LevelUp>().CardsDrawn, isGone)) player.Remove<Leveling::LevelUp>();
}

/// Removes things whose template was removed from the content. In the place of such a weapon, its owner gets the one
/// with which the match began (WeaponInventoryFiller).
static void RemoveWhatContentLacks(GameContext& p_game) {
    std::set<std::string> gone;
    const auto isGone = [&](const Text& p_key) {
        if (IsEmpty(p_key) || Assets::AllCatalogues().Find(*p_key)) return false;
        gone.insert(*p_key);
        return true;
    };
    for (GameEntity& thing : p_game.GetGroup(AllOf<Templates::EntityTemplateInstance>())) {
        if (!isGone(thing.Get<Templates::EntityTemplateInstance>().Id)) continue;
        thing.Remove<Templates::EntityTemplateInstance>();  // or the first tick would still load it
        thing.Set<Destroyed>(true);
    }
    for (GameEntity& player : p_game.GetGroup(AllOf<Combat::Weapon::WeaponInventory>())) {
        auto inventory = player.Get<Combat::Weapon::WeaponInventory>();
        if (std::erase_if(inventory.Weapons, [&](const auto& p_one) { return isGone(p_one.second.RuntimeKey()); }) > 0)
            player.Replace(std::move(inventory));
    }
    // Today's template names another view.
    for (GameEntity& thing : p_game.GetGroup(AllOf<Views::ServerViewPrefab>()))
        if (isGone(thing.Get<Views::ServerViewPrefab>().ViewRef.RuntimeKey())) thing.Remove<Views::ServerViewPrefab>();
    RemoveLostCards(p_game, isGone);
    for (const std::string& key : gone)
        JDebug::LogWarning("The content no longer has " + key + ", so the restored world loses it");
}

/// Removes what only meant something to the process that has ended: its loaders, and entities of which nothing was
/// saved.
static void RemoveRemains(GameContext& p_game) {
    for (GameEntity& waiting : p_game.GetGroup(AllOf<Views::ViewPrefabLoading>()))
        waiting.Remove<Views::ViewPrefabLoading>();
    for (GameEntity& loader : p_game.GetGroup(AllOf<Assets::PrefabAssetId>())) p_game.Destroy(loader);
    // A player may have bought or got cards since. Without this companion, they are read again.
    for (GameEntity& companion : p_game.GetGroup(AllOf<Cards::CardsCollection>())) p_game.Destroy(companion);
    // An earlier version made them weaker with time.
    for (GameEntity& building : p_game.GetGroup(AnyOf<Arena::Core, Arena::Turret>()))
        building.TryRemove<Combat::Damages::ReceivedDamageMultiplier>();
    // Players who had left get the whole time again in which they can come back.
    for (GameEntity& player : p_game.GetGroup(AllOf<Players::PlayerDisconnected>()))
        player.Remove<Players::PlayerDisconnected>();
    const auto saysNothing = [](ComponentNumber p_number) {
        return IsAnyOf<In::Game, Id, Networking::Snapshots::Authority>(p_number);
    };
    for (GameEntity& entity : p_game.GetGroup(AllOf<Id>()))
        if (std::ranges::all_of(entity.Numbers(), saysNothing)) p_game.Destroy(entity);
}

void LoadBackup(Contexts& p_server) {
    if (CLIOptions::OnlineBackup()) {
        JDebug::LogWarning(
            "This world is not saved: for that, --backup= must name a file that exists; an empty one will do");
        if (CLIOptions::ServerName().value_or("").empty()) return JDebug::LogError("No server name");
        return JDebug::LogWarning("Backend service is disabled, can't load backup.");
    }
    if (!CLIOptions::BackupPath()) return;
    bool isRestored = false;
    ReadBackup(*CLIOptions::BackupPath(), [&](const std::string& p_text) {
        Report(ContextUtils::DeserializeWhatFits(p_server.game, p_text));
        isRestored = true;
    });
    if (!isRestored) return;
    RemoveRemains(p_server.game);
    RemoveWhatContentLacks(p_server.game);
    Modifiers::ModifierHelpers::RestoreModifiers(p_server);
    p_server.State<Truce>().TicksLeft = Truce::TIME_TO_RETURN.Ticks;
    KeepTruce(p_server);
}

Engine::Routine ClaimBackup() {
    if (!CLIOptions::BackupPath() || !Overlaps(CLIOptions::Target(), ETarget::Server)) co_return;
    const std::filesystem::path file = *CLIOptions::BackupPath();
    co_await ClaimBackup(file);
}

void LoadBackup(const GameRoles& p_roles) {
    if (Contexts* server = p_roles.Find(ETarget::Server)) LoadBackup(*server);
}
}

SCHEDULED(Backup::WorldBackup)
