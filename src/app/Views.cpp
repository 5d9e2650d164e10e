// The views that content may name: one list a topic in views/, which CMake joins into AllViews.inc.
//
//     VIEW(namespace, name)    its source file says LISTED(namespace::name)
#include "app/Types.h"

#define VIEW(NAMESPACE, NAME) \
    namespace NAMESPACE {     \
    struct NAME;              \
    }
#include "AllViews.inc"
#undef VIEW

namespace Drovix {

namespace Views {
template <class T>
void MakeKnown();
}

void AddViews() {
#define VIEW(NAMESPACE, NAME) Views::MakeKnown<NAMESPACE::NAME>();
#include "AllViews.inc"
}

}
