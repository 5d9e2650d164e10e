#include <chrono>
#include <cstdio>
#include <fstream>

#include "core/assets/ContentFile.h"
#include "core/base/ContentFolder.h"
#include "engine/sound/SoundFigures.h"
#include "presentation/audio/SoundLibrary.h"
#include "tools/inspect/Commands.h"

namespace Drovix::Inspect {
namespace {

using Assets::CatalogueEntry;
using Audio::SoundLibrary::MakeSamples;

void PrintHeader() {
    std::puts(
        "                                          dB of the whole, by Hz            sides    seam   alike  ghosts to "
        "make");
    std::puts(
        "                      s   peak   LUFS   <250 <2000 <5000 >5000   >250        dB      dB              dB      "
        "ms");
}

/// A figure that has no meaning for the sound is left out.
void PrintFigure(int p_width, std::optional<float> p_value, int p_digits = 1) {
    p_value ? std::printf(" %*.*f", p_width, p_digits, *p_value) : std::printf(" %*s", p_width, "-");
}

void PrintFigures(const Engine::SoundData& p_sound, bool p_isLoop) {
    const Engine::SoundFigures figures = Engine::Measure(p_sound);
    std::printf(" %6.1f", figures.Loudness);
    std::printf(" %6.1f %5.1f %5.1f %5.1f %6.1f", figures.Bass, figures.Body, figures.Presence, figures.Air,
                figures.OnSmallSpeakers);
    PrintFigure(9, p_sound.Channels == 2 ? std::optional(figures.Sides) : std::nullopt);
    PrintFigure(7, p_isLoop ? std::optional(figures.Seam) : std::nullopt);
}

void PrintSound(const std::string& p_key, const CatalogueEntry& p_entry) {
    const auto recipe = Assets::ReadContentFile<Audio::EngineSoundAsset>(p_entry.File).Recipe;
    std::vector<Engine::SoundData> variants;
    const auto start = std::chrono::steady_clock::now();
    for (int32_t i = 0; i < recipe.Variants; ++i) variants.push_back(MakeSamples(p_entry, i));
    const std::chrono::duration<float, std::milli> duration = std::chrono::steady_clock::now() - start;
    float peak = 0;
    for (const Engine::SoundData& variant : variants) peak = std::max(peak, variant.Peak());
    std::printf("%-16s %6.2f %6.2f", p_key.c_str(), variants[0].Length(), peak);
    PrintFigures(variants[0], recipe.IsLoop);
    PrintFigure(7, variants.size() > 1 ? std::optional(Engine::LargestLikeness(variants)) : std::nullopt, 2);
    PrintFigure(7, Engine::LoudestGhost(recipe), 0);
    PrintFigure(7, duration.count(), 0);
    std::puts("");
}

}

int PrintSounds(Arguments p_arguments) {
    const std::string key(p_arguments.empty() ? "" : p_arguments[0]),
        path(p_arguments.size() < 2 ? "" : p_arguments[1]);
    try {
        const auto loaded = Assets::ContentCatalogsInitializer::Load(ContentFolder(), Assets::AllCatalogues());
        if (!loaded.Error.empty()) throw std::runtime_error(loaded.Error);
        const CatalogueEntry* chosen = Assets::AllCatalogues().Find(key);
        if (!key.empty() && (!chosen || !Audio::SoundLibrary::IsSound(*chosen)))
            throw std::runtime_error("There is no sound " + key);
        PrintHeader();
        for (const auto& [name, entry] : Assets::AllCatalogues().All())
            if (Audio::SoundLibrary::IsSound(entry) && (!chosen || name == key)) PrintSound(name, entry);
        if (path.ends_with(".png"))
            Engine::SavePng(Engine::Spectrogram(MakeSamples(*chosen)), path);
        else if (!path.empty() &&
                 !(std::ofstream(path, std::ios::binary) << Engine::EncodeWav(MakeSamples(*chosen)) << std::flush))
            throw std::runtime_error(path + " can't be written");
        return 0;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
}

}
