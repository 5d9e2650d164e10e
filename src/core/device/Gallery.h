// The user's own pictures. Main thread only.
#pragma once
#include <string>

#include "engine/render/Pixels.h"

namespace Drovix::Gallery {

/// As "<name>.png" in a folder of the album's name; "-1", "-2" ... is appended while that is taken. Returns at once:
/// a failure is an error in the log.
void Save(Engine::Pixels p_picture, const std::string& p_album, const std::string& p_name);
/// Until all that was saved is on the disk. The end of the program does so too.
void Wait();

}
