// A place for one picture, sound or other asset that loads late. Main thread only.
//
//     m_voice.Want(line.Sound, [this](AssetLoad& p_sound) { ... });
//
// An Image needs none for its sprite: it shows the one that it was given last.
#pragma once
#include <functional>

#include "core/assets/AssetLoad.h"
#include "engine/Routine.h"

namespace Drovix::Assets {

/// Keeps the wanted asset loaded. What is no longer wanted never arrives: not after another Want, after Clear, or after
/// the end of the slot.
class AssetSlot {
public:
    using Arrival = std::function<void(AssetLoad& p_asset)>;

    AssetSlot() = default;
    ~AssetSlot() { Clear(); }
    AssetSlot(const AssetSlot&) = delete;
    AssetSlot& operator=(const AssetSlot&) = delete;

    /// Calls once, also when it failed; at once when it is loaded already. A reference to nothing only clears the slot.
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
