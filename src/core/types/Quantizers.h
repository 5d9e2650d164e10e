// Numbers that are sent as a count of steps, because they are sent all the time.
#pragma once
#include <limits>

#include "core/types/MessagePack.h"
#include "engine/Math.h"

namespace Drovix::Networking::Quantizers {

/// Divides the range from -p_maxValue to p_maxValue into the steps of a TSteps. Values outside are clamped, with a
/// warning. Every computation uses single precision, because all peers must get the same number.
template <std::signed_integral TSteps>
struct FloatSerializer {
    static constexpr float SCALE = std::numeric_limits<TSteps>::max();

    static void Serialize(MessagePackWriter& p_writer, float p_value, float p_maxValue);
    static float Deserialize(MessagePackReader& p_reader, float p_maxValue) {
        return ValueOf(p_reader.Int<TSteps>(), p_maxValue);
    }
    /// The value that the other side will read. Use it to predict what that side does with it.
    static float AsRead(float p_value, float p_maxValue) { return ValueOf(StepsOf(p_value, p_maxValue), p_maxValue); }

private:
    static TSteps StepsOf(float p_value, float p_maxValue);
    static float ValueOf(TSteps p_steps, float p_maxValue) { return static_cast<float>(p_steps) / SCALE * p_maxValue; }
};
using FloatLowPrecisionSerializer = FloatSerializer<int8_t>;
using FloatMidPrecisionSerializer = FloatSerializer<int16_t>;

template <class TFloatSerializer>
struct Vector2Serializer {
    static void Serialize(MessagePackWriter& p_writer, Vector2 p_value, float p_maxValue) {
        TFloatSerializer::Serialize(p_writer, p_value.X, p_maxValue);
        TFloatSerializer::Serialize(p_writer, p_value.Y, p_maxValue);
    }
    static Vector2 Deserialize(MessagePackReader& p_reader, float p_maxValue) {
        const float x = TFloatSerializer::Deserialize(p_reader, p_maxValue);
        return {x, TFloatSerializer::Deserialize(p_reader, p_maxValue)};
    }
    static Vector2 AsRead(Vector2 p_value, float p_maxValue) {
        return {TFloatSerializer::AsRead(p_value.X, p_maxValue), TFloatSerializer::AsRead(p_value.Y, p_maxValue)};
    }
};
using Vector2LowPrecisionSerializer = Vector2Serializer<FloatLowPrecisionSerializer>;
using Vector2MidPrecisionSerializer = Vector2Serializer<FloatMidPrecisionSerializer>;

struct Vector3MidPrecisionSerializer {
    static void Serialize(MessagePackWriter& p_writer, Vector3 p_value, float p_maxValue) {
        Vector2MidPrecisionSerializer::Serialize(p_writer, {p_value.X, p_value.Y}, p_maxValue);
        FloatMidPrecisionSerializer::Serialize(p_writer, p_value.Z, p_maxValue);
    }
    static Vector3 Deserialize(MessagePackReader& p_reader, float p_maxValue) {
        const Vector2 xy = Vector2MidPrecisionSerializer::Deserialize(p_reader, p_maxValue);
        return {xy.X, xy.Y, FloatMidPrecisionSerializer::Deserialize(p_reader, p_maxValue)};
    }
};

}
