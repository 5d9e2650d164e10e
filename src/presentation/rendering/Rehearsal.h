// Drivers finish a program only when something first draws with it. So the game draws with all of them where nobody
// sees it.
#pragma once
#include <string_view>

#include "data/cinematics/Graphics.h"

namespace Drovix::Rendering {

/// Draws a picture with one of the presets, and with the shots and sparks of fights in it. A program must draw with the
/// preset's number of samples a pixel: without a graphics card, players would wait for a second after a change.
void RehearsePreset(const GraphicSettings& p_preset);
/// Without a graphics card, the first start of a build also starts a second process of the program, with this argument.
/// It must call Rehearse, which draws with all programs, and returns the result of the process.
constexpr std::string_view REHEARSAL = "--rehearse-pictures";
void StartRehearsal();
bool IsRehearsing();
int Rehearse();
/// The work of Rehearse: draws a thing with each of the known shaders, whole and fading, with each preset.
void DrawEachProgram();

}
