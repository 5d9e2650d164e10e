#include <cmath>
#include <cstdio>
#include <fstream>

#include "core/base/ContentFolder.h"
#include "presentation/audio/SoundLibrary.h"
#include "tools/inspect/Commands.h"

namespace Drovix::Inspect {

int WriteSound(Arguments p_arguments) {
    if (p_arguments.size() != 2) {
        std::fputs("usage: inspect sound KEY FILE.wav\n", stderr);
        return 2;
    }
    const std::string key(p_arguments[0]), path(p_arguments[1]);
    try {
        const auto loaded = Assets::ContentCatalogsInitializer::Load(ContentFolder(), Assets::AllCatalogues());
        if (!loaded.Error.empty()) throw std::runtime_error(loaded.Error);
        const Assets::CatalogueEntry* entry = Assets::AllCatalogues().Find(key);
        if (!entry || !Audio::SoundLibrary::IsSound(*entry)) throw std::runtime_error("There is no sound " + key);
        const Engine::SoundData sound = Audio::SoundLibrary::MakeSamples(*entry);
        if (!(std::ofstream(path, std::ios::binary) << Engine::EncodeWav(sound) << std::flush))
            throw std::runtime_error(path + " can't be written");
        double energy = 0;
        for (const float sample : sound.Samples) energy += sample * sample;
        std::printf("%.2f s, peak %.2f, mean %.3f\n", sound.Length(), sound.Peak(),
                    std::sqrt(energy / static_cast<double>(sound.Samples.size())));
        return 0;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
}

}
