// For the source files of views, and of other components of scene objects that content may name.
#pragma once
#include "core/assets/SceneComponents.h"
#include "core/views/ObjectView.h"

namespace Drovix::Views {

/// What a row of app/views/ calls. It is compiled where the view is, so that the list needs no header.
template <class T>
void MakeKnown() {
    Assets::AddSceneComponents<T>();
}

}

/// Lets a row of app/views/ name a view. Stands at the end of its source file, outside of all namespaces:
/// LISTED(Transforms::PositionView)
#define LISTED(...)                                \
    namespace Drovix {                             \
    template void Views::MakeKnown<__VA_ARGS__>(); \
    }
