#pragma once
#include <span>
#include <string>
#include <vector>

#include "ecs/Component.h"
#include "ecs/Fwd.h"
#include "engine/Object.h"

namespace Drovix::Templates {

/// The components that an entity gets when it is made from a template. Entities share these instances.
class EntityTemplate final : public Engine::Component {
public:
    explicit EntityTemplate(std::vector<AnyComponent> p_components) : m_components(std::move(p_components)) {}

    const std::string& Name() const { return Owner().Name(); }
    std::span<const AnyComponent> Components() const { return m_components; }

private:
    const std::vector<AnyComponent> m_components;
};

/// Call it before a world is saved: writes LostTemplateComponents.
void NoteRemovedComponents(GameContext& p_game);

}
