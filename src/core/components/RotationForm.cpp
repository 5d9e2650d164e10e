// In snapshots a rotation is three angles in tenths of a degree: 3 to 9 bytes instead of 21.
#include "core/components/TransformComponents.h"
#include "core/types/Quantizers.h"

namespace Drovix::Transforms {

using Networking::Quantizers::Vector3MidPrecisionSerializer;

/// The largest angle, with ten steps for each degree.
static constexpr float MAX_VALUE = 3276.7f;

void WriteOwn(InSnapshot, MessagePackWriter& p_writer, const Rotation& p_value) {
    Vector3MidPrecisionSerializer::Serialize(p_writer, p_value.Value.EulerAngles(), MAX_VALUE);
}
void ReadOwn(InSnapshot, MessagePackReader& p_reader, Rotation& p_value) {
    p_value.Value = Quaternion::FromEuler(Vector3MidPrecisionSerializer::Deserialize(p_reader, MAX_VALUE));
}

}
