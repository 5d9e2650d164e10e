/*
 * Holds the tutorial's hint about the notebook, as one config row: a key, a text and a duration.
 */
#pragma once
#include "core/math/Times.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Text.h"

namespace Drovix::Tutorial {

struct TutorialConfigComponent {
    Text NotebookTutoKey;
    Text NotebookTutoText;
    Times::Duration NotebookTutoDuration;
};
FIELDS(TutorialConfigComponent, NotebookTutoKey, NotebookTutoText, NotebookTutoDuration)
COMPONENT(TutorialConfigComponent, .Config = {49}, .IsUnique = true)

}
