// An entity that names an object template gets a copy of it while it has ShouldLoadView.
#include "core/views/ViewPrefabs.h"

#include <algorithm>
#include <concepts>
#include <functional>
#include <vector>

#include "core/assets/AssetLoad.h"
#include "core/assets/AssetsExtensions.h"
#include "core/base/Format.h"
#include "core/base/JDebug.h"
#include "core/components/AssetComponents.h"
#include "core/components/Components.h"
#include "core/loop/Turns.h"
#include "core/systems/Scheduled.h"
#include "core/views/ObjectView.h"
#include "core/views/SimplePool.h"
#include "core/views/ViewsManager.h"
#include "core/views/WorldTransformComputer.h"
#include "engine/render/Camera.h"

namespace Drovix::Views {

using Assets::PrefabAsset;
using Assets::PrefabAssetId;

/// Calls its listener when the object is destroyed, no matter by whom.
class DestroyListener final : public Engine::Component {
public:
    std::function<void()> OnDestroyed;

private:
    void OnDestroy() override {
        if (OnDestroyed) OnDestroyed();
    }
};

/// TView is ClientViewPrefab or ServerViewPrefab.
template <class TEntity, class TView>
struct ViewPrefabLoader : DrovSystem {
    static constexpr auto Whom =
        AllOf<TView, ShouldLoadView>().template NoneOf<ViewPrefabLoading, ViewPrefabInstance>();

    void Update(TEntity& p_entity) {
        const TView& view = p_entity.template Get<TView>();
        const Text key = view.ViewRef.RuntimeKey();
        if (!key) return;
        if (key->empty()) {
            JDebug::LogError("Invalid key for prefab view (entity: " + p_entity.ToText() + ")");
            return p_entity.template Remove<TView>();
        }
        p_entity.template Add<ViewPrefabLoading>({CreatePrefabLoader(p_entity, key), IsPooled(view)});
    }

private:
    static bool IsPooled(const ClientViewPrefab& p_view) { return p_view.Pooled; }
    static bool IsPooled(const ServerViewPrefab&) { return false; }
};

template <class TEntity, class TView>
struct ViewPrefabLoadingCompletion : DrovSystem {
    static constexpr auto Whom = AllOf<ViewPrefabLoading>();

    void Execute() { m_shown.clear(); }
    void Update(TEntity& p_entity) {
        const ViewPrefabLoading loading = p_entity.template Get<ViewPrefabLoading>();
        TEntity* loader = Role().Of<typename TEntity::Context>().template Find<Indices::Id>(loading.LoaderEntity);
        if (!loader) return p_entity.template Remove<ViewPrefabLoading>();
        if (!loader->template Has<PrefabAsset>()) return;
        Engine::Object* prefab = loader->template Get<PrefabAsset>().Prefab.Get();
        if (!IsFirstOf(prefab) && !IsItsTurn(p_entity)) return;
        p_entity.template Remove<ViewPrefabLoading>();
        loader->template Set<Destroyed>(true);
        if (prefab)
            Show(p_entity, *prefab, loading.Pooled);
        else
            GiveUp(p_entity, loader->template Get<PrefabAssetId>().Id);
    }

private:
    /// True for the first object of that template in this tick, which needn't wait for its turn. Otherwise a menu, the
    /// only one of its kind, would come after the names of a crowd.
    bool IsFirstOf(const Engine::Object* p_prefab) {
        if (std::ranges::find(m_shown, p_prefab) != m_shown.end()) return false;
        m_shown.push_back(p_prefab);
        return true;
    }

    /// Spreads the objects over several frames: a player who enters a full hub hears of everybody in the same tick, and
    /// each of them has a name above the head.
    bool IsItsTurn(const TEntity& p_entity) {
        if constexpr (std::same_as<TView, ServerViewPrefab>) return true;
        float distance = 0;
        if constexpr (std::same_as<TEntity, GameEntity>)
            if (const Engine::Camera* eyes = Engine::Camera::Main())
                distance = Distance(eyes->Owner().WorldPosition(), WorldTransformComputer::GetWorldPosition(&p_entity));
        return m_turns.IsMine(&p_entity, distance);
    }

    void Show(TEntity& p_entity, Engine::Object& p_prefab, bool p_isPooled) {
        const std::string name = Format("%s (%u)", p_prefab.Name().c_str(), p_entity.template Get<Id>().Value);
        Engine::Object& instance = Role().State<ViewsManager>().Instantiate(p_prefab, name, p_isPooled);
        auto* listener = instance.Find<DestroyListener>();
        if (!listener) listener = &instance.Add<DestroyListener>();
        listener->OnDestroyed = [entity = EntityHandle(p_entity), &instance] { Forget(entity, instance); };
        p_entity.template Add<ViewPrefabInstance>({p_prefab, instance, p_isPooled});
        for (AObjectView* view : instance.FindAll<AObjectView>()) {
            if (!IsShownBy(p_entity, instance)) return;  // a listener has ended this view
            if (view->CanShow(p_entity)) view->Link(Role(), &p_entity);
        }
    }

    static void GiveUp(TEntity& p_entity, const Text& p_key) {
        JDebug::LogError("No view for " + p_entity.ToText() + ": \"" + std::string(View(p_key)) + "\" has no object");
        p_entity.template TryRemove<TView>();
    }

    static bool IsShownBy(const TEntity& p_entity, const Engine::Object& p_instance) {
        return p_entity.template GetOrDefault<ViewPrefabInstance>().Instance.IsTo(p_instance);
    }

    /// Somebody else destroyed the object. The entity may show another one by now.
    static void Forget(const EntityHandle<TEntity>& p_entity, const Engine::Object& p_instance) {
        TEntity* entity = p_entity.Get();
        if (entity && IsShownBy(*entity, p_instance)) entity->template Remove<ViewPrefabInstance>();
    }

    std::vector<const Engine::Object*> m_shown;  // templates that have been shown in this tick
    Turns m_turns{300};                          // a view takes 0.15 to 0.4 ms
};

template <class TEntity>
struct ViewPrefabUnloader : DrovSystem {
    static constexpr auto Whom = AllOf<ViewPrefabInstance>().template NoneOf<ShouldLoadView>();
    void Cleanup(TEntity& p_entity) { p_entity.template Remove<ViewPrefabInstance>(); }
};

template <class TEntity>
struct ClientViewPrefabLoader : ViewPrefabLoader<TEntity, ClientViewPrefab> {};
template <class TEntity>
struct ClientViewPrefabLoadingCompletion : ViewPrefabLoadingCompletion<TEntity, ClientViewPrefab> {};
template <class TEntity>
struct ServerViewPrefabLoader : ViewPrefabLoader<TEntity, ServerViewPrefab> {};
template <class TEntity>
struct ServerViewPrefabLoadingCompletion : ViewPrefabLoadingCompletion<TEntity, ServerViewPrefab> {};

void ReleaseView(const ViewPrefabInstance& p_view, Contexts&, Entity&) {
    if (p_view.Instance && p_view.Pooled) {
        // Hidden parts must be unlinked too: else they would still show this entity when another one uses the object.
        for (AObjectView* view : p_view.Instance->FindAllBelow<AObjectView>(Engine::ESearch::All)) view->Unlink();
        // A parked object may outlive the entities of the role.
        if (auto* listener = p_view.Instance->Find<DestroyListener>()) listener->OnDestroyed = nullptr;
        SimplePool::Despawn(p_view.Instance);
    } else if (p_view.Instance) {
        p_view.Instance->DestroyNow();
    }
    // The template of a pooled object stays loaded, because the pool makes more copies from it.
    if (p_view.Prefab && !p_view.Pooled) Assets::ReleasePrefab(*p_view.Prefab);
}

}

SCHEDULED_FOR(Views::ClientViewPrefabLoader, GameEntity, NetworkEntity, UIEntity)
SCHEDULED_FOR(Views::ClientViewPrefabLoadingCompletion, GameEntity, NetworkEntity, UIEntity)
SCHEDULED_FOR(Views::ViewPrefabUnloader, GameEntity, NetworkEntity, UIEntity)
SCHEDULED_FOR(Views::ServerViewPrefabLoader, GameEntity, NetworkEntity)
SCHEDULED_FOR(Views::ServerViewPrefabLoadingCompletion, GameEntity, NetworkEntity)
