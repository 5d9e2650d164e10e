#include "core/device/Device.h"

#include <spawn.h>
#include <sys/utsname.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>

#include "core/base/BuildInfos.h"
#include "core/base/Guid.h"
#include "core/base/JDebug.h"
#include "core/device/KeyStore.h"
#include "engine/Routine.h"

namespace Drovix::Device {

static utsname System() {
    utsname system{};
    uname(&system);
    return system;
}

std::string AppVersion() { return BuildInfos::VERSION; }
std::string Platform() { return System().sysname; }
std::string Model() { return System().machine; }

std::string Language() {
    constexpr std::pair<std::string_view, const char*> NAMES[] = {
        {"de", "German"},   {"en", "English"}, {"es", "Spanish"},    {"fr", "French"},  {"it", "Italian"},
        {"ja", "Japanese"}, {"ko", "Korean"},  {"pt", "Portuguese"}, {"ru", "Russian"}, {"zh", "Chinese"}};
    const char* locale = std::getenv("LANG");
    for (const auto& [code, name] : NAMES)
        if (locale && std::string_view(locale).starts_with(code)) return name;
    return "Unknown";
}

std::string Id() {
    KeyChainString stored("DeviceId");
    if (const Text id = stored.Value()) return *id;
    const std::string id = Guid::New().ToText();
    stored.SetValue(id);
    return id;
}

static Engine::Routine RunOpener(std::string p_address) {
    char program[] = "xdg-open";
    char* const arguments[] = {program, p_address.data(), nullptr};
    pid_t child = 0;
    if (posix_spawnp(&child, program, nullptr, nullptr, arguments, environ) != 0)
        co_return JDebug::LogWarning("No browser could be opened: xdg-open is missing");
    co_await Engine::Until([child] { return waitpid(child, nullptr, WNOHANG) != 0; });
}

std::function<void(const std::string&)> Browser = [](const std::string& p_address) {
    Engine::StartRoutine(RunOpener(p_address));
};

void OpenInBrowser(const std::string& p_address) {
    if (p_address.starts_with("https://") || p_address.starts_with("http://")) return Browser(p_address);
    JDebug::LogError("Not opened, since it is no web address: " + p_address);
}

}
