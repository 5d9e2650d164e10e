#pragma once
#include <memory>

namespace Drovix::Engine {

/// Where the graphics device keeps what it made of a mesh or a picture, for as long as that lives. A copy starts
/// without.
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
