#pragma once
#include "core/assets/AssetSlot.h"
#include "engine/ui/Label.h"
#include "presentation/ui/widgets/GradientImage.h"

namespace Drovix::Cards::UI {

/// Shows a booster's colours and name on the piece "BoosterPack". A label "BoosterContent" below it gets more text.
class BoosterView final : public Engine::Component {
public:
    /// The look stays until the booster is loaded. It also stays when there is no booster with that id.
    void Setup(const std::string& p_boosterId);

private:
    Part<Drovix::UI::GradientImage> m_wrapper{*this, "Wrapper"};
    Part<Engine::Label> m_name{*this, "BoosterName"};
    OptionalPart<Engine::Label> m_content{*this, "BoosterContent"};
    Assets::AssetSlot m_booster;
};

}
