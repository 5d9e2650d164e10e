/*
 * Replaces the whole large pages inside the program's own code with a copy that the kernel may
 * back with huge pages. UseLargePagesForCode finds the executable segments, and Move fills each
 * copy and swaps it in. When a step before the swap fails, the original code stays in place.
 */
#include "engine/LargePages.h"

#include <link.h>
#include <sys/mman.h>

#include <cstdint>
#include <cstdlib>
#include <cstring>

namespace Drovix::Engine {

static constexpr uintptr_t LARGE_PAGE = 2 << 20;

static void* At(uintptr_t p_address) { return reinterpret_cast<void*>(p_address); }
static uintptr_t RoundUp(uintptr_t p_address) { return (p_address + LARGE_PAGE - 1) & ~(LARGE_PAGE - 1); }

static void Move(uintptr_t p_begin, uintptr_t p_end) {
    // Rounds inwards, so that memory outside the segment stays untouched: of 0x201000 to 0x9ff000,
    // only 0x400000 to 0x800000 moves.
    const uintptr_t from = RoundUp(p_begin), to = p_end & ~(LARGE_PAGE - 1);
    if (to <= from) return;
    // mmap aligns only to small pages, so one more large page of room makes sure that an aligned
    // start fits.
    const size_t size = to - from, room = size + LARGE_PAGE;
    void* memory = mmap(nullptr, room, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (memory == MAP_FAILED) return;
    const uintptr_t copy = RoundUp(reinterpret_cast<uintptr_t>(memory));
    if (madvise(At(copy), size, MADV_HUGEPAGE) == 0) {
        std::memcpy(At(copy), At(from), size);
        // The copy replaces the original in one step, because this function may be part of it.
        if (mprotect(At(copy), size, PROT_READ | PROT_EXEC) == 0)
            mremap(At(copy), size, size, MREMAP_MAYMOVE | MREMAP_FIXED, At(from));
    }
    // After a swap the copy's own range is already gone from here, and this frees the rest around
    // it.
    munmap(memory, room);
}

void UseLargePagesForCode() {
    if (std::getenv("DROVIX_SMALL_PAGES")) return;
    dl_iterate_phdr(
        [](dl_phdr_info* p_program, size_t, void*) {
            for (int i = 0; i < p_program->dlpi_phnum; ++i) {
                const ElfW(Phdr)& segment = p_program->dlpi_phdr[i];
                const uintptr_t begin = p_program->dlpi_addr + segment.p_vaddr;
                if (segment.p_type == PT_LOAD && (segment.p_flags & PF_X)) Move(begin, begin + segment.p_memsz);
            }
            return 1;  // the libraries come after the program
        },
        nullptr);
}

}
