/*
 * Two views show a setting as a row of toggles with the current choice lit. A click changes the
 * game's state or creates an input, and never touches the toggles. OnUpdate reads the state back
 * and redraws them when it differs from m_shown, so changes made elsewhere show up too.
 */
#include "core/views/Listed.h"
#include "net/inputs/InputService.h"
#include "presentation/rendering/GraphicSettingsUtil.h"
#include "presentation/ui/widgets/Buttons.h"
#include "presentation/ui/widgets/View.h"

namespace Drovix::Rendering::UI {

using Drovix::UI::DrovButtonToggle;

class GraphicSettingsView final : public ViewOf<UIEntity> {
    // Follows the presets, whose places in m_toggles equal their values in EGraphicQuality.
    static constexpr size_t ADAPTIVE = 3;

    void OnStart() override {
        for (size_t i = 0; i < std::size(m_toggles); ++i) m_toggles[i]->OnClick.Always([this, i] { Choose(i); });
    }

    void OnUpdate() override {
        if (!IsReady()) return;
        const size_t chosen = Role().game.Is<AdaptativeGraphicsEnabled>()
                                  ? ADAPTIVE
                                  : static_cast<size_t>(Role().game.Unique<GraphicSettings>().Quality);
        // m_shown starts empty, so the first pass draws. Going from preset 1 to adaptive, the
        // exchange returns 1 and stores 3, and toggle 3 alone is lit.
        if (std::exchange(m_shown, chosen) == chosen) return;
        for (size_t i = 0; i < std::size(m_toggles); ++i) m_toggles[i]->UpdateState(i == chosen);
    }

    void Choose(size_t p_toggle) {
        if (!IsReady()) return;
        Role().game.Set<AdaptativeGraphicsEnabled>(p_toggle == ADAPTIVE);
        GraphicSettingsUtil::SaveAdaptativeGraphics(p_toggle == ADAPTIVE);
        // Adaptive is no preset, and 3 must not be cast to a quality. The quality saved last is
        // kept.
        if (p_toggle == ADAPTIVE) return;
        Role().game.ReplaceUnique(GraphicSettingsUtil::GetGraphicSettings(Role(), EGraphicQuality(p_toggle)));
        GraphicSettingsUtil::SaveQuality(EGraphicQuality(p_toggle));
    }

    bool IsReady() const { return IsLinked() && Role().game.HasUnique<GraphicSettings>(); }

    /// The presets in their order, then the choice that changes the preset by itself.
    Part<DrovButtonToggle> m_toggles[4] = {{*this, "Low"}, {*this, "Mid"}, {*this, "High"}, {*this, "Adaptive"}};
    std::optional<size_t> m_shown;
};

class FramerateSettingsView final : public ViewOf<UIEntity> {
    void OnStart() override {
        // The bool is also the index: false is "Fixed", true is "Variable".
        for (const bool isOn : {false, true})
            m_toggles[isOn]->OnClick.Always([this, isOn] {
                if (IsLinked()) CreateInput<SetVariableFramerate>(Role(), {isOn});
            });
    }

    void OnUpdate() override {
        if (!IsLinked()) return;
        const bool isEnabled = Role().game.Is<VariableFramerateEnabled>();
        // An empty m_shown equals neither value, so even a disabled setting is drawn at first.
        if (std::exchange(m_shown, isEnabled) == isEnabled) return;
        for (const bool isOn : {false, true}) m_toggles[isOn]->UpdateState(isOn == isEnabled);
    }

    Part<DrovButtonToggle> m_toggles[2] = {{*this, "Fixed"}, {*this, "Variable"}};
    std::optional<bool> m_shown;
};

}

LISTED(Rendering::UI::GraphicSettingsView)
LISTED(Rendering::UI::FramerateSettingsView)
