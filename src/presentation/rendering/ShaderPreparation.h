#pragma once
#include <string>
#include <vector>

namespace Drovix::Rendering {

/// A hook for the start of the game: builds the shader programs behind the first loading screen, one in each picture.
void PrepareShaders();
/// False until that is done.
bool AreShadersReady();
/// The lines of content/shaders/Programs.txt.
std::vector<std::string> KnownShaders();

}
