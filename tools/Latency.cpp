// latency: measures how long a player waits for the game, and how much work a crowd is for a client that looks at it. A
// real client plays with the program's own loop. The driver's drawing calls do nothing, so that a picture costs what it
// costs on a computer with a graphics card.
#include <SDL2/SDL.h>
#include <dlfcn.h>
#include <epoxy/gl.h>
#include <sys/prctl.h>

#include <algorithm>
#include <csignal>
#include <cstdio>
#include <fstream>

#include "app/Program.h"
#include "app/Types.h"
#include "backend/calls/Endpoints.h"
#include "core/assets/Config.h"
#include "core/base/CLIOptions.h"
#include "core/base/Format.h"
#include "core/loop/Main.h"
#include "core/math/Numbers.h"
#include "data/ui/Overlays.h"
#include "engine/Clock.h"
#include "engine/Loop.h"
#include "engine/devices/Gl.h"
#include "presentation/rendering/GraphicSettingsUtil.h"
#include "presentation/rendering/Rehearsal.h"
#include "tools/crowd/BotWorld.h"
#include "tools/crowd/ThinClient.h"
#include "tools/crowd/World.h"
#include "tools/latency/Measurement.h"

namespace Drovix::Crowd {
namespace {

constexpr const char* USAGE =
    "latency [--pictures N] [--times N] [--steps FILE]\n"
    "  How long a player waits for the game.\n"
    "  --pictures N  the monitor shows so many a second. 30: the game draws one for each tick. Without it, 60, 144 "
    "and\n"
    "                240 are measured one after the other, which takes six minutes\n"
    "  --times N     how often each key is pressed (30)\n"
    "  --steps FILE  writes down where the camera was in each picture of a turn and of a walk\n"
    "latency --crowd N [--after-match] | --match  [--draws] [--quality N] [--seconds N] [--film FOLDER]\n"
    "  What the main thread of a client does for each tick, and how much memory the client takes.\n"
    "  --crowd N     in the hub, with so many others who walk about and are dressed differently\n"
    "  --after-match the player first plays a short match with bots, and then comes home to the others\n"
    "  --match       in the middle of a match, with bots and minions\n"
    "  --draws       the processor draws the pictures, and the game finds its quality by itself\n"
    "  --quality N   keeps one preset, from 1 (\"Low\") to 3 (\"High\")\n"
    "  --seconds N   how long it measures (20)\n"
    "  --film FOLDER before that, writes 30 pictures in a row, and prints which names blink in so many seconds\n";
// Play starts this same executable again with this as its first word, and main then calls
// RunPlayer.
constexpr std::string_view AS_PLAYER = "--as-player";

// Zero or an empty string means that the option wasn't given. Parse refuses numbers below 1, so
// nobody can type that zero.
struct Options {
    int Pictures = 0, Times = 30, Crowd = 0, Quality = 0, Seconds = 20;
    bool IsMatch = false, ComesFromMatch = false, Draws = false;
    std::string Steps, Film;

    bool LooksAtCrowd() const { return Crowd > 0 || IsMatch; }
};

Options g_options;  // of the client's process
// Empty until StartMeasurement fills it; pictures that are shown before that are not looked at.
std::unique_ptr<AMeasurement> g_measurement;

/// Measures the processor's time for each call of a function of the driver, and tells TELL the milliseconds.
template <auto& FUNCTION, void (*TELL)(double), class = std::remove_reference_t<decltype(FUNCTION)>>
struct TimedCall;
// Takes the pointer's type apart, so that Call has exactly the signature of the driver's function
// and can stand in its place. Each pair of FUNCTION and TELL has an s_real of its own.
template <auto& FUNCTION, void (*TELL)(double), class TResult, class... TArguments>
struct TimedCall<FUNCTION, TELL, TResult (*)(TArguments...)> {
    static inline TResult (*s_real)(TArguments...) = nullptr;

    static TResult Call(TArguments... p_arguments) {
        struct Timer {
            const double Start = CpuMilliseconds();
            // Runs after the return expression has been evaluated, so one body serves functions
            // with a result and those without. Install comes first, so that Call is back in place
            // when TELL runs.
            ~Timer() {
                Install();
                TELL(CpuMilliseconds() - Start);
            }
        } timer;
        // At its first call, the library of OpenGL puts the driver's function into the pointer.
        FUNCTION = s_real;
        // The call goes through FUNCTION and not through s_real, so that a pointer which is
        // replaced during the call is what Install picks up afterwards. From then on s_real leads
        // straight to the driver.
        return FUNCTION(p_arguments...);
    }
    static void Install() {
        // Without this test a second Install would store Call itself in s_real, and Call would
        // then call itself without end. TimeDrawing relies on it, since it installs again after
        // each picture.
        if (FUNCTION != &Call) s_real = std::exchange(FUNCTION, &Call);
    }
};

// These calls still reach the driver; their time is passed to LeaveOut.
template <auto&... FUNCTIONS>
void LeaveOutCallsOf() {
    (TimedCall<FUNCTIONS, LeaveOut>::Install(), ...);
}

// Fits pointers to functions that return nothing. For a single pointer it is preferred to the
// overload for many below, which is what ends that one's expansion.
template <class... TArguments>
void Empty(void (*&p_function)(TArguments...)) {
    p_function = [](TArguments...) {};
}
void Empty(auto&... p_functions) { (Empty(p_functions), ...); }

/// Leaves the driver no work that a picture could wait for. A driver without a graphics card does much of it in calls
/// that only set something, and a clock around each of thousands of calls would take longer than they do.
void DrawNothing() {
    // In epoxy these names stand for global function pointers, so the change holds for all code of
    // the process that draws through them.
    Empty(glActiveTexture, glBindBuffer, glBindBufferBase, glBindFramebuffer, glBindRenderbuffer, glBindTexture,
          glBindVertexArray, glBlendFunc, glBlitFramebuffer, glBufferData, glClear, glClearBufferfv, glClearColor,
          glColorMask, glDepthFunc, glDepthMask, glDepthRangef, glDisable, glDrawArrays, glDrawElements,
          glDrawElementsInstancedBaseInstanceEXT, glEnable, glEnableVertexAttribArray, glFramebufferRenderbuffer,
          glFramebufferTexture2D, glFrontFace, glGenerateMipmap, glPolygonOffset, glRenderbufferStorageMultisample,
          glScissor, glStencilFunc, glStencilOp, glTexParameteri, glTexStorage2D, glTexSubImage2D, glUniform1fv,
          glUniform1i, glUniform2fv, glUniform3f, glUniform3fv, glUniform4f, glUniform4fv, glUniformMatrix4fv,
          glUseProgram, glVertexAttrib4f, glVertexAttribDivisor, glVertexAttribPointer, glViewport);
    // The game needs the answers of these: names, and programs with their uniforms.
    LeaveOutCallsOf<epoxy_glGenBuffers, epoxy_glGenFramebuffers, epoxy_glGenRenderbuffers, epoxy_glGenTextures,
                    epoxy_glGenVertexArrays, epoxy_glDeleteBuffers, epoxy_glDeleteFramebuffers,
                    epoxy_glDeleteRenderbuffers, epoxy_glDeleteTextures, epoxy_glDeleteVertexArrays,
                    epoxy_glCreateShader, epoxy_glShaderSource, epoxy_glCompileShader, epoxy_glGetShaderiv,
                    epoxy_glDeleteShader, epoxy_glCreateProgram, epoxy_glAttachShader, epoxy_glDetachShader,
                    epoxy_glLinkProgram, epoxy_glGetProgramiv, epoxy_glGetActiveUniform, epoxy_glGetUniformLocation,
                    epoxy_glDeleteProgram, epoxy_glReleaseShaderCompiler, epoxy_glGetIntegerv, epoxy_glIsEnabled>();
}

/// Tells of each drawing call that takes the main thread long: a driver finishes a program when it first draws with it.
void TellLongCall(double p_milliseconds) {
    constexpr double LONG = 20;
    // Leaves before asking the driver anything, so that the usual short calls cost next to nothing
    // more.
    if (p_milliseconds < LONG) return;
    GLint name = 0, samples = 0;
    // The draw has only just returned, so the program it used is still the current one. The sample
    // count is 0 without multisampling, which is printed as 1.
    glGetIntegerv(GL_CURRENT_PROGRAM, &name);
    glGetIntegerv(GL_SAMPLES, &samples);
    for (const Engine::Gl::Program& program : Engine::Gl::Program::All())
        if (program.Name() == static_cast<GLuint>(name))
            std::printf("  %.0f ms to draw first with %s, %d samples a pixel\n", p_milliseconds,
                        program.ToText().c_str(), std::max(samples, 1));
}
// Called after each swap, though just the first call changes something. What is drawn before the
// first swap is therefore not timed.
void TimeDrawing() {
    TimedCall<epoxy_glDrawElements, TellLongCall>::Install();
    TimedCall<epoxy_glDrawElementsInstancedBaseInstanceEXT, TellLongCall>::Install();
    TimedCall<epoxy_glDrawArrays, TellLongCall>::Install();
}

/// Screens that wait for a person would cover the game.
Engine::Routine RemoveGuides() {
    // Works on a copy of the list and provides it anew as a whole. The configs must have been
    // provided before this runs.
    std::vector<AnyComponent> configs = *Configs::RuntimeConfigCollection::Configs;
    for (AnyComponent& config : configs) {
        if (!config.Is<UI::OverlayConfigComponent>()) continue;
        auto overlays = config.As<UI::OverlayConfigComponent>();
        overlays.Onboarding = overlays.Hints = overlays.Instructions = {};
        config = MakeComponent(std::move(overlays));
    }
    Configs::RuntimeConfigCollection::Configs.Provide(std::move(configs));
    // Nothing here waits; this statement is what makes the function a coroutine, as a startup
    // routine has to be.
    co_return;
}

void StartMeasurement(const GameRoles& p_roles) {
    Contexts& client = *p_roles.Find(ETarget::Client);
    constexpr int BEST = 3;  // a machine with a graphics card has it
    // --quality 5 becomes 3. Without the option it is 0 with --draws, which leaves the game's own
    // settings alone, and otherwise 3.
    const int quality = g_options.Quality > 0 ? std::min(g_options.Quality, BEST) : g_options.Draws ? 0 : BEST;
    if (g_options.LooksAtCrowd() && quality > 0) {
        // The presets count from 0 in the game, so --quality 1 is saved as 0. The adaptation is
        // switched off as well, or the game could leave the preset during the measurement.
        Rendering::GraphicSettingsUtil::SaveQuality(Rendering::EGraphicQuality(quality - 1));
        Rendering::GraphicSettingsUtil::SaveAdaptativeGraphics(false);
    }
    g_measurement = g_options.LooksAtCrowd() ? MeasureCrowd(client, g_options.IsMatch, g_options.ComesFromMatch,
                                                            g_options.Seconds, g_options.Film)
                                             : MeasureHandToEye(client, g_options.Times, g_options.Steps);
    // PlayOnce goes on beside the game, while SDL_GL_SwapWindow below calls Look for each picture.
    Engine::LetRun(g_measurement->PlayOnce());
}

// Gives the game's own loop all its usual parts and appends two: one that clears the guides and
// one that starts the measurement.
ProgramParts PartsOfPlayer() {
    ProgramParts parts = PartsOfProgram();
    // Static, so that the lists outlive this function, in case the parts merely refer to them. A
    // second call in the same process would append both entries once more.
    static std::vector<StartupRoutine> s_preInit(parts.MainPreInit.begin(), parts.MainPreInit.end());
    static std::vector<StartupHook> s_starting(parts.GameStarting.begin(), parts.GameStarting.end());
    s_preInit.push_back({"RemoveGuides", RemoveGuides});
    s_starting.push_back({"StartMeasurement", StartMeasurement});
    parts.MainPreInit = s_preInit;
    parts.GameStarting = s_starting;
    return parts;
}

// Reads the words in the parent and again in the player's process. If an option is given twice,
// the last one counts, which RunHandToEye makes use of.
std::optional<Options> Parse(std::span<char* const> p_words) {
    Options options;
    for (size_t i = 0; i < p_words.size(); ++i) {
        const std::string_view name = p_words[i];
        // Null for words that take no number, which includes --steps, --film and unknown ones.
        int* number = name == "--pictures"  ? &options.Pictures
                      : name == "--quality" ? &options.Quality
                      : name == "--times"   ? &options.Times
                      : name == "--crowd"   ? &options.Crowd
                      : name == "--seconds" ? &options.Seconds
                                            : nullptr;
        if (name == "--match") {
            options.IsMatch = true;
        } else if (name == "--after-match") {
            options.ComesFromMatch = true;
        } else if (name == "--draws") {
            options.Draws = true;
        } else if (++i == p_words.size()) {
            // From here on an option needs a value, and i has already moved on to it. Here the
            // words end before that value.
            return std::nullopt;
        } else if (name == "--steps") {
            // Resolved now, before the game runs, so that a later change of the working folder
            // does no harm.
            options.Steps = std::filesystem::absolute(p_words[i]);
        } else if (name == "--film") {
            options.Film = std::filesystem::absolute(p_words[i]);
        } else if (!number || (*number = ParseNumber<int>(p_words[i]).value_or(0)) < 1) {
            // An unknown option ends here, and so does a bad number: "--times x" is read as 0 and
            // refused like "--times 0".
            return std::nullopt;
        }
    }
    // --crowd 5 or --match alone fits, both together don't, and --draws needs one of them. The
    // next line lets --after-match pass with --crowd only.
    const bool areFitting = options.LooksAtCrowd() ? options.Crowd == 0 || !options.IsMatch : !options.Draws;
    return areFitting && (options.Crowd > 0 || !options.ComesFromMatch) ? std::optional(options) : std::nullopt;
}

/// The client, in a process of its own.
int RunPlayer(char** p_arguments, std::span<char* const> p_options) {
    // The kernel ends this process when its parent dies, so that no client plays on alone after
    // the tool was stopped.
    prctl(PR_SET_PDEATHSIG, SIGTERM);
    // Output to a file would otherwise be held back in large blocks, and Report could not follow
    // it line by line.
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    // May be dereferenced because the parent has parsed the same words before it started this
    // process; a --pictures that it adds is valid, too.
    g_options = *Parse(p_options);
    SDL_SetHint(SDL_HINT_VIDEODRIVER, "offscreen");
    // A count of 1 shows the game just the program's name, so it never meets the options of this
    // tool.
    CLIOptions::Initialize(1, p_arguments);
    DB::BackendOfProcess.Provide(DB::BackendAddress::Of(std::getenv(DB::BACKEND_VARIABLE)));
    return Main::Run(PartsOfPlayer);
}

/// Prints what the player writes, while it plays. Only errors matter among the game's own lines.
class Report {
public:
    // The file is opened here and not tried again later, so the log has to exist by now. Play
    // starts the process first.
    explicit Report(const std::filesystem::path& p_log) : m_lines(p_log) {}

    // Can be called at any time, also while a line is half written. If the log ends with "fra" now
    // and "me" and a line break follow later, the second call prints "frame".
    void PrintNew() {
        for (std::string part; std::getline(m_lines, part);) {
            m_line += part;
            // The end of the file is met only when no line break came before it, so the part stays
            // in m_line.
            if (m_lines.eof()) break;  // the rest of the line is still to come
            Print(std::exchange(m_line, {}));
        }
        // Having met the end, the stream would refuse to read on, even when the file has grown.
        m_lines.clear();
    }
    bool IsComplete() const { return m_isComplete; }

private:
    void Print(const std::string& p_line) {
        constexpr size_t PLACE_OF_COLON = 2;  // the game's lines begin with the time of day
        // "12:34:56 ..." has its colon there and counts as the game's. A line of the measurement
        // must not have one in that place, or it would be dropped.
        const bool isOfGame = p_line.size() > PLACE_OF_COLON && p_line[PLACE_OF_COLON] == ':';
        // The mark that all was measured; it is noted and not printed.
        if (p_line == AMeasurement::END)
            m_isComplete = true;
        else if (!isOfGame || p_line.find(" ERROR ") != std::string::npos)
            std::puts(p_line.c_str());
    }

    std::ifstream m_lines;
    std::string m_line;
    bool m_isComplete = false;
};

/// Runs the client beside a world that is complete. p_tick is called thirty times a second.
void Play(World& p_world, const std::filesystem::path& p_folder, std::vector<std::string> p_words,
          const std::function<void()>& p_tick) {
    // Number 0 is the real client; RunWithCrowd counts the simulated others from 1.
    std::vector<std::string> settings = p_world.SettingsOfPlayer(0);
    // Needs no sound device, and keeps the player's saved data in the folder of this run, away
    // from that of the person who uses the tool.
    settings.insert(settings.end(), {"SDL_AUDIODRIVER=dummy", "XDG_DATA_HOME=" + (p_folder / "player").string()});
    const std::filesystem::path log = p_folder / "player.log";
    // The link names the running executable wherever it was started from. The player gets its
    // path, the mark and then the options.
    p_words.insert(p_words.begin(), {std::filesystem::read_symlink("/proc/self/exe").string(), std::string(AS_PLAYER)});
    ChildProcess player(std::move(p_words), std::move(settings), log);
    World::GiveWay();
    constexpr double PATIENCE = 900, TICK = 1.0 / 30;
    Report report(log);
    double nextTick = 0;
    const auto hasEnded = [&] {
        p_world.TakeReports();
        // Asked before the log is read: what the player writes just before it ends is then still
        // printed. The other way round, its last lines could be lost.
        const bool isOver = player.HasEnded();
        report.PrintNew();
        // After a long stall it goes on from now.
        const double now = Engine::SecondsSinceStart();
        // Makes up for one second at most. If the last tick was at 10 and it is now 15, it goes on
        // from 14, with about 30 calls and not 150.
        for (nextTick = std::max(nextTick, now - 1); nextTick <= now; nextTick += TICK) p_tick();
        return isOver;
    };
    RunUntil(hasEnded, PATIENCE, "The player never came to an end");
    // A player that crashed or left early has ended as well; the missing mark tells the
    // difference.
    if (!report.IsComplete()) throw std::runtime_error("The player did not measure everything");
}

int RunWithCrowd(const Options& p_options, const std::vector<std::string>& p_words) {
    return InFolder("latency", [&](const std::filesystem::path& p_folder) {
        ThinClient::LoadConfigs();
        // Both variables are set before the world is made, since a process inherits the
        // environment when it starts and doesn't see later changes.
        if (p_options.IsMatch) setenv(GameProcess::HOLDS_MIDDLE, "1", 1);
        if (p_options.ComesFromMatch) setenv(GameProcess::MATCH_SECONDS, "20", 1);
        World world(p_folder, 1 + p_options.Crowd, nullptr, p_options.IsMatch, 0, false);
        // Declared before the clients that are given them, so they are destroyed after them.
        std::array<Networking::Udp::SharedThread, 2> threads;
        // A list leaves its elements in place while it grows, so a client that is already running
        // is not moved.
        std::list<ThinClient> others;
        for (int player = 1; player <= p_options.Crowd; ++player) {
            const Api::AuthResponse user = world.SignIn(player);
            world.Dress(user, player);
            others.emplace_back(threads[player % threads.size()], user, world.PortFor(player), player, false, nullptr);
        }
        const auto tick = [&] {
            for (ThinClient& other : others) other.Tick();
        };
        constexpr double PATIENCE = 120;
        double nextTick = 0;
        const auto areAllIn = [&] {
            world.TakeReports();
            // Unlike the loop in Play, this makes up for no missed ticks: it runs one when it is
            // due and counts from then.
            if (Engine::SecondsSinceStart() >= nextTick) tick(), nextTick = Engine::SecondsSinceStart() + 1.0 / 30;
            // True at once for an empty list, so --match without a crowd goes straight on to Play.
            return std::ranges::all_of(others, [](const ThinClient& p_one) { return p_one.LoggedInAt().has_value(); });
        };
        std::printf("%d others come into the hub\n", p_options.Crowd);
        RunUntil(areAllIn, PATIENCE, "The others do not get in");
        // The others need their ticks while the player measures, or they would stand still and
        // fall silent.
        Play(world, p_folder, p_words, tick);
    });
}

// Measures one rate, with a world and a player's process of its own.
int RunHandToEye(int p_pictures, std::vector<std::string> p_words) {
    return InFolder("latency", [&](const std::filesystem::path& p_folder) {
        World world(p_folder, 1, nullptr, true, 0, false);
        // Stands behind the user's own words and so wins in Parse; this is how a run without
        // --pictures gets its 60, 144 or 240.
        p_words.insert(p_words.end(), {"--pictures", std::to_string(p_pictures)});
        Play(world, p_folder, std::move(p_words), [] {});
    });
}

}
}

// The program's own functions take the place of these of SDL.

extern "C" void SDL_GL_SwapWindow(SDL_Window* p_window) {
    using namespace Drovix::Crowd;
    if (g_options.Draws) {
        // Finds the next function of this name after the one here, which is SDL's. Calling it by
        // name would lead back into this function.
        static const auto s_swap = reinterpret_cast<void (*)(SDL_Window*)>(dlsym(RTLD_NEXT, "SDL_GL_SwapWindow"));
        glFinish();  // a window on a desktop waits for its picture, too
        s_swap(p_window);
        TimeDrawing();
    } else {
        // The engine loads the driver's functions when it first draws.
        static const bool s_isEmpty = (DrawNothing(), true);
        (void)s_isEmpty;
    }
    // Comes after the swap, so the measurement looks at a picture that has already been handed
    // over.
    if (g_measurement) g_measurement->Look();
}
/// The game would refuse to open its window where nobody can see it.
extern "C" const char* SDL_GetCurrentVideoDriver() { return "measured"; }
// Tells the game of a monitor with the wanted rate. Without --pictures, as with a crowd, that is
// 30, one picture for each tick.
extern "C" int SDL_GetCurrentDisplayMode(int, SDL_DisplayMode* p_mode) {
    *p_mode = {.format = SDL_PIXELFORMAT_RGBA32,
               .w = 1920,
               .h = 1080,
               .refresh_rate = std::max(Drovix::Crowd::g_options.Pictures, 30),
               .driverdata = nullptr};
    return 0;
}

int main(int p_count, char** p_arguments) {
    using namespace Drovix::Crowd;
    // The same executable serves several kinds of processes. Their marks are tested before Parse,
    // which knows none of them and would answer with the usage.
    if (p_count == 2 && p_arguments[1] == GameProcess::AS_GAME) return GameProcess::RunGame(p_arguments);
    if (p_count == 2 && p_arguments[1] == Drovix::Rendering::REHEARSAL) {
        SDL_SetHint(SDL_HINT_VIDEODRIVER, "offscreen");
        Drovix::TypesOfProgram();
        return Drovix::Rendering::Rehearse();
    }
    if (p_count > 1 && p_arguments[1] == AS_PLAYER)
        return RunPlayer(p_arguments, {p_arguments + 2, p_arguments + p_count});
    const std::optional<Options> options = Parse({p_arguments + 1, p_arguments + p_count});
    if (!options) {
        std::fputs(USAGE, stderr);
        return 2;
    }
    // Handed on as they were typed, so that the player's process reads the same options for
    // itself.
    const std::vector<std::string> words(p_arguments + 1, p_arguments + p_count);
    if (options->LooksAtCrowd()) return RunWithCrowd(*options, words);
    int result = EXIT_SUCCESS;
    // The highest result is kept, so a failure at one rate shows in the exit code even if the next
    // ones succeed.
    for (const int rate : options->Pictures > 0 ? std::vector{options->Pictures} : std::vector{60, 144, 240})
        result = std::max(result, RunHandToEye(rate, words));
    return result;
}
