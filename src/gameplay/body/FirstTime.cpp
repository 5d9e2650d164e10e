// A new player waits at the origin, hidden from the others, until it has everything that it needs to join them.
#include "backend/users/UserDBUtil.h"
#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/components/TransformComponents.h"
#include "core/systems/Scheduled.h"
#include "data/avatars/AvatarCustomization.h"
#include "data/avatars/Avatars.h"
#include "data/body/Players.h"
#include "data/cinematics/Cinematics.h"
#include "data/world/Moderation.h"
#include "data/world/Users.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::Players {

using Avatars::Custo::InAvatarCustomization;
using Cinematics::CinematicRef;
using Networking::Snapshots::Authority;
using Users::UserRef;

namespace {

// Looks up the records of user and avatar anew at each call and stores nothing, so the systems
// built on it see a record as soon as it has arrived.
class AFirstTimeSystem : public DrovSystem {
protected:
    /// The record of the player's user. Null until the backend has sent it.
    const Backend::UserAPI::V1::User* UserOf(const GameEntity& p_player) const {
        return p_player.Has<UserRef>() ? DB::UserDBUtil::Find(DB(), View(p_player.Get<UserRef>().UserID)) : nullptr;
    }
    // False both for an empty name and while the record is loading. Where the difference matters,
    // as in FTUeCinematicStarter, UserOf must be tested as well.
    bool HasName(const GameEntity& p_player) const {
        return UserOf(p_player) && !UserOf(p_player)->DisplayName.empty();
    }

    /// The record of the player's avatar. Null until the backend has sent it.
    const Backend::AvatarAPI::V1::Avatar* AvatarOf(const GameEntity& p_player) const {
        // The id, the entity in the database or the avatar on it can be missing. Each case ends in
        // null.
        const auto* id = p_player.TryGet<Avatars::AvatarId>();
        const DBEntity* record = id ? DB().Find<Indices::DBId>(View(id->DBId)) : nullptr;
        return record ? record->TryGet<Backend::AvatarAPI::V1::Avatar>() : nullptr;
    }
    bool HasAvatar(const GameEntity& p_player) const {
        return AvatarOf(p_player) && !AvatarOf(p_player)->Customizations.empty();
    }

    /// The opening cinematic; empty when none is configured.
    Text OpeningCinematic() const {
        return Config().UniqueOrDefault<Cinematics::CinematicConfigComponent>().FtueCinematic.RuntimeKey();
    }

    // Does nothing for a player without a cinematic, so callers needn't check first.
    void StopCinematic(const GameEntity& p_player) const {
        if (const auto* cinematic = p_player.TryGet<CinematicRef>())
            CreateCommand<Cinematics::Inputs::CinematicStop>(Role(), {cinematic->Id, true}, p_player.Get<Id>().Value);
    }
};

}

/// A player whose name was deleted by a moderator is no new player.
struct PlayerInFTUeTagger : AFirstTimeSystem {
    // Players who have InFTUe are left out, because tagging them again would throw them back to
    // their first step.
    static constexpr auto Whom =
        AllOf<Player, Avatars::AvatarId, UserRef, Authority>().NoneOf<InFTUe, Moderation::NameChangeRequired>();
    void Update(GameEntity& p_player) {
        const auto* avatar = AvatarOf(p_player);
        // An avatar that hasn't loaded must not be taken for a missing one, or a known player
        // would be sent to create it again. The player stays untagged and is looked at again
        // later.
        if (!avatar) return;
        const bool hasAvatar = !avatar->Customizations.empty();
        const auto* user = UserOf(p_player);
        // With an avatar, a player counts as new only if its user record is there and has an empty
        // name. While that record is loading, the decision waits. Without an avatar, the name
        // doesn't matter.
        if (hasAvatar && (!user || !user->DisplayName.empty())) return;
        p_player.Add<InFTUe>({hasAvatar ? EFTUeStep::Cinematic : EFTUeStep::AvatarCreation, false});
        // The default position is the origin. A cinematic that still runs is stopped as well,
        // because the opener and the starter below pass over players who have a CinematicRef.
        p_player.Replace<Transforms::Position>({});
        StopCinematic(p_player);
    }
};

struct PlayerInFTUeStepUpdater : AFirstTimeSystem {
    static constexpr auto Whom = AllOf<Player, InFTUe, Authority>();

    void Update(GameEntity& p_player) {
        const auto [step, hasStarted] = p_player.Get<InFTUe>();
        // A cinematic counts as over when the step has started and no CinematicRef is left. A new
        // step begins with the flag at false, which tells FTUeCinematicStarter to start it. An
        // unchanged step isn't written again.
        if (const EFTUeStep next = After(p_player, step, hasStarted && !p_player.Has<CinematicRef>()); next != step)
            p_player.Replace<InFTUe>({next, false});
    }

private:
    // Goes at most one step further per call, even if the conditions of the next step are met too.
    EFTUeStep After(const GameEntity& p_player, EFTUeStep p_step, bool p_isCinematicOver) const {
        using enum EFTUeStep;
        if (p_step == Intro && p_isCinematicOver) return AvatarCreation;
        // A saved avatar isn't enough: the player stays in this step until the customization is
        // closed.
        if (p_step == AvatarCreation && HasAvatar(p_player) && !p_player.Is<InAvatarCustomization>()) return Cinematic;
        // If the cinematic ends and the name is still missing, the step stays at Cinematic with
        // its flag set. This is the state in which FTUeCinematicStarter asks for a name.
        if (p_step == Cinematic && p_isCinematicOver && HasName(p_player)) return None;
        return p_step;
    }
};

// Ends the first time once PlayerInFTUeStepUpdater has reached None. The tagger then sees the
// player again but passes over it, because avatar and name exist by now.
struct PlayerInFTUeRemover : AFirstTimeSystem {
    static constexpr auto Whom = AllOf<InFTUe, Authority>();
    void Update(GameEntity& p_player) {
        if (p_player.Get<InFTUe>().Step != EFTUeStep::None) return;
        StopCinematic(p_player);
        p_player.Remove<InFTUe>();
    }
};

// Doesn't ask for Authority, unlike the systems around it. Once the avatar exists, it no longer
// sets the flag, so that the customization can close and the step can move on.
struct FTUeCustomizationOpener : AFirstTimeSystem {
    static constexpr auto Whom = AllOf<Player, InFTUe>().NoneOf<CinematicRef>();
    void Update(GameEntity& p_player) {
        if (p_player.Get<InFTUe>().Step == EFTUeStep::AvatarCreation && !HasAvatar(p_player))
            p_player.Set<InAvatarCustomization>(true);
    }
};

struct FTUeCinematicStarter : AFirstTimeSystem {
    static constexpr auto Whom = AllOf<InFTUe, Authority>().NoneOf<CinematicRef>();
    void Update(GameEntity& p_player) {
        const auto [step, hasStarted] = p_player.Get<InFTUe>();
        const Text cinematic = OpeningCinematic();
        // There was no cinematic, or it has ended without asking for the name. The flag is set in each tick, because a
        // player who comes back on another server has lost it.
        if (step == EFTUeStep::Cinematic && hasStarted && UserOf(p_player) && !HasName(p_player))
            p_player.Set<Moderation::NameChangeRequired>(true);
        // Without this return, the cinematic would be requested again in later ticks.
        if (hasStarted) return;
        if (step == EFTUeStep::Cinematic && !IsEmpty(cinematic))
            CreateCommand<Cinematics::Inputs::StartCinematicRequest>(Role(), {cinematic}, p_player.Get<Id>().Value);
        // The flag is set even if no cinematic was requested. PlayerInFTUeStepUpdater then takes
        // the cinematic for finished, and a game without an opening cinematic doesn't leave the
        // player stuck in this step.
        p_player.Replace<InFTUe>({step, true});
    }
};

}

namespace Drovix::Moderation {

// Removes the demand once the name has arrived, whether FTUeCinematicStarter or something else
// made it. While the user record is loading, HasName is false and the demand stays.
struct NameChangeRequiredRemover : Players::AFirstTimeSystem {
    static constexpr auto Whom = AllOf<Users::UserRef, NameChangeRequired>();
    void Update(GameEntity& p_player) {
        if (HasName(p_player)) p_player.Set<NameChangeRequired>(false);
    }
};

}

SCHEDULED(Players::PlayerInFTUeTagger)
SCHEDULED(Players::PlayerInFTUeStepUpdater)
SCHEDULED(Players::PlayerInFTUeRemover)
SCHEDULED(Players::FTUeCustomizationOpener)
SCHEDULED(Players::FTUeCinematicStarter)
SCHEDULED(Moderation::NameChangeRequiredRemover)
