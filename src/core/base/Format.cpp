/*
 * Runs vsnprintf twice, first to measure and then to write, with a copy of the arguments because
 * the first run uses them up.
 */
#include "core/base/Format.h"

#include <cstdarg>
#include <cstdio>

namespace Drovix {

std::string Format(const char* p_format, ...) {
    va_list arguments;
    va_start(arguments, p_format);
    va_list again;
    va_copy(again, arguments);
    std::string text(std::vsnprintf(nullptr, 0, p_format, arguments), '\0');
    va_end(arguments);
    std::vsnprintf(text.data(), text.size() + 1, p_format, again);
    va_end(again);
    return text;
}

}
