// All sounds together, in two channels. The sound card or a test takes the samples. On a server there is no mix, and
// sounds only count their time.
#pragma once
#include <AL/alc.h>

#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <vector>

#include "engine/Math.h"
#include "engine/sound/SoundData.h"

namespace Drovix::Engine {

class SoundFilter;

class SoundMix {
public:
    static constexpr int32_t CHANNELS = 2;

    /// The mix of the process. It exists as long as somebody holds it. Throws a SoundError. Main thread.
    static std::shared_ptr<SoundMix> Open();
    static std::shared_ptr<SoundMix> Current();  ///< or null
    SoundMix();
    ~SoundMix();
    SoundMix(const SoundMix&) = delete;
    SoundMix& operator=(const SoundMix&) = delete;

    /// Gives the next samples, interleaved, at SAMPLE_RATE. One thread at a time, any.
    void Render(std::span<float> p_samples);

private:
    friend class Voice;
    friend class SoundFilter;
    /// A source of OpenAL, and the data that it plays.
    using Source = std::pair<uint32_t, std::shared_ptr<const StoredSound>>;

    /// OpenAL's copy of a sound.
    struct Buffer {
        uint32_t Name = 0;
        size_t Bytes = 0;
        size_t CopiedBytes = 0;
        uint64_t LastUse = 0;
    };

    /// The buffer may still be empty.
    uint32_t BufferOf(const std::shared_ptr<const StoredSound>& p_data);
    /// Copies the next piece of the sound into its buffer. True when nothing is missing.
    bool Fill(const std::shared_ptr<const StoredSound>& p_data);
    /// Frees copies of sounds that are silent, those that were played long ago first, until there is so much room.
    void MakeRoom(size_t p_bytes);
    /// Fades the source out over the next block: a sudden end would click.
    void FadeOut(Source p_source);

    ALCdevice* m_device = nullptr;
    ALCcontext* m_context = nullptr;
    std::map<std::weak_ptr<const StoredSound>, Buffer, std::owner_less<>> m_buffers;
    uint64_t m_uses = 0;
    std::mutex m_mutex;
    std::vector<const SoundFilter*> m_filters;  // guarded
    std::vector<Source> m_fading;               // guarded
};

/// A function that sees each block of samples, and may change it, as long as this object exists. It runs on the thread
/// that calls Render.
class SoundFilter {
public:
    using Function = std::function<void(std::span<float> p_samples)>;

    /// Filters of a higher stage see the samples later.
    SoundFilter(std::shared_ptr<SoundMix> p_mix, Function p_function, int32_t p_stage = 0);
    ~SoundFilter();
    SoundFilter(const SoundFilter&) = delete;
    SoundFilter& operator=(const SoundFilter&) = delete;

private:
    friend class SoundMix;
    const std::shared_ptr<SoundMix> m_mix;
    const Function m_function;
    const int32_t m_stage;
};

/// One sound in the mix. When all voices are taken, a new sound has ended at once. A long sound begins after some calls
/// of Set. Main thread.
class Voice {
public:
    struct Values {
        float Gain = 1, Pitch = 1;
        bool Loop = false;
        /// The direction from the listener. With length 1 the sound comes from there alone, with length 0 from all
        /// around.
        Vector3 Direction;
    };

    Voice(std::shared_ptr<SoundMix> p_mix, std::shared_ptr<const StoredSound> p_data, float p_time,
          const Values& p_values);
    ~Voice();
    Voice(const Voice&) = delete;
    Voice& operator=(const Voice&) = delete;

    void Set(const Values& p_values);
    bool HasEnded() const;
    float Time() const;

private:
    const std::shared_ptr<SoundMix> m_mix;
    const std::shared_ptr<const StoredSound> m_data;
    uint32_t m_source = 0;
    std::optional<float> m_start;    // where the sound begins; none once it plays
    std::optional<Values> m_values;  // the last that OpenAL was told
};

}
