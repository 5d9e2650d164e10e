#pragma once
#include <string>

namespace Drovix::Engine {

/// Tells systemd how this process is: "READY=1" or "STATUS=..." (see `man sd_notify`). Does nothing when nobody
/// listens. Any thread.
void TellServiceManager(const std::string& p_news);
/// Without these signs, systemd starts a process again that has a `WatchdogSec`.
inline void GiveLifeSign() { TellServiceManager("WATCHDOG=1"); }

}
