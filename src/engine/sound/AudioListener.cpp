/*
 * Keeps the enabled listeners in order, so when the last one is disabled, the one enabled before
 * it hears again.
 */
#include "engine/sound/AudioListener.h"

#include <vector>

namespace Drovix::Engine {

static std::vector<const AudioListener*>& Enabled() {
    static auto& enabled = *new std::vector<const AudioListener*>;
    return enabled;
}

const AudioListener* AudioListener::Current() { return Enabled().empty() ? nullptr : Enabled().back(); }
void AudioListener::OnEnable() { Enabled().push_back(this); }
void AudioListener::OnDisable() { std::erase(Enabled(), this); }

}
