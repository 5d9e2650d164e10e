/*
 * Decides whether an entity fits three lists of component numbers: all, any and none. The
 * constructor sorts each list and drops repeats, so order and duplicates in the input make no
 * difference.
 */
#include "ecs/Matcher.h"

#include <algorithm>

#include "ecs/Entity.h"

namespace Drovix {

namespace {
Matcher::Numbers Sorted(Matcher::Numbers p_numbers) {
    std::sort(p_numbers.begin(), p_numbers.end());
    // std::unique drops only neighbours that are equal, so the sort must come first: 5, 2, 5
    // becomes 2, 5, 5 and then 2, 5.
    p_numbers.erase(std::unique(p_numbers.begin(), p_numbers.end()), p_numbers.end());
    return p_numbers;
}
}

Matcher::Matcher(Numbers p_all, Numbers p_any, Numbers p_none)
    : m_all(Sorted(std::move(p_all))), m_any(Sorted(std::move(p_any))), m_none(Sorted(std::move(p_none))) {}

Matcher Matcher::Of(std::initializer_list<ComponentNumber> p_all, std::initializer_list<ComponentNumber> p_any,
                    std::initializer_list<ComponentNumber> p_none) {
    return {p_all, p_any, p_none};
}

bool Matcher::Matches(const Entity& p_entity) const {
    const auto has = [&](ComponentNumber p_number) { return p_entity.Has(p_number); };
    // An empty list sets no condition. std::any_of is false for an empty range, so only that list
    // needs a check.
    return std::all_of(m_all.begin(), m_all.end(), has) &&
           (m_any.empty() || std::any_of(m_any.begin(), m_any.end(), has)) &&
           std::none_of(m_none.begin(), m_none.end(), has);
}

Matcher::Numbers Matcher::Mentioned() const {
    Numbers numbers = m_all;
    numbers.insert(numbers.end(), m_any.begin(), m_any.end());
    numbers.insert(numbers.end(), m_none.begin(), m_none.end());
    return Sorted(std::move(numbers));
}

}
