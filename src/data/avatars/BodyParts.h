#pragma once
#include <cstdint>

#include "engine/Fields.h"

namespace Drovix::Avatars {

/// The part of the body on which an item is worn. These are also the categories of the customization menu.
enum class EBodyPart : int32_t {
    Top = 0,
    Pants = 1,
    Shoes = 2,
    Hair = 3,
    Nose = 4,
    Eyebrows = 5,
    Glasses = 6,
    Deformation = 7,
    Head = 8,
    Eyes = 9,
    Piercing = 10,
    Lips = 11,
    Beard = 12,
    Skin = 13,
    None = 14
};
VALUES(EBodyPart, Top, Pants, Shoes, Hair, Nose, Eyebrows, Glasses, Deformation, Head, Eyes, Piercing, Lips, Beard,
       Skin, None)

/// The parts that an item covers: bit n for EBodyPart n. A deformation covers nothing.
enum class EBodyPartFlag : int32_t {
    None = 0,
    Top = 1,
    Pant = 2,
    Shoes = 4,
    Hair = 8,
    Nose = 16,
    EyeBrows = 32,
    Glasses = 64,
    Head = 256,
    Eyes = 512,
    Piercing = 1024,
    Lips = 2048,
    Beard = 4096,
    Skin = 8192
};
VALUES(EBodyPartFlag, None, Top, Pant, Shoes, Hair, Nose, EyeBrows, Glasses, Head, Eyes, Piercing, Lips, Beard, Skin)

struct ActiveFloat {
    bool Active = false;
    float Value = 0;
};
FIELDS(ActiveFloat, Active, Value)

/// How much of the skin an item hides, so that it doesn't show through the cloth.
struct BodyMask {
    ActiveFloat Arms;
    ActiveFloat Legs;
    ActiveFloat Feet;
    ActiveFloat Chest;
    ActiveFloat Hips;
};
FIELDS(BodyMask, Arms, Legs, Feet, Chest, Hips)

}

namespace Drovix {

/// The places of a body at which props can hang.
enum class EDummyType : int32_t {
    HAND_LEFT = 0,
    HAND_RIGHT = 1,
    BACK1 = 2,
    BACK2 = 3,
    HIP_LEFT = 4,
    HIP_RIGHT = 5,
    BELT1 = 6,
    BELT2 = 7,
    BELT3 = 8,
    NONE = 9
};
VALUES(EDummyType, HAND_LEFT, HAND_RIGHT, BACK1, BACK2, HIP_LEFT, HIP_RIGHT, BELT1, BELT2, BELT3, NONE)

}
