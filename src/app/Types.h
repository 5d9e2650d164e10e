#pragma once
#include <string>
#include <vector>

namespace Drovix {

class TypeTable;

/// Returns AllTypes(). The first call adds the types of all folders.
const TypeTable& TypesOfProgram();

/// A step of TypesOfProgram.
void AddViews();
/// The names of all views, as content uses them. Call TypesOfProgram first.
std::vector<std::string> ViewNames();

}
