// A match may begin while a player still changes its look, because a friend has pressed "Play".
#include <algorithm>

#include "core/localization/LocalizedText.h"
#include "core/systems/Scheduled.h"
#include "data/body/Players.h"
#include "data/cinematics/Cinematics.h"
#include "data/world/Episodes.h"
#include "engine/Loop.h"
#include "engine/Routine.h"
#include "gameplay/common/NotificationsUtil.h"
#include "presentation/avatars/custo/ItemGrid.h"

namespace Drovix::Avatars::Custo {

using Localization::LocalizedTextProvider;

/// Closes the menu when a match begins: otherwise the player would stand in the match unarmed, behind the menu. The
/// look that the player has put together until then is saved.
struct AvatarCustomizationEnder : DrovSystem {
    static constexpr auto Whom = AllOf<Players::LocalPlayer, InAvatarCustomization, Episodes::InExploration>();
    static constexpr ETrigger When = ETrigger::Added;

    void Update(GameEntity& p_player) {
        const auto* edited = p_player.TryGet<AvatarHolder>();
        const auto* stored = UI::StoredLook(Role());
        if (edited && stored && !DB::AvatarDBUtil::SameAs(edited->Avatar, *stored))
            m_telling.Start(TellAfterFilm(Save(edited->Avatar, stored->Id)));
        CreateInput<Inputs::ExitAvatarCustomization>(Role());
    }

private:
    /// Returns what the player must know about it.
    std::string Save(Avatar p_look, const std::string& p_id) const {
        const std::optional<Entitlement> user = UI::LocalEntitlement(Role());
        if (!user) return LocalizedTextProvider::WithTerm({"Custo.NotKept"}).GetText();
        const auto refused = std::ranges::find_if(
            p_look.Items, [&](const Customization& p_worn) { return !user->Refusal(*p_worn.Asset).empty(); });
        if (refused != p_look.Items.end())
            return LocalizedTextProvider::WithTerm({"Custo.NotKeptUnowned"})
                .WithLocalVariable("ITEM_NAME",
                                   LocalizedTextProvider::WithTerm(refused->Asset->Asset.DisplayName).GetText())
                .GetText();
        p_look.Id = p_id;
        CreateInput<Inputs::SaveAvatar>(Role(), {DB::AvatarDBUtil::Encode(DB::AvatarDBUtil::ToDB(p_look))});
        return LocalizedTextProvider::WithTerm({"Custo.Kept"}).GetText();
    }

    /// The film at the start of a match takes longer than a notice waits.
    Engine::Routine TellAfterFilm(std::string p_news) {
        const auto hasArrived = [this] {
            const GameEntity* player = LocalPlayerOf(Game());
            return player && !player->Is<Episodes::InHQ>() && !player->Has<Cinematics::CinematicRef>();
        };
        while (!hasArrived()) co_await Engine::NextFrame();
        NotificationsUtil::CreateNotification(UI(), std::move(p_news));
    }

    Engine::RunningRoutine m_telling;
};

}

SCHEDULED(Avatars::Custo::AvatarCustomizationEnder)
