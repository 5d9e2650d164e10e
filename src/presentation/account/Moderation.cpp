// Screens for players who are banned, or who need a new name.
#include "data/world/Moderation.h"

#include "backend/auth/AuthService.h"
#include "core/assets/AssetsExtensions.h"
#include "core/components/Components.h"
#include "core/systems/Scheduled.h"
#include "core/views/Listed.h"
#include "data/body/Players.h"
#include "data/world/Episodes.h"
#include "net/inputs/InputService.h"
#include "presentation/ui/widgets/ScreenView.h"

namespace Drovix::Moderation::UI {

/// A client hears only of its own ban, when the backend refuses it.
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

class BannedScreenView final : public Drovix::UI::ScreenView<> {
    void OnStart() override {
        OnClickOf("OtherAccount", [this] {
            Role().State<DB::Auth::AuthService>().LeaveAccount();
            for (GameEntity& refusal : Role().game.GetGroup(AllOf<Banned>())) refusal.Set<Destroyed>(true);
        });
    }
};

/// The end of a match closes all menus. This one comes back in the village, because it would lie below the results.
struct ForceChangeNameMenuDisplayer : DrovSystem {
    static constexpr auto Whom =
        AllOf<Players::LocalPlayer, NameChangeRequired>().NoneOf<Episodes::EpisodeGameOver, Episodes::EpisodeResults>();
    bool IsReady() { return !UI().HasUnique<Players::UI::ChangeNameMenu>(); }
    void Update(GameEntity&) { CreateInput<Players::UI::Inputs::OpenChangeNameMenu>(Role()); }
};

}

SCHEDULED(Moderation::UI::BannedScreenDisplayer)
SCHEDULED(Moderation::UI::ForceChangeNameMenuDisplayer)
LISTED(Moderation::UI::BannedScreenView)
