/*
 * Answers questions about the device from the build's constants, the system call uname, the
 * environment and the key store. Nothing is cached here, so each call asks its source again. Only
 * Id can change something: it stores a new value when none is there.
 */
#include "core/device/Device.h"

#include <sys/utsname.h>

#include <cstdlib>
#include <ranges>

#include "core/base/BuildInfos.h"
#include "core/base/Guid.h"
#include "core/device/KeyStore.h"

namespace Drovix::Device {

static utsname System() {
    // Zeroed first, so that the texts are empty if uname fails.
    utsname system{};
    uname(&system);
    return system;
}

std::string AppVersion() { return BuildInfos::VERSION; }
std::string Platform() { return System().sysname; }
std::string Model() { return System().machine; }

/// The desktop's text about its language: "fr_FR.UTF-8", or "br:fr" for somebody who would like Breton best.
static std::string_view Locale() {
    // The order decides: the first variable that is set and not empty wins.
    for (const char* name : {"LANGUAGE", "LC_ALL", "LC_MESSAGES", "LANG"})
        if (const char* value = std::getenv(name); value && *value) return value;
    return "";
}

std::vector<std::string> Languages() {
    constexpr std::pair<std::string_view, const char*> NAMES[] = {
        {"de", "German"},   {"en", "English"}, {"es", "Spanish"},    {"fr", "French"},  {"it", "Italian"},
        {"ja", "Japanese"}, {"ko", "Korean"},  {"pt", "Portuguese"}, {"ru", "Russian"}, {"zh", "Chinese"}};
    std::vector<std::string> languages;
    // For "br:fr_FR.UTF-8" the parts are "br", which isn't in the table and is skipped, and "fr",
    // which gives "French". The order of the user stays.
    for (const auto item : std::views::split(Locale(), ':')) {
        const std::string_view locale(item.begin(), item.end());
        const std::string_view code = locale.substr(0, locale.find_first_of("_.@"));
        for (const auto& [known, name] : NAMES)
            if (code == known) languages.emplace_back(name);
    }
    if (languages.empty()) languages.emplace_back("Unknown");
    return languages;
}

std::string Id() {
    KeyChainString stored("DeviceId");
    if (const Text id = stored.Value()) return *id;
    const std::string id = Guid::New().ToText();
    stored.SetValue(id);
    return id;
}

}
