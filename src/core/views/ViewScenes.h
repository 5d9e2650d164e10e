// Whole scenes as views of entities, loaded and unloaded step by step. Main thread only.
#pragma once
#include <memory>
#include <string>
#include <vector>

#include "core/systems/Contexts.h"
#include "engine/Object.h"
#include "engine/Scene.h"
#include "engine/Set.h"

namespace Drovix::Assets {
class AssetLoad;
}

namespace Drovix::Views {
class ViewsManager;
}

namespace Drovix::Views::Scenes {

/// One scene of the content for one role, shared by all entities that show it.
class SceneLoadingOperation {
public:
    enum class EState : uint8_t { Unloaded, Loading, Loaded };

    SceneLoadingOperation(Contexts& p_role, std::string p_key);

    EState State() const { return m_state; }
    bool IsLoaded() const { return m_state == EState::Loaded; }
    /// True when the scene can't be loaded. It is not tried again.
    bool HasFailed() const { return m_hasFailed; }

    /// The scene stays loaded while somebody holds it. Each component that refers to it does so.
    bool ShouldBeLoaded() const { return m_holders > 0; }
    void Hold() { ++m_holders; }
    void Release() { --m_holders; }

    /// The objects of a loaded scene that have no parent in it.
    std::vector<Engine::Object*> RootObjects() const;

private:
    friend class ScenesLoader;
    /// True when it has made a step.
    bool Update(bool p_mayLoad);
    void FinishLoading();
    void Unload();

    const std::weak_ptr<ViewsManager> m_views;
    const std::string m_key;
    EState m_state = EState::Unloaded;
    bool m_hasFailed = false;
    uint32_t m_holders = 0;
    std::shared_ptr<Assets::AssetLoad> m_load;
    Engine::Ref<Engine::Scene> m_scene;
    Engine::Ref<Engine::Object> m_parent;  ///< of its objects, when they left their scene
};

using SceneLoadingOperations = std::vector<std::shared_ptr<SceneLoadingOperation>>;

/// Makes at most one step in a frame. It loads nothing while a scene must still be unloaded, so that old and new scenes
/// never need memory at the same time.
class ScenesLoader final : public Engine::Component {
public:
    static std::shared_ptr<SceneLoadingOperation> Load(Contexts& p_role, const std::string& p_key);
    /// The operations whose scene must still be loaded or unloaded.
    static SceneLoadingOperations PendingOperations();

private:
    static ScenesLoader& Instance();
    void OnUpdate() override;

    SceneLoadingOperations m_operations;
};

/// Measures the progress for a loading screen.
class ScenesLoadingProgress {
public:
    void Reset() { m_seen.clear(); }
    /// The finished share of all operations that were pending since Reset; 0 before there was any.
    float GetProgress();

private:
    Set<std::shared_ptr<SceneLoadingOperation>> m_seen;
};

}
