// The client has one camera of each type. To use another camera than the first-person one, a system asks for it in
// every tick.
#include "data/body/Cameras.h"

#include <algorithm>

#include "core/assets/AssetsExtensions.h"
#include "core/components/Components.h"
#include "core/components/ViewComponents.h"
#include "core/systems/Scheduled.h"
#include "data/body/CameraConfigs.h"
#include "data/body/Following.h"
#include "data/body/Players.h"
#include "data/combat/Holdables.h"
#include "data/ui/Overlays.h"

namespace Drovix::Cameras {

/// Waits for the loading screen, so that players don't see how the world is built.
struct CameraSpawner final : DelayedInitSystem {
    bool IsReady() override {
        // The screen must have its view too, not only its entity. Until then nothing would hide
        // the world.
        const UIEntity* screen = UI().UniqueEntity<UI::LoadingScreen>();
        return Config().HasUnique<CameraConfigComponent>() && Config().HasUnique<FPSCameraConfigComponent>() &&
               screen && screen->Has<Views::ViewPrefabInstance>();
    }

    void Setup() override {
        for (const AssetReference& camera : Config().Unique<CameraConfigComponent>().CameraTemplate)
            AddEntityTemplateInstance(Game().CreateEntity(), camera);
        // Gives CameraActivator a camera type to compare with before the first request comes.
        Game().ReplaceUnique<CurrentCamera>({ECameraType::Fps});
    }
};

struct RequestCameraActivator : DrovSystem {
    // A request that has been counted is marked as destroyed and leaves the group, so it doesn't
    // count again while its entity still exists.
    void Initialize() { m_requests = Game().GetGroup(AllOf<CurrentCameraTypeRequest>().NoneOf<Destroyed>()); }

    void Execute() {
        // Without requests, nothing is set before the camera config is there.
        if (m_requests.empty() && !Config().HasUnique<CameraConfigComponent>()) return;
        ECameraType wanted = ECameraType::Fps;
        for (GameEntity& request : m_requests) {
            // The highest value of ECameraType wins, so the order of the enum is the priority of
            // the cameras, and a new order changes which request wins. Without a request the
            // result is Fps.
            wanted = std::max(wanted, request.Get<CurrentCameraTypeRequest>().Value);
            // Each request counts once. When a system stops asking, the next run falls back to the
            // first-person camera without any signal to end the other one.
            request.Set<Destroyed>(true);
        }
        Game().ReplaceUniqueIfDifferent<CurrentCamera>({wanted});
    }

private:
    GroupOf<In::Game> m_requests;
};

struct CameraActivator : DrovSystem {
    static constexpr auto Whom = AllOf<Camera, CameraType>();
    void Update(GameEntity& p_camera) {
        const auto* current = Game().TryUnique<CurrentCamera>();
        // The same call adds the mark to the wanted camera and takes it from the others, and
        // CameraView reacts to both. Without a CurrentCamera, no camera is active.
        p_camera.Set<ActiveCamera>(current && current->Value == p_camera.Get<CameraType>().Value);
    }
};

struct CameraFlagSetter : DrovSystem {
    // A camera leaves this group as soon as it has one of the four flags, so a later change of its
    // type would not change the flag. A camera of another type gets no flag and stays in the
    // group.
    static constexpr auto Whom = AllOf<CameraType>().NoneOf<FPSCamera, CinematicCamera, CustoCamera, EmoteCamera>();
    void Update(GameEntity& p_camera) {
        const ECameraType type = p_camera.Get<CameraType>().Value;
        p_camera.Set<FPSCamera>(type == ECameraType::Fps);
        p_camera.Set<CinematicCamera>(type == ECameraType::Cinematic);
        p_camera.Set<CustoCamera>(type == ECameraType::Custo);
        p_camera.Set<EmoteCamera>(type == ECameraType::Emote);
    }
};

/// Puts the first-person camera to the local player's eyes, or to the lens of the photo camera in its hands.
struct FPSCameraFollow : DrovSystem {
    static constexpr auto Whom = AllOf<FPSCamera, Transforms::FollowPosition>();

    void Update(GameEntity& p_camera) {
        const GameEntity* player = LocalPlayerOf(Game());
        const GameEntity* head = player ? Game().Find<Indices::PlayerHead>(player->Get<Id>().Value) : nullptr;
        // Without a player or a head, the camera keeps the target that it followed last.
        if (!head) return;
        const uint32_t id = head->Get<Id>().Value;
        // By default the camera sits exactly on the head, with no offset and no turn of its own.
        Transforms::FollowPosition position{id, {}, ESpace::Self};
        Transforms::FollowRotation rotation{id, Quaternion::IDENTITY, ESpace::Self};

        const GameEntity* held = Game().Find<Indices::HoldableOwner>(player->Get<Id>().Value);
        const auto* lens = held ? held->TryGet<Holdables::Polaroid>() : nullptr;
        // Also with a photo camera in hand, the target stays the head and not the held object.
        // Only the offsets and their spaces change: those of the front lens if it is held in
        // reverse, otherwise those of the rear lens.
        if (lens && held->Is<Holdables::PolaroidInReverse>()) {
            position = {id, lens->FrontCamPositionOffset, lens->FrontCamPositionOffsetSpace};
            rotation = {id, lens->FrontCamRotationOffset, lens->FrontCamRotationOffsetSpace};
        } else if (lens) {
            position = {id, lens->RearCamPositionOffset, lens->RearCamPositionOffsetSpace};
            rotation = {id, lens->RearCamRotationOffset, lens->RearCamRotationOffsetSpace};
        }
        // This runs in every update, but the components are only replaced when the head, the held
        // object or its direction gives other values.
        p_camera.ReplaceIfDifferent(position);
        p_camera.ReplaceIfDifferent(rotation);
    }
};

}

SCHEDULED(Cameras::CameraSpawner)
SCHEDULED(Cameras::RequestCameraActivator)
SCHEDULED(Cameras::CameraActivator)
SCHEDULED(Cameras::CameraFlagSetter)
SCHEDULED(Cameras::FPSCameraFollow)
