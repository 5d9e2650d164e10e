#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace Drovix::Rendering {

/// A hook for the start of the game: builds the shader programs behind the first loading screen, one in each picture.
void PrepareShaders();
/// False until that is done.
bool AreShadersReady();
/// Draws a picture with each preset, which nobody sees. Drivers finish a program only when it first draws with the
/// preset's number of samples a pixel: without a graphics card, players would wait for a second after a change.
void RehearsePresets();
/// Without a graphics card, the first start of a build also starts a second process of the program, with this argument.
/// It must call Rehearse, which draws with all programs where nobody sees it, and returns the result of the process.
constexpr std::string_view REHEARSAL = "--rehearse-pictures";
void StartRehearsal();
bool IsRehearsing();
int Rehearse();
/// Its work: draws a thing with each of the known shaders, whole and fading, with each preset.
void DrawEachProgram();
/// The lines of content/shaders/Programs.txt.
std::vector<std::string> KnownShaders();

}
