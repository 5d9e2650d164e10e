#pragma once
#include "core/assets/AssetSlot.h"
#include "engine/Object.h"

namespace Drovix::Cards::UI {

/// The piece "BoosterPack", in a booster's colours and with its name. A label "BoosterContent" below it says more.
class BoosterView final : public Engine::Component {
public:
    /// It keeps its look until the booster is loaded, and for good when there is none of that id.
    void Setup(const std::string& p_boosterId);

private:
    Assets::AssetSlot m_booster;
};

}
