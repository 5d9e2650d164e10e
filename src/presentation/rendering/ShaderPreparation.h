#pragma once
#include <string>
#include <vector>

namespace Drovix::Rendering {

/// A hook for the start of the game: builds the shader programs behind the first loading screen, one in each picture.
void PrepareShaders();
/// False until that is done.
bool AreShadersReady();
/// Draws a picture with each preset, which nobody sees. Drivers finish a program only when it first draws with the
/// preset's number of samples a pixel: without a graphics card, players would wait for a second after a change.
void RehearsePresets();
/// The lines of content/shaders/Programs.txt.
std::vector<std::string> KnownShaders();

}
