#include "engine/devices/SoundCard.h"

#include <SDL2/SDL.h>
#include <dlfcn.h>

#include <string>

#include "engine/Log.h"

namespace Drovix::Engine {

static void IgnoreAlsaError(const char*, int, const char*, int, const char*, ...) {}

/// ALSA writes a line to the terminal for each device that it tries in vain. One warning of ours says it all.
static void SilenceAlsa() {
    using Handler = decltype(&IgnoreAlsaError);
    static void* const library = dlopen("libasound.so.2", RTLD_LAZY);  // never closed: the handler would go with it
    if (void* setHandler = library ? dlsym(library, "snd_lib_error_set_handler") : nullptr)
        reinterpret_cast<int (*)(Handler)>(setHandler)(IgnoreAlsaError);
}

/// In samples. Sound servers keep several such blocks in advance, and a shot is heard only after them. What is recorded
/// isn't read so often.
static constexpr uint16_t PLAYED_AT_ONCE = 256, RECORDED_AT_ONCE = 1024;

/// Opens a device, which starts paused; 0 when there is none. Without a callback it records.
static SDL_AudioDeviceID OpenDevice(const char* p_name, uint8_t p_channels, SDL_AudioCallback p_play, void* p_data) {
    const SDL_AudioSpec wanted{.freq = SAMPLE_RATE,
                               .format = AUDIO_F32SYS,
                               .channels = p_channels,
                               .samples = p_play ? PLAYED_AT_ONCE : RECORDED_AT_ONCE,
                               .callback = p_play,
                               .userdata = p_data};
    SilenceAlsa();
    const bool isReady = SDL_InitSubSystem(SDL_INIT_AUDIO) == 0;
    const SDL_AudioDeviceID device = isReady ? SDL_OpenAudioDevice(nullptr, !p_play, &wanted, nullptr, 0) : 0;
    if (device != 0) return device;
    WriteLog(ELogLevel::Warning, std::string("The game goes on without ") + p_name + ": " + SDL_GetError());
    if (isReady) SDL_QuitSubSystem(SDL_INIT_AUDIO);
    return 0;
}

static void CloseDevice(SDL_AudioDeviceID p_device) {
    if (p_device == 0) return;
    SDL_CloseAudioDevice(p_device);
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
}

Speakers::Speakers() {
    SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
    const auto play = [](void* p_self, uint8_t* p_bytes, int p_size) {
        static_cast<Speakers*>(p_self)->m_mix->Render({reinterpret_cast<float*>(p_bytes), p_size / sizeof(float)});
    };
    try {
        m_mix = SoundMix::Open();
    } catch (const SoundError& error) {
        WriteLog(ELogLevel::Warning, std::string("The game goes on without sound: ") + error.what());
        return;
    }
    m_device = OpenDevice("sound", SoundMix::CHANNELS, play, this);
    // In a mix whose samples nobody takes, no sound would ever end.
    if (IsOpen())
        SDL_PauseAudioDevice(m_device, 0);
    else
        m_mix.reset();
}

Speakers::~Speakers() { CloseDevice(m_device); }

Microphone::Microphone() : m_device(OpenDevice("a microphone", 1, nullptr, nullptr)) {
    if (IsOpen()) SDL_PauseAudioDevice(m_device, 0);
}

Microphone::~Microphone() { CloseDevice(m_device); }

void Microphone::Read(std::vector<float>& p_samples) {
    if (!IsOpen()) return;
    const size_t before = p_samples.size();
    const uint32_t waiting = SDL_GetQueuedAudioSize(m_device) / sizeof(float);
    p_samples.resize(before + waiting);
    const uint32_t read = SDL_DequeueAudio(m_device, p_samples.data() + before, waiting * sizeof(float));
    p_samples.resize(before + read / sizeof(float));
}

}
