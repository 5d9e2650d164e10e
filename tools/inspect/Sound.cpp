/*
 * Measures the sounds of the content, prints a row of figures for each and names the goals it
 * misses. PrintSounds loads the catalogues first, because finding and measuring a sound both rely
 * on them. Without arguments it goes through all sounds and then compares footsteps with the
 * music; with a key it measures that sound alone and, given a path too, saves it. The bool that
 * the printing functions return becomes the exit code.
 */
#include <cstdio>
#include <fstream>

#include "core/base/ContentFolder.h"
#include "presentation/audio/SoundLibrary.h"
#include "tools/inspect/Commands.h"
#include "tools/inspect/SoundGoals.h"

namespace Drovix::Inspect {
namespace {

using Assets::CatalogueEntry;
using Audio::SoundLibrary::MakeSamples;

void PrintHeader() {
    std::puts(
        "                                          dB of the whole, by Hz            sides    seam   alike  ghosts   "
        "heard to make");
    std::puts(
        "                      s   peak   LUFS   <250 <2000 <5000 >5000   >250        dB      dB              dB    "
        "to m      ms");
}

/// A figure that has no meaning for the sound is left out.
void PrintFigure(int p_width, std::optional<float> p_value, int p_digits = 1) {
    // Both forms take a space and at least p_width characters, so a "-" keeps the columns in line.
    p_value ? std::printf(" %*.*f", p_width, p_digits, *p_value) : std::printf(" %*s", p_width, "-");
}

/// False when the sound misses a goal.
bool PrintSound(const std::string& p_key) {
    const MeasuredSound sound = MeasureSound(p_key);
    const Engine::SoundFigures& figures = sound.Figures;
    const auto unless = [](bool p_isMissing, float p_value) {
        return p_isMissing ? std::nullopt : std::optional(p_value);
    };
    std::printf("%-16s %6.2f %6.2f %6.1f", p_key.c_str(), sound.Variants[0].Length(), sound.Peak, figures.Loudness);
    std::printf(" %6.1f %5.1f %5.1f %5.1f %6.1f", figures.Bass, figures.Body, figures.Presence, figures.Air,
                figures.OnSmallSpeakers);
    // Sides need two channels, a seam needs a loop, and a distance needs a sound that is placed in
    // space. Likeness is already empty for a sound with one variant.
    PrintFigure(9, unless(sound.Variants[0].Channels == 1, figures.Sides));
    PrintFigure(7, unless(!sound.Asset.Recipe.IsLoop, figures.Seam));
    PrintFigure(7, sound.Likeness, 2);
    PrintFigure(7, sound.Ghost, 0);
    PrintFigure(7, unless(sound.Asset.SpatialBlend == 0, sound.Asset.Distances.Max), 0);
    PrintFigure(7, sound.MillisecondsToMake, 0);
    std::puts("");
    // The row has been ended above, so the missed goals stand indented below it.
    const std::vector<std::string> missed = MissedGoals(sound);
    for (const std::string& goal : missed) std::printf("    MISSED %s\n", goal.c_str());
    return missed.empty();
}

bool PrintSteps() {
    std::puts("\nThe steps of an enemy at 10 m are louder than wind and");
    bool areHeard = true;
    for (const char* music : MATCH_MUSIC) {
        const float above = StepsAboveMusic(music);
        const bool isHeard = above >= LEAST_STEPS_ABOVE_MUSIC;
        std::printf("    %-16s %5.1f dB%s\n", music, above, isHeard ? "" : "    MISSED: too little");
        areHeard &= isHeard;
    }
    return areHeard;
}

bool PrintAll() {
    bool areGood = true;
    // &= doesn't short-circuit as && would: the remaining sounds are still measured and printed
    // after one has missed a goal.
    for (const auto& [name, entry] : Assets::AllCatalogues().All())
        if (Audio::SoundLibrary::IsSound(entry)) areGood &= PrintSound(name);
    // PrintSteps stands on the left so that it runs even when areGood is already false.
    return PrintSteps() && areGood;
}

void Save(const CatalogueEntry& p_entry, const std::string& p_path) {
    // The ending of the path picks the format: ".png" gives a spectrogram, anything else a WAV
    // file.
    if (p_path.ends_with(".png"))
        Engine::SavePng(Engine::Spectrogram(MakeSamples(p_entry)), p_path);
    else if (!(std::ofstream(p_path, std::ios::binary) << Engine::EncodeWav(MakeSamples(p_entry)) << std::flush))
        throw std::runtime_error(p_path + " can't be written");
}

}

int PrintSounds(Arguments p_arguments) {
    try {
        const auto loaded = Assets::ContentCatalogsInitializer::Load(ContentFolder(), Assets::AllCatalogues());
        if (!loaded.Error.empty()) throw std::runtime_error(loaded.Error);
        if (p_arguments.empty()) {
            PrintHeader();
            return PrintAll() ? 0 : 1;
        }
        const std::string key(p_arguments[0]);
        const CatalogueEntry* chosen = Assets::AllCatalogues().Find(key);
        // A key of some other asset gets the same answer as an unknown one.
        if (!chosen || !Audio::SoundLibrary::IsSound(*chosen)) throw std::runtime_error("There is no sound " + key);
        PrintHeader();
        const bool isGood = PrintSound(key);
        // The file is written even if the sound misses a goal, so that it can be looked at or
        // listened to.
        if (p_arguments.size() > 1) Save(*chosen, std::string(p_arguments[1]));
        return isGood ? 0 : 1;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        // The code 1 stands for an error as well as for a missed goal; only an error writes to
        // stderr.
        return 1;
    }
}

}
