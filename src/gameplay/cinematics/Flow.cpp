// On a server: a cinematic is made for one player, who waits at the origin until it and those that follow it are over.
#include "core/base/Format.h"
#include "core/base/JDebug.h"
#include "core/components/AssetComponents.h"
#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/components/TransformComponents.h"
#include "core/life/TimeHelpers.h"
#include "core/systems/Scheduled.h"
#include "data/ai/AIState.h"
#include "data/body/Players.h"
#include "data/body/Transforms.h"
#include "data/cinematics/Cinematics.h"
#include "data/replication/Snapshots.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::Cinematics {

using Cinematics::Inputs::CinematicStop;
using Cinematics::Inputs::StartCinematicRequest;
using Networking::Snapshots::PrivateToPlayer;
using Transforms::Position;

// The new entity has no Cinematic component yet. Until it gets one, NextCinematicCreator and
// CinematicPredictionFilter pass it by.
static GameEntity& CreateCinematic(GameContext& p_game, const Text& p_template, uint32_t p_player) {
    GameEntity& cinematic = p_game.CreateEntity();
    cinematic.Add<Templates::EntityTemplateInstance>({p_template});
    cinematic.Add<PrivateToPlayer>({p_player});
    cinematic.Add<CascadeDestroyed>({p_player});
    return cinematic;
}

static void PutPlayerBack(GameContext& p_game, const CinematicPlayerInfos& p_infos) {
    GameEntity* player = p_game.Find<Indices::Id>(p_infos.PlayerId);
    // A player without a CinematicRef is back already and may have walked on, so the old position
    // must not be set again.
    if (!player || !player->Has<CinematicRef>()) return;
    player->Replace<Position>({p_infos.PositionBeforeCinematic});
    player->Remove<CinematicRef>();
}

struct StartCinematicRequestHandler : CommandHandler<StartCinematicRequest, {.NeedCommandTarget = true}> {
    void Handle(const StartCinematicRequest& p_request, const Command& p_command) override {
        GameEntity& player = p_command.Target();
        if (player.Has<AI::PlayerBot>()) return;
        // A reference to a cinematic that is gone doesn't count. It is overwritten below, or the
        // player could never start another.
        if (player.Has<CinematicRef>() && Game().Find<Indices::Id>(player.Get<CinematicRef>().Id)) return;
        const uint32_t id = player.Get<Id>().Value;
        GameEntity& cinematic = CreateCinematic(Game(), p_request.CinematicRuntimeKey, id);
        // The position has to be saved now, because PlayerInCinematicTeleporter moves the player
        // to the origin once the CinematicRef is there.
        cinematic.Add<CinematicPlayerInfos>({player.Get<Position>().Value, id});
        player.Replace<CinematicRef>({cinematic.Get<Id>().Value});
    }
};

/// The next cinematic is created early, so that the client can load its tiles while the present one plays.
struct NextCinematicCreator : DrovSystem {
    // A cinematic that waits for its turn has no CinematicPlayerInfos, so it doesn't create its
    // own successor yet. In a chain A, B, C, B is made while A is the present one, and C only
    // after B has taken over from A.
    static constexpr auto Whom =
        AllOf<Cinematic, NextCinematic, PrivateToPlayer, CinematicPlayerInfos>().NoneOf<NextCinematicRef>();

    void Update(GameEntity& p_cinematic) {
        const GameEntity& next = CreateCinematic(Game(), p_cinematic.Get<NextCinematic>().Asset.RuntimeKey(),
                                                 p_cinematic.Get<PrivateToPlayer>().PlayerId);
        p_cinematic.Add<NextCinematicRef>({next.Get<Id>().Value});
    }
};

struct CinematicStopHandler : CommandHandler<CinematicStop, {.NeedCommandTarget = true}> {
    void Handle(const CinematicStop& p_stop, const Command& p_command) override {
        GameEntity& player = p_command.Target();
        // A late or repeated stop for an earlier cinematic must not end the present one.
        if (!player.Has<CinematicRef>() || player.Get<CinematicRef>().Id != p_stop.CinematicId) return;
        GameEntity* cinematic = Game().Find<Indices::Id>(p_stop.CinematicId);
        if (!cinematic) {
            // Without this the player would be held at the origin, because
            // PlayerInCinematicTeleporter looks only for the reference and not for the cinematic
            // behind it.
            player.Remove<CinematicRef>();
            return JDebug::LogError(
                Format("Cinematic entity with id [%u] not found for player with id [%u]. "
                       "CinematicRef removed from player entity.",
                       p_stop.CinematicId, player.Get<Id>().Value));
        }
        // A forced stop ends the whole chain, so the successor that was created early goes too.
        // After any other stop it takes over.
        if (p_stop.Forced && cinematic->Has<NextCinematicRef>()) {
            if (GameEntity* next = Game().Find<Indices::Id>(cinematic->Get<NextCinematicRef>().Id))
                next->Set<Destroyed>(true);
            // The reference decides who handles the end: with it CinematicFinishedGoToNext,
            // without it CinematicDestroyer, which puts the player back.
            cinematic->Remove<NextCinematicRef>();
        }
        // The stop only leaves a mark. The player and the entity are dealt with by the systems
        // that look for it.
        cinematic->Set<CinematicFinished>(true);
    }
};

/// If the template can't be loaded, the player must not wait at the origin for ever. If it is loaded in time,
/// CinematicTimerRemover removes this timer.
struct CinematicWithoutTemplateFinisher : DrovSystem {
    static constexpr float PATIENCE_SECONDS = 10;
    // A successor gets CinematicPlayerInfos only at its turn, so its patience isn't used up while
    // the one before it plays.
    static constexpr auto Whom = AllOf<CinematicPlayerInfos>().NoneOf<Cinematic>();

    void Update(GameEntity& p_cinematic) {
        if (!p_cinematic.Has<Times::Timer>()) TimeHelpers::AddTimer(p_cinematic, Role(), PATIENCE_SECONDS);
        // CinematicDestroyer doesn't ask for a Cinematic component, so it also takes an entity
        // whose template never came.
        if (p_cinematic.Is<Times::TimerFinished>()) p_cinematic.Set<CinematicFinished>(true);
    }
};

struct PlayerInCinematicTeleporter : DrovSystem {
    static constexpr float NEAR_ENOUGH = 0.001f;
    static constexpr auto Whom = AllOf<Players::Player, CinematicRef>();

    void Update(GameEntity& p_player) {
        // The saved places go in each update, also when the player stands at the origin already,
        // so that the jump there isn't taken for a movement.
        p_player.TryRemove<Transforms::LastPosition>();
        p_player.TryRemove<Transforms::LastRotation>();
        // A player who is near enough is left alone, so the position isn't written anew in each
        // update.
        if (p_player.Get<Position>().Value.Length() >= NEAR_ENOUGH) p_player.Replace<Position>({});
    }
};

struct CinematicFinishedGoToNext : DrovSystem {
    static constexpr auto Whom = AllOf<Cinematic, CinematicFinished, NextCinematicRef, CinematicPlayerInfos>();

    void Update(GameEntity& p_cinematic) {
        const CinematicPlayerInfos infos = p_cinematic.Get<CinematicPlayerInfos>();
        GameEntity* next = Game().Find<Indices::Id>(p_cinematic.Get<NextCinematicRef>().Id);
        GameEntity* player = Game().Find<Indices::Id>(infos.PlayerId);
        if (next && player) {
            // The successor inherits the place where the player stood before the first cinematic.
            // The player's present position is the origin and would be of no use. With these infos
            // the successor can also create the one after it.
            next->Replace(infos);
            player->Replace<CinematicRef>({next->Get<Id>().Value});
        } else {
            // If only the successor is missing, the player returns as after the last cinematic. If
            // the player is missing, PutPlayerBack does nothing.
            PutPlayerBack(Game(), infos);
        }
        p_cinematic.Set<Destroyed>(true);
    }
};

struct CinematicDestroyer : DrovSystem {
    // Leaving out those with a NextCinematicRef keeps this system from sending the player back in
    // the middle of a chain.
    static constexpr auto Whom = AllOf<CinematicFinished, CinematicPlayerInfos>().NoneOf<NextCinematicRef>();
    void Update(GameEntity& p_cinematic) {
        PutPlayerBack(Game(), p_cinematic.Get<CinematicPlayerInfos>());
        p_cinematic.Set<Destroyed>(true);
    }
};

struct CinematicPredictionFilter : DrovSystem {
    // Leaving out those that are Predicted already makes this happen once for each cinematic.
    static constexpr auto Whom = AllOf<Cinematic, PrivateToPlayer>().NoneOf<Networking::Snapshots::Predicted>();
    void Update(GameEntity& p_cinematic) {
        p_cinematic.Add<Networking::Snapshots::Predicted>({p_cinematic.Get<PrivateToPlayer>().PlayerId});
    }
};

}

SCHEDULED(Cinematics::StartCinematicRequestHandler)
SCHEDULED(Cinematics::NextCinematicCreator)
SCHEDULED(Cinematics::CinematicStopHandler)
SCHEDULED(Cinematics::CinematicWithoutTemplateFinisher)
SCHEDULED(Cinematics::PlayerInCinematicTeleporter)
SCHEDULED(Cinematics::CinematicFinishedGoToNext)
SCHEDULED(Cinematics::CinematicDestroyer)
SCHEDULED(Cinematics::CinematicPredictionFilter)
