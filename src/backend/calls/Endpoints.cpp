/*
 * Turns the text of an address into a BackendEndpoint, and keeps the chosen region in memory in
 * front of the key store. Reading and setting the region go through the same cached string.
 */
#include "backend/calls/Endpoints.h"

#include "core/device/DeviceFile.h"
#include "core/device/KeyStore.h"
#include "core/math/Numbers.h"
#include "data/backend/Calls.h"

namespace Drovix::DB {

static BackendEndpoint ParseEndpoint(std::string_view p_text) {
    constexpr std::string_view SECURE = "https://";
    const bool isSecure = p_text.starts_with(SECURE);
    const std::string_view address = p_text.substr(isSecure ? SECURE.size() : 0);
    // The last colon counts, so "[::1]:443" gives the host "[::1]" and the port 443.
    const size_t colon = address.rfind(':');
    const auto port =
        colon == std::string_view::npos ? std::nullopt : ParseNumber<uint16_t>(std::string(address.substr(colon + 1)));
    if (!port || *port == 0 || colon == 0 || address.find('/') != std::string_view::npos)
        throw std::invalid_argument(std::string(BACKEND_VARIABLE) + " is \"" + std::string(p_text) +
                                    "\", must be HOST:PORT or https://HOST:PORT");
    return {.Address = std::string(address.substr(0, colon)), .Port = *port, .SSL = isSecure};
}

BackendAddress BackendAddress::Of(std::string_view p_text) {
    return {p_text.empty() ? std::nullopt : std::optional(ParseEndpoint(p_text))};
}

bool BackendAddress::IsHome() const { return !Both || IsOwn || Backend::IsThisMachine(View(Both->Address)); }

/// The region is kept here, because it is needed in every tick until there is one, and the store is a file.
static std::string& CachedRegion() {
    static std::filesystem::path folder;
    static std::string region;
    // The folder starts empty, so the first call loads the region. A later change of the data
    // folder loads it again.
    if (folder != DeviceFolders::Current->Data) {
        folder = DeviceFolders::Current->Data;
        region = KeyChain::GetString(DBUtil::REGION_KEY);
    }
    return region;
}

std::string DBUtil::PreferedRegion() { return CachedRegion(); }

void DBUtil::SetPreferedRegion(const std::string& p_region) {
    // The exchange updates the cache and yields the old region, so the store is written only for a
    // different one.
    if (std::exchange(CachedRegion(), p_region) != p_region) KeyChain::SetString(REGION_KEY, p_region);
}

}
