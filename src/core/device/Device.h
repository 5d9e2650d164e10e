// What this device is, and what it does outside of the game. Main thread only.
#pragma once
#include <functional>
#include <string>

namespace Drovix::Device {

std::string AppVersion();
std::string Platform();  ///< "Linux", "Android"
std::string Model();
std::string Language();  ///< of the system, by its English name
/// Made when it is first asked for, and the same from then on, whoever signs in.
std::string Id();

/// Refuses what is no http or https address: the desktop would open files and programs as well.
void OpenInBrowser(const std::string& p_address);
/// What OpenInBrowser hands the address to; a platform or a test sets its own.
extern std::function<void(const std::string& p_address)> Browser;

}
