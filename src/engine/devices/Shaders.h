// A shader program is built when something first needs it, which takes a moment. So the game builds the programs that
// it will need while players wait anyway. Main thread only, and only while a display is open.
//
// A program is named by a line: "Unlit|PUFF,HOT|MAP,TRANSPARENT" is the file Unlit.glsl with the keywords of a material
// and what the drawing adds.
#pragma once
#include <string>
#include <vector>

namespace Drovix::Engine::Shaders {

/// Builds the program for each preset. Does nothing when they are there already.
void Build(const std::string& p_line);
/// Frees what the driver needs only for building. The next Build takes a little longer.
void FreeCompiler();
/// The programs that this process has, also those whose file is broken.
std::vector<std::string> Built();

}
