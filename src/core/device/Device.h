// The kind of this device. Main thread only.
#pragma once
#include <string>

namespace Drovix::Device {

std::string AppVersion();
std::string Platform();  ///< "Linux", "Android"
std::string Model();
std::string Language();  ///< the language of the system, by its English name
/// An id of this device. It is made when it is first needed, and then stays the same for every player who signs in.
std::string Id();

}
