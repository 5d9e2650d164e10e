// Loading of content by key. Files are read by workers, everything else happens on the main thread.
//
//     std::shared_ptr<AssetLoad> sound = GetOrLoadAssetAsync(config.Reference);
//     co_await Until([&] { return sound->IsDone(); });
//     if (const auto* palette = sound->Get<ColorPalette>()) ...
#pragma once
#include <memory>
#include <string>
#include <vector>

#include "core/assets/AssetContent.h"
#include "engine/Ref.h"
#include "engine/Scene.h"
#include "engine/Values.h"

namespace Drovix::Assets {

/// One asset. Everybody who asks for it meanwhile shares it; it stays loaded until the last one has let go. Main thread
/// only.
class AssetLoad {
public:
    explicit AssetLoad(std::string p_key);
    ~AssetLoad();
    AssetLoad(const AssetLoad&) = delete;
    AssetLoad& operator=(const AssetLoad&) = delete;

    const std::string& Key() const { return m_key; }
    /// True also when the load failed. The log then says why.
    bool IsDone();
    bool HasFailed() const { return m_isDone && std::holds_alternative<std::monostate>(m_content); }

    // The value that was loaded. Null before it is done, when it failed, and when the asset is something else.

    const AnyComponent& Value() const;
    template <class T>
    const T* Get() const {
        return Value().Is<T>() ? &Value().As<T>() : nullptr;
    }
    const std::string* GetText() const { return m_isDone ? std::get_if<std::string>(&m_content) : nullptr; }
    /// A model or a picture: Engine::RenderMesh, Engine::Pixels.
    template <class T>
    std::shared_ptr<const T> GetShared() const {
        const auto* shared = m_isDone ? std::get_if<std::shared_ptr<const T>>(&m_content) : nullptr;
        return shared ? *shared : nullptr;
    }
    /// A template to clone. An entity's template has the component EntityTemplate.
    Engine::Object* Prefab() const { return m_prefab.Get(); }
    /// Makes a new scene with its objects at each call.
    Engine::Scene* CreateScene(Engine::Scene::EPhysics p_physics) const;

private:
    friend class AssetLoader;
    bool HasLostPrefab() const;
    void Finish();
    Engine::Object& Create(const ObjectContent& p_object, Engine::Object& p_parent) const;

    const std::string m_key;
    bool m_isRead = false;
    bool m_isDone = false;
    AssetContent m_content;
    std::vector<std::shared_ptr<AssetLoad>> m_dependencies;
    Engine::Ref<Engine::Object> m_prefab;
};

std::shared_ptr<AssetLoad> GetOrLoadAssetAsync(const std::string& p_key);
/// The reference must name an asset.
template <class TKind>
std::shared_ptr<AssetLoad> GetOrLoadAssetAsync(const AssetReferenceTo<TKind>& p_reference) {
    return GetOrLoadAssetAsync(p_reference.RuntimeKey().value());
}

/// Waits for every load that has begun: for tools and tests, never in a tick. False when all were done before.
bool FinishLoads();

/// Keeps the request's prefab loaded after the request has gone. Each call needs one call of ReleasePrefab.
void KeepPrefab(std::shared_ptr<AssetLoad> p_request);
void ReleasePrefab(const Engine::Object& p_prefab);

}
