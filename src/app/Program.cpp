/*
 * Puts the program together: the routines and hooks that run when it starts and stops, and the
 * functions that make its contexts and its reconciliation controller. PartsOfProgram collects them
 * all, and main passes that function to Main::Run.
 */
#include "app/Program.h"

#include "app/Types.h"
#include "backend/calls/LibraryLog.h"
#include "backend/users/Routing.h"
#include "core/assets/Catalogues.h"
#include "core/assets/Config.h"
#include "gameplay/combat/CombatUtility.h"
#include "gameplay/world/WorldBackup.h"
#include "net/commands/InputCommandInjector.h"
#include "net/sessions/NetworkSetup.h"
#include "presentation/audio/AudioManager.h"
#include "presentation/rendering/GlobalShaderProperties.h"
#include "presentation/rendering/GraphicSettingsUtil.h"
#include "presentation/rendering/ShaderPreparation.h"
#include "presentation/rendering/WindowIcon.h"
#include "replication/ReconciliationController.h"
#include "replication/snapshots/SnapshotReceiver.h"
#include "telemetry/admin/HttpServer.h"
#include "telemetry/analytics/Providers.h"

namespace Drovix {

// These routines take no roles, unlike the hooks below.
static constexpr StartupRoutine MAIN_PRE_INIT[] = {
    {"BackupOwner", Backup::ClaimBackup},
    {"ContentCatalogsInitializer", Assets::ContentCatalogsInitializer::_LoadCatalogs},
    {"RuntimeConfigCollection", Configs::RuntimeConfigCollection::_Load},
};

/// A hook that belongs to the process, not to a role.
template <void (*FUNCTION)()>
static void OfProcess(const GameRoles&) {
    // The hook signature demands the roles, but process-wide functions take no argument, so this
    // drops them.
    FUNCTION();
}

// The last three entries are not wrapped in OfProcess, as they take the roles themselves.
static constexpr StartupHook GAME_STARTING[] = {
    {"LibraryLog", OfProcess<DB::TakeLibraryLog>},
    {"EngineAudioGroup", OfProcess<Audio::EngineAudioGroup::Init>},
    {"GlobalShaderProperties", OfProcess<Rendering::GlobalShaderProperties::Init>},
    {"GraphicSettings", OfProcess<Rendering::GraphicSettingsUtil::UseSavedQuality>},
    {"Shaders", OfProcess<Rendering::PrepareShaders>},
    {"WindowIcon", OfProcess<Rendering::ShowWindowIcon>},
    {"Providers", Analytics::Providers::Start},
    {"WorldBackup", Backup::LoadBackup},
    {"HttpServer", Networking::HttpServer::Start},
};

static constexpr StartupHook GAME_STOPPING[] = {
    // This comes first: others may wait for the network, and a person who ends a server may lose patience and kill it.
    {"WorldBackup", Backup::SaveLastBackup},
    {"EngineAudioGroup", OfProcess<Audio::EngineAudioGroup::Close>},
};

// MakeIndices is passed on as a function, to be called with a single context. The lines after it
// fill the state that belongs to this role's contexts alone, so a second role gets its own
// receiver factory and validators.
static std::unique_ptr<Contexts> MakeContexts(ETarget p_role) {
    auto contexts = std::make_unique<Contexts>(p_role, MakeIndices);
    contexts->State<Networking::NetworkSetup>().MakeSnapshotReceiver = Networking::Snapshots::SnapshotReceiver::Make;
    auto& injector = contexts->State<Networking::InputCommandInjector>();
    // Both validators go to the injector of these contexts, before anyone outside has them.
    injector.AddValidator(Combat::DamageNotAlreadyExist);
    injector.AddValidator(Combat::ExplosionNotAlreadyExist);
    DB::ConnectNetworkToBackend(*contexts);
    return contexts;
}

static std::unique_ptr<IReconciliationController> MakeReconciliationController(Contexts& p_contexts) {
    return std::make_unique<ReconciliationController>(p_contexts);
}

ProgramParts PartsOfProgram() {
    // The types come before the schedule is read. The rehearsal in main never gets here, so it
    // makes this call itself.
    TypesOfProgram();
    return {
        .Schedule = Schedule(),
        .MainPreInit = MAIN_PRE_INIT,
        .GameStarting = GAME_STARTING,
        .GameStopping = GAME_STOPPING,
        .MakeContexts = MakeContexts,
        .MakeReconciliationController = MakeReconciliationController,
    };
}

}
