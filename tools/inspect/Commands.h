// The developers' window into the program's tables. A command is a function here and a row in tools/Inspect.cpp.
#pragma once
#include <span>
#include <string>
#include <string_view>

namespace Drovix::Inspect {

using Arguments = std::span<const std::string_view>;

int PrintSchedule(Arguments p_arguments);
int PrintCatalogue(Arguments p_arguments);
/// The members of every type that travels, in their order.
std::string WireTable();
int PrintWire(Arguments p_arguments);
int EncodeValue(Arguments p_arguments);
int DecodeValue(Arguments p_arguments);
int PrintInputs(Arguments p_arguments);
int PrintSounds(Arguments p_arguments);
int PrintEvents(Arguments p_arguments);
int PrintCalls(Arguments p_arguments);
int DrawPicture(Arguments p_arguments);
int PrintScene(Arguments p_arguments);
/// Prints what is broken, missing or double in a content folder; without an argument, in the program's own. Returns 1
/// when there is anything.
int CheckContent(Arguments p_arguments);

}
