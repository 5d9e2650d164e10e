// The kind of this device. Main thread only.
#pragma once
#include <string>
#include <vector>

namespace Drovix::Device {

std::string AppVersion();
std::string Platform();  ///< "Linux", "Android"
std::string Model();
/// The languages that the player has chosen for the system, by their English names, the best one first. Never empty.
std::vector<std::string> Languages();
/// An id of this device. It is made when it is first needed, and then stays the same for every player who signs in.
std::string Id();

}
