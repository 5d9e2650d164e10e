#pragma once
#include <string>
#include <vector>

namespace Drovix {

class TypeTable;

/// AllTypes() with the types of every folder in it. The first call fills it.
const TypeTable& TypesOfProgram();

/// A step of TypesOfProgram.
void AddViews();
/// As content calls them. After TypesOfProgram.
std::vector<std::string> ViewNames();

}
