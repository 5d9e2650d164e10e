#include "core/views/Types.h"

#include "core/assets/SceneComponents.h"
#include "core/components/AssetComponents.h"
#include "core/types/TypeTable.h"
#include "core/views/ObjectView.h"
#include "core/views/ViewPrefabs.h"
#include "core/views/ViewScenes.h"

namespace Drovix {

/// A component that refers to a scene keeps it loaded.
template <class T>
static void ReleaseScene(const T& p_value, Contexts&, Entity&) {
    if (p_value.Operation) p_value.Operation->Release();
}

/// A mark that authors may leave on an object. It does nothing.
struct DestroyOnStart final : Engine::Component {};

void AddViewTypes(TypeTable& p_types) {
    Assets::AddSceneComponents<Views::EntityView, DestroyOnStart>();
    p_types.OnLeaving<Views::ViewPrefabInstance>(Views::ReleaseView);
    p_types.OnLeaving<Views::Scenes::ViewSceneInstance>(ReleaseScene);
    p_types.OnLeaving<Assets::SceneAssetRequest>(ReleaseScene);
}

}
