// A match may begin while a player still changes its look, because a friend has pressed "Play".
#include <algorithm>

#include "core/localization/LocalizedText.h"
#include "core/systems/Scheduled.h"
#include "data/body/Players.h"
#include "data/cinematics/Cinematics.h"
#include "data/world/Episodes.h"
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
            m_saving.Start(Save(edited->Avatar));
        CreateInput<Inputs::ExitAvatarCustomization>(Role());
    }

private:
    /// Also tells the player whether the look is saved, but only after the film at the start of the match: a notice
    /// doesn't wait that long.
    Engine::Routine Save(Avatar p_look) {
        std::string news = ReasonNotToSave(p_look);
        if (news.empty()) {
            bool isStored = false;
            co_await UI::StoreLook(Role(), std::move(p_look), isStored);
            news = LocalizedTextProvider::WithTerm({isStored ? "Custo.Kept" : "Custo.NotKept"}).GetText();
        }
        const auto hasArrived = [this] {
            const GameEntity* player = LocalPlayerOf(Game());
            return player && !player->Is<Episodes::InHQ>() && !player->Has<Cinematics::CinematicRef>();
        };
        while (!hasArrived()) co_await Engine::NextFrame();
        NotificationsUtil::CreateNotification(UI(), std::move(news));
    }

    /// For the player; empty when the look can be saved.
    std::string ReasonNotToSave(const Avatar& p_look) const {
        const std::optional<Entitlement> user = UI::LocalEntitlement(Role());
        if (!user) return LocalizedTextProvider::WithTerm({"Custo.NotKept"}).GetText();
        const auto refused = std::ranges::find_if(
            p_look.Items, [&](const Customization& p_worn) { return !user->Refusal(*p_worn.Asset).empty(); });
        if (refused == p_look.Items.end()) return "";
        return UI::TextAbout({"Custo.NotKeptUnowned"}, *refused->Asset).GetText();
    }

    Engine::RunningRoutine m_saving;
};

}

SCHEDULED(Avatars::Custo::AvatarCustomizationEnder)
