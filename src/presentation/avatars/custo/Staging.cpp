// While a player changes its look, the client has a special camera and a special light for it.
#include <algorithm>

#include "core/assets/AssetsExtensions.h"
#include "core/components/Components.h"
#include "core/components/TransformComponents.h"
#include "core/systems/Scheduled.h"
#include "data/avatars/AvatarCustomization.h"
#include "data/body/Cameras.h"
#include "data/body/Players.h"
#include "data/cinematics/Lighting.h"
#include "gameplay/avatars/CustoUtil.h"

namespace Drovix::Avatars::Custo {

using namespace UI;
using Players::LocalPlayer;
using Rendering::CachedSun;
using Rendering::CopyLightingComponents;
using Rendering::Sun;
using Transforms::Position;

// While the local player is in the customization, these systems ask for its camera, place that
// camera in front of the player and put a special light on the sun. The camera request is made
// anew in each update, because RequestCameraActivator uses requests up. For the light, the manager
// marks the sun with CopyCustoLighting and has its present light copied to the cached sun. Once
// that copy request is gone, the setter lays the light of the CustoLighting entity over the sun.
struct CustoCameraActivator : DrovSystem {
    static constexpr auto Whom = AllOf<LocalPlayer, InAvatarCustomization>();
    void Update(GameEntity&) {
        Game().CreateEntity().Add<Cameras::CurrentCameraTypeRequest>({Cameras::ECameraType::Custo});
    }
};

struct CustoCameraStagingSetter : DrovSystem {
    static constexpr float DISTANCE = 3;
    static constexpr auto Whom = AllOf<LocalPlayer, InAvatarCustomization, Position>();

    // StagingFor reads the config without checking that it exists.
    bool IsReady() { return Config().HasUnique<CustoMenuConfigComponent>(); }
    void Update(GameEntity& p_player) {
        GameEntity* camera = Game().UniqueEntity<Cameras::CustoCamera>();
        const std::optional<Vector3> front = StageFront(Game());
        if (!camera || !camera->Has<Cameras::Camera>() || !front) return;
        const CustoCategoryStaging& staging = StagingFor(*camera);
        // Example: with the player at (0, 0, 0), a height offset of 1.5, UP as (0, 1, 0) and a
        // front of (0, 0, 1), the camera stands at (0, 1.5, 3). It then looks along (0, 0, -1),
        // back at the player.
        camera->Replace<Position>({p_player.Get<Position>().Value + UP * staging.HeightOffset + *front * DISTANCE});
        camera->Replace<Transforms::Rotation>({Quaternion::LookRotation(-*front)});
        camera->Change<Cameras::Camera>([&](auto& p_camera) { p_camera.FoV = staging.FieldOfView; });
    }

private:
    const CustoCategoryStaging& StagingFor(const GameEntity& p_camera) const {
        const auto& config = Config().Unique<CustoMenuConfigComponent>();
        const UIEntity* menu = UI().UniqueEntity<AvatarCustoMenu>();
        // A category has its own staging only while the camera is zoomed. The first entry that
        // lists the category wins. Without zoom, menu, category or matching entry, the whole body
        // is shown.
        if (p_camera.Is<CustoCameraZoomed>() && menu && menu->Has<CustoCategory>())
            for (const CustoCategoryStaging& staging : config.Staging)
                if (std::ranges::count(staging.Categories, menu->Get<CustoCategory>().Category) > 0) return staging;
        return config.FullBodyStaging;
    }
};

struct CustoLightingCreator : DrovSystem {
    void Initialize() {
        // Runs once. If the config is not there at that moment, no CustoLighting is made here, and
        // CustoLightingSetter waits for one.
        if (const auto* config = Config().TryUnique<CustoMenuConfigComponent>())
            AddEntityTemplateInstance(Game().CreateEntity(), config->LightingTemplate).Set<CustoLighting>(true);
    }
};

/// After the customization, the light of the hub or of the match controls the sun again without any help.
struct CopyCustoLightingManager : DrovSystem {
    static constexpr auto Whom = AllOf<Sun>();

    // Update uses the entity of the cached sun without a check, so it must exist by then.
    bool IsReady() { return Game().Is<CachedSun>() && StageFront(Game()); }
    void Update(GameEntity& p_sun) {
        const GameEntity* player = LocalPlayerOf(Game());
        const bool isInMode = player && player->Is<InAvatarCustomization>();
        // The mark on the sun remembers the last state, so the code below runs only on entering or
        // leaving. Repeating the copy during the customization would overwrite the cached light
        // with the special one.
        if (isInMode == p_sun.Has<CopyCustoLighting>()) return;
        if (!isInMode) return p_sun.Remove<CopyCustoLighting>();
        // The light is saved before it is replaced: CustoLightingSetter skips a sun that still has
        // CopyLightingComponents.
        p_sun.Replace<CopyLightingComponents>({Game().UniqueEntity<CachedSun>()->Get<Id>().Value});
        p_sun.Add<CopyCustoLighting>({false});
    }
};

/// Writes the light again in every tick, on top of the light of the place. That light stays active, because it sets the
/// sky, also when the customization has begun in another place or in a cinematic.
struct CustoLightingSetter : DrovSystem {
    static constexpr auto Whom = AllOf<Sun, CopyCustoLighting>().NoneOf<CopyLightingComponents>();

    bool IsReady() { return Game().Is<CustoLighting>(); }
    void Update(GameEntity& p_sun) {
        Game().UniqueEntity<CustoLighting>()->Replace<CopyLightingComponents>({p_sun.Get<Id>().Value});
        // Applied starts as false and changes once, after the first request for the special light.
        // The check avoids replacing the component in every tick.
        if (!p_sun.Get<CopyCustoLighting>().Applied) p_sun.Replace<CopyCustoLighting>({true});
    }
};

}

SCHEDULED(Avatars::Custo::CustoCameraActivator)
SCHEDULED(Avatars::Custo::CustoCameraStagingSetter)
SCHEDULED(Avatars::Custo::CustoLightingCreator)
SCHEDULED(Avatars::Custo::CopyCustoLightingManager)
SCHEDULED(Avatars::Custo::CustoLightingSetter)
