// The views that content may name: one list a topic in views/, which CMake joins into AllViews.inc.
//
//     VIEW(namespace, name)    its source file says LISTED(namespace::name)
#include "app/Types.h"
#include "core/views/Listed.h"

#define VIEW(NAMESPACE, NAME) \
    namespace NAMESPACE {     \
    struct NAME;              \
    }
#include "AllViews.inc"
#undef VIEW

namespace Drovix {

void AddViews() {
#define VIEW(NAMESPACE, NAME) Views::NeedsLISTED<NAMESPACE::NAME>::InItsSourceFile();
#include "AllViews.inc"
#undef VIEW
}

/// A name such as "Canvas", or "UI3D.Canvas" if another type has the same name.
static std::string ContentNameOf(const std::string& p_namespace, const std::string& p_name) {
    const std::string longer = p_namespace.substr(p_namespace.rfind(':') + 1) + "." + p_name;
    return Engine::ComponentTypes::Find(longer) ? longer : p_name;
}

std::vector<std::string> ViewNames() {
    return {
#define VIEW(NAMESPACE, NAME) ContentNameOf(#NAMESPACE, #NAME),
#include "AllViews.inc"
    };
}

}
