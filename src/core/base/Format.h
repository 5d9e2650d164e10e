#pragma once
#include <string>

namespace Drovix {

/// Works like printf, but returns a text. The compiler checks the arguments.
[[gnu::format(printf, 1, 2)]] std::string Format(const char* p_format, ...);

}
