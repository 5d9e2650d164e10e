#pragma once
#include "engine/Fields.h"

namespace Drovix {

struct Speed {
    float MPS = 0;  ///< metres per second
};
FIELDS(Speed, MPS)

struct Acceleration {
    float MPS2 = 0;  ///< metres per second squared
};
FIELDS(Acceleration, MPS2)

}
