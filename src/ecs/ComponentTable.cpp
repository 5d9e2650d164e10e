/*
 * Keeps the packed instances, the bits and the counts in step. Insert needs a number that is
 * absent and Erase one that is present; neither tests it.
 */
#include "ecs/ComponentTable.h"

#include <algorithm>

#include "ecs/Errors.h"

namespace Drovix {

ComponentInstance* ComponentTable::Insert(ComponentNumber p_number, AnyComponent p_component) {
    assert(p_component);
    const size_t count = Count();
    if (count == Capacity()) {
        if (count == 255) throw EntityError("An entity has 255 components", "Split it into several entities.");
        // Capacity grows from 11 to 22, 44, 88, 176 and then 255, the most that a count of one
        // byte can hold.
        const size_t capacity = std::min<size_t>(255, count * 2);
        auto* block = static_cast<ComponentInstance**>(Engine::TakeMemory((capacity + 1) * sizeof(ComponentInstance*)));
        *block = reinterpret_cast<ComponentInstance*>(capacity);
        std::copy_n(Packed(), count, block + 1);
        // FreeHeap finds the old block and its size through m_heap, so it must run before m_heap
        // changes.
        FreeHeap();
        m_heap = block + 1;
    }
    // With 3, 70 and 200 present, 130 gets place 2, because two components lie in earlier words.
    // Then 200 moves to place 3.
    ComponentInstance** place = Packed() + PlaceOf(p_number);
    std::copy_backward(place, Packed() + count, Packed() + count + 1);
    ComponentInstance* const instance = *place = p_component.Detach();
    m_words[p_number / 64] |= uint64_t{1} << (p_number % 64);
    CountIn(p_number / 64, 1);
    return instance;
}

ComponentInstance* ComponentTable::Erase(ComponentNumber p_number) {
    ComponentInstance** place = Packed() + PlaceOf(p_number);
    ComponentInstance* instance = *place;
    std::copy(place + 1, Packed() + Count(), place);
    m_words[p_number / 64] &= ~(uint64_t{1} << (p_number % 64));
    CountIn(p_number / 64, -1);
    return instance;
}

ComponentNumber ComponentTable::Next(ComponentNumber p_from) const {
    size_t word = p_from / 64;
    if (word >= WORDS) return NO_NUMBER;
    uint64_t bits = m_words[word] & ~uint64_t{0} << (p_from % 64);
    while (!bits) {
        if (++word == WORDS) return NO_NUMBER;
        bits = m_words[word];
    }
    return static_cast<ComponentNumber>(word * 64 + std::countr_zero(bits));
}

}
