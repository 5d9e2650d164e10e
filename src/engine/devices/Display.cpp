#include "engine/devices/Display.h"

#include <SDL2/SDL.h>
#include <dlfcn.h>
#include <epoxy/gl.h>

#include <algorithm>
#include <cstdlib>
#include <stdexcept>
#include <string_view>

#include "engine/Log.h"
#include "engine/devices/Graphics.h"
#include "engine/devices/WindowInput.h"
#include "engine/devices/XServer.h"
#include "engine/input/Screen.h"

namespace Drovix::Engine::Display {
namespace {

SDL_Window* g_window = nullptr;  // exists off screen too
bool g_isOffScreen = false;
int g_monitorRate = 0;  // pictures a second; 0 when it is unknown
Vector2Int g_ownSize;   // of the window when it doesn't fill the screen, in points
bool g_hasRoomForTitle = false;

[[noreturn]] void Fail(const std::string& p_problem) {
    SDL_Quit();
    throw std::runtime_error(p_problem);
}

void StartVideo() {
    // The program handles signals itself, and a full screen must stay when it loses the focus.
    SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
    SDL_SetHint(SDL_HINT_VIDEO_MINIMIZE_ON_FOCUS_LOSS, "0");
    SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0");
    // Otherwise some desktops lose their effects while the game runs, and its pictures tear.
    SDL_SetHint(SDL_HINT_VIDEO_X11_NET_WM_BYPASS_COMPOSITOR, "0");
    SDL_SetHint(SDL_HINT_IME_SUPPORT_EXTENDED_TEXT, "1");  // otherwise, long composed texts come in pieces
    if (g_isOffScreen) SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "offscreen", SDL_HINT_OVERRIDE);
    const bool hasStarted = SDL_InitSubSystem(SDL_INIT_VIDEO) == 0;
    if (!hasStarted && g_isOffScreen) Fail(std::string("Nothing can be drawn off screen: ") + SDL_GetError());
    // SDL falls back to these drivers without a word, and nobody would ever see the game.
    const std::string_view driver = hasStarted ? SDL_GetCurrentVideoDriver() : "dummy";
    if (!g_isOffScreen && (driver == "offscreen" || driver == "dummy" || driver == "evdev"))
        Fail(
            "There is no display to open a window on. Start the game on a desktop (DISPLAY or WAYLAND_DISPLAY), or set "
            "SDL_VIDEODRIVER=offscreen to run it unseen");
}

std::string_view DeviceName() { return reinterpret_cast<const char*>(glGetString(GL_RENDERER)); }

/// The part of the screen that windows may use.
SDL_Rect Room() {
    SDL_Rect room{0, 0, 1280, 720};
    SDL_GetDisplayUsableBounds(g_window ? std::max(SDL_GetWindowDisplayIndex(g_window), 0) : 0, &room);
    return room;
}

/// The size of a window, in points: the one that the player has chosen, unless this screen is smaller.
Vector2Int FittingSize(Vector2Int p_wanted) {
    const SDL_Rect room = Room();
    const bool isChosen = p_wanted.X > 0 && p_wanted.Y > 0;
    if (isChosen && p_wanted.X <= room.w && p_wanted.Y <= room.h) return p_wanted;
    // All of the interface grows with the window, so letters are equally large on a coarse and on a fine monitor.
    // On a small one, the window needs most of the room.
    constexpr float SHARE = 0.8f, LARGEST_SHARE = 0.93f;
    const float whole = std::min(static_cast<float>(room.w), static_cast<float>(room.h) * 16 / 9);
    const float width = std::max(SHARE * whole, std::min(LARGEST_SHARE * whole, 1280.f));
    // A processor that draws needs a smaller window. Letters in it are as large on a fine monitor as on one that is
    // 1920 pixels wide.
    const float enough = std::max(1280.f, static_cast<float>(room.w) * 2 / 3);
    const auto fitting = static_cast<int32_t>(IsEmulated() ? std::min(width, enough) : width);
    return {fitting, fitting * 9 / 16};
}

void CreateWindow(const std::string& p_title, Vector2Int p_wanted = {}) {
    constexpr std::pair<SDL_GLattr, int> WISHES[] = {{SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES},
                                                     {SDL_GL_CONTEXT_MAJOR_VERSION, 3},
                                                     {SDL_GL_CONTEXT_MINOR_VERSION, 0},
                                                     {SDL_GL_RED_SIZE, 8},
                                                     {SDL_GL_GREEN_SIZE, 8},
                                                     {SDL_GL_BLUE_SIZE, 8},
                                                     {SDL_GL_DEPTH_SIZE, 24},
                                                     {SDL_GL_STENCIL_SIZE, 8}};
    StartVideo();
    for (const auto& [attribute, value] : WISHES) SDL_GL_SetAttribute(attribute, value);
    // The window is shown later, in its final size, which depends on whether a graphics card draws. But on Wayland, the
    // first picture still has the size from here, and the desktop finds a place for that one.
    const Vector2Int size = g_isOffScreen ? Vector2Int{16, 16} : FittingSize(p_wanted);
    const uint32_t look = SDL_WINDOW_OPENGL | SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI | SDL_WINDOW_HIDDEN;
    SDL_Window* window =
        SDL_CreateWindow(p_title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, size.X, size.Y, look);
    if (!window || !SDL_GL_CreateContext(window))
        Fail(std::string("OpenGL ES 3.0 is not available (packages libegl1, libgles2, libgl1-mesa-dri): ") +
             SDL_GetError());
    g_window = window;
    // Each function of OpenGL looks for this library when it is first called. On Wayland nothing else has loaded it,
    // and each search in vain takes some 0.2 ms, in the middle of a picture.
    dlopen("libGL.so.1", RTLD_LAZY);
    if (XServer::IsInUse()) XServer::EndWithServer(*window);
}

void MeasureMonitor() {
    SDL_DisplayMode mode{};
    const bool isKnown = SDL_GetCurrentDisplayMode(std::max(SDL_GetWindowDisplayIndex(g_window), 0), &mode) == 0;
    g_monitorRate = isKnown ? mode.refresh_rate : 0;
    // SDL cuts 59.94 to 59. With one picture too few, motion would halt once a second. Usual rates are multiples of 5
    // or 12: 60, 75, 144, 165, 240.
    const auto isUsual = [](int p_rate) { return p_rate % 5 == 0 || p_rate % 12 == 0; };
    if (!isUsual(g_monitorRate) && isUsual(g_monitorRate + 1)) ++g_monitorRate;
}

void Place(int p_x, int p_y, Vector2Int p_size) {
    SDL_SetWindowSize(g_window, p_size.X, p_size.Y);
    SDL_SetWindowPosition(g_window, p_x, p_y);
}

/// The desktop puts a title bar on a window only after it is shown. If the player has left the window as large as the
/// screen, its lower edge would then be out of sight.
void MakeRoomForTitle() {
    constexpr uint32_t FILLS_SCREEN = SDL_WINDOW_FULLSCREEN | SDL_WINDOW_MAXIMIZED;
    int top = 0, left = 0, bottom = 0, right = 0;
    if (g_hasRoomForTitle || (SDL_GetWindowFlags(g_window) & FILLS_SCREEN) != 0 ||
        SDL_GetWindowBordersSize(g_window, &top, &left, &bottom, &right) != 0 || top == 0)
        return;
    g_hasRoomForTitle = true;
    const SDL_Rect room = Room();
    const Vector2Int size = Shape().Size, most{room.w - left - right, room.h - top - bottom};
    const Vector2Int fitting{std::min(size.X, most.X), std::min(size.Y, most.Y)};
    if (fitting != size)
        Place(room.x + left + (most.X - fitting.X) / 2, room.y + top + (most.Y - fitting.Y) / 2, fitting);
}

void ShowWindow(const WindowShape& p_shape) {
    g_ownSize = FittingSize(p_shape.Size);
    Place(SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, g_ownSize);
    SDL_ShowWindow(g_window);
    SDL_SetWindowMinimumSize(g_window, 640, 360);  // Wayland forgets it for a hidden window
    if (p_shape.IsMaximised) SDL_MaximizeWindow(g_window);
    if (p_shape.IsFullScreen) SetFullScreen(true);
}

}

void Open(const std::string& p_title, WindowShape p_shape) {
    const char* driver = std::getenv("SDL_VIDEODRIVER");
    if (IsOpen() || (driver && std::string_view(driver) == "offscreen")) return OpenOffScreen();
    g_isOffScreen = false;
    SDL_SetHint(SDL_HINT_APP_NAME, p_title.c_str());  // as the desktop's list of volumes names it
    CreateWindow(p_title, p_shape.Size);
    ShowWindow(p_shape);
    // The ticks pace the frames. Waiting for the monitor as well would make ticks late.
    SDL_GL_SetSwapInterval(0);
    WindowInput::Start(*g_window);
    MeasureMonitor();
    WriteLog(ELogLevel::Information,
             "Window on " + std::string(SDL_GetCurrentVideoDriver()) + ", drawn by " + std::string(DeviceName()));
}

void OpenOffScreen() {
    if (IsOpen()) return;
    g_isOffScreen = true;
    CreateWindow("");
}

void OpenUnseen() {
    g_isOffScreen = false;
    CreateWindow("");
}

bool IsOpen() { return g_window != nullptr; }
bool HasWindow() { return IsOpen() && !g_isOffScreen; }

bool IsEmulated() { return IsOpen() && (DeviceName().starts_with("llvmpipe") || DeviceName().starts_with("softpipe")); }

void SetIcon(const Pixels& p_icon) {
    if (!HasWindow()) return;
    SDL_Surface* surface =
        SDL_CreateRGBSurfaceWithFormatFrom(const_cast<Color32*>(p_icon.Values.data()), p_icon.Width, p_icon.Height, 32,
                                           4 * p_icon.Width, SDL_PIXELFORMAT_RGBA32);
    SDL_SetWindowIcon(g_window, surface);
    SDL_FreeSurface(surface);
}

void SetFullScreen(bool p_isFullScreen) {
    if (p_isFullScreen == IsFullScreen() || !HasWindow()) return;
    Shape();  // notes the window's own size
    SDL_SetWindowFullscreen(g_window, p_isFullScreen ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0);
}

bool IsFullScreen() { return HasWindow() && (SDL_GetWindowFlags(g_window) & SDL_WINDOW_FULLSCREEN) != 0; }

int PicturesASecond() {
    constexpr int USUAL = 60, FEWEST = 30, MOST = 240;
    return g_monitorRate > 0 ? std::clamp(g_monitorRate, FEWEST, MOST) : USUAL;
}

WindowShape Shape() {
    const uint32_t flags = HasWindow() ? SDL_GetWindowFlags(g_window) : 0;
    const bool isFull = (flags & SDL_WINDOW_FULLSCREEN) != 0, isMaximised = (flags & SDL_WINDOW_MAXIMIZED) != 0;
    if (HasWindow() && !isFull && !isMaximised) SDL_GetWindowSize(g_window, &g_ownSize.X, &g_ownSize.Y);
    return {g_ownSize, isMaximised, isFull};
}

bool ReadEvents() {
    if (!HasWindow()) return true;
    WindowInput::FollowWishes(*g_window);
    if (XServer::IsInUse()) XServer::FollowLayout(*g_window);
    bool isOpen = true;
    for (SDL_Event event; SDL_PollEvent(&event);) {
        if (event.type == SDL_QUIT) isOpen = false;
        if (event.type == SDL_KEYDOWN && event.key.keysym.sym == SDLK_F11 && !event.key.repeat)
            SetFullScreen(!IsFullScreen());
        // No event says that the player has chosen another rate. But the window gets the focus back after that.
        if (event.type == SDL_WINDOWEVENT) {
            MeasureMonitor();
            MakeRoomForTitle();
        }
        WindowInput::Feed(*g_window, event);
    }
    return isOpen;
}

void Present() {
    if (!HasWindow() || (SDL_GetWindowFlags(g_window) & (SDL_WINDOW_MINIMIZED | SDL_WINDOW_HIDDEN)) != 0) return;
    Graphics::DrawFrame();
    SDL_GL_SwapWindow(g_window);
}

}
