// The local player's team and progress, for several screens. Clients only.
#pragma once
#include <optional>

#include "core/assets/AssetSlot.h"
#include "core/systems/Contexts.h"
#include "engine/Part.h"
#include "engine/ui/Label.h"
#include "presentation/ui/widgets/ProgressBars.h"

namespace Drovix::Standing {

/// The local player's team. Null without a local player, and until the client knows the team.
GameEntity* Team(Contexts& p_client);
/// True when the player's team is in the waiting line, or the player already plays.
bool WantsToPlay(Contexts& p_client);
/// For the buttons that say "Play" or "Cancel": puts the player's team into the waiting line, or takes it out. To play,
/// the player needs a whole deck. Otherwise, the deck's menu opens.
void PressPlay(Contexts& p_client);
/// True also until the server has sent the opening hours.
bool IsWorldOpen(Contexts& p_client);

/// The user's progress in the adventure pass.
struct PassLevel {
    int32_t Level = 0, ClaimedLevel = 0, Points = 0;
    int32_t LevelXp = 0;            ///< the experience that this level needed
    std::optional<int32_t> NextXp;  ///< none at the last level

    int32_t NextLevel() const { return NextXp ? Level + 1 : Level; }
    /// The share of the way to the next level that is done. At the last level it is 1.
    float Share() const;
};
/// None until both the steps and the user's progress are known.
std::optional<PassLevel> Pass(Contexts& p_client);
/// The parts of a screen that show this progress. Each may be missing. A view has it as a member:
///
///     Standing::PassDisplay m_pass{*this};
class PassDisplay {
public:
    explicit PassDisplay(Engine::Component& p_view)
        : m_level(p_view, "Level"), m_nextLevel(p_view, "NextLevel"), m_bar(p_view, "LevelBar") {}
    void Show(const PassLevel& p_pass) const;

private:
    OptionalPart<Engine::Label> m_level, m_nextLevel;
    OptionalPart<UI::ProgressBar> m_bar;
};

/// Fills the group "Faction" of a screen. It becomes visible when the logo is loaded.
void ShowFaction(Contexts& p_client, Engine::Object& p_screen, Assets::AssetSlot& p_logo);

}
