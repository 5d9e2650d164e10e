#pragma once
#include <vector>

#include "engine/Math.h"
#include "engine/MemoryPool.h"
#include "replication/mirror/PlaceSet.h"

namespace Drovix::Networking::Snapshots {

/// The entities that only near players get, in a grid over the ground. So the cost of a search depends on what is
/// around the player, not on the size of the world.
class AreaOfInterestFilter {
public:
    using Place = Drovix::Serialization::Place;
    using PlaceSet = Drovix::Serialization::PlaceSet;

    struct ObjectInfo {
        Vector3 WorldPosition;
        float AreaDistance = 0;
        bool Is2D = false;
    };

    void Put(Place p_place, const ObjectInfo& p_info);
    void Remove(Place p_place);

    const PlaceSet& All() const { return m_all; }
    /// The entities whose areas touch the player's area, and the player. Empty when the player has no area.
    PlaceSet Near(Place p_player) const;

private:
    struct Member {
        ObjectInfo Info;
        Place Where;
    };
    using Cell = Engine::PooledVector<Member>;
    struct Address {
        uint64_t Key = 0;
        Cell* InCell = nullptr;
        size_t Index = 0;
    };

    static void AddNear(const ObjectInfo& p_player, const Cell& p_cell, PlaceSet& p_near);

    Engine::PooledMap<uint64_t, Cell> m_cells;  ///< none is empty
    std::vector<Address> m_addresses;           ///< by place
    PlaceSet m_all;
    float m_reach = 0;  ///< no area in the grid was ever larger
};

}
