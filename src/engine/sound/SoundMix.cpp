/*
 * Mixes voices on an OpenAL loopback device, which hands the samples to the caller of Render
 * instead of a sound card. A Voice takes a source and a buffer from BufferOf, and its calls of Set
 * copy the sound with Fill until it can play. A Voice that goes early leaves its source to
 * FadeOut, and the next Render silences and deletes it. m_mutex guards what Render shares with the
 * main thread: the filters and the fading sources. Voices and filters hold the mix, so it outlives
 * them.
 */
#include "engine/sound/SoundMix.h"

#define AL_ALEXT_PROTOTYPES
#include <AL/al.h>
#include <AL/alc.h>
#include <AL/alext.h>
#include <AL/efx.h>

#include <algorithm>

namespace Drovix::Engine {

// Weak, so that it doesn't keep the mix alive once the last holder is gone.
static std::weak_ptr<SoundMix> g_current;

std::shared_ptr<SoundMix> SoundMix::Current() { return g_current.lock(); }

std::shared_ptr<SoundMix> SoundMix::Open() {
    std::shared_ptr<SoundMix> mix = Current();
    if (!mix) g_current = mix = std::make_shared<SoundMix>();
    return mix;
}

SoundMix::SoundMix() : m_device(alcLoopbackOpenDeviceSOFT(nullptr)) {
    if (!m_device) throw SoundError("OpenAL has no loopback device");
    // Rooms are part of the sounds, so no source sends anything to an effect. That would take memory for each source.
    const ALCint format[] = {ALC_FORMAT_CHANNELS_SOFT,
                             ALC_STEREO_SOFT,
                             ALC_FORMAT_TYPE_SOFT,
                             ALC_FLOAT_SOFT,
                             ALC_FREQUENCY,
                             SAMPLE_RATE,
                             ALC_OUTPUT_LIMITER_SOFT,
                             ALC_TRUE,
                             ALC_MAX_AUXILIARY_SENDS,
                             0,
                             0};
    m_context = alcCreateContext(m_device, format);
    if (!m_context) {
        // A constructor that throws gets no destructor call, so the device is closed here.
        alcCloseDevice(m_device);
        throw SoundError("OpenAL can't mix two channels of floats");
    }
    alcMakeContextCurrent(m_context);
    alDistanceModel(AL_NONE);  // sources have curves of their own
}

// The voices are gone by now, so the sources left are those in m_fading. They go before the
// buffers, because OpenAL refuses to delete a buffer that a source still has.
SoundMix::~SoundMix() {
    for (const auto& [source, data] : m_fading) alDeleteSources(1, &source);
    for (const auto& [data, buffer] : m_buffers) alDeleteBuffers(1, &buffer.Name);
    alcMakeContextCurrent(nullptr);
    alcDestroyContext(m_context);
    alcCloseDevice(m_device);
}

void SoundMix::Render(std::span<float> p_samples) {
    std::vector<Source> faded;
    {
        // Sources are taken out before the rendering, so each has had gain 0 for this whole block
        // when it is deleted. One that arrives meanwhile waits for the next call.
        const std::lock_guard lock(m_mutex);
        faded.swap(m_fading);
    }
    alcRenderSamplesSOFT(m_device, p_samples.data(), static_cast<ALCsizei>(p_samples.size() / CHANNELS));
    for (const auto& [source, data] : faded) alDeleteSources(1, &source);
    // Filters run under the lock, so a function isn't running any more once its SoundFilter is
    // destroyed. A function must not make or destroy filters of this mix or end a sounding voice,
    // as it would wait for its own lock.
    const std::lock_guard lock(m_mutex);
    for (const SoundFilter* filter : m_filters) filter->m_function(p_samples);
}

void SoundMix::FadeOut(Source p_source) {
    // The gain comes first: once the source is in the list, Render may play its last block and
    // delete it.
    alSourcef(p_source.first, AL_GAIN, 0);
    const std::lock_guard lock(m_mutex);
    m_fading.push_back(std::move(p_source));
}

SoundFilter::SoundFilter(std::shared_ptr<SoundMix> p_mix, Function p_function, int32_t p_stage)
    : m_mix(std::move(p_mix)), m_function(std::move(p_function)), m_stage(p_stage) {
    const std::lock_guard lock(m_mix->m_mutex);
    auto& filters = m_mix->m_filters;
    // Goes behind the filters of the same stage, so these run in the order in which they were
    // made.
    filters.insert(std::ranges::upper_bound(filters, m_stage, {}, &SoundFilter::m_stage), this);
}

SoundFilter::~SoundFilter() {
    const std::lock_guard lock(m_mix->m_mutex);
    std::erase(m_mix->m_filters, this);
}

static ALenum FormatOf(const StoredSound& p_data) {
    return p_data.Channels == 1 ? AL_FORMAT_MONO16 : AL_FORMAT_STEREO16;
}

uint32_t SoundMix::BufferOf(const std::shared_ptr<const StoredSound>& p_data) {
    const size_t bytes = p_data->Samples.size() * sizeof(int16_t);
    // This comes before the new entry exists, whose LastUse of 0 would count as forgotten.
    if (!m_buffers.contains(p_data)) MakeRoom(bytes);
    Buffer& buffer = m_buffers[p_data];
    buffer.LastUse = ++m_uses;
    if (buffer.Name != 0) return buffer.Name;
    buffer.Bytes = bytes;
    alGenBuffers(1, &buffer.Name);
    alBufferData(buffer.Name, FormatOf(*p_data), nullptr, static_cast<ALsizei>(bytes), p_data->Rate);
    return buffer.Name;
}

bool SoundMix::Fill(const std::shared_ptr<const StoredSound>& p_data) {
    // The music of the village has 9 MB. A picture would wait up to 25 ms for the whole copy.
    constexpr size_t PIECE_BYTES = 512 << 10;
    Buffer& buffer = m_buffers.at(p_data);
    // Voices of one sound share the buffer and move its copy forward together. 9 MB take 18 calls,
    // and an empty sound is complete at once.
    if (const size_t size = std::min(buffer.Bytes - buffer.CopiedBytes, PIECE_BYTES); size > 0) {
        alBufferSubDataSOFT(buffer.Name, FormatOf(*p_data),
                            p_data->Samples.data() + buffer.CopiedBytes / sizeof(int16_t),
                            static_cast<ALsizei>(buffer.CopiedBytes), static_cast<ALsizei>(size));
        buffer.CopiedBytes += size;
    }
    return buffer.CopiedBytes == buffer.Bytes;
}

void SoundMix::MakeRoom(size_t p_bytes) {
    // A copy takes some microseconds. So only sounds that are played often need theirs when they are silent.
    constexpr size_t MOST_BYTES = 3 << 20;
    size_t bytes = p_bytes;
    std::vector<std::pair<uint64_t, std::weak_ptr<const StoredSound>>> oldest;
    for (const auto& [sound, buffer] : m_buffers) {
        bytes += buffer.Bytes;
        // LastUse starts at 1, so 0 marks a sound that nobody holds any more. Those come first and
        // go even when there is room.
        oldest.emplace_back(sound.expired() ? 0 : buffer.LastUse, sound);
    }
    std::ranges::sort(oldest, {}, [](const auto& p_entry) { return p_entry.first; });
    for (const auto& [lastUse, sound] : oldest) {
        if (bytes <= MOST_BYTES && lastUse > 0) return;
        const auto found = m_buffers.find(sound);
        // Clears an older error, which would look like a failed deletion below.
        alGetError();
        alDeleteBuffers(1, &found->second.Name);
        if (alGetError() != AL_NO_ERROR) continue;  // it is still heard
        bytes -= found->second.Bytes;
        m_buffers.erase(found);
    }
}

Voice::Voice(std::shared_ptr<SoundMix> p_mix, std::shared_ptr<const StoredSound> p_data, float p_time,
             const Values& p_values)
    : m_mix(std::move(p_mix)), m_data(std::move(p_data)), m_start(p_time) {
    alGenSources(1, &m_source);
    if (!m_source) return;
    alSourcei(m_source, AL_BUFFER, static_cast<ALint>(m_mix->BufferOf(m_data)));
    alSourcef(m_source, AL_SEC_OFFSET, p_time);
    Set(p_values);
}

Voice::~Voice() {
    if (HasEnded())
        alDeleteSources(m_source ? 1 : 0, &m_source);
    else
        m_mix->FadeOut({m_source, m_data});
}

void Voice::Set(const Values& p_values) {
    if (!m_source) return;
    // OpenAL takes a lock for each value, and most sounds keep most of theirs from frame to frame.
    const auto isNew = [&](auto p_value) { return !m_values || (*m_values).*p_value != p_values.*p_value; };
    if (isNew(&Values::Gain)) alSourcef(m_source, AL_GAIN, p_values.Gain);
    if (isNew(&Values::Pitch)) alSourcef(m_source, AL_PITCH, p_values.Pitch);
    if (isNew(&Values::Loop)) alSourcei(m_source, AL_LOOPING, p_values.Loop);
    if (isNew(&Values::Direction)) {
        const auto [x, y, z] = p_values.Direction;
        const float placed = p_values.Direction.Length();
        alSourcei(m_source, AL_SOURCE_SPATIALIZE_SOFT, placed > 0);
        alSourcef(m_source, AL_SOURCE_RADIUS, Clamp(1 - placed, 0, 1));
        alSource3f(m_source, AL_POSITION, x, y, -z);  // OpenAL's listener looks along -z
    }
    m_values = p_values;
    // The values are set before the start, so the first samples have the right gain. Once m_start
    // is empty, later calls don't start the sound again.
    if (!m_start || !m_mix->Fill(m_data)) return;
    alSourcePlay(m_source);
    m_start.reset();
}

// A voice without a source has ended. One whose sound is still being copied hasn't, because its
// source wasn't started yet.
bool Voice::HasEnded() const {
    ALint state = AL_STOPPED;
    if (m_source) alGetSourcei(m_source, AL_SOURCE_STATE, &state);
    return state == AL_STOPPED;
}

// Until the sound plays, this is the time given to the constructor; without a source it stays so.
float Voice::Time() const {
    float time = m_start.value_or(0);
    if (m_source && !m_start) alGetSourcef(m_source, AL_SEC_OFFSET, &time);
    return time;
}

}
