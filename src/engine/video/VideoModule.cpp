/*
 * Finds the shared library beside the running executable and hands out the function table it
 * exports, which stays loaded from then on.
 */
#include "engine/video/VideoModule.h"

#include <dlfcn.h>

#include <filesystem>
#include <stdexcept>
#include <string>

namespace Drovix::Engine {

const VideoModule& VideoModule::Load() {
    // Initialized once, even with several threads calling; after a throw the next call tries
    // again.
    static const VideoModule* const module = [] {
        const auto file = std::filesystem::read_symlink("/proc/self/exe").replace_filename("marrowvale-video.so");
        void* library = dlopen(file.c_str(), RTLD_NOW);
        const void* found = library ? dlsym(library, "MARROWVALE_VIDEO") : nullptr;
        if (!found) throw std::runtime_error(std::string("the video module can't be loaded: ") + dlerror());
        return static_cast<const VideoModule*>(found);
    }();
    return *module;
}

}
