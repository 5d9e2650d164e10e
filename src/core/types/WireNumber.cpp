/*
 * Condenses the field lists of the types that travel into one 64-bit number, and ranks another
 * build's number against it. Each type is hashed by itself; the hashes are added up while the
 * fields are counted. The result is computed once, from the type table as it stands at the first
 * call.
 */
#include "core/types/WireNumber.h"

#include <string_view>

#include "core/types/TypeTable.h"

namespace Drovix {

namespace {

class Sum {
public:
    void Add(const TypeRecord& p_type) {
        Start(p_type.Class);
        Mix(p_type.Key);
        for (const TypeMembers::Field& field : p_type.Info.Members().WireFields) {
            ++m_members;
            Mix(field.Name);
            Mix(*field.Type);
        }
        m_total += m_hash;
    }
    // The count fills the upper half, so it outweighs the hash in a comparison: 3 members and a
    // total of 5 give 3 * 2^32 + 5.
    uint64_t Result() const { return uint64_t{m_members} << 32 | m_total; }

private:
    // FNV-1a. The sum of all types doesn't depend on their order, which says nothing about the wire.
    void Start(std::string_view p_class) {
        m_hash = 2166136261;
        Mix(p_class);
    }
    void MixByte(uint8_t p_byte) { m_hash = (m_hash ^ p_byte) * 16777619; }
    void Mix(std::string_view p_text) {
        for (const char letter : p_text) MixByte(static_cast<uint8_t>(letter));
        // The zero ends the text; otherwise "ab", "c" would hash like "a", "bc".
        MixByte(0);
    }
    void Mix(uint32_t p_number) {
        for (int shift = 0; shift < 32; shift += 8) MixByte(static_cast<uint8_t>(p_number >> shift));
    }
    void Mix(const TypeInfo& p_type) {
        Mix(static_cast<uint32_t>(p_type.Kind));
        // The size of a text or a list is not the same on each device.
        if (p_type.Kind == TypeInfo::EKind::Integer || p_type.Kind == TypeInfo::EKind::Float)
            Mix(2 * p_type.Size + p_type.IsSigned);
        // The name is enough: going into the members would never end for a type that contains
        // itself through a list.
        if (p_type.Kind == TypeInfo::EKind::Struct) Mix(p_type.Members().Class);
        if (p_type.Kind == TypeInfo::EKind::Enumeration)
            for (const TypeMembers::Value& value : p_type.Members().Values) Mix(value.Name);
        if (p_type.Key) Mix(*p_type.Key);
        if (p_type.Element) Mix(*p_type.Element);
    }

    uint32_t m_members = 0, m_total = 0, m_hash = 0;
};

}

uint64_t WireNumber() {
    static const uint64_t NUMBER = [] {
        Sum sum;
        for (const TypeRecord& type : AllTypes().All())
            if (type.Travels()) sum.Add(type);
        return sum.Result();
    }();
    return NUMBER;
}

EWireAge AgeOf(uint64_t p_wireNumber) {
    const uint64_t own = WireNumber();
    if (p_wireNumber == own) return EWireAge::Same;
    if (p_wireNumber >> 32 == own >> 32) return EWireAge::Other;
    return p_wireNumber < own ? EWireAge::Older : EWireAge::Newer;
}

}
