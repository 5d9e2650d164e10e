// What this device is. Main thread only.
#pragma once
#include <string>

namespace Drovix::Device {

std::string AppVersion();
std::string Platform();  ///< "Linux", "Android"
std::string Model();
std::string Language();  ///< of the system, by its English name
/// Made when it is first asked for, and the same from then on, whoever signs in.
std::string Id();

}
