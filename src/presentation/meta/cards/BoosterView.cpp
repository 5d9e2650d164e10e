/*
 * Fills the booster pack from a booster asset that is loaded by its id: the palette, the
 * translated title and, where there is a label for it, the translated content.
 */
#include "presentation/meta/cards/BoosterView.h"

#include "core/base/JDebug.h"
#include "core/localization/TermTable.h"
#include "core/views/Listed.h"
#include "data/meta/CardsConfig.h"
#include "engine/tweens/Tween.h"
#include "engine/ui/Label.h"
#include "presentation/ui/widgets/GradientImage.h"

namespace Drovix::Cards::UI {

using Localization::TermTable::Translate;

void BoosterView::Setup(const std::string& p_boosterId) {
    m_booster.Want(p_boosterId, [this](Assets::AssetLoad& p_load) {
        const auto* booster = p_load.Get<Booster>();
        if (!booster) return JDebug::LogError("Cannot load booster with id '" + p_load.Key() + "'");
        // The load may end after the object is gone, and its parts must not be touched then.
        if (!Anchor().IsAlive()) return;
        m_wrapper->SetPalette(booster->Color);
        m_name->SetText(Translate(booster->Title));
        // The name gets the colour halfway between the first two of the palette.
        m_name->SetColor(Engine::Between(booster->Color[0], booster->Color[1], 0.5f));
        if (m_content) m_content->SetText(Translate(booster->Content));
    });
}

}

LISTED(Cards::UI::BoosterView)
