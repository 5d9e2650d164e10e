#include "core/loop/Main.h"

#include <malloc.h>

#include <algorithm>
#include <atomic>
#include <csignal>
#include <cstdlib>

#include "core/assets/ContentFile.h"
#include "core/base/BuildInfos.h"
#include "core/base/ContentFolder.h"
#include "core/base/Format.h"
#include "core/base/JDebug.h"
#include "core/base/RepeatedLines.h"
#include "core/device/KeyStore.h"
#include "core/device/WindowMemory.h"
#include "core/threads/IOThreadPool.h"
#include "core/threads/SafeExceptionHandler.h"
#include "engine/Clock.h"
#include "engine/Log.h"
#include "engine/Loop.h"
#include "engine/Routine.h"
#include "engine/art/ImageFiles.h"
#include "engine/devices/Display.h"
#include "engine/ui/text/Font.h"

namespace Drovix {

std::unique_ptr<GameRunner> Main::m_gameRunner;
bool Main::m_hasFailed = false;

/// The handler of a signal may run on any thread.
static std::atomic<bool> s_isAskedToEnd = false;
static_assert(std::atomic<bool>::is_always_lock_free, "a signal may come while its thread holds the lock");

static void SetWindowIcon() try {
    const Engine::Svg icon(Assets::ReadContentFile(ContentFolder() / "WindowIcon.svg"));
    Engine::Display::SetIcon(icon.Rasterize(128, 128));
} catch (const std::exception& error) {
    JDebug::LogError(std::string("The window has no icon: ") + error.what());
}

/// Pictures and meshes come and go behind loading screens. If they lay between small things, they would leave holes
/// that stay. The second value keeps the allocator from returning its last pages again and again: the loading screen
/// does so once.
static void KeepLargeThingsApart() {
    mallopt(M_MMAP_THRESHOLD, 1 << 20);
    mallopt(M_TRIM_THRESHOLD, 64 << 20);
}

/// Only a client needs a display.
static bool OpenDisplay() try {
    if (Overlaps(CLIOptions::Target(), ETarget::Client) && !CLIOptions::IsBot())
        Engine::Display::Open("Marrowvale", WindowMemory::Read());
    if (!Engine::Display::HasWindow()) return true;
    KeepLargeThingsApart();
    DeviceStores::AreWrittenInBackground = true;
    SetWindowIcon();
    for (const char* font : {"Lato-Black", "Lato-Bold"}) Engine::Font::Prepare(font);
    return true;
} catch (const std::exception& error) {
    JDebug::LogError(std::string("The game could not start: ") + error.what());
    return false;
}

/// Each second, the log tells how many lines were left out. The next line of that kind may never come.
static Engine::Routine TellLeftOutLines() {
    for (;; co_await Engine::Seconds(1)) JDebug::TellLeftOutLines();
}

int Main::Run(ProgramParts (*p_makeParts)()) {
    const auto end = [](int) { s_isAskedToEnd = true; };
    for (const int signal : {SIGINT, SIGTERM}) std::signal(signal, end);
    // When somebody closes its terminal, a server must save its world before it ends. But with "nohup" it must go on.
    if (std::signal(SIGHUP, end) == SIG_IGN) std::signal(SIGHUP, SIG_IGN);
    // Writing to a closed pipe or socket must not end the process: Ctrl+C may end the program that reads our log, and
    // peers close sockets at any time.
    std::signal(SIGPIPE, SIG_IGN);
    if (Overlaps(CLIOptions::Target(), ETarget::ServerRelay)) JDebug::LimitRepeatedLines();
    const ProgramParts parts = p_makeParts();
    Engine::LetRun(TellLeftOutLines());
    if (!OpenDisplay()) return EXIT_FAILURE;
    Start(parts);
    double last = Engine::SecondsSinceStart();
    const auto awaitFrame = [] {
        if (m_gameRunner)
            m_gameRunner->AwaitFrame();
        else
            Engine::SleepFor(std::chrono::milliseconds(1));  // a server may wait a minute for its backup
        return Engine::Display::ReadEvents();
    };
    while (!s_isAskedToEnd && !m_hasFailed && awaitFrame()) {
        // A device may sleep for an hour. Game time waits for it: otherwise all patience with other machines would be
        // over in the frame in which it wakes, and a player would have to type the password again.
        constexpr double LONGEST_FRAME = 5;
        const double now = Engine::SecondsSinceStart();
        Engine::RunFrame(std::min(now - last, LONGEST_FRAME));
        Engine::Display::Present();
        last = now;
    }
    Stop();
    Engine::ClearScenes();
    AIOThreadPool::DisposeAll();
    DeviceStores::Finish();
    JDebug::TellLeftOutLines(true);
    return m_hasFailed ? EXIT_FAILURE : EXIT_SUCCESS;
}

void Main::Start(const ProgramParts& p_parts) { Engine::LetRun(_Start(p_parts)); }

Engine::Routine Main::_Start(ProgramParts p_parts) {
    JDebug::Log(Format("[%.1f] Main Started", Engine::SecondsSinceStart()));
    JDebug::Log(BuildInfos::VERSION + (", build " + BuildInfos::Instance().BuildDisplayName().value_or("unknown")));
    SafeExceptionHandler::Initialize();
    try {
        co_await InvokeHooksAndWait(p_parts.MainPreInit);
        m_gameRunner = std::make_unique<GameRunner>(p_parts);
    } catch (...) {
        // The process ends here: if it stayed alive without its game, nobody would notice at once.
        JDebug::LogError("The game could not start: " + Engine::TextOf(std::current_exception()));
        m_hasFailed = true;
    }
}

void Main::Stop() {
    if (!m_gameRunner) {
        if (!m_hasFailed) JDebug::Log("GameRunner Stopped before it had started");
        return;
    }
    m_gameRunner->Dispose();
    m_gameRunner.reset();
}

}
