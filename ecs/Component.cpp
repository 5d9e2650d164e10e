/*
 * Ends an instance through its type: first the value, then its place in the pool.
 */
#include "ecs/Component.h"

namespace Drovix::Detail {

void Destroy(ComponentInstance& p_instance) noexcept {
    const ComponentType& type = *p_instance.Type;
    type.Destroy(p_instance);
    type.Pool.Return(&p_instance);
}

}
