#include "fuzz/Ways.h"

#include <cstdint>
#include <iterator>

size_t g_fuzzWays = 0;

/// The compiler has put a call to this function at every branch of the program.
extern "C" void __sanitizer_cov_trace_pc() {
    static bool s_isKnown[1 << 20];
    static thread_local uintptr_t s_before = 0;
    const auto here = reinterpret_cast<uintptr_t>(__builtin_return_address(0));
    bool& isKnown = s_isKnown[(here ^ s_before) % std::size(s_isKnown)];
    s_before = here * 31;
    if (!isKnown) isKnown = true, ++g_fuzzWays;
}
