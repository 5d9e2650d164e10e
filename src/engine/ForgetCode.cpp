#include "engine/ForgetCode.h"

#include <link.h>
#include <sys/mman.h>
#include <unistd.h>

#include <span>

namespace Drovix::Engine {

static int Forget(dl_phdr_info* p_library, size_t, void* p_name) {
    // The program itself has no name here. Its pages may be copies without a file behind them (see LargePages.h), or
    // have a debugger's breakpoints.
    const std::string_view name = p_library->dlpi_name;
    if (name.empty() || name.find(*static_cast<std::string_view*>(p_name)) == std::string_view::npos) return 0;
    for (const ElfW(Phdr) & part : std::span(p_library->dlpi_phdr, p_library->dlpi_phnum)) {
        if (part.p_type != PT_LOAD || (part.p_flags & PF_W) != 0) continue;
        // Every tick needs the small ones, and to read their pages again takes longer than the memory is worth.
        constexpr size_t LARGE = 4 << 20;
        if (part.p_memsz < LARGE) continue;
        const uintptr_t page = sysconf(_SC_PAGESIZE), start = (p_library->dlpi_addr + part.p_vaddr) / page * page;
        madvise(reinterpret_cast<void*>(start), p_library->dlpi_addr + part.p_vaddr + part.p_memsz - start,
                MADV_DONTNEED);
    }
    return 0;
}

void ForgetCode(std::string_view p_library) { dl_iterate_phdr(Forget, &p_library); }

}
