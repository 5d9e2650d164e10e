/*
 * Hands addresses and folders to the desktop through SDL. OpenAddress checks the scheme first,
 * while Share skips that check and builds a file address itself.
 */
#include "engine/devices/Desktop.h"

#include <SDL2/SDL.h>

#include <cctype>

#include "engine/devices/Display.h"
#include "engine/input/Input.h"

namespace Drovix::Engine::Desktop {

// Listeners hear of the address before SDL tries it, so also when that fails. Without a window,
// nothing is started and the result is true.
static bool Open(const std::string& p_address) {
    OnOpened.Invoke(p_address);
    if (!Display::HasWindow() || SDL_OpenURL(p_address.c_str()) == 0) return true;
    WriteLog(ELogLevel::Error, std::string("No program opens the address: ") + SDL_GetError());
    return false;
}

static std::string AddressOf(const std::filesystem::path& p_folder) {
    constexpr char DIGITS[] = "0123456789ABCDEF";
    std::string address = "file://";
    // Works on bytes: a space becomes %20, and each byte of a UTF-8 letter gets its own escape.
    // Unsigned values keep isalnum and the shift in range.
    for (const unsigned char letter : p_folder.string()) {
        if (std::isalnum(letter) || std::string_view("/.-_").find(static_cast<char>(letter)) != std::string_view::npos)
            address += static_cast<char>(letter);
        else
            address.append({'%', DIGITS[letter >> 4], DIGITS[letter & 15]});
    }
    return address;
}

bool OpenAddress(const std::string& p_address) {
    for (const char* scheme : {"https://", "http://", "mailto:"})
        if (p_address.starts_with(scheme)) return Open(p_address);
    WriteLog(ELogLevel::Error, "\"" + p_address + "\" is not opened: it is no http, https or mailto address");
    return false;
}

void Share(const SharedThings& p_things) {
    if (!p_things.Text.empty()) Input::SetClipboardText(p_things.Text);
    if (!p_things.Files.empty()) Open(AddressOf(std::filesystem::absolute(p_things.Files.front()).parent_path()));
}

}
