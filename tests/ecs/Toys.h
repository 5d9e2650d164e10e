// A small context of its own for the tests of the entity framework.
#pragma once
#include <array>
#include <functional>
#include <string>

#include "ecs/ContextOf.h"
#include "engine/Fields.h"

namespace Drovix {

namespace In {
// Declared without a body because it is just a tag: it selects the context in templates such as
// EntityOf and NUMBER.
struct Toys;
}

namespace Toys {

struct Name {
    std::string Value;
};
FIELDS(Name, Value)

struct Size {
    int Value = 0;
};
FIELDS(Size, Value)

struct Painted {};
FIELDS(Painted)

struct Broken {};
FIELDS(Broken)

struct Owner {
    uint32_t Id = 0;
};
FIELDS(Owner, Id)

inline constexpr std::array<std::string_view, 5> NAMES = {"Name", "Size", "Painted", "Broken", "Owner"};
// The order must match NAMES and the numbers below, since a component is known by its position:
// Owner is entry 4 in both arrays and has number 4.
inline constexpr std::array<std::string_view, 5> CLASSES = {"Toys.Name", "Toys.Size", "Toys.Painted", "Toys.Broken",
                                                            "Toys.Owner"};
}

template <>
inline constexpr ComponentNumber NUMBER<In::Toys, Toys::Name> = 0;
template <>
inline constexpr ComponentNumber NUMBER<In::Toys, Toys::Size> = 1;
template <>
inline constexpr ComponentNumber NUMBER<In::Toys, Toys::Painted> = 2;
template <>
inline constexpr ComponentNumber NUMBER<In::Toys, Toys::Broken> = 3;
template <>
inline constexpr ComponentNumber NUMBER<In::Toys, Toys::Owner> = 4;

using Toy = EntityOf<In::Toys>;

struct ToyBox : ContextOf<In::Toys> {
    ToyBox() : ContextOf({"Toys", Toys::NAMES, Toys::CLASSES}) {}

    // The entity is created before it is named. If adding the name throws, the caller gets no
    // reference, but the entity stays in the box.
    Toy& Make(std::string p_name) {
        Toy& toy = CreateEntity();
        toy.Add<Toys::Name>({std::move(p_name)});
        return toy;
    }
};

/// The text of the `EntityError` that the call throws.
inline std::string MessageOf(const std::function<void()>& p_call) {
    // Other exceptions pass through to the test, so they can't be taken for an expected refusal.
    try {
        p_call();
    } catch (const EntityError& error) {
        return error.what();
    }
    return "no error";
}

}
