/*
 * Ties a view to one entity of a role and undoes that tie. Link ends an earlier link, checks the
 * new entity, signs up the listeners and only then calls the view's own hooks. Unlink signs off
 * while role and entity are still known, and forgets both before the last clean-up. m_entity tells
 * whether a view is linked; m_role is set and cleared with it.
 */
#include "core/views/ObjectView.h"

#include <stdexcept>

#include "core/base/JDebug.h"
#include "core/views/ViewsManager.h"
#include "engine/ComponentTypes.h"

namespace Drovix::Views {

/// A text such as "HealthBar on gameObject Player"
static std::string NameOf(const AObjectView& p_view) {
    const Engine::ComponentType* type = Engine::ComponentTypes::Find(p_view);
    return std::string(type ? type->Name : typeid(p_view).name()) + " on gameObject " + p_view.Owner().Name();
}

bool AObjectView::Link(Contexts& p_role, Entity* p_entity) {
    if (p_entity && p_entity == m_entity && &p_role == m_role) return false;
    // The old link ends before the new entity is checked, so a refused entity leaves the view
    // unlinked.
    Unlink();
    if (!Anchor().IsAlive()) return false;  // its last hooks may have run, and then nobody would unlink it
    if (!p_entity || !p_entity->IsEnabled() || !CanShow(*p_entity)) {
        JDebug::LogError("Try to link " + NameOf(*this) + " with " + (p_entity ? p_entity->ToText() : "null Entity"),
                         &Owner());
        return false;
    }
    m_role = &p_role;
    m_entity = p_entity;
    m_entity->AddDestroyListener(*this);
    if (auto* listener = dynamic_cast<IPhysicsListener*>(this)) {
        listener->LinkedView = this;
        p_role.State<ViewsManager>().PhysicsListeners.Add(*listener);
    }
    if (auto* listener = dynamic_cast<IPostPhysicsListener*>(this)) {
        listener->LinkedView = this;
        p_role.State<ViewsManager>().PostPhysicsListeners.Add(*listener);
    }
    Initialize();
    RegisterToEvents();  // this comes last, because an event may end the view's object
    // True even when an event has already ended the link again.
    return true;
}

void AObjectView::Unlink() {
    if (!m_entity) return;
    if (auto* listener = dynamic_cast<IPhysicsListener*>(this))
        m_role->State<ViewsManager>().PhysicsListeners.Remove(*listener);
    if (auto* listener = dynamic_cast<IPostPhysicsListener*>(this))
        m_role->State<ViewsManager>().PostPhysicsListeners.Remove(*listener);
    if (m_entity->IsEnabled()) UnregisterFromEvents();
    m_entity->RemoveDestroyListener(*this);
    m_role = nullptr;
    // From here on a nested Unlink returns at once, should the clean-up below cause one.
    m_entity = nullptr;
    m_whileLinked.clear();
    m_routinesWhileLinked = {};
    for (ALinkedMember* member = m_members; member; member = member->m_next) member->EndWithLink();
    OnUnlinked();
}

Contexts& AObjectView::Role() const {
    // Called only because it throws when there is no link.
    AnyEntity();
    return *m_role;
}

Entity& AObjectView::AnyEntity() const {
    if (!m_entity) throw std::logic_error(NameOf(*this) + " is not linked");
    return *m_entity;
}

// Goes from the object upwards, so the nearest linked view decides; unlinked ones are passed over.
Contexts* RoleBehind(const Engine::Object& p_object) {
    for (const Engine::Object* object = &p_object; object; object = object->Parent())
        for (const AObjectView* view : object->FindAll<AObjectView>())
            if (view->LinkedRole()) return view->LinkedRole();
    return nullptr;
}
}
