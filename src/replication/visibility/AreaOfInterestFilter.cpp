/*
 * Finds the entities whose areas touch a player's area, with a hash grid over X and Z. Put and
 * Remove keep three things in step: the cells with their members, the address of each place within
 * its cell, and the set of all places. Near then visits only the cells within reach, or simply all
 * cells if that is less work.
 */
#include "replication/visibility/AreaOfInterestFilter.h"

#include <algorithm>
#include <cmath>

namespace Drovix::Networking::Snapshots {

namespace {

constexpr float CELL_SIZE = 32;
/// Every search must reach as far as the largest area. So entities with a larger area than this are kept in a cell of
/// their own, which every search includes.
constexpr float MAX_REACH = 128;
constexpr float MAX_COORDINATE = 1e6f;
constexpr uint64_t EVERYWHERE = uint64_t{1} << 63;

// Rounds down, not towards zero: -5 is in cell -1 and 5 in cell 0. A plain cast would put both
// into cell 0.
int32_t CellOf(float p_coordinate) { return static_cast<int32_t>(std::floor(p_coordinate / CELL_SIZE)); }
uint64_t KeyOf(int32_t p_x, int32_t p_z) {
    // Without the inner cast, the sign bits of a negative z would overwrite x.
    return uint64_t{static_cast<uint32_t>(p_x)} << 32 | static_cast<uint32_t>(p_z);
}

/// False also for not-a-number.
bool FitsGrid(const AreaOfInterestFilter::ObjectInfo& p_info, float p_maxRadius) {
    return std::abs(p_info.WorldPosition.X) < MAX_COORDINATE && std::abs(p_info.WorldPosition.Z) < MAX_COORDINATE &&
           std::abs(p_info.AreaDistance) <= p_maxRadius;
}

}

// An entity that stays in its cell is only overwritten there. Addresses point to cells, so m_cells
// must not move a cell while others are added or erased.
void AreaOfInterestFilter::Put(Place p_place, const ObjectInfo& p_info) {
    const bool fits = FitsGrid(p_info, MAX_REACH);
    const uint64_t key = fits ? KeyOf(CellOf(p_info.WorldPosition.X), CellOf(p_info.WorldPosition.Z)) : EVERYWHERE;
    if (fits) m_reach = std::max(m_reach, p_info.AreaDistance);
    if (p_place >= m_addresses.size()) m_addresses.resize(p_place + 1);
    Address& address = m_addresses[p_place];
    if (!address.InCell || address.Key != key) {
        Remove(p_place);
        Cell& cell = m_cells[key];
        address = {key, &cell, cell.size()};
        cell.emplace_back();
        m_all.Set(p_place);
    }
    (*address.InCell)[address.Index] = {p_info, p_place};
}

void AreaOfInterestFilter::Remove(Place p_place) {
    if (!m_all.Has(p_place)) return;
    const Address address = m_addresses[p_place];
    Cell& cell = *address.InCell;
    // The last member fills the gap, so its address must follow: removing A from A, B, C leaves C,
    // B, with C at index 0.
    m_addresses[cell.back().Where].Index = address.Index;
    cell[address.Index] = cell.back();
    cell.pop_back();
    // Near compares its search with the number of cells, so empty ones must not pile up.
    if (cell.empty()) m_cells.erase(address.Key);
    m_addresses[p_place] = {};
    m_all.Set(p_place, false);
}

void AreaOfInterestFilter::AddNear(const ObjectInfo& p_player, const Cell& p_cell, PlaceSet& p_near) {
    for (const auto& [info, place] : p_cell) {
        Vector3 way = info.WorldPosition - p_player.WorldPosition;
        if (info.Is2D) way.Y = 0;
        // Areas of 50 and 20 touch up to a distance of 70.
        const bool isNear = way.Length() <= p_player.AreaDistance + info.AreaDistance;
        p_near.Words[place / 64] |= uint64_t{isNear} << place % 64;
    }
}

AreaOfInterestFilter::PlaceSet AreaOfInterestFilter::Near(Place p_player) const {
    PlaceSet near{std::vector<uint64_t>(m_all.Words.size())};
    if (!m_all.Has(p_player)) return near;
    // The distance test can fail even for the player itself, for example if its position is
    // not-a-number.
    near.Set(p_player);
    const ObjectInfo& player = (*m_addresses[p_player].InCell)[m_addresses[p_player].Index].Info;

    const float reach = std::abs(player.AreaDistance) + m_reach + 1;  // 1 more, for rounding errors
    const float side = 2 * reach / CELL_SIZE + 1;
    // With a player area of 100 and a largest area of 20, reach is 121 and side about 8.6, so up
    // to 73 cells are all visited instead. The first test also keeps the cell numbers below within
    // int32_t.
    if (!FitsGrid(player, MAX_COORDINATE) || side * side > static_cast<float>(m_cells.size())) {
        for (const auto& [key, cell] : m_cells) AddNear(player, cell, near);
        return near;
    }
    const auto search = [&](uint64_t p_key) {
        if (const auto found = m_cells.find(p_key); found != m_cells.end()) AddNear(player, found->second, near);
    };
    search(EVERYWHERE);
    const Vector3 at = player.WorldPosition;
    for (int32_t x = CellOf(at.X - reach), lastX = CellOf(at.X + reach); x <= lastX; ++x)
        for (int32_t z = CellOf(at.Z - reach), lastZ = CellOf(at.Z + reach); z <= lastZ; ++z) search(KeyOf(x, z));
    return near;
}

}
