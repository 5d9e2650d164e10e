// Screens for players who are banned, or who need a new name.
#include "data/world/Moderation.h"

#include "backend/auth/AuthService.h"
#include "backend/users/UserDBUtil.h"
#include "core/assets/AssetsExtensions.h"
#include "core/components/Components.h"
#include "core/systems/Scheduled.h"
#include "core/views/Listed.h"
#include "data/body/Players.h"
#include "data/world/Episodes.h"
#include "data/world/Users.h"
#include "net/inputs/InputService.h"
#include "presentation/ui/widgets/ScreenView.h"

namespace Drovix::Moderation::UI {

using Users::UserRef;

/// A client knows only its own ban: from its player's entity, or because its sign-in was refused.
struct BannedScreenDisplayer : DrovSystem {
    void Initialize() { m_banned = Game().GetGroup(AllOf<Banned>()); }
    void Execute() {
        const bool isBanned = IsBanned();
        UIEntity* screen = UI().UniqueEntity<BannedScreen>();
        if (screen && !isBanned) screen->Set<Destroyed>(true);
        if (screen || !isBanned) return;
        AddEntityTemplateInstance(UI().CreateEntity(), Config().Unique<ModerationConfigComponent>().BannedScreen)
            .Set<BannedScreen>(true);
    }

private:
    /// After somebody has left a banned account, its player stays here until another game server has sent its state. So
    /// another user's ban doesn't count.
    bool IsBanned() const {
        const auto* user = DBIO().HasUnique<DB::AuthToken>() ? DB::UserDBUtil::Local(DB()) : nullptr;
        for (const GameEntity& banned : m_banned) {
            const auto* player = banned.TryGet<UserRef>();
            if (!player || (user && player->UserID == user->Id)) return true;
        }
        return false;
    }

    GroupOf<In::Game> m_banned;
};

class BannedScreenView final : public Drovix::UI::ScreenView<> {
    void OnStart() override {
        OnClickOf("OtherAccount", [this] {
            Role().State<DB::Auth::AuthService>().LeaveAccount();
            for (GameEntity& refusal : Role().game.GetGroup(AllOf<Banned>().NoneOf<UserRef>()))
                refusal.Set<Destroyed>(true);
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
