// The user's own pictures. Main thread only.
#pragma once
#include <string>

#include "engine/render/Pixels.h"

namespace Drovix::Gallery {

/// Saves the picture as "<name>.png" in a folder with the album's name. While that name is taken, "-1", "-2" ... is
/// appended. Returns at once. A failure is an error in the log.
void Save(Engine::Pixels p_picture, const std::string& p_album, const std::string& p_name);
/// True once after a failure, so that the player can be told.
bool TakeFailure();
/// Waits until all saved pictures are on the disk. The end of the program does so too.
void Wait();

}
