// Types with one field of each kind, for the tests of what is derived from field lists.
#pragma once
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "core/math/Ranges.h"
#include "core/math/Times.h"
#include "engine/Set.h"
#include "engine/Values.h"

namespace Drovix::Railway {

// Any is 255, the largest value a uint8_t holds. It no longer fits MessagePack's one-byte
// integers, which end at 127, so it goes out as cc ff.
enum class EPaint : uint8_t { None, Red, Any = 255 };
VALUES(EPaint, None, Red, Any)

enum class EParts : int32_t { Head = 1, Arms = 2, Back = 8 };
// The values are single bits, so that parts can be combined: 9 is Head | Back, 1 + 8.
VALUES(EParts, Head, Arms, Back)

struct Wheel {
    float Radius = 0;
    int32_t Turns = 0;
};
FIELDS(Wheel, Radius, Turns)

struct Engine {
    // The default isn't empty, so a test can tell a name that was left alone from one that was
    // overwritten with nothing.
    std::string Name = "steam";
    int32_t Power = 0;
};
FIELDS(Engine, Name, Power)

struct Train {
    uint32_t Id = 0;
    Text Label{};
    EPaint Paint = EPaint::None;
    EParts Parts{};
    std::vector<Wheel> Wheels{};
    IntRange Weight{};
    std::optional<Engine> Drive{};
    Set<int32_t> Stops{};
    std::map<EPaint, SpriteReference> Pictures{};
    std::vector<uint8_t> Plan{};
    Vector3 Place{};
    std::optional<Curve> Smoke{};
    std::function<void()> OnWhistle{};
};
FIELDS(Train, Id, Label, Paint, Parts, Wheels, Weight, Drive, Stops, Pictures, Plan, Place, Smoke, OnWhistle)

inline Train FullTrain() {
    // The values are picked for their edge cases: 300 needs more than one byte, the label has a
    // letter outside ASCII plus quotes and a line break that JSON must escape, and 9 is a
    // combination that has no enumerator of its own. The second wheel and the second picture hold
    // defaults.
    return {.Id = 300,
            .Label = "Ännchen \"2\"\n",
            .Paint = EPaint::Any,
            .Parts = static_cast<EParts>(9),
            .Wheels = {{1.5f, -1}, {}},
            .Weight = {-5, 200},
            .Drive = Engine{"diesel", 7},
            .Stops = {4, 2},
            .Pictures = {{EPaint::Red, {"atlas", "train"}}, {EPaint::Any, {}}},
            .Plan = {1, 2},
            .Place = {0.5f, 0, -3},
            .Smoke = Curve{{{0, 1, 0, -1}}, ECurveWrap::Loop, ECurveWrap::Once},
            .OnWhistle = {}};
}

/// A type that sends only some of its fields, in another order.
struct Ticket {
    int32_t Seat = 0;
    int32_t Price = 0;
    int32_t Owner = 0;
};
// JSON follows this list, the wire the one below: Ticket{1, 2, 3} is sent as 92 03 01, an array of
// two with Owner and Seat, without Price.
FIELDS(Ticket, Seat, Price, Owner)
WIRE_FIELDS(Ticket, Owner, Seat)

WIRE_CLASS(Engine)

}
