// A place for one picture, sound or other asset that loads late. Main thread only.
//
//     m_voice.Want(line.Sound, [this](AssetLoad& p_sound) { ... });
//
// An Image needs no slot for its sprite: it always shows the sprite that it was given last.
#pragma once
#include <functional>

#include "core/assets/AssetLoad.h"
#include "engine/Routine.h"

namespace Drovix::Assets {

/// Keeps the wanted asset loaded. An asset that is no longer wanted never arrives: not after another Want, after Clear,
/// or after the end of the slot.
class AssetSlot {
public:
    using Arrival = std::function<void(AssetLoad& p_asset)>;

    /// Calls p_onArrival once, also when the load failed, and at once when the asset is loaded already. A reference to
    /// nothing only clears the slot.
    template <class TKind>
    void Want(const AssetReferenceTo<TKind>& p_reference, Arrival p_onArrival) {
        p_reference ? Want(*p_reference.RuntimeKey(), std::move(p_onArrival)) : Clear();
    }
    void Want(const std::string& p_key, Arrival p_onArrival);
    void Clear();

private:
    std::shared_ptr<AssetLoad> m_asset;
    Engine::RunningRoutine m_waiting;
};

}
