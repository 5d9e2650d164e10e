/*
 * Puts the types of cinematics, their inputs and interface, lighting and graphics into the
 * caller's TypeTable. The work is split into five blocks, one for each namespace: a using
 * directive ends with its block, so short names from one can't clash with those of another. Enums
 * are not listed; they appear as fields of the listed structs.
 */
#include "data/cinematics/Types.h"

#include "core/types/TypeTable.h"
#include "data/cinematics/CinematicUI.h"
#include "data/cinematics/Cinematics.h"
#include "data/cinematics/Graphics.h"
#include "data/cinematics/Lighting.h"

namespace Drovix {

void AddCinematicTypes(TypeTable& p_types) {
    {
        using namespace Cinematics;
        p_types.Add<Cinematic, NextCinematic, NextCinematicRef, CinematicPlayerInfos, CinematicLoaded,
                    CinematicStartTime, CinematicTimeOffset, CinematicDuration, CinematicWithInfiniteDuration,
                    CinematicPlaying, CinematicPaused, CinematicResumed, CinematicEnding, CinematicFinished,
                    CinematicRef, StartSessionCinematicPlayed, InCinematicSequence, CinematicConfigComponent>();
    }
    {
        using namespace Cinematics::Inputs;
        p_types.Add<StartCinematicRequest, CinematicReady, CinematicPlay, CinematicPause, CinematicResume, CinematicEnd,
                    CinematicStop>();
    }
    {
        using namespace Cinematics::UI;
        p_types.Add<CinematicUI, CinematicUIButtons, CinematicUIDialogBox, CinematicUIObjective, CinematicUITeammates,
                    CinematicUIText, CinematicAutoFadeIn, CinematicAutoFadeOut>();
    }
    {
        using namespace Rendering;
        p_types.Add<Light, Fog, Ambient, Skybox, SkyboxTransition, SkyboxMaterialInstance, Wind, CopyLightingComponents,
                    Sun, HQLight, ExplorationLight, CachedSun, CurrentLightCycle, PreventLightingComputation,
                    LightingZone, AmbientConfigComponent>();
        // A second call in the same block, because Graphics.h and Lighting.h both declare their
        // types in Rendering.
        p_types.Add<GraphicSettings, GraphicSettingsConfigComponent, AdaptativeGraphicsEnabled,
                    VariableFramerateEnabled, SetVariableFramerate, Visible>();
    }
    {
        using namespace Rendering::BatchProcessor;
        // The first three have a FIELDS row but no COMPONENT row, so the table also takes types
        // that aren't components. They nest in this order: arrays, the processes that hold them,
        // the updater that holds the processes.
        p_types.Add<MaterialPropertyArray, SerializedProcessData, Rendering::BatchProcessor::RuntimeBatchProcessUpdater,
                    BatchProcessLink>();
    }
}

}
