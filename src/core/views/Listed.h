// For the source files of views, and of other components of scene objects that content may name.
#pragma once
#include "core/assets/SceneComponents.h"
#include "core/views/ObjectView.h"

namespace Drovix::Views {

/// A row of app/views/ calls this function. `LISTED(T)` in the source file of the view defines it, so that the list
/// needs no header of any view. When that line is missing, the linker's error shows the name of this function, which
/// says what to do.
template <class T>
struct NeedsLISTED {
    static void InItsSourceFile();
};

}

/// Lets a row of app/views/ name a view. Stands at the end of its source file, outside of all namespaces:
/// LISTED(Transforms::PositionView)
#define LISTED(...)                                           \
    namespace Drovix {                                        \
    template <>                                               \
    void Views::NeedsLISTED<__VA_ARGS__>::InItsSourceFile() { \
        Assets::AddSceneComponents<__VA_ARGS__>();            \
    }                                                         \
    }
