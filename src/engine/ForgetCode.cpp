#include "engine/ForgetCode.h"

#include <link.h>
#include <sys/mman.h>
#include <unistd.h>

#include <chrono>
#include <span>
#include <thread>

namespace Drovix::Engine {

static void Forget(const dl_phdr_info& p_library) {
    // The program itself has no name here. Its pages may be copies without a file behind them (see LargePages.h), or
    // have a debugger's breakpoints.
    if (std::string_view(p_library.dlpi_name).empty()) return;
    for (const ElfW(Phdr) & part : std::span(p_library.dlpi_phdr, p_library.dlpi_phnum)) {
        if (part.p_type != PT_LOAD || (part.p_flags & PF_W) != 0) continue;
        const uintptr_t page = sysconf(_SC_PAGESIZE), start = (p_library.dlpi_addr + part.p_vaddr) / page * page;
        madvise(reinterpret_cast<void*>(start), p_library.dlpi_addr + part.p_vaddr + part.p_memsz - start,
                MADV_DONTNEED);
    }
}

void ForgetCode(std::string_view p_library) {
    const auto forget = [](dl_phdr_info* p_info, size_t, void* p_name) {
        if (std::string_view(p_info->dlpi_name).find(*static_cast<std::string_view*>(p_name)) != std::string_view::npos)
            Forget(*p_info);
        return 0;
    };
    dl_iterate_phdr(forget, &p_library);
}

void ForgetAllCode() {
    const auto forgetOne = [](dl_phdr_info* p_info, size_t, void* p_toSkip) {
        if ((*static_cast<size_t*>(p_toSkip))-- > 0) return 0;
        Forget(*p_info);
        return 1;
    };
    // During a pause, libraries may come and go. So each one is looked up again.
    for (size_t i = 0, toSkip = 0; dl_iterate_phdr(forgetOne, &toSkip) != 0; toSkip = ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
}

}
