#include "engine/devices/XServer.h"

#include <X11/Xlib.h>
#include <dlfcn.h>

#include <algorithm>
#include <cstdlib>
#include <memory>

#include "engine/Log.h"

namespace Drovix::Engine::XServer {

/// Calls a function of the Xlib that SDL has loaded. The program isn't linked to it: some machines have only Wayland.
#define XLIB(p_function) reinterpret_cast<decltype(&p_function)>(Find(#p_function))

static void* Find(const char* p_function) {
    static void* const xlib = dlopen("libX11.so.6", RTLD_LAZY);
    return xlib ? dlsym(xlib, p_function) : nullptr;
}

static int EndProcess(::Display*) {
    WriteLog(ELogLevel::Error, "Display: The desktop has gone, so the game ends too");
    std::_Exit(EXIT_FAILURE);
}

void EndWithServer() { XLIB(XSetIOErrorHandler)(EndProcess); }

/// A connection of our own, for one question.
static auto Connect() {
    return std::unique_ptr<::Display, int (*)(::Display*)>(XLIB(XOpenDisplay)(nullptr), XLIB(XCloseDisplay));
}

bool HasWindowManager() {
    const auto server = Connect();
    if (!server) return true;
    int count = 0;
    const std::unique_ptr<Atom, int (*)(void*)> marks(
        XLIB(XListProperties)(server.get(), XLIB(XDefaultRootWindow)(server.get()), &count), XLIB(XFree));
    const Atom wanted = XLIB(XInternAtom)(server.get(), "_NET_SUPPORTING_WM_CHECK", False);
    return std::find(marks.get(), marks.get() + count, wanted) != marks.get() + count;
}

float Dpi() {
    const auto server = Connect();
    if (!server) return 0;
    if (const char* wanted = XLIB(XGetDefault)(server.get(), "Xft", "dpi")) return std::strtof(wanted, nullptr);
    const int screen = XLIB(XDefaultScreen)(server.get());
    const auto inches = static_cast<float>(XLIB(XDisplayWidthMM)(server.get(), screen)) / 25.4f;
    return inches > 0 ? static_cast<float>(XLIB(XDisplayWidth)(server.get(), screen)) / inches : 0;
}

}
