#include "app/Program.h"

#include "app/Types.h"
#include "backend/users/Routing.h"
#include "core/assets/Catalogues.h"
#include "core/assets/Config.h"
#include "core/views/ViewsManager.h"
#include "gameplay/combat/CombatUtility.h"
#include "gameplay/world/WorldBackup.h"
#include "net/commands/InputCommandInjector.h"
#include "net/sessions/NetworkSetup.h"
#include "presentation/audio/AudioManager.h"
#include "presentation/rendering/GlobalShaderProperties.h"
#include "presentation/rendering/WindowIcon.h"
#include "replication/ReconciliationController.h"
#include "replication/snapshots/SnapshotReceiver.h"
#include "telemetry/admin/HttpServer.h"
#include "telemetry/analytics/Providers.h"

namespace Drovix {

static constexpr StartupRoutine MAIN_PRE_INIT[] = {
    {0, "ContentCatalogsInitializer", Assets::ContentCatalogsInitializer::_LoadCatalogs},
    {100, "RuntimeConfigCollection", Configs::RuntimeConfigCollection::_Load},
};

static constexpr StartupHook GAME_STARTING[] = {
    {100, "EngineAudioGroup", Audio::EngineAudioGroup::Init},
    {100, "GlobalShaderProperties", Rendering::GlobalShaderProperties::Init},
    {100, "WindowIcon", Rendering::ShowWindowIcon},
    {100, "Providers", Analytics::Providers::Start},
    {300, "HttpServer", Networking::HttpServer::Start},
    {201, "WorldBackup", Backup::LoadBackup},
};

static constexpr StartupHook GAME_STOPPING[] = {
    {100, "EngineAudioGroup", Audio::EngineAudioGroup::Close},
    {100, "Providers", Analytics::Providers::Stop},
    {100, "HttpServer", Networking::HttpServer::Stop},
};

static std::unique_ptr<Contexts> MakeContexts(ETarget p_role) {
    auto contexts = std::make_unique<Contexts>(p_role, MakeIndices);
    contexts->Views = std::make_shared<Views::ViewsManager>(*contexts);
    Networking::CreateInputService(*contexts);
    contexts->NetworkSetup->MakeSnapshotReceiver = Networking::Snapshots::SnapshotReceiver::Make;
    contexts->InputCommandInjector->AddValidator(Combat::DamageNotAlreadyExist);
    contexts->InputCommandInjector->AddValidator(Combat::ExplosionNotAlreadyExist);
    DB::ConnectNetworkToBackend(*contexts);
    return contexts;
}

static std::unique_ptr<IReconciliationController> MakeReconciliationController(Contexts& p_contexts) {
    return std::make_unique<ReconciliationController>(p_contexts);
}

ProgramParts PartsOfProgram() {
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
