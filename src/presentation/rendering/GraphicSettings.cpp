// Chooses the preset for the picture: the player's choice, or the best one that the machine can draw fast enough.
#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/device/KeyStore.h"
#include "core/loop/GameUpdate.h"
#include "core/systems/Scheduled.h"
#include "data/body/CameraConfigs.h"
#include "data/body/Cameras.h"
#include "data/body/Players.h"
#include "data/realm/Realms.h"
#include "data/ui/Overlays.h"
#include "engine/devices/Display.h"
#include "engine/input/Screen.h"
#include "net/commands/CommandHandler.h"
#include "presentation/rendering/GraphicSettingsUtil.h"
#include "presentation/rendering/Rehearsal.h"

namespace Drovix::Rendering {

using enum EGraphicQuality;

namespace GraphicSettingsUtil {

constexpr const char* VARIABLE_FRAMERATE_ENABLED_KEY = "VariableFramerate";
constexpr const char* ADAPTATIVE_GRAPHICS_ENABLED_KEY = "AdaptativeGraphics";

/// A computer whose processor draws has a quality of its own: the settings may come from one with a graphics card, or
/// the driver of the card may be missing today.
static const char* QualityKey() {
    const bool isDrawnByProcessor = Engine::Display::HasWindow() && Engine::Display::IsEmulated();
    return isDrawnByProcessor ? "QualitySettings.Processor" : "QualitySettings";
}

static std::optional<bool> SavedSwitch(const char* p_key) {
    return SettingsStore::HasKey(p_key) ? std::optional(SettingsStore::GetInt(p_key) == 1) : std::nullopt;
}

const GraphicSettings& GetGraphicSettings(Contexts& p_role, EGraphicQuality p_quality) {
    const auto& config = p_role.config.Unique<GraphicSettingsConfigComponent>();
    return p_quality == High  ? config.HighQualitySettings
           : p_quality == Mid ? config.MidQualitySettings
                              : config.LowQualitySettings;
}

Engine::RenderSettings QualityFor(const GraphicSettings& p_settings) {
    // Smoothing and the resolution of shadows come from the engine's preset with the same number.
    auto quality = Engine::RenderSettings::Of(Engine::ERenderPreset(p_settings.Quality));
    quality.RenderScale = std::min(p_settings.MaxResolutionWidth / Engine::Screen::Width(), 1.f);
    quality.DetailBias = p_settings.LoDBias;
    quality.ShadowDistance = p_settings.ShadowDistance;
    quality.IsBatching = p_settings.SRPBatching;
    return quality;
}

std::optional<EGraphicQuality> TryGetSavedQuality() {
    const int32_t saved = SettingsStore::GetInt(QualityKey(), -1);
    return saved >= 0 && saved <= int32_t(High) ? std::optional(EGraphicQuality(saved)) : std::nullopt;
}
static EGraphicQuality FirstQuality() {
    return TryGetSavedQuality().value_or(Engine::Display::HasGraphicsCard() ? High : Low);
}
void UseSavedQuality() {
    if (!Engine::Display::HasWindow()) return;
    Engine::Quality() = Engine::RenderSettings::Of(Engine::ERenderPreset(FirstQuality()));
}
std::optional<bool> TryGetSavedVariableFramerate() { return SavedSwitch(VARIABLE_FRAMERATE_ENABLED_KEY); }
std::optional<bool> TryGetSavedAdaptativeGraphics() { return SavedSwitch(ADAPTATIVE_GRAPHICS_ENABLED_KEY); }

void SaveQuality(EGraphicQuality p_quality) { SettingsStore::SetInt(QualityKey(), int32_t(p_quality)); }
void SaveVariableFramerate(bool p_isEnabled) { SettingsStore::SetInt(VARIABLE_FRAMERATE_ENABLED_KEY, p_isEnabled); }
void SaveAdaptativeGraphics(bool p_isEnabled) { SettingsStore::SetInt(ADAPTATIVE_GRAPHICS_ENABLED_KEY, p_isEnabled); }

}

using namespace GraphicSettingsUtil;

struct GraphicSettingsEntityCreator : DelayedInitSystem {
    bool IsReady() override {
        return Config().HasUnique<GraphicSettingsConfigComponent>() &&
               Config().HasUnique<Cameras::FPSCameraConfigComponent>() && Game().Is<Players::LocalPlayer>();
    }
    void Setup() override {
        Game().ReplaceUnique(GetGraphicSettings(Role(), FirstQuality()));
        Game().Set<AdaptativeGraphicsEnabled>(TryGetSavedAdaptativeGraphics().value_or(true));
    }
};

struct AdaptativeGraphicSettings : DrovSystem {
    static constexpr double BUFFER_SIZE_SECONDS = 5, COOLDOWN_SECONDS = 5;
    static constexpr double TRIAL_SECONDS = 30;
    static constexpr float FIRST_BAN_SECONDS = 120, LONGEST_BAN_SECONDS = 1920;
    static constexpr const char* PAUSE_KEY = "PauseOfAdaptativeGraphics";
    static constexpr float MIN_FRAMERATE = 20, IDEAL_FRAMERATE = 29;
    static constexpr float MIN_FRAMERATE_OF_TRIAL = 27;  // finer pictures aren't worth a game that stutters

    void Initialize() {
        // The last session found this preset. A trial of the next one at once would only make each start stutter.
        const auto found = TryGetSavedQuality();
        if (!found || *found == High) return;
        Trial& next = TrialOf(EGraphicQuality(int32_t(*found) + 1));
        next.BanSeconds = std::min(SettingsStore::GetFloat(PAUSE_KEY, FIRST_BAN_SECONDS), LONGEST_BAN_SECONDS);
        next.BannedUntil = GameUpdate::Instance()->Now() + next.BanSeconds;
    }

    void Execute() {
        const auto* pace = Game().TryUnique<FramerateInfo>();
        const auto* settings = Game().TryUnique<GraphicSettings>();
        if (!Game().Is<AdaptativeGraphicsEnabled>() || !pace || !settings) return;
        const double now = GameUpdate::Instance()->Now();
        // A load is slow on every machine.
        if (Drovix::UI::IsLoadingScreenUp(UI())) m_nextCheckTime = now + BUFFER_SIZE_SECONDS;
        const float rate = RateWithoutSleep(pace->TickRate);
        const EGraphicQuality current = settings->Quality;
        const bool isSlow = rate < (now < TrialOf(current).EndsAt ? MIN_FRAMERATE_OF_TRIAL : MIN_FRAMERATE);
        if (now < m_nextCheckTime || (!isSlow && rate <= IDEAL_FRAMERATE)) return;
        m_nextCheckTime = now + COOLDOWN_SECONDS;

        if (!isSlow && now >= TrialOf(current).EndsAt && TryGetSavedQuality() != current) SaveQuality(current);
        if (current == (isSlow ? Low : High)) return;
        const auto next = EGraphicQuality(int32_t(current) + (isSlow ? -1 : 1));
        if (isSlow) {
            TrialOf(current).Fail(now);
            SettingsStore::SetFloat(PAUSE_KEY, TrialOf(current).BanSeconds);
            SaveQuality(next);
        } else if (IsRehearsing() || !TrialOf(next).Start(now)) {
            return;
        }
        JDebug::Log((isSlow ? "Decrease" : "Increase") + (" graphic settings to " + std::string(NameOf(next))));
        Game().ReplaceUnique(GetGraphicSettings(Role(), next));
    }

private:
    /// The ticks a second without the longest one, in which the device may have slept. A phone sleeps with each call.
    static float RateWithoutSleep(float p_rate) {
        const auto& ticks = GameUpdate::Instance()->Stats.TickDurations;
        double all = 0, longest = 0;
        for (const double milliseconds : ticks) {
            all += milliseconds;
            longest = std::max(longest, milliseconds);
        }
        return all > longest ? static_cast<float>(1000 * (ticks.Count() - 1) / (all - longest)) : p_rate;
    }

    /// A trial of a better preset. There are never more than 30 ticks a second, so only a trial shows whether the
    /// machine is fast enough. After each preset that fails at once, the pause before the next trial is longer.
    /// Otherwise the game would stutter every ten seconds.
    struct Trial {
        bool Start(double p_now) {
            if (p_now < BannedUntil) return false;
            EndsAt = p_now + TRIAL_SECONDS;
            return true;
        }
        void Fail(double p_now) {
            if (p_now >= EndsAt) return;  // it worked for a while, so the slow moment was a load or a big fight
            BannedUntil = p_now + BanSeconds;
            // One evening on battery must not keep the pictures coarse for good.
            BanSeconds = std::min(4 * BanSeconds, LONGEST_BAN_SECONDS);
        }
        double EndsAt = 0, BannedUntil = 0;
        float BanSeconds = FIRST_BAN_SECONDS;  ///< the pause after the next failure; the device stores it
    };
    Trial& TrialOf(EGraphicQuality p_quality) { return m_trials[size_t(p_quality)]; }

    Trial m_trials[size_t(High) + 1];
    double m_nextCheckTime = BUFFER_SIZE_SECONDS;
};

struct GraphicSettingsApplier : DrovSystem {
    static constexpr auto Whom = AllOf<GraphicSettings>();
    static constexpr ETrigger When = ETrigger::AddedOrRemoved;

    void Update(GameEntity& p_entity) {
        const GraphicSettings& settings = p_entity.Get<GraphicSettings>();
        const float scale = Engine::Quality().RenderScale;  // RenderScaleUpdater changes it, unless a video is recorded
        Engine::Quality() = QualityFor(settings);
        Engine::Quality().RenderScale = scale;
        Engine::Lighting().HasFog = settings.Fog;

        // The view of the culling reads the view distance and whether there is eye candy.
        for (GameEntity& camera : Game().GetGroup(AllOf<Cameras::LayerCulling>()))
            camera.Replace(camera.Get<Cameras::LayerCulling>());

        const auto* known = Config().TryUnique<Realms::RealmConfigComponent>();
        if (!known) return;
        Realms::RealmConfigComponent realm = *known;
        realm.ClientChunkLoadRange = settings.TileLoadRange;
        Config().ReplaceUnique(std::move(realm));
    }
};

struct VariableFramerateEnabler : DrovSystem {
    void Initialize() {
        const bool isFast = Engine::Display::HasGraphicsCard();
        Game().Set<VariableFramerateEnabled>(TryGetSavedVariableFramerate().value_or(isFast));
    }
    void Execute() { GameUpdate::Instance()->VariableFramerateEnabled = Game().Is<VariableFramerateEnabled>(); }
};

struct SetVariableFramerateHandler : CommandHandler<SetVariableFramerate> {
    bool IsReady() override {
        m_isFirstOfTick = true;
        return true;
    }
    void Handle(const SetVariableFramerate& p_value, const Command&) override {
        if (!std::exchange(m_isFirstOfTick, false)) return;
        Game().Set<VariableFramerateEnabled>(p_value.Enabled);
        SaveVariableFramerate(p_value.Enabled);
    }

private:
    bool m_isFirstOfTick = true;
};

}

SCHEDULED(Rendering::GraphicSettingsEntityCreator)
SCHEDULED(Rendering::AdaptativeGraphicSettings)
SCHEDULED(Rendering::GraphicSettingsApplier)
SCHEDULED(Rendering::VariableFramerateEnabler)
SCHEDULED(Rendering::SetVariableFramerateHandler)
