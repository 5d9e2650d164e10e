#include "core/device/Device.h"

#include <sys/utsname.h>

#include <cstdlib>

#include "core/base/BuildInfos.h"
#include "core/base/Guid.h"
#include "core/device/KeyStore.h"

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

}
