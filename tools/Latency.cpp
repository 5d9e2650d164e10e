// latency: how long a player waits for the game. It plays a match with the program's own loop, moves the mouse and
// presses keys at random moments, and looks for the first picture and the first block of sound that show the answer.
// The driver's drawing calls do nothing, so that a picture costs what it costs on a computer with a graphics card.
#include <SDL2/SDL.h>
#include <epoxy/gl.h>
#include <sys/prctl.h>

#include <algorithm>
#include <atomic>
#include <csignal>
#include <cstdio>
#include <fstream>
#include <thread>

#include "app/Program.h"
#include "backend/auth/AuthService.h"
#include "backend/calls/Endpoints.h"
#include "core/assets/Config.h"
#include "core/base/Format.h"
#include "core/components/ViewComponents.h"
#include "core/loop/Main.h"
#include "core/math/Geometry.h"
#include "core/math/Numbers.h"
#include "core/math/Random.h"
#include "data/audio/Sounds.h"
#include "data/body/PlayerController.h"
#include "data/body/Players.h"
#include "data/cinematics/Graphics.h"
#include "data/combat/AttackGate.h"
#include "data/ui/Overlays.h"
#include "engine/Clock.h"
#include "engine/Part.h"
#include "engine/Routine.h"
#include "engine/input/Input.h"
#include "engine/sound/SoundMix.h"
#include "gameplay/combat/CombatUtility.h"
#include "net/inputs/InputService.h"
#include "presentation/audio/AudioManager.h"
#include "presentation/rendering/CameraHolders.h"
#include "tools/crowd/BotWorld.h"
#include "tools/crowd/World.h"

namespace Drovix::Crowd {
namespace {

using Engine::SecondsSinceStart;

constexpr const char* USAGE =
    "latency [--pictures N] [--times N] [--steps FILE]\n"
    "  --pictures N  the monitor shows so many a second. 30: the game draws one for each tick. Without it, 60, 144 "
    "and\n"
    "                240 are measured one after the other, which takes six minutes\n"
    "  --times N     how often each key is pressed (30)\n"
    "  --steps FILE  writes down where the camera was in each picture of a turn and of a walk\n";
constexpr std::string_view AS_PLAYER = "--as-player";

int g_monitorRate = 60;

void DrawNothing() {
    glClear = [](GLbitfield) {};
    glDrawArrays = [](GLenum, GLint, GLsizei) {};
    glDrawElements = [](GLenum, GLsizei, GLenum, const void*) {};
    glDrawElementsInstanced = [](GLenum, GLsizei, GLenum, const void*, GLsizei) {};
    glBlitFramebuffer = [](GLint, GLint, GLint, GLint, GLint, GLint, GLint, GLint, GLbitfield, GLenum) {};
}

/// What a picture shows of the player.
struct Sight {
    double Time = 0;
    Vector3 Place;
    float Yaw = 0;  ///< degrees
    bool IsFiring = false;
};

/// The player's hand acts on a thread of its own, because a hand doesn't wait for the game.
class Hand {
public:
    ~Hand() { Rest(); }
    void Act(std::function<void()> p_act) {
        Rest();
        m_hasActed = false;
        m_thread = std::thread([this, act = std::move(p_act)] {
            act();
            m_hasActed = true;
        });
    }
    bool HasActed() const { return m_hasActed; }

    static void Key(SDL_Keycode p_key, SDL_Scancode p_place, bool p_isDown) {
        SDL_Event event{.key = {.type = p_isDown ? uint32_t{SDL_KEYDOWN} : uint32_t{SDL_KEYUP}}};
        event.key.keysym.sym = p_key;
        event.key.keysym.scancode = p_place;
        SDL_PushEvent(&event);
    }
    static void Button(bool p_isDown) {
        SDL_Event event{.button = {.type = p_isDown ? uint32_t{SDL_MOUSEBUTTONDOWN} : uint32_t{SDL_MOUSEBUTTONUP}}};
        event.button.button = SDL_BUTTON_LEFT;
        SDL_PushEvent(&event);
    }
    static void Move(int p_counts) {
        SDL_Event event{.motion = {.type = SDL_MOUSEMOTION}};
        event.motion.xrel = p_counts;
        SDL_PushEvent(&event);
    }
    static void Wait(double p_seconds) { Engine::SleepFor(std::chrono::nanoseconds(int64_t(p_seconds * 1e9))); }

private:
    void Rest() {
        if (m_thread.joinable()) m_thread.join();
    }
    std::thread m_thread;
    std::atomic<bool> m_hasActed = true;
};

/// All that the measured client tells about itself.
class Player {
public:
    explicit Player(Contexts& p_client) : m_client(p_client) {}

    void Look() {
        const Engine::Camera* eyes = Cameras::PlayerCamera::Instance.Get();
        if (!eyes) return;
        const Engine::Object* flash = Flash();
        m_sight = {SecondsSinceStart(), eyes->Owner().WorldPosition(), eyes->Owner().WorldRotation().EulerAngles().Y,
                   flash && flash->IsActiveInScene()};
        if (m_isRecording) m_record.push_back(m_sight);
        if (m_pressed > 0 && !m_seen && m_isAnswer(m_before, m_sight)) m_seen = m_sight.Time - m_pressed;
    }

    void Hear(std::span<float> p_samples) {
        float loudest = 0;
        for (const float sample : p_samples) loudest = std::max(loudest, std::abs(sample));
        constexpr float SHOT = 0.05f;
        if (m_pressed > 0 && m_heard == 0 && loudest > std::max(SHOT, 3 * m_noise))
            m_heard = SecondsSinceStart() - m_pressed;
        if (m_pressed == 0) m_noise = loudest;
    }

    /// Plays, and ends the program. Whatever goes wrong is said, so that nobody waits in vain.
    Engine::Routine PlayOnce(int p_times, std::string p_steps) {
        try {
            co_await Play(p_times, std::move(p_steps));
        } catch (const std::exception& error) {
            std::printf("%s\n", error.what());
        }
        std::raise(SIGTERM);
    }

private:
    Engine::Routine Play(int p_times, std::string p_steps) {
        std::printf("%d pictures a second, milliseconds: average, maximum (times). The match begins soon\n",
                    g_monitorRate);
        co_await Arrive();
        CreateInput<Rendering::SetVariableFramerate>(m_client, {g_monitorRate > 30});
        for (const auto group : {Audio::EAudioGroupName::Music, Audio::EAudioGroupName::Ambient})
            Audio::AudioManager::SetGroupVolume(group, -80);
        if (const auto mix = Engine::SoundMix::Current())
            mix->SetFilter(
                this, [this](std::span<float> p_samples, int32_t) { Hear(p_samples); }, 1000);
        co_await Engine::Seconds(3);

        const auto hasTurned = [](const Sight& a, const Sight& b) { return Turn(a, b) > 0.02f; };
        const auto hasFired = [](const Sight&, const Sight& b) { return b.IsFiring; };
        const auto hasRisen = [](const Sight& a, const Sight& b) { return b.Place.Y - a.Place.Y > 0.001f; };
        const auto hasGone = [](const Sight& a, const Sight& b) {
            return Vector2{b.Place.X - a.Place.X, b.Place.Z - a.Place.Z}.Length() > 0.001f;
        };
        co_await Measure(
            "Mouse moved, camera turned", p_times, hasTurned, [] { Hand::Move(10); }, [] {});
        co_await Measure(
            "Click, muzzle flash", p_times, hasFired, [] { Hand::Button(true); }, [] { Hand::Button(false); });
        co_await Measure(
            "Space, the jump begins", p_times, hasRisen, [] { Hand::Key(SDLK_SPACE, SDL_SCANCODE_SPACE, true); },
            [] { Hand::Key(SDLK_SPACE, SDL_SCANCODE_SPACE, false); });
        co_await Measure(
            "W, the first step", p_times, hasGone, [] { Hand::Key(SDLK_w, SDL_SCANCODE_W, true); },
            [] { Hand::Key(SDLK_w, SDL_SCANCODE_W, false); });

        co_await Record([] {
            for (int i = 0; i < 1500; ++i) Hand::Move(1), Hand::Wait(0.001);
        });
        TellSteps("Turning", "degrees", [](const Sight& a, const Sight& b) { return Turn(a, b); });
        Write(p_steps + ".turn", p_steps);
        co_await Record(
            [] { Hand::Key(SDLK_s, SDL_SCANCODE_S, true), Hand::Wait(1.5), Hand::Key(SDLK_s, SDL_SCANCODE_S, false); });
        TellSteps("Walking", "metres", [](const Sight& a, const Sight& b) { return Distance(a.Place, b.Place); });
        Write(p_steps + ".walk", p_steps);
        co_await TurnQuickly();
    }

    using Answer = std::function<bool(const Sight& p_before, const Sight& p_now)>;

    static float Turn(const Sight& p_from, const Sight& p_to) { return std::remainder(p_to.Yaw - p_from.Yaw, 360.f); }

    const GameEntity* Weapon() const {
        const GameEntity* player = LocalPlayerOf(m_client.game);
        return player ? Combat::WeaponUtil::GetCurrentWeapon(m_client.game, *player) : nullptr;
    }
    Engine::Object* Flash() const {
        const GameEntity* weapon = Weapon();
        const auto* view = weapon ? weapon->TryGet<Views::ViewPrefabInstance>() : nullptr;
        return view && view->Instance ? Engine::FindPart(*view->Instance, "Flash") : nullptr;
    }
    bool IsReady() const {
        const GameEntity* weapon = Weapon();
        const auto* magazine = weapon ? weapon->TryGet<Combat::Weapon::WeaponMagazine>() : nullptr;
        return magazine && magazine->Current > 3 && !weapon->Has<Combat::Weapon::WeaponReloading>() && Flash() &&
               Engine::Input::IsMouseCaptured();
    }

    bool IsOnGround() const {
        const GameEntity* player = LocalPlayerOf(m_client.game);
        return player && player->Is<Controls::PlayerControllerGrounded>();
    }

    Engine::Routine Arrive() {
        while (!DB::Auth::AuthService::IsReady(m_client)) co_await Engine::NextFrame();
        const auto signIn =
            m_client.State<DB::Auth::AuthService>().SignInWithPassword(*CLIOptions::Email(), *CLIOptions::Password());
        constexpr double PATIENCE = 120;
        for (const double latest = SecondsSinceStart() + PATIENCE; !IsReady(); co_await Engine::NextFrame()) {
            if (signIn.HasFailed()) throw std::runtime_error("No sign-in: " + signIn.ErrorMessage());
            if (SecondsSinceStart() > latest) throw std::runtime_error("The player has no loaded weapon in a match");
        }
    }

    Engine::Routine Measure(const char* p_name, int p_times, Answer p_answer, std::function<void()> p_press,
                            std::function<void()> p_release) {
        const bool isShot = std::string_view(p_name).starts_with("Click");
        std::vector<double> seen, heard;
        m_isAnswer = std::move(p_answer);
        for (int missed = 0; std::ssize(seen) < p_times && missed < 5;) {
            if (seen.size() % 10 == 0) std::printf("  %s: %zu of %d\n", p_name, seen.size(), p_times);
            while (!IsReady()) {
                // The rifle is loaded again before it is empty, so that each click is answered.
                Hand::Key(SDLK_r, SDL_SCANCODE_R, true);
                Hand::Key(SDLK_r, SDL_SCANCODE_R, false);
                co_await Engine::Seconds(1);
            }
            while (!IsOnGround()) co_await Engine::NextFrame();
            Flash()->SetActive(false);
            co_await Engine::NextFrame();
            m_before = m_sight;
            m_seen.reset();
            m_heard = 0;
            m_hand.Act([&, pause = Random::Float(0, 0.1f)] {
                Hand::Wait(pause);
                m_pressed = SecondsSinceStart();
                p_press();
                Hand::Wait(0.06);
                p_release();
            });
            const double latest = SecondsSinceStart() + 0.6;
            const auto isAnswered = [&] { return m_seen && (!isShot || m_heard > 0); };
            while (!m_hand.HasActed() || (!isAnswered() && SecondsSinceStart() < latest)) co_await Engine::NextFrame();
            m_pressed = 0;
            m_seen ? seen.push_back(*m_seen) : void(++missed);
            if (m_heard > 0) heard.push_back(m_heard);
            co_await Engine::Seconds(0.5f);
        }
        Tell(p_name, seen);
        if (isShot) Tell("Click, sound handed to the card", heard);
    }

    static void Tell(const char* p_name, const std::vector<double>& p_delays) {
        double sum = 0, most = 0;
        for (const double delay : p_delays) sum += delay, most = std::max(most, delay);
        std::printf("%-34s %5.0f %5.0f   (%zu)\n", p_name, 1000 * sum / std::max<double>(1, p_delays.size()),
                    1000 * most, p_delays.size());
    }

    Engine::Routine Record(std::function<void()> p_act) {
        m_record.clear();
        m_hand.Act(std::move(p_act));
        co_await Engine::Seconds(0.3f);
        m_isRecording = true;
        co_await Engine::Seconds(1);
        m_isRecording = false;
        while (!m_hand.HasActed()) co_await Engine::NextFrame();
        co_await Engine::Seconds(0.5f);
    }

    void TellSteps(const char* p_name, const char* p_unit, float (*p_step)(const Sight&, const Sight&)) const {
        std::vector<float> steps, pauses;
        for (size_t i = 1; i < m_record.size(); ++i) {
            steps.push_back(p_step(m_record[i - 1], m_record[i]));
            pauses.push_back(static_cast<float>(1000 * (m_record[i].Time - m_record[i - 1].Time)));
        }
        const auto at = [](std::vector<float>& p_values, float p_share) {
            return MathExtension::GetPercentile(p_values, p_share);
        };
        std::printf(
            "%-10s %zu pictures a second, one after %.1f ms (5%% sooner than %.1f, 5%% later than %.1f); "
            "steps of %.3f %s (%.3f to %.3f)\n",
            p_name, steps.size(), at(pauses, 0.5f), at(pauses, 0.05f), at(pauses, 0.95f), at(steps, 0.5f), p_unit,
            at(steps, 0.05f), at(steps, 0.95f));
    }

    void Write(const std::string& p_file, const std::string& p_isWanted) const {
        if (p_isWanted.empty()) return;
        std::ofstream file(p_file);
        for (const Sight& sight : m_record)
            file << Format("%.5f\t%.5f\t%.5f\t%.5f\t%.4f\n", sight.Time, sight.Place.X, sight.Place.Y, sight.Place.Z,
                           sight.Yaw);
    }

    /// 800 counts are a quarter of a turn. They come within 20 ms, as when somebody looks behind.
    Engine::Routine TurnQuickly() {
        const Sight before = m_sight;
        m_hand.Act([] {
            for (int i = 0; i < 20; ++i) Hand::Move(40), Hand::Wait(0.001);
        });
        co_await Engine::Seconds(0.5f);
        std::printf("A turn of 90 degrees in 20 ms turns the player by %.1f\n", Turn(before, m_sight));
    }

    Contexts& m_client;
    Hand m_hand;
    Sight m_sight, m_before;
    Answer m_isAnswer;
    std::atomic<double> m_pressed = 0, m_heard = 0;
    std::optional<double> m_seen;
    float m_noise = 0;
    bool m_isRecording = false;
    std::vector<Sight> m_record;
};

std::unique_ptr<Player> g_player;

/// Screens that wait for a person would cover the game.
Engine::Routine RemoveGuides() {
    std::vector<AnyComponent> configs = *Configs::RuntimeConfigCollection::Configs;
    for (AnyComponent& config : configs) {
        if (!config.Is<UI::OverlayConfigComponent>()) continue;
        auto overlays = config.As<UI::OverlayConfigComponent>();
        overlays.Onboarding = overlays.Hints = overlays.Instructions = {};
        config = MakeComponent(std::move(overlays));
    }
    Configs::RuntimeConfigCollection::Configs.Provide(std::move(configs));
    co_return;
}

int NumberIn(const char* p_setting) { return std::atoi(std::getenv(p_setting)); }

ProgramParts PartsOfPlayer() {
    ProgramParts parts = PartsOfProgram();
    static std::vector<StartupRoutine> s_preInit(parts.MainPreInit.begin(), parts.MainPreInit.end());
    static std::vector<StartupHook> s_starting(parts.GameStarting.begin(), parts.GameStarting.end());
    s_preInit.push_back({"RemoveGuides", RemoveGuides});
    s_starting.push_back({"Player", [](const GameRoles& p_roles) {
                              g_player = std::make_unique<Player>(*p_roles.Find(ETarget::Client));
                              Engine::LetRun(
                                  g_player->PlayOnce(NumberIn("LATENCY_TIMES"), std::getenv("LATENCY_STEPS")));
                          }});
    parts.MainPreInit = s_preInit;
    parts.GameStarting = s_starting;
    return parts;
}

/// The client, in a process of its own.
int RunPlayer(char** p_arguments) {
    prctl(PR_SET_PDEATHSIG, SIGTERM);
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    g_monitorRate = NumberIn("LATENCY_PICTURES");
    SDL_SetHint(SDL_HINT_VIDEODRIVER, "offscreen");
    CLIOptions::Initialize(1, p_arguments);
    DB::BackendOfProcess.Provide(DB::BackendAddress::Of(std::getenv(DB::BACKEND_VARIABLE)));
    return Main::Run(PartsOfPlayer);
}

/// Prints what the player writes, while it plays. Of the game's own lines, only errors matter.
class Report {
public:
    explicit Report(const std::filesystem::path& p_log) : m_lines(p_log) {}

    void PrintNew() {
        for (std::string part; std::getline(m_lines, part);) {
            m_line += part;
            if (m_lines.eof()) break;  // the rest of the line is still to come
            Print(std::exchange(m_line, {}));
        }
        m_lines.clear();
    }
    bool IsComplete() const { return m_isComplete; }

private:
    void Print(const std::string& p_line) {
        constexpr size_t PLACE_OF_COLON = 2;  // the game's lines begin with the time of day
        const bool isOfGame = p_line.size() > PLACE_OF_COLON && p_line[PLACE_OF_COLON] == ':';
        m_isComplete = m_isComplete || p_line.starts_with("A turn of");
        if (!isOfGame || p_line.find(" ERROR ") != std::string::npos) std::puts(p_line.c_str());
    }

    std::ifstream m_lines;
    std::string m_line;
    bool m_isComplete = false;
};

int Run(int p_pictures, int p_times, const std::string& p_steps) {
    return InFolder("latency", [&](const std::filesystem::path& p_folder) {
        World world(p_folder, 1, nullptr, true, 0, false);
        std::vector<std::string> settings = world.SettingsOfPlayer(0);
        settings.insert(settings.end(), {Format("LATENCY_PICTURES=%d", p_pictures), Format("LATENCY_TIMES=%d", p_times),
                                         "LATENCY_STEPS=" + p_steps, "SDL_AUDIODRIVER=dummy",
                                         "XDG_DATA_HOME=" + (p_folder / "player").string()});
        const std::filesystem::path log = p_folder / "player.log";
        ChildProcess player({std::filesystem::read_symlink("/proc/self/exe").string(), std::string(AS_PLAYER)},
                            std::move(settings), log);
        constexpr double PATIENCE = 900;
        Report report(log);
        const auto hasEnded = [&] {
            world.TakeReports();
            const bool isOver = player.HasEnded();
            report.PrintNew();
            return isOver;
        };
        RunUntil(hasEnded, PATIENCE, "The player never came to an end");
        if (!report.IsComplete()) throw std::runtime_error("The player did not measure everything");
    });
}

}
}

// The program's own functions take the place of these of SDL.

extern "C" void SDL_GL_SwapWindow(SDL_Window*) {
    // The engine loads the driver's functions when it first draws.
    static const bool s_isEmpty = (Drovix::Crowd::DrawNothing(), true);
    (void)s_isEmpty;
    if (Drovix::Crowd::g_player) Drovix::Crowd::g_player->Look();
}
/// The game would refuse to open its window where nobody can see it.
extern "C" const char* SDL_GetCurrentVideoDriver() { return "measured"; }
extern "C" int SDL_GetCurrentDisplayMode(int, SDL_DisplayMode* p_mode) {
    *p_mode = {.format = SDL_PIXELFORMAT_RGBA32,
               .w = 1920,
               .h = 1080,
               .refresh_rate = Drovix::Crowd::g_monitorRate,
               .driverdata = nullptr};
    return 0;
}

int main(int p_count, char** p_arguments) {
    using namespace Drovix::Crowd;
    if (p_count == 2 && p_arguments[1] == GameProcess::AS_GAME) return GameProcess::RunGame(p_arguments);
    if (p_count == 2 && p_arguments[1] == AS_PLAYER) return RunPlayer(p_arguments);
    int pictures = 0, times = 30;
    std::string steps;
    for (int i = 1; i < p_count; i += 2) {
        const std::string_view name = p_arguments[i];
        int* number = name == "--pictures" ? &pictures : name == "--times" ? &times : nullptr;
        if (i + 1 < p_count && name == "--steps") {
            steps = std::filesystem::absolute(p_arguments[i + 1]);
        } else if (!number || i + 1 == p_count ||
                   (*number = Drovix::ParseNumber<int>(p_arguments[i + 1]).value_or(0)) < 1) {
            std::fputs(USAGE, stderr);
            return 2;
        }
    }
    int result = EXIT_SUCCESS;
    for (const int rate : pictures > 0 ? std::vector{pictures} : std::vector{60, 144, 240})
        result = std::max(result, Run(rate, times, steps));
    return result;
}
