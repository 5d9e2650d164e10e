#include "tools/crowd/Allocations.h"

#include <cstdlib>
#include <new>

static thread_local uint32_t s_allocations = 0;

void* operator new(size_t p_size) {
    ++s_allocations;
    if (void* memory = std::malloc(p_size)) return memory;
    throw std::bad_alloc();
}
void operator delete(void* p_memory) noexcept { std::free(p_memory); }
void operator delete(void* p_memory, size_t) noexcept { std::free(p_memory); }

namespace Drovix::Crowd {

uint32_t AllocationsOfThisThread() { return s_allocations; }

}
