// Clients that play by themselves, for load tests (`bot`), and the server's part, which does for them what only a
// person could do.
#include "backend/api/Meta.h"
#include "backend/calls/Call.h"
#include "backend/users/UserDBUtil.h"
#include "core/components/Components.h"
#include "core/components/TransformComponents.h"
#include "core/life/TimeHelpers.h"
#include "core/math/Random.h"
#include "core/systems/Scheduled.h"
#include "data/avatars/AvatarCustomization.h"
#include "data/avatars/BodyParts.h"
#include "data/backend/Requests.h"
#include "data/body/Players.h"
#include "data/cinematics/Cinematics.h"
#include "data/combat/Holdables.h"
#include "data/net/Connections.h"
#include "data/replication/Snapshots.h"
#include "data/world/Factions.h"
#include "data/world/Spawning.h"
#include "data/world/Teams.h"
#include "data/world/Users.h"
#include "engine/Routine.h"
#include "gameplay/common/EpisodeUtil.h"
#include "net/commands/CommandHandler.h"
#include "net/inputs/InputService.h"

namespace Drovix::Bots {

using namespace Episodes;
using Networking::Snapshots::Authority;
using Players::Player;
using Users::UserRef;

// Base of the server's systems that act for bots. Their groups also match people, so each command
// goes through DoForBot, which drops it for anyone else.
class ABotHelper : public DrovSystem {
protected:
    static constexpr std::string_view BOT_NAME = "Bot";

    /// A person can get that name too, so the connection must also be a bot's.
    bool IsTestBot(const GameEntity& p_player) {
        // A player without a client, or whose connection is gone, is not a bot. The player must
        // have a UserRef once its connection turns out to be a bot's, because Get is called
        // without a check.
        const auto* client = p_player.TryGet<Networking::NetworkClientRef>();
        const NetworkEntity* connection = client ? Network().Find<Indices::NetworkClientId>(client->Id) : nullptr;
        if (!connection || !connection->Is<Networking::ClientTypeBot>()) return false;
        const auto* user = DB::UserDBUtil::Find(DB(), View(p_player.Get<UserRef>().UserID));
        return user && user->DisplayName == BOT_NAME;
    }

    // The command is created in the name of the player's entity, as if that player had sent it.
    template <class T>
    void DoForBot(const GameEntity& p_player, T p_command = {}) {
        if (IsTestBot(p_player)) CreateCommand<T>(Role(), p_command, p_player.Get<Id>().Value);
    }
};

// Gives a bot random clothes when it enters the avatar customization, then takes it out again.
struct BotAvatarSetup : ABotHelper {
    static constexpr auto Whom = AllOf<Player, UserRef, Avatars::Custo::InAvatarCustomization>();
    static constexpr ETrigger When = ETrigger::Added;

    void Update(GameEntity& p_player) {
        // The user may be missing here. It is used only after IsTestBot, which has looked up the
        // same user ID and found it.
        const DBEntity* user = DB().Find<Indices::DBId>(View(p_player.Get<UserRef>().UserID));
        if (IsTestBot(p_player) && user->Has<DB::UserAvatarId>())
            m_routines.Start(Dress(p_player, std::string(View(user->Get<DB::UserAvatarId>().AvatarId))));
    }

private:
    // The routine goes on after Update has returned, so it takes a copy of the ID and a handle
    // instead of references. Without a list of assets the bot keeps its look, but still leaves the
    // screen.
    Engine::Routine Dress(EntityHandle<GameEntity> p_player, std::string p_avatarId) {
        using enum Avatars::EBodyPart;
        if (m_items.empty()) {
            // The list is fetched once and then shared by all bots. After a failure m_items stays
            // empty, so the next bot tries again.
            const auto list = DB::Call(DBIO(), Api::Assets::List, {}, "Failed to list avatar assets");
            co_await list;
            // m_items is checked again because another bot's routine may have filled it during the
            // wait; without this, each item would be in it twice.
            if (!list.HasFailed() && m_items.empty())
                for (const auto& item : list.Result().Assets)
                    if (!item.NpcOnly && item.Cost == 0) m_items[Avatars::EBodyPart(item.BodyPart)].push_back(item.Id);
        }
        Backend::AvatarAPI::V1::Avatar avatar{.Id = p_avatarId, .SkinColor = Random::Integer(0, 20)};
        for (const Avatars::EBodyPart part : {Hair, Top, Pants})
            if (m_items.contains(part)) avatar.Customizations.push_back({ListExtension::Random(m_items[part])});
        // Sent only when hair, top and pants were all found, so that no bot is saved half dressed.
        if (avatar.Customizations.size() == 3) DBIO().CreateEntity().Add<DB::UpdateAvatarRequest>({avatar});
        co_await Engine::Seconds(2);
        // The player may have left during the waits, so the handle is checked before use.
        if (p_player) DoForBot<Avatars::Custo::Inputs::ExitAvatarCustomization>(*p_player.Get());
    }

    // For each body part, the IDs of assets that cost nothing and aren't reserved for NPCs.
    std::map<Avatars::EBodyPart, std::vector<std::string>> m_items;
    Engine::Routines m_routines;
};

// Stops the cinematic that the bot is in, by its own ID. Players who are at their results are left
// alone.
struct BotCinematicRemover : ABotHelper {
    static constexpr auto Whom = AllOf<Player, UserRef, Cinematics::CinematicRef>().NoneOf<EpisodeResults>();
    void Update(GameEntity& p_player) {
        DoForBot<Cinematics::Inputs::CinematicStop>(p_player, {p_player.Get<Cinematics::CinematicRef>().Id, true});
    }
};

// Sends bots from the hub to the waiting line while no match is on.
struct BotReadyToSpawn : ABotHelper {
    static constexpr auto Whom = AllOf<Factions::FactionRef, Teams::TeamPlayers, Authority>().NoneOf<InWaitingLine>();
    bool IsReady() {
        return EpisodeUtil::PhaseOf(Game()) == EPhase::None && TimeHelpers::RunTicks(Role()) >= m_nextCheckTick;
    }

    void UpdateAll(GameEntities p_teams) {
        // Sets the earliest tick of the next run: after a run at tick 600, IsReady refuses until
        // tick 630.
        m_nextCheckTick = TimeHelpers::RunTicks(Role()) + 30;
        for (const GameEntity* team : p_teams)
            for (const Teams::TeamPlayerData& member : team->Get<Teams::TeamPlayers>().PlayersData) {
                const GameEntity* player = Game().Find<Indices::PlayerByUser>(View(member.UserId));
                // Skips members who aren't in the game, people, and bots that are outside the hub.
                // A bot that already waits is skipped too, since the command is a toggle.
                if (!player || !IsTestBot(*player) || !player->Is<InHQ>() || player->Has<InWaitingLine>()) continue;
                DoForBot<Spawning::Inputs::ToggleWantToPlay>(*player);
                // One bot per team and run. Three idle bots of a team therefore need three runs,
                // at least 30 ticks apart.
                break;
            }
    }

private:
    uint32_t m_nextCheckTick = 0;
};

// Takes a bot from the end of its match to the results; BotEpisodeResultsQuitter then takes it on
// from there.
struct BotGameOverQuitter : ABotHelper {
    static constexpr auto Whom = AllOf<Player, UserRef, EpisodeGameOver>();
    void Update(GameEntity& p_player) { DoForBot<Episodes::Inputs::OpenEpisodeResults>(p_player); }
};

struct BotEpisodeResultsQuitter : ABotHelper {
    static constexpr auto Whom = AllOf<Player, UserRef, EpisodeResults>();
    void Update(GameEntity& p_player) { DoForBot<Episodes::Inputs::QuitEpisodeResults>(p_player); }
};

/// The bot runs ahead, turns now and then, and plays with its tools.
struct BotController : DrovSystem {
    // Runs on the client, unlike the helpers above, and produces the same inputs as a person's
    // fingers would.
    static constexpr auto Whom = AllOf<Players::LocalPlayer, Authority, Transforms::Rotation>();

    // Ordinary clients schedule this system too, so it must stop here for them.
    void Cleanup(GameEntity& p_player) {
        if (!CLIOptions::IsBot()) return;
        Move(p_player, TimeHelpers::Now(Role()));
        ChangeTool(p_player, TimeHelpers::Now(Role()));
    }

private:
    // Keeps a direction for a random time of up to about 150 ticks and turns towards it in small
    // steps, while the joystick stays pushed forward.
    void Move(const GameEntity& p_player, uint32_t p_now) {
        if (m_movementEndTick < p_now) {
            m_movementEndTick = p_now + Random::Integer(0, 150);
            m_movementDirection = Random::Float(0, 360);
        }
        const float yaw = p_player.Get<Transforms::Rotation>().Value.EulerAngles().Y;
        // The remainder picks the shorter way round, between -180 and 180. With direction 350 and
        // yaw 10, the difference 340 becomes -20.
        const float off = std::remainder(m_movementDirection - yaw, 360.f);
        // Within 5 degrees the bot stops turning; otherwise it would swing around its direction.
        // The swipe has a fixed size, and only its sign depends on off.
        if (std::abs(off) > 5) CreateInput<Controls::Swipe>(Role(), {{std::copysign(0.005f, off), 0}, true});
        CreateInput<Controls::JoystickPosition>(Role(), {{0, 1}});
    }

    void ChangeTool(const GameEntity& p_player, uint32_t p_now) {
        constexpr const char* TOOLS[] = {"WalkieTalkie", "InstantCamera"};
        if (p_now < m_nextToolChangeTick) return;
        m_nextToolChangeTick = p_now + Random::Integer(150, 450);
        // Either grabs a random tool or drops the one in hand. The drop is sent only when some
        // holdable has this player as its owner.
        if (Random::Integer(0, 2) == 1)
            CreateInput<Holdables::Inputs::GrabHoldableTool>(Role(), {ListExtension::Random(TOOLS)});
        else if (Game().Find<Indices::HoldableOwner>(p_player.Get<Id>().Value))
            CreateInput<Holdables::Inputs::DropHoldable>(Role());
    }

    float m_movementDirection = 0;
    uint32_t m_movementEndTick = 0, m_nextToolChangeTick = 0;
};

}

SCHEDULED(Bots::BotAvatarSetup)
SCHEDULED(Bots::BotCinematicRemover)
SCHEDULED(Bots::BotReadyToSpawn)
SCHEDULED(Bots::BotGameOverQuitter)
SCHEDULED(Bots::BotEpisodeResultsQuitter)
SCHEDULED(Bots::BotController)
