// Counts what a benchmark program takes from the heap. For one source file of each program.
#pragma once
#include <atomic>
#include <cstdlib>
#include <new>

static std::atomic<size_t> s_allocations = 0;

[[gnu::noinline]] void* operator new(size_t p_size) {
    ++s_allocations;
    if (void* memory = std::malloc(p_size)) return memory;
    throw std::bad_alloc();
}
[[gnu::noinline]] void operator delete(void* p_memory) noexcept { std::free(p_memory); }
[[gnu::noinline]] void operator delete(void* p_memory, size_t) noexcept { std::free(p_memory); }
