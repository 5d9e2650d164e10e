// Characters of a sequence can look like real players: the one who watches, teammates, or others of the faction.
#include <algorithm>

#include "backend/users/UserDBUtil.h"
#include "core/components/Components.h"
#include "core/views/Listed.h"
#include "data/body/Players.h"
#include "data/cinematics/Timeline.h"
#include "data/world/Factions.h"
#include "data/world/Teams.h"
#include "data/world/Users.h"
#include "engine/timeline/Tracks.h"
#include "presentation/avatars/AvatarView.h"
#include "presentation/avatars/UserAvatars.h"
#include "presentation/cinematics/Watching.h"

namespace Drovix::Timeline {

using Engine::Routine;

struct PlayerAvatarSettings {
    bool AutoLoad = true;                                ///< the avatar is shown
    ETeammateIndex TeammateIndex = ETeammateIndex::One;  ///< for a TeammatePlayerAvatar
    int32_t Index = 0;                                   ///< for a FactionPlayerAvatar
};
FIELDS(PlayerAvatarSettings, AutoLoad, TeammateIndex, Index)

/// Stands on the object of an AvatarRenderer, which shows nothing while there is no such user.
class PlayerAvatar : public Engine::ComponentWith<PlayerAvatarSettings> {
    static constexpr double RETRY_SECONDS = 5;

protected:
    /// The user to show; empty when there is none.
    virtual std::string TryGetUserId(Contexts& p_client) const = 0;

    /// Chooses a member of these teams, but neither the local player nor one of the others named. Members are sorted by
    /// their ids, so that every call gives the same one.
    static std::string Companion(const GameEntity& p_player, const std::vector<const GameEntity*>& p_teams,
                                 int32_t p_index, const std::vector<std::string>& p_besides = {}) {
        std::vector<std::string> ids;
        for (const GameEntity* team : p_teams) {
            if (!team || !team->Has<Teams::TeamPlayers>() || !p_player.Has<Users::UserRef>()) continue;
            for (const Teams::TeamPlayerData& member : team->Get<Teams::TeamPlayers>().PlayersData)
                if (member.UserId != p_player.Get<Users::UserRef>().UserID) ids.emplace_back(View(member.UserId));
        }
        std::erase_if(ids, [&](const std::string& p_id) { return std::ranges::count(p_besides, p_id) > 0; });
        std::ranges::sort(ids);
        return p_index >= 0 && p_index < std::ssize(ids) ? ids[p_index] : "";
    }

private:
    void OnStart() override { m_watcher = Cinematics::Watcher(Owner()); }

    void OnUpdate() override {
        if (!m_renderer) return;
        if (m_watcher && !m_loading.IsRunning()) {
            const std::string user = TryGetUserId(m_watcher.Client());
            if (user.empty()) m_loadedUser.clear();
            if (user != m_loadedUser) m_loading.Start(Load(user));
        }
        // Without a client, the authored figure is shown.
        m_renderer->SetAutoLoad(Get().AutoLoad && (!m_watcher || !m_loadedUser.empty()));
    }

    Routine Load(std::string p_user) {
        std::optional<Avatars::Avatar> avatar;
        co_await Avatars::LoadAvatarOf(
            p_user, [this] { return m_watcher ? &m_watcher.Client() : nullptr; }, avatar);
        if (!avatar) {
            co_await Engine::Seconds(RETRY_SECONDS);
            co_return;
        }
        if (!m_watcher || !m_renderer) co_return;
        m_renderer->SetAvatarBase(Avatars::DefaultAvatar(m_watcher.Client()));
        m_renderer->SetAvatar(std::move(*avatar));
        if (!m_loadedUser.empty() && Get().AutoLoad) m_renderer->Apply();
        m_loadedUser = p_user;
    }

    Part<Avatars::AvatarRenderer> m_renderer{*this};
    Cinematics::Watcher m_watcher;
    Engine::RunningRoutine m_loading;
    std::string m_loadedUser;
};

class LocalPlayerAvatar final : public PlayerAvatar {
    std::string TryGetUserId(Contexts& p_client) const override {
        const auto* user = DB::UserDBUtil::Local(p_client.dB);
        return user ? user->Id : "";
    }
};

class TeammatePlayerAvatar final : public PlayerAvatar {
    std::string TryGetUserId(Contexts& p_client) const override {
        const GameEntity* player = LocalPlayerOf(p_client.game);
        if (!player || !player->Has<Teams::TeamRef>()) return "";
        return Companion(*player, {p_client.game.Find<Indices::Id>(player->Get<Teams::TeamRef>().TeamId)},
                         static_cast<int32_t>(Get().TeammateIndex) - 1);
    }
};

class FactionPlayerAvatar final : public PlayerAvatar {
    std::string TryGetUserId(Contexts& p_client) const override {
        const GameEntity* player = LocalPlayerOf(p_client.game);
        if (!player || !player->Has<Factions::FactionRef>()) return "";
        std::vector<const GameEntity*> teams;
        for (const GameEntity& team :
             p_client.game.Find<Indices::TeamsByFaction>(player->Get<Factions::FactionRef>().FactionId))
            teams.push_back(&team);
        // Two friends stand beside the player, and nobody is there twice.
        const std::vector<const GameEntity*> own{
            p_client.game.Find<Indices::Id>(player->GetOrDefault<Teams::TeamRef>().TeamId)};
        return Companion(*player, teams, Get().Index, {Companion(*player, own, 0), Companion(*player, own, 1)});
    }
};

struct EnemySideSettings {
    std::string ShownTo;  ///< a faction
    Vector3 Center;       ///< of the valley
};
FIELDS(EnemySideSettings, ShownTo, Center)

/// Both halves of the valley have the same shape. So what is below this object shows one faction the base of its
/// enemies, and for the other one it is turned by half a circle.
class EnemySide final : public Engine::ComponentWith<EnemySideSettings> {
    void OnStart() override {
        const Cinematics::Watcher watcher(Owner());
        const GameEntity* player = watcher ? LocalPlayerOf(watcher.Client().game) : nullptr;
        if (!player) return;
        const GameEntity* faction =
            watcher.Client().game.Find<Indices::Id>(player->GetOrDefault<Factions::FactionRef>().FactionId);
        if (!faction || View(faction->Get<Factions::Faction>().Name) == Get().ShownTo) return;
        Owner().SetLocalPosition(Get().Center * 2);
        Owner().SetLocalRotation(Quaternion::FromAxisAngle(UP, 180));
    }
};

struct PlayerAvatarTrack final : Engine::FieldTrack<PlayerAvatar> {};

}

LISTED(Timeline::LocalPlayerAvatar)
LISTED(Timeline::TeammatePlayerAvatar)
LISTED(Timeline::FactionPlayerAvatar)
LISTED(Timeline::EnemySide)
LISTED(Timeline::PlayerAvatarTrack)
