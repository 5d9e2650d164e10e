#pragma once
#include "core/components/Components.h"
#include "core/components/ViewComponents.h"
#include "core/views/ObjectView.h"
#include "core/views/ViewsManager.h"

namespace Drovix::Views {

/// Puts its object below the object of its entity's parent, and waits until that object is there: a parent may arrive
/// later than its children. While it is disabled it does nothing; then it catches up.
template <class TEntity>
class AParentView : public ReactiveObjectView<TEntity, Parent> {
protected:
    virtual void PutBelow(Engine::Object& p_parent) {
        this->Owner().SetParent(&p_parent, EParentingMode::KeepLocalValues);
    }

private:
    void OnChanged(TEntity& p_entity, const Parent& p_parent) final {
        if (!this->IsEnabled()) return;
        if (p_parent.Id == 0) return OnRemoved(p_entity, {});
        m_waiting.Start(WaitFor(p_parent.Id));
    }

    void OnRemoved(TEntity& p_entity, Removed<Parent>) final {
        if (!this->IsEnabled()) return;
        m_waiting.Stop();
        const auto* view = p_entity.template TryGet<ViewPrefabInstance>();
        this->Owner().SetParent(view && view->Prefab
                                    ? &this->Role().template State<ViewsManager>().GetPrefabParent(*view->Prefab)
                                    : nullptr);
    }

    void OnEnable() override {
        if (this->IsLinked()) ComponentListener<TEntity, Parent>::HearPresentState(this->Entity());
    }
    void OnDisable() override { m_waiting.Stop(); }

    Engine::Routine WaitFor(uint32_t p_parent) {
        // Looked up each time: the parent may be destroyed and come back while its child waits.
        while (!ObjectOf(p_parent)) co_await Engine::NextFrame();
        PutBelow(*ObjectOf(p_parent));
    }

    Engine::Object* ObjectOf(uint32_t p_entity) const {
        const TEntity* entity =
            this->Role().template Of<typename TEntity::Context>().template Find<Indices::Id>(p_entity);
        return entity ? entity->template GetOrDefault<ViewPrefabInstance>().Instance.Get() : nullptr;
    }

    LinkedRoutine m_waiting{*this};
};

}
