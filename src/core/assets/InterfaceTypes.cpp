/*
 * Registers the components that screens are built from, so that content can name them, and routes
 * the translation of captions through the term table.
 */
#include "core/assets/SceneComponents.h"
#include "core/assets/Types.h"
#include "core/localization/LocalizedLabel.h"
#include "core/localization/TermTable.h"
#include "engine/tweens/AnimationSequence.h"
#include "engine/ui/CanvasRenderer.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "engine/ui/controls/Dropdown.h"
#include "engine/ui/controls/KeyBinding.h"
#include "engine/ui/controls/ScrollView.h"
#include "engine/ui/controls/TextField.h"

namespace Drovix {

void AddInterfaceTypes() {
    using namespace Engine;
    // Each type is added to the engine's table and its settings get a type record. ExpandScreen
    // refuses a component that lacks either of the two.
    Assets::AddSceneComponents<AnimationSequence, Button, Canvas, CanvasGroup, CanvasRenderer, ContentSizeFitter,
                               Dropdown, Image, KeyBinding, Label, LayoutElement, LayoutGroup,
                               Localization::LocalizedLabel, Mask, RawImage, RectTransform, Scrollbar, ScrollView,
                               Slider, TextField, Toggle>();
    TranslateCaption = [](std::string p_caption) { return Localization::TermTable::Translate({std::move(p_caption)}); };
}

}
