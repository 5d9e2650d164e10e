#pragma once
#include <stdexcept>

namespace Drovix::Assets {

/// An authored file is missing or broken. The message names the file and the place in it.
struct ContentError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

}
