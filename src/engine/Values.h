// Small values for components: references to assets, texts to translate, curves.
#pragma once
#include <cstdint>
#include <optional>
#include <string>

#include "engine/Fields.h"
#include "engine/MemoryPool.h"
#include "engine/Text.h"

namespace Drovix {

/// Names an asset of the content: its id, and perhaps a part of it. The kind says what must be found there.
template <class TKind>
struct AssetReferenceTo {
    Text Guid{};  ///< absent: refers to nothing
    std::string SubObjectName{};

    explicit operator bool() const { return Guid.has_value(); }
    /// "id" or "id[part]". Assets are loaded by this key, and it is sent on the wire.
    Text RuntimeKey() const {
        if (!Guid || SubObjectName.empty()) return Guid;
        return *Guid + "[" + SubObjectName + "]";
    }
    friend bool operator==(const AssetReferenceTo& p_left, const AssetReferenceTo& p_right) {
        return p_left.RuntimeKey() == p_right.RuntimeKey();
    }
};
using AssetReference = AssetReferenceTo<void>;                  ///< any asset
using ObjectReference = AssetReferenceTo<struct ObjectKind>;    ///< a tree of scene objects to clone
using SpriteReference = AssetReferenceTo<struct SpriteKind>;    ///< a picture inside a sprite atlas
using PictureReference = AssetReferenceTo<struct PictureKind>;  ///< a single picture

/// The name of an object, in the settings of a component. The component looks for that object below or near its own.
/// "." is its own object, and "Row/Price" is the Price of a Row. `inspect content` checks that there is one.
struct PartName : std::string {
    using std::string::string;
    PartName() = default;
    PartName(std::string p_name) : std::string(std::move(p_name)) {}
};

/// A term of the term table, shown in the player's language.
struct LocalizedString {
    Text Term{};
    bool IgnoreArabicFix = false;
    int32_t MaxRightToLeftLineLength = 0;
    bool ConvertRightToLeftNumbers = false;
    bool DontLocalizeParameters = false;
    friend bool operator==(const LocalizedString&, const LocalizedString&) = default;
};
FIELDS(LocalizedString, Term, IgnoreArabicFix, MaxRightToLeftLineLength, ConvertRightToLeftNumbers,
       DontLocalizeParameters)

/// The space that a position or a rotation is measured in.
enum class ESpace : int32_t { World, Self };
VALUES(ESpace, World, Self)

/// The physics layers that a query looks at: bit n for layer n.
struct LayerMask {
    int32_t Value = 0;
    constexpr bool Contains(int32_t p_layer) const { return (Value >> (p_layer & 31) & 1) != 0; }
    friend constexpr bool operator==(LayerMask, LayerMask) = default;
};
FIELDS(LayerMask, Value)

enum class ECurveWrap : int32_t { Default = 0, Once = 1, Loop = 2, PingPong = 4, ClampForever = 8 };
VALUES(ECurveWrap, Default, Once, Loop, PingPong, ClampForever)

/// A function of time through key frames. A component without one holds `std::optional<Curve>`.
struct Curve {
    struct KeyFrame {
        float Time = 0, Value = 0, InTangent = 0, OutTangent = 0;
        friend bool operator==(const KeyFrame&, const KeyFrame&) = default;
    };
    Engine::PooledVector<KeyFrame> Keys;  ///< players copy theirs whenever their speed changes
    ECurveWrap PostWrap = ECurveWrap::Default;
    ECurveWrap PreWrap = ECurveWrap::Default;

    float Evaluate(float p_time) const;
    friend bool operator==(const Curve&, const Curve&) = default;
};
FIELDS(Curve::KeyFrame, Time, Value, InTangent, OutTangent)
FIELDS(Curve, Keys, PostWrap, PreWrap)

}
