/*
 * Holds the configuration of the notebook tutorial, two texts and a duration, as plain data
 * without behaviour.
 */
#pragma once
#include "core/Times.h"
#include "engine/Fields.h"
#include "engine/Text.h"

namespace Drovix::Tutorial {

struct TutorialConfigComponent {
    Text NotebookTutoKey;
    Text NotebookTutoText;
    Times::Duration NotebookTutoDuration;
};
FIELDS(TutorialConfigComponent, NotebookTutoKey, NotebookTutoText, NotebookTutoDuration)

}
