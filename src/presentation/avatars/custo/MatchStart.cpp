// A match may begin while a player still changes its look, because a friend has pressed "Play".
#include <algorithm>

#include "core/localization/LocalizedText.h"
#include "core/systems/Scheduled.h"
#include "data/body/Players.h"
#include "data/world/Episodes.h"
#include "engine/Routine.h"
#include "gameplay/avatars/AvatarModel.h"
#include "gameplay/common/NotificationsUtil.h"
#include "presentation/avatars/AvatarView.h"
#include "presentation/avatars/custo/ItemGrid.h"

namespace Drovix::Avatars::Custo {

using Localization::LocalizedTextProvider;

/// The look that the user has begun to put together.
struct EditedLook {
    Shared<AvatarHolder> Value;
};

/// After a lost connection the player is another entity, and would wear its stored look again.
struct EditsKeeper : DrovSystem {
    void Execute() {
        constexpr int PATIENCE = 300;  // ticks. The server sends a new player back into the menu some seconds later
        GameEntity* player = LocalPlayerOf(Game());
        if (!player) return;
        Shared<AvatarHolder>& look = Role().State<EditedLook>().Value;
        const bool isSame = m_player.Get() == player;
        if (!player->Is<InAvatarCustomization>()) {
            if (isSame || ++m_ticksOutside > PATIENCE) look = {};
            return;
        }
        if (!player->Has<AvatarHolder>()) return;
        if (!isSame && look && look->Avatar.Id == player->Get<AvatarHolder>().Avatar.Id) player->Put(look);
        m_player = *player;
        look = player->Share<AvatarHolder>();
        m_ticksOutside = 0;
    }

private:
    EntityHandle<GameEntity> m_player;
    int m_ticksOutside = 0;
};

/// Closes the menu when a match begins: otherwise the player would stand in the match unarmed, behind the menu.
struct AvatarCustomizationEnder : DrovSystem {
    static constexpr auto Whom = AllOf<Players::LocalPlayer, InAvatarCustomization, Episodes::InExploration>();
    static constexpr ETrigger When = ETrigger::Added;
    void Update(GameEntity&) { CreateInput<Inputs::ExitAvatarCustomization>(Role()); }
};

/// Saves the look that the player has put together until the match began. The match may have a server of its own, where
/// the player is another entity and has never been in the menu.
struct EditsSaver : DrovSystem {
    static constexpr auto Whom = AllOf<Players::LocalPlayer, Episodes::InExploration>();
    static constexpr ETrigger When = ETrigger::Added;
    void Update(GameEntity&) {
        if (const auto edited = std::exchange(Role().State<EditedLook>().Value, {}))
            m_saving.Start(Save(edited->Avatar));
    }

private:
    /// Also tells the player whether the look is saved.
    Engine::Routine Save(Avatar p_look) {
        constexpr double MOST_SECONDS = 12;  // until a new server has told the client about its user
        const double start = Engine::GameTime();
        const auto isKnown = [this] { return UI::StoredLook(Role()) && UI::LocalEntitlement(Role()); };
        while (!isKnown() && Engine::GameTime() < start + MOST_SECONDS) co_await Engine::NextFrame();
        const auto* stored = UI::StoredLook(Role());
        // Only complete looks can be compared: somebody who just looks at a category takes the piece of the default
        // look that is shown there.
        const auto whole = [base = DefaultAvatar(Role())](const Avatar& p_one) { return Merge(base, p_one); };
        using namespace DB::AvatarDBUtil;
        if (stored && (p_look.Id != stored->Id || SameAs(whole(p_look), ToDB(whole(FromDB(*stored)))))) co_return;

        std::string news = ReasonNotToSave(p_look);
        if (news.empty()) {
            bool isStored = false;
            co_await UI::StoreLook(Role(), std::move(p_look), isStored);
            news = LocalizedTextProvider::WithTerm({isStored ? "Custo.Kept" : "Custo.NotKept"}).GetText();
        }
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

SCHEDULED(Avatars::Custo::EditsKeeper)
SCHEDULED(Avatars::Custo::AvatarCustomizationEnder)
SCHEDULED(Avatars::Custo::EditsSaver)
