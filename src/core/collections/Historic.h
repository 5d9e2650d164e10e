// The most recent values of something, read by age.
//
//     Historic<float> frames(150);
//     frames.Push(0.033f);
//     frames.Get(0);                  // the newest value; 1 is the one pushed before it
//     for (float frame : frames) ...  // newest first
#pragma once
#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <span>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

#include "engine/MemoryPool.h"

namespace Drovix::Collections {

/// A ring of fixed size; the oldest value makes room. Allocates when it is made, never later. One thread at a time.
template <class T>
class Historic {
public:
    class HistoricEnumerator;

    explicit Historic(int32_t p_size = 512) {
        if (p_size < 1)
            throw std::invalid_argument("Historic: size is " + std::to_string(p_size) + ", must be 1 or more");
        m_buffer.resize(p_size);
    }

    int32_t Size() const { return static_cast<int32_t>(m_buffer.size()); }
    /// Values pushed since it was made or cleared, Size at most.
    int32_t Count() const { return m_count; }

    void Clear() {
        std::ranges::fill(m_buffer, T{});
        m_position = 0;
        m_count = 0;
    }

    void Push(T p_value) {
        m_position = m_position + 1 < Size() ? m_position + 1 : 0;
        m_buffer[m_position] = std::move(p_value);
        m_count = std::min(m_count + 1, Size());
    }

    /// An age from Count to Size - 1 reads an empty value; beyond that std::out_of_range. Valid until the next push.
    const T& Get(int32_t p_index) const {
        if (p_index < 0 || p_index >= Size()) throw std::out_of_range("Buffer size:" + std::to_string(Size()));
        const int32_t slot = m_position - p_index;
        return m_buffer[slot < 0 ? slot + Size() : slot];
    }

    /// Newest first.
    std::vector<T> ToArray() const { return {begin(), end()}; }
    /// The target must hold Count values at least.
    void ToArray(std::span<T> p_array) const {
        if (p_array.size() < static_cast<size_t>(m_count))
            throw std::out_of_range("Historic: array of " + std::to_string(p_array.size()) + " for " +
                                    std::to_string(m_count) + " values");
        std::ranges::copy(*this, p_array.begin());
    }

    HistoricEnumerator begin() const { return {this, 0}; }
    HistoricEnumerator end() const { return {this, m_count}; }

    /// For shaders: the value of age k stands at slot (p_name_Start - k) modulo the length of the array.
    template <class TMaterial>
    void SetHistoricToMaterial(TMaterial& p_material, const std::string& p_name) const {
        p_material.SetFloatArray(p_name, std::span<const T>(m_buffer));
        p_material.SetInteger(p_name + "_Start", m_position);
    }

private:
    Engine::PooledVector<T> m_buffer;
    int32_t m_position = 0;  // of the newest value
    int32_t m_count = 0;
};

/// Each step reads by age, so a push during the walk shifts the values that follow.
template <class T>
class Historic<T>::HistoricEnumerator {
public:
    using value_type = T;
    using difference_type = std::ptrdiff_t;
    using pointer = const T*;
    using reference = const T&;
    using iterator_category = std::forward_iterator_tag;

    HistoricEnumerator() = default;
    HistoricEnumerator(const Historic* p_collection, int32_t p_index)
        : m_collection(p_collection), m_currentIndex(p_index) {}

    const T& operator*() const { return m_collection->Get(m_currentIndex); }
    const T* operator->() const { return &**this; }
    HistoricEnumerator& operator++() {
        ++m_currentIndex;
        return *this;
    }
    HistoricEnumerator operator++(int) {
        HistoricEnumerator before = *this;
        ++m_currentIndex;
        return before;
    }
    friend bool operator==(const HistoricEnumerator&, const HistoricEnumerator&) = default;

private:
    const Historic* m_collection = nullptr;
    int32_t m_currentIndex = 0;
};

}
