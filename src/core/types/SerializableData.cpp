/*
 * Wraps a value for inputs as an array of its data key and its body, or as nil, and finds the type
 * again by that key when reading.
 */
#include "core/types/SerializableData.h"

namespace Drovix::Networking {

void ISerializableDataFormatter::Serialize(const TypeTable& p_types, MessagePackWriter& p_writer,
                                           const AnyComponent& p_value) {
    const TypeRecord* type = p_types.TypeOf(p_value);
    if (!type || type->Key == NO_DATA_KEY || !type->Travels()) return p_writer.Nil();
    p_writer.ArrayHeader(2);
    p_writer.FixedInt32(type->Key);
    type->Write<EForm::Input>(p_writer, p_value);
}

AnyComponent ISerializableDataFormatter::Deserialize(const TypeTable& p_types, MessagePackReader& p_reader) {
    if (p_reader.TryNil()) return {};
    if (p_reader.ArrayHeader() != 2)
        p_reader.Fail("Invalid Union data was detected. Type:global::Drovix.Networking.ISerializableData");
    const auto key = p_reader.Int<int32_t>();
    // The range is checked before the cast to 16 bits, which would turn 65537 into the key 1. A
    // number outside it becomes NO_DATA_KEY.
    const bool isKey = key >= 0 && key < NO_DATA_KEY;
    return SerializableDataFormatter::Deserialize<EForm::Input>(p_types, p_reader,
                                                                isKey ? static_cast<uint16_t>(key) : NO_DATA_KEY);
}

}
