// The developers' window into the program's tables. A command is a function here and a row in tools/Inspect.cpp.
#pragma once
#include <span>
#include <string_view>

namespace Drovix::Inspect {

using Arguments = std::span<const std::string_view>;

int PrintSchedule(Arguments p_arguments);
int PrintCatalogue(Arguments p_arguments);

}
