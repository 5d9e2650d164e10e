#include "engine/devices/SoundCard.h"

#include <SDL2/SDL.h>
#include <dlfcn.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <string>
#include <thread>

#include "engine/Log.h"

namespace Drovix::Engine {

using namespace std::chrono_literals;

static void IgnoreAlsaError(const char*, int, const char*, int, const char*, ...) {}

/// ALSA writes a line to the terminal for each device that it tries in vain. One warning of ours says it all.
static void SilenceAlsa() {
    using Handler = decltype(&IgnoreAlsaError);
    static void* const library = dlopen("libasound.so.2", RTLD_LAZY);  // never closed: the handler would go with it
    if (void* setHandler = library ? dlsym(library, "snd_lib_error_set_handler") : nullptr)
        reinterpret_cast<int (*)(Handler)>(setHandler)(IgnoreAlsaError);
}

/// Opens devices, and opens them again when they were lost. It has a thread, since that may take a while.
class SoundDevices {
public:
    /// The process has one. It exists as long as somebody holds it. Main thread only.
    static std::shared_ptr<SoundDevices> Open() {
        static std::weak_ptr<SoundDevices> current;
        auto devices = current.lock();
        if (!devices) current = devices = std::make_shared<SoundDevices>();
        return devices;
    }

    SoundDevices() {
        SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
        SilenceAlsa();
        m_watch = std::jthread([this](const std::stop_token& p_end) { Watch(p_end); });
    }
    ~SoundDevices() {
        m_watch.request_stop();
        m_watch.join();
        RunTasks();
        SDL_AudioQuit();
    }

    void Add(SoundLine& p_line);
    void Remove(SoundLine& p_line);

    /// Lets the thread do something that may take long. Returns at once.
    void Do(std::function<void()> p_task) {
        {
            const std::lock_guard lock(m_asking);
            m_tasks.push_back(std::move(p_task));
        }
        m_asked.notify_one();
    }

private:
    static constexpr auto PAUSE = 1s;  ///< between two looks at the devices

    void Watch(const std::stop_token& p_end);
    bool RunTasks();
    bool IsOneMissing();
    void OpenMissing();
    void StartDriver();
    bool AreSomeOpen() const;

    std::mutex m_mutex;               // held while devices are opened
    std::vector<SoundLine*> m_lines;  // guarded, like the next two
    std::string m_driver;             // the last one that had a device
    std::chrono::steady_clock::time_point m_lastHeard;

    std::mutex m_asking;  // never held for long
    std::condition_variable_any m_asked;
    std::vector<std::function<void()>> m_tasks;  // guarded by m_asking
    std::jthread m_watch;
};

/// The size of a block in samples. Sound servers keep several such blocks in advance, and a shot is heard only after
/// them. Recorded sound isn't read so often.
static constexpr uint16_t PLAYED_AT_ONCE = 256, RECORDED_AT_ONCE = 1024;

/// Without a microphone, PulseAudio records what the speakers play, and friends would hear the game and themselves. SDL
/// doesn't list such a source.
static bool IsMicrophoneMissing() {
    const char* driver = SDL_GetCurrentAudioDriver();
    if (!driver || driver != std::string_view("pulseaudio")) return false;
    char* name = nullptr;
    SDL_AudioSpec format;
    const bool isMissing = SDL_GetDefaultAudioInfo(&name, &format, 1) != 0;
    SDL_free(name);
    return isMissing;
}

/// A line on which the game plays or records, on the device that there is at present.
class SoundLine {
public:
    /// The line records when no function is given that makes samples.
    SoundLine(SoundDevices& p_devices, std::string p_name, int32_t p_channels,
              std::function<void(std::span<float>)> p_render)
        : m_devices(p_devices),
          m_name(std::move(p_name)),
          m_channels(static_cast<uint8_t>(p_channels)),
          m_render(std::move(p_render)) {
        m_devices.Add(*this);
    }
    ~SoundLine() { m_devices.Remove(*this); }
    SoundLine(const SoundLine&) = delete;
    SoundLine& operator=(const SoundLine&) = delete;

    SDL_AudioDeviceID Device() const { return m_device; }

    void Open() {
        const SDL_AudioSpec wanted{.freq = SAMPLE_RATE,
                                   .format = AUDIO_F32SYS,
                                   .channels = m_channels,
                                   .samples = m_render ? PLAYED_AT_ONCE : RECORDED_AT_ONCE,
                                   .callback = m_render ? Play : nullptr,
                                   .userdata = this};
        if (m_render || !IsMicrophoneMissing()) m_device = SDL_OpenAudioDevice(nullptr, !m_render, &wanted, nullptr, 0);
        if (m_device == 0) {
            if (!std::exchange(m_isMissed, true))
                WriteLog(ELogLevel::Warning, "The game goes on without " + m_name + ": " + SDL_GetError());
            return;
        }
        if (std::exchange(m_isMissed, false)) WriteLog(ELogLevel::Information, "The game has " + m_name + " again");
        SDL_PauseAudioDevice(m_device, 0);
    }

    void Close() {
        const std::lock_guard lock(m_reading);
        if (m_device != 0) SDL_CloseAudioDevice(m_device.exchange(0));
    }

    /// Reads nothing while the device is being closed.
    void Read(std::vector<float>& p_samples) {
        const std::unique_lock lock(m_reading, std::try_to_lock);
        if (!lock || m_device == 0) return;
        const size_t before = p_samples.size();
        const uint32_t waiting = SDL_GetQueuedAudioSize(m_device) / sizeof(float);
        p_samples.resize(before + waiting);
        const uint32_t read = SDL_DequeueAudio(m_device, p_samples.data() + before, waiting * sizeof(float));
        p_samples.resize(before + read / sizeof(float));
    }

    void CloseIfLost() {
        if (m_device == 0) return;
        const bool isLost = SDL_GetAudioDeviceStatus(m_device) == SDL_AUDIO_STOPPED;
        if (!isLost && (m_render || !IsMicrophoneMissing())) return;
        Close();
        m_isMissed = true;
        WriteLog(ELogLevel::Warning, "The device for " + m_name + " has gone. The game looks for another one");
    }

    /// In a mix whose samples nobody takes, no sound would ever end.
    void PlayUnheard(std::chrono::milliseconds p_time) {
        if (m_device != 0 || !m_render) return;
        m_unheard.resize(static_cast<size_t>(SAMPLE_RATE * p_time.count() / 1000 * m_channels));
        m_render(m_unheard);
    }

private:
    static void Play(void* p_self, uint8_t* p_bytes, int p_size) {
        static_cast<SoundLine*>(p_self)->m_render({reinterpret_cast<float*>(p_bytes), p_size / sizeof(float)});
    }

    SoundDevices& m_devices;
    const std::string m_name;
    const uint8_t m_channels;
    const std::function<void(std::span<float>)> m_render;
    std::vector<float> m_unheard;
    std::atomic<SDL_AudioDeviceID> m_device = 0;
    std::mutex m_reading;  // the device must not end meanwhile
    bool m_isMissed = false;
};

void SoundDevices::Add(SoundLine& p_line) {
    const std::lock_guard lock(m_mutex);
    m_lines.push_back(&p_line);
    OpenMissing();
}

void SoundDevices::Remove(SoundLine& p_line) {
    const std::lock_guard lock(m_mutex);
    std::erase(m_lines, &p_line);
    p_line.Close();
}

bool SoundDevices::AreSomeOpen() const {
    return std::ranges::any_of(m_lines, [](const SoundLine* p_line) { return p_line->Device() != 0; });
}

/// Only a new start finds a sound server that has come, or come back.
void SoundDevices::StartDriver() {
    // A sound server that restarts needs its devices. If the game took one directly meanwhile, the server could not
    // have it back, and all other programs would be silent.
    constexpr auto PATIENCE = 10s;
    const bool isAwaited = !m_driver.empty() && std::chrono::steady_clock::now() < m_lastHeard + PATIENCE;
    SDL_AudioInit(isAwaited ? m_driver.c_str() : nullptr);
}

void SoundDevices::OpenMissing() {
    if (m_lines.empty()) return;
    for (SoundLine* line : m_lines) line->CloseIfLost();
    if (!AreSomeOpen()) StartDriver();
    for (SoundLine* line : m_lines)
        if (line->Device() == 0) line->Open();
    if (!AreSomeOpen()) return;
    m_driver = SDL_GetCurrentAudioDriver();
    m_lastHeard = std::chrono::steady_clock::now();
}

bool SoundDevices::IsOneMissing() {
    const std::lock_guard lock(m_mutex);
    return std::ranges::any_of(m_lines, [](const SoundLine* p_line) { return p_line->Device() == 0; });
}

/// False when there were no tasks.
bool SoundDevices::RunTasks() {
    std::vector<std::function<void()>> tasks;
    {
        const std::lock_guard lock(m_asking);
        tasks.swap(m_tasks);
    }
    for (const auto& task : tasks) task();
    return !tasks.empty();
}

void SoundDevices::Watch(const std::stop_token& p_end) {
    constexpr auto BLOCK = 20ms;
    auto next = std::chrono::steady_clock::now() + PAUSE;
    while (!p_end.stop_requested()) {
        const auto pause = IsOneMissing() ? BLOCK : PAUSE;
        {
            std::unique_lock lock(m_asking);
            m_asked.wait_for(lock, p_end, pause, [this] { return !m_tasks.empty(); });
        }
        if (RunTasks()) continue;
        const std::lock_guard lock(m_mutex);
        for (SoundLine* line : m_lines) line->PlayUnheard(BLOCK);
        if (std::chrono::steady_clock::now() < next) continue;
        OpenMissing();
        next = std::chrono::steady_clock::now() + PAUSE;
    }
    SDL_TLSCleanup();  // SDL keeps the last error of each thread, and frees only those of its own threads
}

Speakers::Speakers() : m_devices(SoundDevices::Open()) {
    try {
        m_mix = SoundMix::Open();
    } catch (const SoundError& error) {
        WriteLog(ELogLevel::Warning, std::string("The game goes on without sound: ") + error.what());
        return;
    }
    m_line = std::make_unique<SoundLine>(*m_devices, "sound", SoundMix::CHANNELS,
                                         [mix = m_mix.get()](std::span<float> p_samples) { mix->Render(p_samples); });
}

Speakers::~Speakers() = default;
bool Speakers::IsOpen() const { return m_line && m_line->Device() != 0; }

/// The line of a microphone. The thread of the devices makes it and ends it.
struct Microphone::Recording {
    std::mutex Lock;                  // never held for long
    std::unique_ptr<SoundLine> Line;  // guarded; null until the first try to open it has ended
};

Microphone::Microphone() : m_devices(SoundDevices::Open()), m_recording(std::make_shared<Recording>()) {
    m_devices->Do([&devices = *m_devices, recording = m_recording] {
        auto line = std::make_unique<SoundLine>(devices, "a microphone", 1, nullptr);
        const std::lock_guard lock(recording->Lock);
        recording->Line = std::move(line);
    });
}

Microphone::~Microphone() {
    m_devices->Do([recording = m_recording] { recording->Line.reset(); });
}

Microphone::EState Microphone::State() const {
    const std::lock_guard lock(m_recording->Lock);
    if (!m_recording->Line) return EState::Opening;
    return m_recording->Line->Device() != 0 ? EState::Open : EState::Missing;
}

void Microphone::Read(std::vector<float>& p_samples) {
    const std::unique_lock lock(m_recording->Lock, std::try_to_lock);
    if (lock && m_recording->Line) m_recording->Line->Read(p_samples);
}

}
