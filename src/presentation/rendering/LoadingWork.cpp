#include "presentation/rendering/LoadingWork.h"

#include <malloc.h>

#include "core/life/TimeHelpers.h"
#include "core/systems/Scheduled.h"
#include "data/body/Players.h"
#include "data/cinematics/Cinematics.h"
#include "data/realm/Realms.h"
#include "data/ui/Overlays.h"
#include "data/world/Episodes.h"
#include "data/world/Moderation.h"
#include "engine/ReadyMemory.h"
#include "engine/devices/Display.h"
#include "gameplay/common/EpisodeUtil.h"
#include "gameplay/realm/RealmUtil.h"
#include "presentation/rendering/GraphicSettingsUtil.h"
#include "presentation/rendering/Rehearsal.h"
#include "presentation/rendering/ShaderPreparation.h"

namespace Drovix::Rendering {

struct LoadingWorker : DrovSystem {
    void Execute() {
        if (Engine::Display::HasWindow()) PrepareForCrowd();
        if (!Drovix::UI::IsLoadingScreenUp(UI()) || !IsPlaceLoaded())
            m_step = 0;
        else if (m_step < STEPS)
            Do(m_step++);
        Role().State<LoadingWork>().IsDone = m_step == STEPS;
    }

private:
    static constexpr int32_t PRESETS = 3, STEPS = PRESETS + 2;

    void Do(int32_t p_step) const {
        // A rehearsal takes as long as a picture, so there is one in a tick. The driver frees the memory of the other
        // presets in the next pictures.
        if (p_step < PRESETS && Engine::Display::HasWindow())
            RehearsePreset(GraphicSettingsUtil::GetGraphicSettings(Role(), EGraphicQuality(p_step)));
        // Much is free after a load, and the allocator would keep it. To give it back takes up to a tick.
        if (p_step == STEPS - 1) Engine::StartDetached([] { malloc_trim(0); });
    }

    /// No tiles are asked for before the player has a place.
    bool IsPlaceLoaded() const {
        const GameEntity* player = LocalPlayerOf(Game());
        const bool hasPlace = player && (player->Is<Episodes::InHQ>() || player->Is<Realms::InRealm>() ||
                                         player->Has<Players::InFTUe>() || player->Has<Cinematics::CinematicRef>() ||
                                         player->Is<Moderation::Banned>());
        return hasPlace && AreShadersReady() && Realms::RealmUtil::IsWorldLoaded(Game());
    }

    /// All players of a full hub come into sight in the same tick: when the player comes home from a match, while the
    /// hub loads, or with the first snapshot of its server. A match has no crowd, and takes nearly all the memory that
    /// a phone has for the game.
    void PrepareForCrowd() {
        constexpr size_t MEMORY_OF_CROWD = 24 << 20;
        constexpr uint32_t PAUSE = 5;  // ticks
        const GameEntity* player = LocalPlayerOf(Game());
        const bool mayMeetCrowd = player && player->Is<Episodes::InExploration>() ? EpisodeUtil::IsMatchOver(*player)
                                                                                  : Drovix::UI::IsLoadingScreenUp(UI());
        if (mayMeetCrowd && TimeHelpers::RunTicks(Role()) % PAUSE == 0) Engine::ReadyMemory(MEMORY_OF_CROWD);
    }

    int32_t m_step = 0;
};

}

SCHEDULED(Rendering::LoadingWorker)
