// Where the local player stands, as several screens show it. Clients only.
#pragma once
#include <optional>

#include "core/assets/AssetSlot.h"
#include "core/systems/Contexts.h"
#include "engine/Object.h"

namespace Drovix::Standing {

/// Null without a local player, and until its team is known here.
GameEntity* Team(Contexts& p_client);
/// It waits in line, or plays already.
bool WantsToPlay(const GameEntity& p_team);
/// Also until the server has told the hours.
bool IsWorldOpen(Contexts& p_client);

/// How far the user has come in the adventure pass.
struct PassLevel {
    int32_t Level = 0, ClaimedLevel = 0, Points = 0;
    int32_t LevelXp = 0;            ///< what this level took
    std::optional<int32_t> NextXp;  ///< none at the last one

    int32_t NextLevel() const { return NextXp ? Level + 1 : Level; }
    /// Of the way to the next level. All of it where there is no way to go.
    float Share() const;
};
/// None until both the steps and the user's progress are known.
std::optional<PassLevel> Pass(Contexts& p_client);
/// On the parts "Level", "NextLevel" and "LevelBar" of a screen, where it has them.
void ShowPass(Engine::Object& p_screen, const PassLevel& p_pass);

/// Fills the group "Faction" of a screen, which shows once the logo has come into the slot.
void ShowFaction(Contexts& p_client, Engine::Object& p_screen, Assets::AssetSlot& p_logo);

}
