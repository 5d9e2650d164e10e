/*
 * Gathers the registration of asset types in one call, which has to run before content that names
 * these components is read.
 */
#include "core/assets/Types.h"

#include "core/assets/Config.h"
#include "core/assets/SceneComponents.h"
#include "core/types/TypeTable.h"
#include "engine/art/Terrain.h"
#include "engine/navigation/NavMesh.h"
#include "engine/physics/CharacterController.h"
#include "engine/physics/Collider.h"
#include "engine/physics/RigidBody.h"
#include "engine/sound/AudioListener.h"
#include "engine/video/VideoPlayer.h"

namespace Drovix {

void AddAssetTypes(TypeTable& p_types) {
    using namespace Engine;
    p_types.Add<Configs::ConfigCollection>();
    Assets::AddSceneComponents<AudioListener, PathfinderHost, VideoPlayer>();
    // Takes the table because it also adds a type that is not a component, as ConfigCollection is
    // above.
    AddRenderTypes(p_types);
    AddInterfaceTypes();
    Assets::AddSceneComponents<BoxCollider, CapsuleCollider, CharacterController, MeshCollider, RigidBody,
                               SphereCollider, Terrain>();
}

}
