// Networked values whose type only a data key tells.
#pragma once
#include "core/types/TypeTable.h"

namespace Drovix::Networking {

/// Writes and reads the body of a value whose key stands somewhere before it.
struct SerializableDataFormatter {
    /// An empty value is written as nil; for a key without a type nothing is written. The value must be of the key's
    /// type.
    template <EForm FORM>
    static void Serialize(const TypeTable& p_types, MessagePackWriter& p_writer, uint16_t p_key,
                          const AnyComponent& p_value) {
        if (!p_value) return p_writer.Nil();
        if (const TypeRecord* type = p_types.FindKey(p_key)) type->Write<FORM>(p_writer, p_value);
    }
    /// Returns an empty value for nil, when the reader failed, and for a key without a type, whose body is skipped.
    template <EForm FORM>
    static AnyComponent Deserialize(const TypeTable& p_types, MessagePackReader& p_reader, uint16_t p_key) {
        if (p_reader.TryNil()) return {};
        if (const TypeRecord* type = p_types.FindKey(p_key)) return type->Read<FORM>(p_reader);
        p_reader.Skip();
        return {};
    }
};

/// The same with the key included, as inputs have it: an array of the key and the body.
struct ISerializableDataFormatter {
    /// A value that has no key, or that doesn't travel, is written as nil.
    static void Serialize(const TypeTable& p_types, MessagePackWriter& p_writer, const AnyComponent& p_value);
    static AnyComponent Deserialize(const TypeTable& p_types, MessagePackReader& p_reader);
};

}
