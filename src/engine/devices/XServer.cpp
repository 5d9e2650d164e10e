#include "engine/devices/XServer.h"

#include <SDL2/SDL.h>
#include <SDL2/SDL_syswm.h>
#include <X11/XKBlib.h>
#include <X11/Xlib.h>
#include <dlfcn.h>

#include <cstdlib>
#include <memory>
#include <string_view>
#include <utility>

#include "engine/Log.h"

namespace Drovix::Engine::XServer {

/// Calls a function of the Xlib that SDL has loaded. The program isn't linked to it: some machines have only Wayland.
#define XLIB(p_function) reinterpret_cast<decltype(&p_function)>(Find(#p_function))

static void* Find(const char* p_function) {
    static void* const xlib = dlopen("libX11.so.6", RTLD_LAZY);
    return xlib ? dlsym(xlib, p_function) : nullptr;
}

bool IsInUse() {
    const char* driver = SDL_GetCurrentVideoDriver();
    return driver && std::string_view(driver) == "x11";
}

static int CloseWindow(::Display*) {
    static bool isClosed = false;  // each further call to the server fails too
    if (std::exchange(isClosed, true)) return 0;
    WriteLog(ELogLevel::Error, "Display: The desktop has gone, so the game ends too");
    SDL_Event close{.type = SDL_QUIT};
    SDL_PushEvent(&close);
    return 0;
}

static void GoOn(::Display*, void*) {}

void EndWithServer(SDL_Window& p_window) {
    SDL_SysWMinfo window;
    SDL_VERSION(&window.version);
    if (!SDL_GetWindowWMInfo(&p_window, &window)) return;
    XLIB(XSetIOErrorHandler)(CloseWindow);
    XLIB(XSetIOErrorExitHandler)(window.info.x11.display, GoOn, nullptr);
}

/// A connection of our own, for one question.
static auto Connect() {
    return std::unique_ptr<::Display, int (*)(::Display*)>(XLIB(XOpenDisplay)(nullptr), XLIB(XCloseDisplay));
}

float Dpi() {
    const auto server = Connect();
    if (!server) return 0;
    if (const char* wanted = XLIB(XGetDefault)(server.get(), "Xft", "dpi")) return std::strtof(wanted, nullptr);
    const int screen = XLIB(XDefaultScreen)(server.get());
    const auto inches = static_cast<float>(XLIB(XDisplayWidthMM)(server.get(), screen)) / 25.4f;
    return inches > 0 ? static_cast<float>(XLIB(XDisplayWidth)(server.get(), screen)) / inches : 0;
}

/// Null when the server doesn't tell of layouts. The connection stays open as long as the process.
static ::Display* ConnectToKeyboard() {
    auto server = Connect();
    if (!server || !XLIB(XkbQueryExtension)(server.get(), nullptr, nullptr, nullptr, nullptr, nullptr)) return nullptr;
    XLIB(XSetIOErrorExitHandler)(server.get(), GoOn, nullptr);
    XLIB(XkbSelectEventDetails)(server.get(), XkbUseCoreKbd, XkbStateNotify, XkbGroupStateMask, XkbGroupStateMask);
    return server.release();
}

void FollowLayout(SDL_Window& p_window) {
    static ::Display* const server = ConnectToKeyboard();
    bool hasSwitched = false;
    for (XEvent event; server && XLIB(XPending)(server) > 0; hasSwitched = true) XLIB(XNextEvent)(server, &event);
    SDL_SysWMinfo window;
    SDL_VERSION(&window.version);
    if (!hasSwitched || !SDL_GetWindowWMInfo(&p_window, &window)) return;
    // SDL reads the letters again after this event.
    XEvent news{.xmapping = {.type = MappingNotify, .request = MappingKeyboard}};
    XLIB(XSendEvent)(server, window.info.x11.window, False, NoEventMask, &news);
    XLIB(XFlush)(server);
}

}
