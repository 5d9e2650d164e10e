#pragma once
#include <memory>

namespace Drovix::Engine {

/// The graphics device keeps its own copy of a mesh or a picture here, for as long as the original lives. When the
/// original is copied, the new one starts without.
struct DeviceCopy {
    DeviceCopy() = default;
    DeviceCopy(const DeviceCopy&) {}
    DeviceCopy& operator=(const DeviceCopy&) {
        Value.reset();
        return *this;
    }
    mutable std::shared_ptr<void> Value;
};

}
