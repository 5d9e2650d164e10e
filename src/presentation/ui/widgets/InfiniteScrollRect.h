// A long list whose rows have the same height. Only visible rows exist. Main thread only.
#pragma once
#include <vector>

#include "core/views/SimplePool.h"
#include "engine/ui/controls/ScrollView.h"

namespace Drovix::UI {

template <class TRow, class TData>
concept IInfiniteScrollRectElement = requires(TRow& p_row, const TData& p_data) {
    p_row.Load(p_data, int32_t{1});  // the row's place in the list, from 1
};

/// The content of the scroll view must not have a layout. The rows are placed from its top.
template <class TRow, class TData>
requires IInfiniteScrollRectElement<TRow, TData>
class InfiniteScrollRect {
public:
    InfiniteScrollRect(Engine::ScrollView& p_scrollRect, TRow& p_elementPrefab, std::vector<TData> p_data)
        : m_content(p_scrollRect.Content()),
          m_prefab(p_elementPrefab.Owner()),
          m_height(Engine::Ensure<Engine::RectTransform>(*m_prefab).Size().Y),
          m_data(std::move(p_data)),
          m_elements(m_data.size()) {
        // RowsIn divides by m_height, so a prefab without a height must not get here. Update has
        // the same guard.
        if (m_height > 0) m_visibleCount = RowsIn(Engine::Ensure<Engine::RectTransform>(p_scrollRect.Owner()).Size().Y);
        m_content->SetYSize(m_height * static_cast<float>(m_data.size()));
        m_content->SetAnchoredPosition({});
    }
    ~InfiniteScrollRect() { Dispose(); }
    InfiniteScrollRect(const InfiniteScrollRect&) = delete;
    InfiniteScrollRect& operator=(const InfiniteScrollRect&) = delete;

    /// Call it in each frame.
    void Update() {
        if (m_height <= 0 || !m_content || !m_prefab) return;
        const int32_t first = RowsIn(m_content->AnchoredPosition().Y);
        // m_firstIndex starts empty, so the first call gets past this line. Later calls go on only
        // when another row has become the first.
        if (std::exchange(m_firstIndex, first) == first) return;
        // Rows outside the new range are despawned before new ones are spawned. With five visible
        // rows, a move of the first index from 2 to 3 despawns row 2, keeps rows 3 to 6 as they
        // are and spawns row 7.
        for (int32_t i = 0; i < std::ssize(m_data); ++i)
            if (i < first || i >= first + m_visibleCount) SimplePool::Despawn(std::exchange(m_elements[i], {}));
        // The first index is negative when the content is pulled below its top, so the loop starts
        // at 0 at the earliest.
        for (int32_t i = std::max(first, 0); i < first + m_visibleCount && i < std::ssize(m_data); ++i)
            if (!m_elements[i]) Spawn(i);
    }

    void Dispose() {
        for (auto& element : m_elements) SimplePool::Despawn(std::exchange(element, {}));
    }

private:
    // The clamp comes before the cast because converting a float outside the range of int32_t is
    // undefined. It also keeps first + m_visibleCount at 2e9 or less, which still fits.
    int32_t RowsIn(float p_length) const { return static_cast<int32_t>(Clamp(p_length / m_height, -1e9f, 1e9f)); }

    void Spawn(int32_t p_index) {
        Engine::Object& row = SimplePool::Spawn(*m_prefab, m_content->Owner());
        m_elements[p_index] = row;
        // Y points up, so rows go to negative positions: with a height of 100, index 3 is placed
        // at -300 and is loaded as row 4.
        Engine::Ensure<Engine::RectTransform>(row).SetAnchoredPosition({0, -m_height * static_cast<float>(p_index)});
        row.Find<TRow>()->Load(m_data[p_index], p_index + 1);
    }

    const Engine::Ref<Engine::RectTransform> m_content;
    const Engine::Ref<Engine::Object> m_prefab;
    const float m_height;
    // Members are initialised in the order of declaration. m_elements takes its size from m_data,
    // so it must stay below it.
    const std::vector<TData> m_data;
    std::vector<Engine::Ref<Engine::Object>> m_elements;
    int32_t m_visibleCount = 0;
    std::optional<int32_t> m_firstIndex;
};

}
