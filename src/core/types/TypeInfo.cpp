/*
 * Answers questions about a described type at run time: its members, its numbers and the names of
 * its enumeration values. The member list is built on the first call of Members and then shared by
 * all threads. NameOf and FindValue search that list, while Load and Store move numbers of any
 * size through an int64.
 */
#include "core/types/TypeInfo.h"

#include <algorithm>
#include <charconv>
#include <cstring>

namespace Drovix {

/// "Drovix.Times.Duration" from "... [with T = Drovix::Times::Duration]" or "... [T = Drovix::Times::Duration]".
static std::string ClassIn(std::string_view p_signature) {
    constexpr std::string_view START = "T = ";
    p_signature.remove_prefix(p_signature.find(START) + START.size());
    p_signature.remove_suffix(1);
    std::string name;
    for (const char letter : p_signature)
        if (letter != ':')
            name += letter;
        else if (!name.ends_with('.'))
            name += '.';
    return name;
}

const TypeMembers& TypeInfo::Members() const {
    if (const TypeMembers* listed = Listed.load(std::memory_order_acquire)) return *listed;
    auto* members = new TypeMembers();
    if (Signature) {
        members->Class = ClassIn(Signature);
        // This view points into Class of the same object, so the object must stay where it is and
        // Class must not change.
        members->Name = std::string_view(members->Class).substr(members->Class.rfind('.') + 1);
    }
    if (List) List(*members);
    // Two threads may come here at once: one list stays, for the life of the program.
    const TypeMembers* listed = nullptr;
    // The thread that loses finds the winner's list in listed and deletes its own, so references
    // already handed out stay valid.
    if (Listed.compare_exchange_strong(listed, members, std::memory_order_acq_rel)) return *members;
    delete members;
    return *listed;
}

bool TypeInfo::IsOpaque() const {
    return Kind == EKind::Opaque || (Element && Element->IsOpaque()) || (Key && Key->IsOpaque());
}

int64_t TypeInfo::Load(const void* p_value) const {
    uint64_t bits = 0;
    std::memcpy(&bits, p_value, Size);  // little-endian, as every device of today
    if (!IsSigned || Size == 8) return static_cast<int64_t>(bits);
    // Moves the sign bit to the top and back, which fills the upper bits with it: one byte 0xfe
    // gives -2.
    const unsigned unused = 64 - 8 * Size;
    return static_cast<int64_t>(bits << unused) >> unused;
}

bool TypeInfo::Store(void* p_value, int64_t p_number) const {
    uint8_t stored[8];
    std::memcpy(stored, &p_number, 8);
    // Reads the shortened number back to see whether it survived. 300 in one unsigned byte comes
    // back as 44, so it is refused and the target stays untouched.
    if (Load(stored) != p_number) return false;
    std::memcpy(p_value, stored, Size);
    return true;
}

std::string TypeInfo::NameOf(int64_t p_number) const {
    const std::vector<TypeMembers::Value>& values = Members().Values;
    const auto found = std::ranges::find(values, p_number, &TypeMembers::Value::Number);
    if (found != values.end()) return std::string(found->Name);
    std::string names;
    int64_t rest = p_number;
    for (const TypeMembers::Value& value : values) {
        // A value of 0 would match every number, so it counts only in the exact search above.
        if (value.Number == 0 || (rest & value.Number) != value.Number) continue;
        rest &= ~value.Number;
        names.append(names.empty() ? "" : ", ").append(value.Name);
    }
    // With Head = 1 and Back = 4, 5 gives both names, but 9 leaves 8 over and becomes "9".
    return rest == 0 && !names.empty() ? names : std::to_string(p_number);
}

// Reverses NameOf: the parts between commas may be names or plain numbers, and their bits are
// joined. One unknown part refuses the whole text.
std::optional<int64_t> TypeInfo::FindValue(std::string_view p_name) const {
    const std::vector<TypeMembers::Value>& values = Members().Values;
    int64_t sum = 0;
    while (true) {
        const size_t comma = std::min(p_name.find(','), p_name.size());
        const std::string_view name = p_name.substr(0, comma);
        const auto found = std::ranges::find(values, name, &TypeMembers::Value::Name);
        int64_t number = 0;
        if (found != values.end())
            number = found->Number;
        else if (const auto end = std::from_chars(name.begin(), name.end(), number);
                 end.ptr != name.end() || name.empty())
            return std::nullopt;
        sum |= number;
        if (comma == p_name.size()) return sum;
        p_name.remove_prefix(std::min(p_name.find_first_not_of(' ', comma + 1), p_name.size()));
    }
}

}
