/*
 * Makes a sound from its recipe, measures it and holds the figures against the goals for its kind.
 * MeasureSound fills a MeasuredSound, and MissedGoals picks the Kind for it and returns a line for
 * each figure out of range. StepsAboveMusic is a check across sounds: it measures three of them
 * and compares their loudness as a player would hear them together. The catalogues must have been
 * loaded before anything is measured.
 */
#include "tools/inspect/SoundGoals.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>

#include "core/assets/ContentFile.h"
#include "presentation/audio/SoundLibrary.h"

namespace Drovix::Inspect {
namespace {

// SILENT serves as the lower end and ANY as the upper end of ranges that are meant to be open on
// that side.
constexpr float SILENT = -121, ANY = 1000;

/// The goals for all sounds of one kind. A row leaves out what is asked of all sounds.
struct Kind {
    std::vector<std::string_view> Sounds;
    FloatRange Loudness{-40, -19};
    FloatRange Presence{SILENT, 0};
    size_t Variants = 1;
    float Farthest = ANY;
};

// A row that names the sound goes before its audio group, so "MatchMusic" is held to -30 to -26
// and not to the wider -40 to -19 of MUSIC. If two rows named a sound, the first would count. The
// rows are static, so the returned reference stays valid.
const Kind& KindOf(const MeasuredSound& p_sound) {
    static const Kind KINDS[] = {
        {.Sounds = {"Blast"}, .Loudness = {-19, -15}, .Presence = {-18, -12}, .Variants = 3},
        {.Sounds = {"RifleShot", "SlingshotShot", "CannonShot"},
         .Loudness = {-24, -19},
         .Presence = {-18, -12},
         .Variants = 3},
        // There are many minions.
        {.Sounds = {"PopShot"}, .Loudness = {-30, -26}, .Presence = {-18, -12}, .Variants = 3},
        {.Sounds = {"ReloadStart", "ReloadEnd"}, .Loudness = {-30, -25}, .Presence = {-7, -3}, .Variants = 3},
        {.Sounds = {"BatHit", "HitTaken", "HitThud"}, .Loudness = {-25, -20}, .Variants = 3},
        {.Sounds = {"BatSwing", "Land"}, .Loudness = {-29, -24}, .Variants = 3},
        {.Sounds = {"Footstep", "Jump"}, .Loudness = {-31, -26}, .Variants = 3},
        {.Sounds = {"UiClick", "UiOpen", "UiClose"}, .Loudness = {-30, -26}},
        {.Sounds = {"Notification", "Ping", "PlaceEntered", "LevelGained", "Prize", "BoosterOpen", "CardEquip"},
         .Loudness = {-24, -19}},
        {.Sounds = {"RobotAlert", "RobotGrowl", "RobotCharge", "RobotWindUp", "RobotAim"},
         .Loudness = {-28, -22},
         .Farthest = 35},
        {.Sounds = {"MatchWalk1", "MatchWalk2"}, .Loudness = {-35, -31}, .Presence = {-26, -13}},
        {.Sounds = {"MatchMusic", "MatchDanger", "MatchFinale"}, .Loudness = {-30, -26}, .Presence = {-26, -13}},
    };
    static const Kind MUSIC{.Presence = {-26, -13}}, AMBIENCE{.Loudness = {-39, -30}}, OTHER;
    for (const Kind& kind : KINDS)
        if (std::ranges::count(kind.Sounds, p_sound.Key)) return kind;
    return p_sound.Asset.Group == Audio::EAudioGroupName::Music     ? MUSIC
           : p_sound.Asset.Group == Audio::EAudioGroupName::Ambient ? AMBIENCE
                                                                    : OTHER;
}

float VolumeOf(const Audio::EngineSoundAsset& p_asset) {
    // A random range replaces the fixed volume, and its middle stands for it: 0.5 to 0.7 counts as
    // 0.6.
    const auto& range = p_asset.RandomVolumeRange;
    return range ? (range->Min + range->Max) / 2 : p_asset.Volume;
}

// For amplitudes: a factor of 1 gives 0 dB, 0.5 about -6 dB, and 0 minus infinity.
float Decibels(float p_factor) { return 20 * std::log10(p_factor); }

/// An ear adds up about a fifth of a second.
float LoudnessAt(const std::string& p_key, float p_metres) {
    const MeasuredSound sound = MeasureSound(p_key);
    const float rolloff = Audio::SoundLibrary::Rolloff(sound.Asset.Distances).Evaluate(p_metres);
    // Volume and rolloff are both factors, so they are multiplied before the conversion: 0.5 * 0.5
    // = 0.25 lowers the loudness by about 12 dB.
    return Engine::LoudnessOf(sound.Variants[0], 0.2f) + Decibels(VolumeOf(sound.Asset) * rolloff);
}

}

MeasuredSound MeasureSound(const std::string& p_key) {
    // p_key must be in the catalogue, since the entry is used without a check; PrintSounds makes
    // sure of it for a key from the command line.
    const Assets::CatalogueEntry& entry = *Assets::AllCatalogues().Find(p_key);
    MeasuredSound sound{.Key = p_key, .Asset = Assets::ReadContentFile<Audio::EngineSoundAsset>(entry.File)};
    // The clock starts after the asset has been read and covers the making of all variants
    // together.
    const auto start = std::chrono::steady_clock::now();
    for (int32_t i = 0; i < sound.Asset.Recipe.Variants; ++i)
        sound.Variants.push_back(Audio::SoundLibrary::MakeSamples(entry, i));
    sound.MillisecondsToMake =
        std::chrono::duration<float, std::milli>(std::chrono::steady_clock::now() - start).count();
    for (const Engine::SoundData& variant : sound.Variants) sound.Peak = std::max(sound.Peak, variant.Peak());
    // The figures come from the first variant, while Peak is the highest of all. A recipe
    // therefore needs at least one variant.
    sound.Figures = Engine::Measure(sound.Variants[0]);
    // The samples don't contain the asset's volume, so it is added here: -20 at a volume of 0.5
    // becomes about -26. Peak stays that of the bare samples.
    sound.Figures.Loudness += Decibels(VolumeOf(sound.Asset));
    if (sound.Variants.size() > 1) sound.Likeness = Engine::LargestLikeness(sound.Variants);
    sound.Ghost = Engine::LoudestGhost(sound.Asset.Recipe);
    return sound;
}

std::vector<std::string> MissedGoals(const MeasuredSound& p_sound) {
    std::vector<std::string> missed;
    // Adds a line only for a value outside its range; snprintf cuts a text that would exceed the
    // buffer.
    const auto expect = [&](const char* p_figure, float p_value, FloatRange p_goal) {
        if (p_goal.IsInRange(p_value)) return;
        char text[120];
        std::snprintf(text, sizeof text, "%s: %.2f, should be %g to %g", p_figure, p_value, p_goal.Min, p_goal.Max);
        missed.emplace_back(text);
    };
    const Kind& kind = KindOf(p_sound);
    const Engine::SoundFigures& figures = p_sound.Figures;
    const Audio::EngineSoundAsset& asset = p_sound.Asset;
    // Music and ambience that aren't placed in space must have two channels. Everything else must
    // have one, including ambience with a SpatialBlend above 0.
    const bool isMusic = asset.Group == Audio::EAudioGroupName::Music,
               isAmbience = asset.Group == Audio::EAudioGroupName::Ambient,
               isForTwoEars = (isMusic || isAmbience) && asset.SpatialBlend == 0;
    expect("peak", p_sound.Peak, {0.02f, 0.9f});
    expect("LUFS", figures.Loudness, kind.Loudness);
    expect(">250", figures.OnSmallSpeakers, {isMusic || isAmbience ? -12.f : -9.f, 0});
    expect("<5000", figures.Presence, kind.Presence);
    expect(">5000", figures.Air, {SILENT, -7});
    // The goal is a minimum: a kind that asks for 3 variants also accepts 5.
    expect("variants", static_cast<float>(p_sound.Variants.size()), {static_cast<float>(kind.Variants), ANY});
    // A single variant has no likeness; the 0 that replaces it lies within the goal.
    expect("alike", p_sound.Likeness.value_or(0), {0, 0.4f});
    expect("channels", static_cast<float>(p_sound.Variants[0].Channels),
           isForTwoEars ? FloatRange{2, 2} : FloatRange{1, 1});
    if (isForTwoEars) expect("sides", figures.Sides, {-20, -4});
    if (asset.Recipe.IsLoop) expect("seam", figures.Seam, {-1, ANY});
    expect("ghosts", p_sound.Ghost, {SILENT, -50});
    if (asset.SpatialBlend > 0) expect("heard to (m)", asset.Distances.Max, {0, kind.Farthest});
    // A jump between the last and the first sample is heard as a click: 0.30 against 0.22 differs
    // by 0.08 and is a miss. Each variant is checked, so the same line can appear more than once.
    // Samples must not be empty.
    for (const Engine::SoundData& variant : p_sound.Variants)
        expect("click at the end", std::abs(variant.Samples.front() - variant.Samples.back()), {0, 0.05f});
    return missed;
}

float StepsAboveMusic(const std::string& p_music) {
    // Decibels can't be added up directly, so each loudness becomes an energy first. Two sounds at
    // -30 give 0.001 + 0.001 = 0.002, which is about -27 dB.
    double energy = 0;
    for (const std::string& sound : {p_music, std::string("MeadowAmbience")})
        energy += std::pow(10, MeasureSound(sound).Figures.Loudness / 10);
    // A positive result means that the steps are louder: -24 against -27 gives 3. The footstep is
    // measured over 0.2 seconds and at 10 m, the music and the wind by their overall loudness
    // without any distance.
    return LoudnessAt("Footstep", 10) - 10 * static_cast<float>(std::log10(energy));
}

}
