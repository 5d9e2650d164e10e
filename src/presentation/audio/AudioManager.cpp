#include "presentation/audio/AudioManager.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <vector>

#include "core/base/CLIOptions.h"
#include "core/base/JDebug.h"
#include "engine/Loop.h"
#include "engine/Routine.h"
#include "engine/devices/SoundCard.h"
#include "engine/sound/AudioListener.h"
#include "presentation/audio/SoundLibrary.h"

namespace Drovix::Audio {

static EPoolingType PoolingOf(EAudioGroupName p_group) {
    const bool isFrequent = p_group == EAudioGroupName::Sfx || p_group == EAudioGroupName::Ambient;
    return isFrequent ? EPoolingType::Pool : EPoolingType::OneShot;
}

/// The clips that are in use, and those that wait to be used again.
class AudioManager::Clips final : public Engine::Component {
public:
    /// When all scenes have ended, the clips are gone too, and this makes a new instance.
    static Clips& Instance() {
        static auto& instance = *new Engine::Ref<Clips>;
        if (!instance) {
            Engine::Object& object = Engine::Object::Create("[Audio Manager]");
            object.KeepAcrossScenes();
            instance = object.Add<Clips>();
        }
        return *instance;
    }

    Clip Take(const Sound& p_sound) {
        std::vector<Clip>& pool = m_pools[p_sound.Key];
        while (!pool.empty() && pool.back()->IsDestroyed()) pool.pop_back();
        if (pool.empty()) pool.push_back(std::make_shared<AudioClip>(p_sound));
        m_clips.push_back(std::move(pool.back()));
        pool.pop_back();
        m_clips.back()->PoolActivate();
        return m_clips.back();
    }

    /// True when another clip of the same sound starts at the same moment, and both are heard equally in both ears.
    bool IsStarting(const AudioClip& p_clip) const {
        return p_clip.Asset().SpatialBlend == 0 && std::ranges::any_of(m_clips, [&](const Clip& p_other) {
                   return p_other->Key() == p_clip.Key() && p_other->IsPlaying() && p_other->Time() == 0;
               });
    }

    /// The distance within which one more sound of that kind is played. It shrinks with each sound in use: the steps
    /// of a crowd would take all 256 voices of OpenAL, and the player's own clicks would be silent.
    float Reach(const Sound& p_sound) const {
        constexpr float MOST = 64;
        const auto inUse =
            std::ranges::count_if(m_clips, [&](const Clip& p_clip) { return p_clip->Key() == p_sound.Key; });
        return p_sound.Asset.Distances.Max * (1 - static_cast<float>(inUse) / MOST);
    }

    /// Seconds until the clip's turn, which is taken by this call; none when that is too late.
    std::optional<float> TakeTurn(const AudioClip& p_clip) {
        constexpr double LONGEST_WAIT = 2;
        double& isFree = m_turns[p_clip.Key()];
        const double now = Engine::GameTime(), start = std::max(now, isFree);
        if (start - now > LONGEST_WAIT) return std::nullopt;
        isFree = start + p_clip.Length();
        return static_cast<float>(start - now);
    }

    void GiveBack(const Clip& p_clip) {
        if (std::erase(m_clips, p_clip) > 0) Release(p_clip);
    }

private:
    void OnUpdate() override {
        SoundLibrary::Update();
        std::erase_if(m_clips, [this](const Clip& p_clip) {
            const bool isOver =
                p_clip->IsDestroyed() || (p_clip->ReleaseOnStop && !p_clip->IsPlaying() && !p_clip->IsPaused());
            if (isOver) Release(p_clip);
            return isOver;
        });
    }

    void Release(const Clip& p_clip) {
        if (p_clip->IsDestroyed()) return;
        if (PoolingOf(p_clip->Asset().Group) == EPoolingType::OneShot) return p_clip->Destroy();
        p_clip->PoolDispose();
        m_pools[p_clip->Key()].push_back(p_clip);
    }

    std::vector<Clip> m_clips;
    std::map<std::string, std::vector<Clip>> m_pools;
    std::map<std::string, double> m_turns;  // when the last sound of that kind ends
};

AudioManager::Clip AudioManager::Instantiate(const AssetReference& p_sound, const SoundPlace& p_place) {
    static const Sound NOTHING;
    Clip clip = Clips::Instance().Take(p_sound ? SoundLibrary::Find(*p_sound.Guid) : NOTHING);
    clip->AttachToTransform(p_place.Parent.Get(), p_place.Position);
    return clip;
}

AudioManager::Clip AudioManager::Play(const AssetReference& p_sound, const SoundPlace& p_place) {
    Clip clip = Instantiate(p_sound, p_place);
    // Two equal notifications at the same time would only be twice as loud.
    if (!Clips::Instance().IsStarting(*clip)) clip->Play();
    return clip;
}

void AudioManager::PlayIfHeard(const AssetReference& p_sound, Vector3 p_place) {
    const Engine::AudioListener* ears = Engine::AudioListener::Current();
    const bool isHeard =
        !p_sound || !ears ||
        Distance(ears->Owner().WorldPosition(), p_place) < Clips::Instance().Reach(SoundLibrary::Find(*p_sound.Guid));
    if (isHeard) Play(p_sound, p_place);
}

void AudioManager::PlayInTurn(const AssetReference& p_sound, Vector3 p_place) {
    const Clip clip = Instantiate(p_sound, p_place);
    const Engine::AudioListener* ears = Engine::AudioListener::Current();
    if (ears && Distance(ears->Owner().WorldPosition(), p_place) > clip->Distances().Max) return;
    const std::optional<float> wait = Clips::Instance().TakeTurn(*clip);
    if (!wait) return;
    if (*wait == 0)
        clip->Play();
    else
        PlayDelayed(p_sound, p_place, *wait);
}

static AsyncOperation<AudioManager::Clip> Later(std::function<AudioManager::Clip()> p_make, float p_seconds) {
    const AsyncOperation<AudioManager::Clip> operation;
    Engine::LetRun(Engine::CallAfter(p_seconds, [=] { operation.Complete(p_make()); }));
    return operation;
}

AsyncOperation<AudioManager::Clip> AudioManager::InstantiateDelayed(AssetReference p_sound, SoundPlace p_place,
                                                                    float p_seconds) {
    return Later([=] { return Instantiate(p_sound, p_place); }, p_seconds);
}

AsyncOperation<AudioManager::Clip> AudioManager::PlayDelayed(AssetReference p_sound, SoundPlace p_place,
                                                             float p_seconds) {
    return Later([=] { return Play(p_sound, p_place); }, p_seconds);
}

void AudioManager::ReleaseAudioClip(Clip& p_clip) {
    if (!p_clip) return;
    if (p_clip->ReleaseOnStop) return JDebug::LogWarning(p_clip->Key() + " is an auto release clip.");
    const Clip clip = std::move(p_clip);
    if (!clip->IsDestroyed()) Clips::Instance().GiveBack(clip);
}

Engine::AudioMixerGroup& AudioManager::MixerGroup(EAudioGroupName p_group) {
    static auto& mixer = *new Engine::AudioMixer;
    return mixer.Group(p_group == EAudioGroupName::Master ? "Master" : "Master/" + std::string(NameOf(p_group)));
}

void AudioManager::SetGroupVolume(EAudioGroupName p_group, float p_decibels) {
    MixerGroup(p_group).Decibels = p_decibels;
}

float AudioManager::GroupVolume(EAudioGroupName p_group) { return MixerGroup(p_group).Decibels; }

static std::unique_ptr<Engine::Speakers> g_speakers;

void EngineAudioGroup::Init() {
    if (!Overlaps(CLIOptions::Target(), ETarget::Client) || CLIOptions::IsBot()) return;
    SoundLibrary::Preload();
    // Nobody listens to a client that runs without a window.
    const char* screen = std::getenv("SDL_VIDEODRIVER");
    const bool isUnattended = screen && std::string_view(screen) == "offscreen" && !std::getenv("SDL_AUDIODRIVER");
    if (!isUnattended) g_speakers = std::make_unique<Engine::Speakers>();
}

void EngineAudioGroup::Close() { g_speakers.reset(); }

}
