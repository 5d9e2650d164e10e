/*
 * Loads scenes for entities that have a scene view and ShouldLoadView, and unloads them when
 * nobody holds them. ViewSceneLoader adds a SceneAssetRequest with the shared operation of the
 * scene; once that is loaded, SceneAssetRequestCompletionHandler links the scene's views to the
 * entity and replaces the request with a ViewSceneInstance. These systems only change the count of
 * holders: the loading and unloading itself happens in ScenesLoader::OnUpdate, which moves the
 * operations on from frame to frame.
 */
#include "core/views/ViewScenes.h"

#include <algorithm>

#include "core/assets/AssetLoad.h"
#include "core/base/JDebug.h"
#include "core/components/AssetComponents.h"
#include "core/components/ViewComponents.h"
#include "core/systems/Scheduled.h"
#include "core/views/ObjectView.h"
#include "core/views/ViewsManager.h"

namespace Drovix::Views::Scenes {

using Assets::SceneAssetRequest;

// --- Loading

SceneLoadingOperation::SceneLoadingOperation(Contexts& p_role, std::string p_key)
    : m_views(p_role.ShareState<ViewsManager>()), m_key(std::move(p_key)) {}

// Objects that were moved below m_parent are no longer roots of their scene, so m_parent is asked
// first. The result is a copy and stays whole when the hierarchy changes.
std::vector<Engine::Object*> SceneLoadingOperation::RootObjects() const {
    std::span<Engine::Object* const> roots;
    if (m_parent)
        roots = m_parent->Children();
    else if (m_scene)
        roots = m_scene->Roots();
    return {roots.begin(), roots.end()};
}

// Waiting for a load is no step, so other operations may go on in that frame. An operation that
// loses its holders while loading waits for the load to end, and FinishLoading then drops it.
bool SceneLoadingOperation::Update(bool p_mayLoad) {
    switch (m_state) {
        case EState::Unloaded:
            if (!ShouldBeLoaded() || !p_mayLoad || m_hasFailed) return false;
            m_load = Assets::GetOrLoadAssetAsync(m_key);
            m_state = EState::Loading;
            return true;
        case EState::Loading:
            if (!m_load->IsDone()) return false;
            FinishLoading();
            return true;
        case EState::Loaded:
            if (ShouldBeLoaded()) return false;
            Unload();
            return true;
    }
    return false;
}

void SceneLoadingOperation::FinishLoading() {
    const auto views = m_views.lock();
    if (!views || !ShouldBeLoaded()) return Unload();
    m_scene = m_load->CreateScene(Engine::Scene::EPhysics::Shared);
    if (!m_scene) {
        JDebug::LogError("View scene \"" + m_key + "\" can't be loaded, so its entities have no view");
        m_hasFailed = true;
        return Unload();
    }
    m_parent = views->RegisterSceneObjects(*m_scene);
    m_state = EState::Loaded;
}

void SceneLoadingOperation::Unload() {
    if (m_parent) m_parent->Destroy();
    if (m_scene) m_scene->Unload();
    m_load.reset();
    m_state = EState::Unloaded;
}

ScenesLoader& ScenesLoader::Instance() {
    static Engine::Ref<ScenesLoader> s_instance;
    if (!s_instance) {
        Engine::Object& object = Engine::Object::Create("ScenesLoader");
        object.KeepAcrossScenes();
        s_instance = object.Add<ScenesLoader>();
    }
    return *s_instance;
}

std::shared_ptr<SceneLoadingOperation> ScenesLoader::Load(Contexts& p_role, const std::string& p_key) {
    SceneLoadingOperations& operations = Instance().m_operations;
    // The manager is compared too, so two roles with the same key get an operation each. An
    // operation stays listed after unloading, which is how a failure is remembered.
    for (const auto& operation : operations)
        if (operation->m_key == p_key && operation->m_views.lock().get() == &p_role.State<ViewsManager>())
            return operation;
    return operations.emplace_back(std::make_shared<SceneLoadingOperation>(p_role, p_key));
}

SceneLoadingOperations ScenesLoader::PendingOperations() {
    SceneLoadingOperations pending = Instance().m_operations;
    std::erase_if(pending,
                  [](const auto& p_operation) { return p_operation->IsLoaded() == p_operation->ShouldBeLoaded(); });
    return pending;
}

void ScenesLoader::OnUpdate() {
    // Looks at all operations first: one that still has to go, wherever it is in the list, keeps
    // the others from starting a load. Loads that already run may finish.
    const bool mustUnload = std::ranges::any_of(m_operations, [](const auto& p_operation) {
        return p_operation->State() != SceneLoadingOperation::EState::Unloaded && !p_operation->ShouldBeLoaded();
    });
    for (size_t i = 0; i < m_operations.size(); ++i)  // an index: hooks of a new scene may add operations
        if (m_operations[i]->Update(!mustUnload)) return;
}

// Finished operations stay in m_seen: with 3 of 4 settled the result is 0.75. It can fall when new
// operations turn up, as from 2 of 2 to 2 of 3.
float ScenesLoadingProgress::GetProgress() {
    for (const auto& operation : ScenesLoader::PendingOperations()) m_seen.Add(operation);
    if (m_seen.empty()) return 0;
    const auto done = std::ranges::count_if(
        m_seen, [](const auto& p_operation) { return p_operation->IsLoaded() == p_operation->ShouldBeLoaded(); });
    return static_cast<float>(done) / static_cast<float>(m_seen.size());
}

// --- The entities that show a scene

template <class TView>
struct ViewSceneLoader : DrovSystem {
    static constexpr auto Whom = AllOf<TView, ShouldLoadView>().template NoneOf<SceneAssetRequest, ViewSceneInstance>();

    void Update(GameEntity& p_entity) {
        const Text key = p_entity.Get<TView>().SceneRef.RuntimeKey();
        if (!key || key->empty()) return;
        const auto operation = ScenesLoader::Load(Role(), *key);
        // After a failure the request is removed and the entity matches Whom again; without this
        // line it would get a new request over and over.
        if (operation->HasFailed()) return;
        operation->Hold();
        p_entity.Add<SceneAssetRequest>({operation});
    }
};
struct ClientViewSceneLoader : ViewSceneLoader<ClientViewScene> {};
struct ServerViewSceneLoader : ViewSceneLoader<ServerViewScene> {};

struct SceneAssetRequestCompletionHandler : DrovSystem {
    static constexpr auto Whom = AllOf<SceneAssetRequest>();

    void Update(GameEntity& p_entity) {
        const auto operation = p_entity.Get<SceneAssetRequest>().Operation;
        if (!operation->IsLoaded() && !operation->HasFailed()) return;
        if (operation->IsLoaded()) {
            for (const Engine::Object* object : operation->RootObjects())
                for (AObjectView* view : object->FindAll<AObjectView>()) view->Link(Role(), &p_entity);
            // The new component's hold comes before the request's release, so with one entity the
            // count goes 1, 2, 1 and doesn't touch 0.
            operation->Hold();
            p_entity.Add<ViewSceneInstance>({operation});
        }
        p_entity.Remove<SceneAssetRequest>();
    }
};

// An entity that loses ShouldLoadView while its request is pending still gets its
// ViewSceneInstance when the scene is loaded, and loses it here.
struct ViewSceneUnloader : DrovSystem {
    static constexpr auto Whom = AllOf<ViewSceneInstance>().NoneOf<ShouldLoadView>();
    void Update(GameEntity& p_entity) { p_entity.Remove<ViewSceneInstance>(); }
};

}

SCHEDULED(Views::Scenes::ClientViewSceneLoader)
SCHEDULED(Views::Scenes::ServerViewSceneLoader)
SCHEDULED(Views::Scenes::SceneAssetRequestCompletionHandler)
SCHEDULED(Views::Scenes::ViewSceneUnloader)
