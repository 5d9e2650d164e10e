// app/: the one place that knows every feature, and puts the program together from them.
#pragma once
#include "core/loop/GameRunner.h"

namespace Drovix {

std::span<const SystemRow> Schedule();
void MakeIndices(Context& p_context);
ProgramParts PartsOfProgram();

}
