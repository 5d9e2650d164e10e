// The parts of a snapshot. Its codec writes the components, so the field lists leave them out.
#pragma once
#include <algorithm>
#include <cstdint>
#include <memory>
#include <vector>

#include "ecs/Component.h"
#include "ecs/Fwd.h"
#include "engine/Fields.h"

namespace Drovix::Serialization {

struct SerializableComponent {
    ComponentNumber Number = NO_NUMBER;
    uint32_t ModificationTick = 0;
    AnyComponent Value;  ///< none once it was removed
};

/// The state of an entity in a tick. All snapshots in which it is the same share one instance.
struct SerializableEntity {
    uint32_t Id = 0;
    uint32_t ModificationTick = 0;
    std::vector<SerializableComponent> Components;  ///< ascending by number
    uint32_t WholeTick = 0;  ///< when it was last received complete: the tick of all components that are not listed

    /// Null when the component is not listed.
    const SerializableComponent* Find(ComponentNumber p_number) const {
        const auto found = std::ranges::lower_bound(Components, p_number, {}, &SerializableComponent::Number);
        return found != Components.end() && found->Number == p_number ? &*found : nullptr;
    }
    /// Call it only before the entity is shared. An empty value means that the component was removed.
    void Put(ComponentNumber p_number, AnyComponent p_value, uint32_t p_tick) {
        auto slot = std::ranges::lower_bound(Components, p_number, {}, &SerializableComponent::Number);
        if (slot == Components.end() || slot->Number != p_number) slot = Components.emplace(slot);
        *slot = {p_number, p_tick, std::move(p_value)};
    }
};
FIELDS(SerializableEntity, Id)

struct SerializableContext {
    std::vector<std::shared_ptr<const SerializableEntity>> Entities;  ///< ascending by id
    bool IncludePrivateComponents = false;                            ///< for relays only
    size_t ReceivedBytes = 0;                                         ///< of the message that brought it
};
FIELDS(SerializableContext)

WIRE_CLASS(SerializableEntity, SerializableContext)

}

namespace Drovix::Networking::Inputs {

struct SnapshotInputMessage {
    uint32_t NetworkTick = 0;
    uint32_t SnapshotRefTick = 0;  ///< the acknowledged snapshot that this one changes; 0 for a full one
    std::shared_ptr<const Serialization::SerializableContext> Data;
};
FIELDS(SnapshotInputMessage, NetworkTick, SnapshotRefTick, Data)

WIRE_CLASS(SnapshotInputMessage)

}
