#include "core/assets/AssetSlot.h"

namespace Drovix::Assets {

static Engine::Routine _Deliver(std::shared_ptr<AssetLoad> p_asset, AssetSlot::Arrival p_onArrival) {
    co_await Engine::Until([&] { return p_asset->IsDone(); });
    p_onArrival(*p_asset);
}

void AssetSlot::Want(const std::string& p_key, Arrival p_onArrival) {
    const auto asset = GetOrLoadAssetAsync(p_key);  // before the old one is dropped: it may be the same asset
    Clear();
    m_asset = asset;
    if (asset->IsDone())
        p_onArrival(*asset);
    else
        m_waiting.Start(_Deliver(asset, std::move(p_onArrival)));
}

void AssetSlot::Clear() {
    m_waiting.Stop();
    m_asset.reset();
}

}
