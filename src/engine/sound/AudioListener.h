#pragma once
#include "engine/Component.h"
#include "engine/Math.h"

namespace Drovix::Engine {

/// The ears. Of several, the one that was enabled last hears; without one, only sounds without a place are heard.
/// Who wants the samples that it hears sets a filter of the SoundMix.
class AudioListener final : public Component {
public:
    static const AudioListener* Current();  ///< or null
    static inline float Volume = 1;         ///< of everything, 0 to 1

private:
    void OnEnable() override;
    void OnDisable() override;
};

}
