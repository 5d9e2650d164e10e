// Screens for players who are banned, or who need a new name.
#include "data/world/Moderation.h"

#include "core/assets/AssetsExtensions.h"
#include "core/components/Components.h"
#include "core/systems/Scheduled.h"
#include "data/body/Players.h"
#include "net/inputs/InputService.h"

namespace Drovix::Moderation::UI {

/// A client knows only its own ban: from its player's entity, or because its sign-in was refused.
struct BannedScreenDisplayer : DrovSystem {
    void Initialize() { m_banned = Game().GetGroup(AllOf<Banned>()); }
    void Execute() {
        UIEntity* screen = UI().UniqueEntity<BannedScreen>();
        if (screen && m_banned.empty()) screen->Set<Destroyed>(true);
        if (screen || m_banned.empty()) return;
        AddEntityTemplateInstance(UI().CreateEntity(), Config().Unique<ModerationConfigComponent>().BannedScreen)
            .Set<BannedScreen>(true);
    }

private:
    GroupOf<In::Game> m_banned;
};

struct ForceChangeNameMenuDisplayer : DrovSystem {
    static constexpr auto Whom = AllOf<Players::LocalPlayer, NameChangeRequired>();
    bool IsReady() { return !UI().HasUnique<Players::UI::ChangeNameMenu>(); }
    void Update(GameEntity&) { CreateInput<Players::UI::Inputs::OpenChangeNameMenu>(Role()); }
};

}

SCHEDULED(Moderation::UI::BannedScreenDisplayer)
SCHEDULED(Moderation::UI::ForceChangeNameMenuDisplayer)
