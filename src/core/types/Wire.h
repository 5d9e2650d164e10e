// Values as MessagePack, derived from the field lists: the members as an array, in order. Other files need only
// Write<EForm::Snapshot> and Read<EForm::Snapshot>.
#pragma once
#include <array>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "core/math/Ranges.h"
#include "core/math/Times.h"
#include "core/types/MessagePack.h"
#include "core/types/OwnForm.h"
#include "engine/Math.h"
#include "engine/Set.h"
#include "engine/Values.h"

namespace Drovix {

namespace Wire {

/// False for values that only this process knows: handles, callbacks, shared objects. Such members are not sent.
template <class T>
inline constexpr bool TRAVELS = std::is_arithmetic_v<T> || std::is_enum_v<T> || Described<T>;
template <>
inline constexpr bool TRAVELS<std::string> = true;
template <class TKind>
inline constexpr bool TRAVELS<AssetReferenceTo<TKind>> = true;
template <class T>
inline constexpr bool TRAVELS<std::optional<T>> = TRAVELS<T>;
// The test is Described<T>, not TRAVELS<T>: being a number or a list is not enough for the thing
// pointed to.
template <class T>
inline constexpr bool TRAVELS<std::shared_ptr<T>> = Described<T>;
template <class T, class TAllocator>
inline constexpr bool TRAVELS<std::vector<T, TAllocator>> = TRAVELS<T>;
template <class T>
inline constexpr bool TRAVELS<Set<T>> = TRAVELS<T>;
template <class T, size_t COUNT>
inline constexpr bool TRAVELS<std::array<T, COUNT>> = TRAVELS<T>;
// Both halves must travel. A map from a number to a handle is left out as a whole, not sent as
// bare keys.
template <class TKey, class T>
inline constexpr bool TRAVELS<std::map<TKey, T>> = TRAVELS<TKey>&& TRAVELS<T>;

/// Calls p_visit(name, member pointer) for each member that is sent.
template <class T>
constexpr void VisitMembers(auto&& p_visit) {
    // A type with its own VisitWireFields overload chooses the members sent; otherwise VisitFields
    // lists them. The null pointer is never followed, it only carries the type that picks the
    // overload.
    if constexpr (requires { VisitWireFields(static_cast<const T*>(nullptr), Drovix::Detail::IgnoreFields()); })
        VisitWireFields(static_cast<const T*>(nullptr), p_visit);
    else
        VisitFields(static_cast<const T*>(nullptr), p_visit);
}

/// How one kind of value is sent. A reader gets a new value; members that the message lacks stay as they are in it.
template <class T>
struct Codec;

// Visitor that sorts members at compile time into those that are sent and those that are not.
struct MemberCount {
    size_t Travelling = 0, Staying = 0;
    template <class TOwner, class T>
    constexpr void operator()(const char*, T TOwner::*) {
        // The conditional yields one of the two counters itself, not a copy, so the increment
        // lands in the member.
        ++(TRAVELS<T> ? Travelling : Staying);
    }
};
template <class T>
consteval MemberCount CountMembers() {
    MemberCount count;
    VisitMembers<T>(count);
    return count;
}

// Visitor that writes the members of one value. TBase is separate from TOwner because a pointer to
// an inherited member has the type of the base class.
template <class TOwner>
struct WriteMember {
    MessagePackWriter& Writer;
    const TOwner& Value;
    template <class TBase, class T>
    void operator()(const char*, T TBase::*p_member) const {
        // This must be the same test as in MemberCount, or the array header would announce a wrong
        // number of members.
        if constexpr (TRAVELS<T>) Codec<T>::Write(Writer, Value.*p_member);
    }
};
template <class T>
void WriteMembers(MessagePackWriter& p_writer, const T& p_value) {
    // Of three members, one of them a handle, the header says 2 and the handle leaves no gap:
    // positions count only the members that travel. Both sides therefore have to agree on the
    // order of those.
    p_writer.ArrayHeader(CountMembers<T>().Travelling);
    VisitMembers<T>(WriteMember<T>{p_writer, p_value});
}

template <class TOwner>
struct ReadMember {
    MessagePackReader& Reader;
    TOwner& Value;
    // Values of the message's array that no member has taken yet.
    size_t Left;
    template <class TBase, class T>
    void operator()(const char*, T TBase::*p_member) {
        // A member that isn't sent takes nothing from Left, so the next one still meets its own
        // value.
        if constexpr (TRAVELS<T>) {
            if (Left == 0) return;
            --Left;
            Codec<T>::Read(Reader, Value.*p_member);
        }
    }
};
/// Members that the message lacks stay as they are. Extra members of the message are skipped.
template <class T>
void ReadMembers(MessagePackReader& p_reader, T& p_value) {
    // Nil is allowed only for LocalizedString and for types that have an IsWireClass overload, and
    // it leaves p_value as it was. For any other struct it makes the reader fail.
    if (p_reader.TryNil()) {
        constexpr bool MAY_BE_NIL = std::is_same_v<T, LocalizedString> || requires {
            IsWireClass(static_cast<const T*>(nullptr));
        };
        if constexpr (!MAY_BE_NIL) p_reader.Fail("typecode is null, struct not supported");
        return;
    }
    // The header is read here, after the test for nil. The visitor is a named object because Left
    // has to count down in it and is needed again afterwards.
    ReadMember<T> members{p_reader, p_value, p_reader.ArrayHeader()};
    VisitMembers<T>(members);
    // With five members and a message of seven values, Left ends at 2 and two values are skipped,
    // so the reader stands behind the array. With three values, Left reaches 0 early and the last
    // two members are not touched.
    p_reader.Skip(members.Left);
}

// For numbers, enums and described structs; other kinds have specializations below. What matches
// no branch is taken for a struct and goes through its field list.
template <class T>
struct Codec {
    static void Write(MessagePackWriter& p_writer, const T& p_value) {
        // bool has to come before the integral branch, because it is an integral type too and
        // would be sent as a number.
        if constexpr (std::is_same_v<T, bool>)
            p_writer.Bool(p_value);
        else if constexpr (std::is_enum_v<T>)
            p_writer.Int(static_cast<std::underlying_type_t<T>>(p_value));
        else if constexpr (std::is_integral_v<T>)
            p_writer.Int(p_value);
        else if constexpr (std::is_same_v<T, float>)
            p_writer.Float(p_value);
        else if constexpr (std::is_same_v<T, double>)
            p_writer.Double(p_value);
        else
            WriteMembers(p_writer, p_value);
    }
    // The branches mirror those of Write. An enum gets the number that arrived, whether or not one
    // of its enumerators has it.
    static void Read(MessagePackReader& p_reader, T& p_value) {
        if constexpr (std::is_same_v<T, bool>)
            p_value = p_reader.Bool();
        else if constexpr (std::is_enum_v<T>)
            p_value = static_cast<T>(p_reader.Int<std::underlying_type_t<T>>());
        else if constexpr (std::is_integral_v<T>)
            p_value = p_reader.Int<T>();
        else if constexpr (std::is_same_v<T, float>)
            p_value = p_reader.Float();
        else if constexpr (std::is_same_v<T, double>)
            p_value = p_reader.Double();
        else
            ReadMembers(p_reader, p_value);
    }
};

// Nil is read as an empty text.
template <>
struct Codec<std::string> {
    static void Write(MessagePackWriter& p_writer, const std::string& p_value) { p_writer.String(p_value); }
    /// A peer's text may be invalid UTF-8. The invalid parts become U+FFFD.
    static void Read(MessagePackReader& p_reader, std::string& p_value);
};

// The value stands there without a wrapper, and nil stands for none. An optional in an optional
// can't be told apart on arrival: an inner empty one is read as an outer empty one.
template <class T>
struct Codec<std::optional<T>> {
    static void Write(MessagePackWriter& p_writer, const std::optional<T>& p_value) {
        if (p_value)
            Codec<T>::Write(p_writer, *p_value);
        else
            p_writer.Nil();
    }
    static void Read(MessagePackReader& p_reader, std::optional<T>& p_value) {
        if (p_reader.TryNil())
            p_value.reset();
        else
            Codec<T>::Read(p_reader, p_value.emplace());
    }
};

template <class T>
struct Codec<std::shared_ptr<T>> {
    // Sends the object as a T, whatever class derived from T it may be. Two pointers to one object
    // send it twice, and the receiver gets two objects.
    static void Write(MessagePackWriter& p_writer, const std::shared_ptr<T>& p_value) {
        if (p_value)
            Codec<std::remove_const_t<T>>::Write(p_writer, *p_value);
        else
            p_writer.Nil();
    }
    static void Read(MessagePackReader& p_reader, std::shared_ptr<T>& p_value) {
        p_value.reset();
        if (p_reader.TryNil()) return;
        // The object is filled while it is still mutable; only then does p_value, which may point
        // to const, take it over.
        auto value = std::make_shared<std::remove_const_t<T>>();
        Codec<std::remove_const_t<T>>::Read(p_reader, *value);
        p_value = std::move(value);
    }
};

/// "id" or "id[part]"; the receiver has the whole text as its id.
template <class TKind>
struct Codec<AssetReferenceTo<TKind>> {
    static void Write(MessagePackWriter& p_writer, const AssetReferenceTo<TKind>& p_value) {
        Codec<Text>::Write(p_writer, p_value.SubObjectName.empty() ? p_value.Guid : p_value.RuntimeKey());
    }
    static void Read(MessagePackReader& p_reader, AssetReferenceTo<TKind>& p_value) {
        Codec<Text>::Read(p_reader, p_value.Guid);
        // With an old part left here, the next Write would go through RuntimeKey() and not send
        // the received text as it came.
        p_value.SubObjectName.clear();
    }
};

/// Two values in a row, without an array around them; the array that holds them counts them as one.
template <class TRange>
struct RangeCodec {
    using TBound = decltype(TRange::Min);
    // Min comes first, and Read relies on that, since nothing in the message marks which bound is
    // which.
    static void Write(MessagePackWriter& p_writer, const TRange& p_value) {
        Codec<TBound>::Write(p_writer, p_value.Min);
        Codec<TBound>::Write(p_writer, p_value.Max);
    }
    static void Read(MessagePackReader& p_reader, TRange& p_value) {
        Codec<TBound>::Read(p_reader, p_value.Min);
        Codec<TBound>::Read(p_reader, p_value.Max);
    }
};
// Without this, the primary template would treat the range as a struct and put an array around its
// bounds.
template <>
struct Codec<IntRange> : RangeCodec<IntRange> {};
template <>
struct Codec<FloatRange> : RangeCodec<FloatRange> {};

template <>
struct Codec<Vector2Int> {
    // Uses FixedInt32, unlike the Int of other whole numbers. The header's 2 must match the values
    // that follow.
    static void Write(MessagePackWriter& p_writer, Vector2Int p_value) {
        p_writer.ArrayHeader(2);
        p_writer.FixedInt32(p_value.X);
        p_writer.FixedInt32(p_value.Y);
    }
    // Goes by the field list, so a coordinate that the message lacks stays as it is.
    static void Read(MessagePackReader& p_reader, Vector2Int& p_value) { ReadMembers(p_reader, p_value); }
};

template <>
struct Codec<Times::DayTime> {
    static void Write(MessagePackWriter& p_writer, Times::DayTime p_value) { WriteMembers(p_writer, p_value); }
    // The members arrive as bare numbers, so the time is made anew by Of from the hour and the
    // minute.
    static void Read(MessagePackReader& p_reader, Times::DayTime& p_value) {
        ReadMembers(p_reader, p_value);
        p_value = Times::DayTime::Of(p_value.Hour, p_value.Minute);
    }
};

// The size goes first, so p_list must yield exactly size() values.
template <class TList>
void WriteList(MessagePackWriter& p_writer, const TList& p_list) {
    p_writer.ArrayHeader(p_list.size());
    for (const auto& value : p_list) Codec<typename TList::value_type>::Write(p_writer, value);
}

template <class T, class TAllocator>
struct Codec<std::vector<T, TAllocator>> {
    using List = std::vector<T, TAllocator>;
    static void Write(MessagePackWriter& p_writer, const List& p_value) { WriteList(p_writer, p_value); }
    static void Read(MessagePackReader& p_reader, List& p_value) {
        p_value.clear();
        if (p_reader.TryNil()) return;
        // The list grows with the values that are really there, because the header may promise too many.
        for (size_t left = p_reader.ArrayHeader(); left > 0 && !p_reader.Failed(); --left) {
            // A new value for each turn; a reused one would pass members on to the next element
            // when the message lacks them.
            T value{};
            Codec<T>::Read(p_reader, value);
            // A failure is noticed only at the next turn, so the value in which it happened is
            // still added.
            p_value.push_back(std::move(value));
        }
    }
};

// Bytes go as one binary block, not as an array with a number for each.
template <>
struct Codec<std::vector<uint8_t>> {
    static void Write(MessagePackWriter& p_writer, const std::vector<uint8_t>& p_value) { p_writer.Binary(p_value); }
    static void Read(MessagePackReader& p_reader, std::vector<uint8_t>& p_value) {
        p_value.clear();
        if (p_reader.TryNil()) return;
        const std::span<const uint8_t> bytes = p_reader.Binary();
        // Copies the bytes, so the list doesn't depend on the reader's memory.
        p_value.assign(bytes.begin(), bytes.end());
    }
};

template <class T>
struct Codec<Set<T>> {
    /// Each value is compared with all before it.
    static constexpr size_t LIMIT = 1024;

    static void Write(MessagePackWriter& p_writer, const Set<T>& p_value) { WriteList(p_writer, p_value); }
    static void Read(MessagePackReader& p_reader, Set<T>& p_value) {
        p_value.clear();
        if (p_reader.TryNil()) return;
        size_t left = p_reader.ArrayHeader();
        // 1024 values still pass and 1025 fail before one is read, with the set left empty. At the
        // limit the comparisons come to at most 1024 * 1023 / 2 = 523,776. Write doesn't check
        // this, so a set to be sent must keep within it.
        if (left > LIMIT) return p_reader.Fail("a set of too many values");
        for (; left > 0 && !p_reader.Failed(); --left) {
            T value{};
            Codec<T>::Read(p_reader, value);
            p_value.Add(std::move(value));
        }
    }
};

template <class T, size_t COUNT>
struct Codec<std::array<T, COUNT>> {
    static void Write(MessagePackWriter& p_writer, const std::array<T, COUNT>& p_value) {
        WriteList(p_writer, p_value);
    }
    // Nothing is cleared, since the size is fixed: with COUNT 4, a message of two values leaves
    // the last two slots as they are, and one of six has two skipped. COUNT also bounds the loop,
    // so it needs no look at Failed().
    static void Read(MessagePackReader& p_reader, std::array<T, COUNT>& p_value) {
        if (p_reader.TryNil()) return;
        size_t left = p_reader.ArrayHeader();
        for (size_t i = 0; i < COUNT && left > 0; ++i, --left) Codec<T>::Read(p_reader, p_value[i]);
        p_reader.Skip(left);
    }
};

template <class TKey, class T>
struct Codec<std::map<TKey, T>> {
    static void Write(MessagePackWriter& p_writer, const std::map<TKey, T>& p_value) {
        // The header counts pairs, not single values.
        p_writer.MapHeader(p_value.size());
        for (const auto& [key, value] : p_value) {
            Codec<TKey>::Write(p_writer, key);
            Codec<T>::Write(p_writer, value);
        }
    }
    static void Read(MessagePackReader& p_reader, std::map<TKey, T>& p_value) {
        p_value.clear();
        if (p_reader.TryNil()) return;
        for (size_t left = p_reader.MapHeader(); left > 0 && !p_reader.Failed(); --left) {
            TKey key{};
            T value{};
            Codec<TKey>::Read(p_reader, key);
            Codec<T>::Read(p_reader, value);
            // When a key comes twice, the later value wins.
            p_value.insert_or_assign(std::move(key), std::move(value));
        }
    }
};

}

// Looks only for WriteOwn, but Read decides by it too. A type that gets a WriteOwn for a form
// needs a ReadOwn as well, or Read won't compile for it.
template <EForm FORM, class T>
concept WithOwnForm = requires(MessagePackWriter& p_writer, const T& p_value) {
    WriteOwn(FormTag<FORM>(), p_writer, p_value);
};

// FORM is looked at only for this outermost value. A Codec doesn't know it, so values inside go by
// their plain codecs.
template <EForm FORM, class T>
void Write(MessagePackWriter& p_writer, const T& p_value) {
    if constexpr (WithOwnForm<FORM, T>)
        WriteOwn(FormTag<FORM>(), p_writer, p_value);
    else
        Wire::Codec<T>::Write(p_writer, p_value);
}

/// p_value must be new: members that the message lacks stay as they are. Afterwards ask the reader whether it failed.
template <EForm FORM, class T>
void Read(MessagePackReader& p_reader, T& p_value) {
    if constexpr (WithOwnForm<FORM, T>)
        ReadOwn(FormTag<FORM>(), p_reader, p_value);
    else
        Wire::Codec<T>::Read(p_reader, p_value);
}

}
