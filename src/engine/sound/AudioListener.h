#pragma once
#include "engine/Component.h"
#include "engine/Math.h"

namespace Drovix::Engine {

/// The ears of the player. When there are several listeners, the one that was enabled last hears; without any, only
/// sounds without a place are heard. Code that wants the samples sets a filter of the SoundMix.
class AudioListener final : public Component {
public:
    static const AudioListener* Current();  ///< or null
    static inline float Volume = 1;         ///< of everything, 0 to 1

private:
    void OnEnable() override;
    void OnDisable() override;
};

}
