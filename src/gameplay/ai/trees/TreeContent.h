// Behaviour trees and blackboards as content: docs/behaviour.md.
#pragma once
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/systems/Contexts.h"
#include "engine/behaviour/Tree.h"

namespace Drovix::AI {

/// Leads tasks from the object of their tree to the agent's entity.
class ITreeHost {
public:
    virtual ~ITreeHost() = default;
    virtual GameEntity& AgentEntity() const = 0;
    virtual Contexts& AgentRole() const = 0;
};

void AddTreeAssetTypes();
std::vector<std::string_view> TaskNames();

/// The shared parts are texts of files that have only Variables and Parts. Throws a JsonError. Any thread.
Engine::TreeDesign ReadTree(std::string_view p_text, std::span<const std::string> p_sharedParts = {});

}
