// Requests to move and turn entities, and the rotations that an entity may not have.
#include "data/body/TransformCommands.h"

#include <cmath>

#include "core/components/Components.h"
#include "core/math/Random.h"
#include "core/systems/Scheduled.h"
#include "core/views/DrovPhysics.h"
#include "data/ai/AIState.h"
#include "data/avatars/Animation.h"
#include "data/body/Physics.h"
#include "data/body/PlayerController.h"
#include "data/body/Players.h"
#include "data/body/Transforms.h"
#include "data/realm/Realms.h"
#include "data/replication/Snapshots.h"
#include "engine/Routine.h"
#include "gameplay/body/TransformsUtil.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::Transforms {

using namespace Avatars::Animation;
using Networking::Snapshots::Authority;

struct TranslateSystem : CommandHandler<Translate, {.NeedCommandTarget = true}> {
    void Handle(const Translate& p_translate, const Command& p_command) override {
        GameEntity& target = p_command.Target();
        if (!target.Has<Position>()) return;
        Vector3 way = p_translate.Value;
        if (p_translate.Space == ESpace::Self) {
            if (!target.Has<Rotation>()) return;
            const Vector3 angles = target.Get<Rotation>().Value.EulerAngles();
            way = Quaternion::FromEuler({0, angles.Y, angles.Z}) * way;
        }
        target.Replace<Position>({target.Get<Position>().Value + way});
    }
};

struct RotateSystem : CommandHandler<Rotate, {.NeedCommandTarget = true}> {
    void Handle(const Rotate& p_rotate, const Command& p_command) override {
        GameEntity& target = p_command.Target();
        if (!target.Has<Rotation>()) return;
        const Quaternion now = target.Get<Rotation>().Value;
        const Quaternion turned = p_rotate.Space == ESpace::World ? p_rotate.Value * now : now * p_rotate.Value;
        target.Replace<Rotation>({turned.Normalized()});
    }
};

/// A player stands upright: its pitch goes to its head, its roll is dropped.
struct PlayerRotationChecker : DrovSystem {
    static constexpr auto Whom = AllOf<Players::Player, Rotation, Authority>();

    void Update(GameEntity& p_player) {
        const Vector3 angles = p_player.Get<Rotation>().Value.EulerAngles();
        if (std::abs(angles.X) < 0.001f && std::abs(angles.Z) < 0.001f) return;
        GameEntity* head = Game().Find<Indices::PlayerHead>(p_player.Get<Id>().Value);
        if (head && head->Has<Rotation>()) {
            const float pitch = TransformsUtil::ClampAngle180(angles.X + head->Get<Rotation>().Value.EulerAngles().X);
            head->Replace<Rotation>({Quaternion::FromEuler({Clamp(pitch, -MAX_PITCH, MAX_PITCH), 0, 0})});
        }
        p_player.Replace<Rotation>({Quaternion::FromEuler({0, angles.Y, 0})});
    }
};

struct ForceWorldRotation : DrovSystem {
    static constexpr auto Whom = AllOf<FixedWorldRotation, Authority>();

    void Update(GameEntity& p_entity) {
        const GameEntity* parent = Game().Find<Indices::Id>(p_entity.GetOrDefault<Parent>().Id);
        const Quaternion wanted = parent && parent->Has<Rotation>()
                                      ? Quaternion::FromEuler({0, -parent->Get<Rotation>().Value.EulerAngles().Y, 0})
                                      : Quaternion::IDENTITY;
        p_entity.ReplaceIfDifferent<Rotation>({wanted});
    }
};

/// Takes no inputs, although the command can be sent, because a client must not choose its own place.
struct TeleportHandler : CommandHandler<Teleport, {.NeedCommandTarget = true, .AutoConvertInputToCommand = false}> {
    void Handle(const Teleport& p_teleport, const Command& p_command) override {
        GameEntity& target = p_command.Target();
        const bool isPlayer = target.Is<Players::Player>();
        TransformsUtil::SetTransform(target, p_teleport.Destination,
                                     isPlayer ? AsClientIsTold(p_teleport.Rotation) : p_teleport.Rotation);
        // There may be less room above the new place.
        if (target.Has<AvatarPose>() && target.Get<AvatarPose>().Current == EPose::Stand)
            target.Set<WantsToStand>(true);
        // Gravity begins to act now. Before, the player waited far below the world. A bot is left out, because its
        // agent moves it.
        if (isPlayer && !target.Is<AI::PlayerBot>() && !target.Has<Controls::PlayerControllerMovement>())
            target.Add<Controls::PlayerControllerMovement>({});
    }

private:
    /// Snapshots cut angles to tenths of a degree. From then on, client and server turn the player alike, so the
    /// difference would stay, and each shot would miss the middle of the screen by as much.
    static Quaternion AsClientIsTold(Quaternion p_rotation) {
        constexpr float ROUNDING_ERROR = 0.005f;  // without it, a tenth may be cut to the one below
        const Vector3 angles = p_rotation.EulerAngles();
        return Quaternion::FromEuler({angles.X, std::round(angles.Y * 10) / 10 + ROUNDING_ERROR, angles.Z});
    }
};

struct CheatTeleportHandler : CommandHandler<CheatTeleport, {.NeedCommandTarget = true}> {
    void Handle(const CheatTeleport& p_cheat, const Command& p_command) override {
        const GameEntity* realm = Game().UniqueEntity<Realms::CurrentRealm>();
        const Vector2 place = p_cheat.Destination;
        const auto* layers = Config().TryUnique<Physics::LayersConfigComponent>();
        if (!IsServer() || !realm || !layers) return;
        if (!std::isfinite(place.X) || !std::isfinite(place.Y)) return;

        const uint32_t player = p_command.Target().Get<Id>().Value;
        const FloatRange heights = realm->Get<Realms::Realm>().YRange;
        const Vector3 top{place.X, heights.Max, place.Y};
        const float depth = heights.Max - heights.Min;
        if (const auto hit = DrovPhysics(Role()).Raycast(top, -UP, depth, {layers->WalkableLayers})) {
            CreateCommand<Teleport>(Role(), {hit->Point}, player);
        } else if (Overlaps(CLIOptions::Target(), ETarget::Client)) {
            // First move the player above the tile, so that the tile is loaded.
            CreateCommand<Teleport>(Role(), {top}, player);
            TryAgainSoon(player, place);
        }
    }

private:
    void TryAgainSoon(uint32_t p_player, Vector2 p_place) {
        const auto again = [this, p_player, p_place] {
            const Vector2 offset{Random::Float(-1, 1), Random::Float(-1, 1)};
            if (Game().Find<Indices::Id>(p_player)) CreateCommand<CheatTeleport>(Role(), {p_place + offset}, p_player);
        };
        m_retries[p_player].Start(Engine::CallAfter(1, again));
    }

    std::map<uint32_t, Engine::RunningRoutine> m_retries;  // by player
};

}

SCHEDULED(Transforms::TranslateSystem)
SCHEDULED(Transforms::RotateSystem)
SCHEDULED(Transforms::PlayerRotationChecker)
SCHEDULED(Transforms::ForceWorldRotation)
SCHEDULED(Transforms::TeleportHandler)
SCHEDULED(Transforms::CheatTeleportHandler)
