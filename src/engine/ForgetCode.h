// Gives the pages of libraries back to the system: much of their code only runs at the start, or while something loads.
// The system reads them again when they are needed, so nobody may have changed them.
#pragma once
#include <string_view>

namespace Drovix::Engine {

/// p_library is a part of the library's name.
void ForgetCode(std::string_view p_library);
/// All threads of the process wait while the system takes pages from it. So there is a pause after each library, and
/// the call takes half a second: make it on a thread of its own.
void ForgetAllCode();

}
