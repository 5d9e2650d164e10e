#pragma once
#include <string_view>

namespace Drovix::Engine {

/// Gives the pages of libraries back to the system: much of their code only runs at the start, or while something
/// loads. The system reads them again when they are needed, so nobody may have changed them. p_library is a part of the
/// library's name; without it, the pages of all libraries go.
void ForgetCode(std::string_view p_library = {});

}
