// A server's pathfinder, and the loading of the realm's navigation mesh into it.
#include "engine/navigation/NavMesh.h"

#include <future>

#include "core/assets/AssetLoad.h"
#include "core/assets/AssetsExtensions.h"
#include "core/base/Format.h"
#include "core/base/JDebug.h"
#include "core/components/ViewComponents.h"
#include "core/systems/Scheduled.h"
#include "data/ai/Pathfinding.h"
#include "data/realm/Realms.h"
#include "engine/Clock.h"
#include "engine/Object.h"
#include "gameplay/ai/pathfinding/PathfindingUtil.h"

namespace Drovix::AI::Pathfinding {

// Creates the pathfinder entity from its configured template and gives it the realm's navigation
// mesh. PathfinderSpawner makes the entity once the config is there, and NavmeshLoader then waits
// until it has a view and the current realm has a Navmesh. The flags NavmeshLoading and
// NavmeshLoaded take the entity out of the loader's query, so one load runs at a time. Load reads
// the asset across frames, parses it on another thread and publishes the host as role state, where
// ActiveMesh finds it.
struct PathfinderSpawner : DelayedInitSystem {
    bool IsReady() override {
        // The config is tested first because Template() reads it. A pathfinder that already
        // exists, such as a restored one, prevents a second.
        return Config().HasUnique<PathfindingConfigComponent>() && Template() && !Game().HasUnique<Pathfinder>();
    }
    void Setup() override { AddEntityTemplateInstance(Game().CreateEntity(), Template()).Set<Pathfinder>(true); }
    const ObjectReference& Template() { return Config().Unique<PathfindingConfigComponent>().PathfinderTemplate; }
};

struct NavmeshLoader : DrovSystem {
    static constexpr auto Whom = AllOf<Pathfinder, Views::ViewPrefabInstance>().NoneOf<NavmeshLoading, NavmeshLoaded>();

    /// A backup contains the flags, but not the mesh.
    void Initialize() {
        if (GameEntity* restored = Game().UniqueEntity<Pathfinder>()) {
            restored->Set<NavmeshLoading>(false);
            restored->Set<NavmeshLoaded>(false);
        }
    }
    void Update(GameEntity& p_pathfinder) {
        const GameEntity* realm = Game().UniqueEntity<Realms::CurrentRealm>();
        if (!realm || !realm->Has<Navmesh>()) return;
        // Set before anything can fail, so the entity leaves Whom at once. The next update neither
        // starts a second load nor repeats the error below.
        p_pathfinder.Set<NavmeshLoading>(true);
        auto* host = p_pathfinder.Get<Views::ViewPrefabInstance>().Instance->Find<Engine::PathfinderHost>();
        if (!host) return JDebug::LogError("Failed to load navmesh: the pathfinder's object has no PathfinderHost");
        m_loading.Start(Load(p_pathfinder, *host, realm->Get<Navmesh>().NavmeshData));
    }

private:
    Engine::Routine Load(EntityHandle<GameEntity> p_pathfinder, LoadedHost p_host, AssetReference p_data) {
        JDebug::Log(Format("[%.1f] Navmesh started loading", Engine::SecondsSinceStart()));
        p_host->SetEnabled(false);
        const auto asset = Assets::GetOrLoadAssetAsync(p_data.RuntimeKey().value_or(""));
        while (!asset->IsDone()) co_await Engine::NextFrame();
        if (!asset->GetText()) co_return JDebug::LogError("Failed to load navmesh: " + asset->Key());
        auto graph = std::async(std::launch::async, Deserialize, *asset->GetText());
        while (graph.wait_for(std::chrono::milliseconds(1)) != std::future_status::ready) co_await Engine::NextFrame();
        // Frames have passed since the routine began, so the entity or its object may be gone.
        if (!p_pathfinder || !p_host) co_return;
        // An exception thrown in Deserialize on the other thread is kept in the future and comes
        // out at get().
        try {
            p_host->Graph = graph.get();
        } catch (const std::exception& error) {
            co_return JDebug::LogError(std::string("Failed to load navmesh: ") + error.what());
        }
        p_host->SetEnabled(true);
        // From here on ActiveMesh returns the mesh. Graph is filled before this, so no reader gets
        // the host without it.
        Role().State<LoadedHost>() = p_host;
        p_pathfinder.Get()->Set<NavmeshLoading>(false);
        p_pathfinder.Get()->Set<NavmeshLoaded>(true);
        JDebug::Log(Format("[%.1f] Navmesh ended loading", Engine::SecondsSinceStart()));
    }
    static std::shared_ptr<const Engine::NavMesh> Deserialize(const std::string& p_bytes) {
        return std::make_shared<Engine::NavMesh>(p_bytes);
    }

    Engine::RunningRoutine m_loading;
};

}

SCHEDULED(AI::Pathfinding::PathfinderSpawner)
SCHEDULED(AI::Pathfinding::NavmeshLoader)
