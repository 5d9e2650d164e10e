/*
 * Converts between plain structs, described by TypeInfo, and protobuf messages, reached by
 * reflection. Encoding finds the method's input type by name, fills a new message from the struct
 * and serializes it; decoding parses first and then copies the other way. Both directions walk the
 * fields of the struct, so the struct decides what is carried. Functions for a whole struct and
 * for a single value call each other to reach nested messages, lists, maps and optionals. They
 * cast raw pointers by the type of the message field, and CheckMessages is what compares the two
 * sides.
 */
#include "backend/calls/Messages.h"

#include <google/protobuf/descriptor.h>
#include <google/protobuf/message.h>

#include <algorithm>
#include <chrono>

// The linker keeps only the descriptions of files that the code names.
#define FILES(ROW)                                                                                                    \
    ROW(auth_2eproto), ROW(auth_2ev1_2eproto), ROW(avatar_2eproto), ROW(avatar_2ev1_2eproto), ROW(card_2ev1_2eproto), \
        ROW(faction_2ev1_2eproto), ROW(moderation_2ev1_2eproto), ROW(oauth_2eproto), ROW(progression_2ev3_2eproto),   \
        ROW(shop_2ev1_2eproto), ROW(user_2eproto), ROW(user_2ev1_2eproto), ROW(world_2ev1_2eproto)
// FILES applies one of these two macros to each file: NAME makes the list of declared tables,
// ADDRESS the list of pointers to them.
#define NAME(FILE) descriptor_table_##FILE
#define ADDRESS(FILE) &descriptor_table_##FILE
extern const google::protobuf::internal::DescriptorTable FILES(NAME);
// Nothing reads this array. Its pointers make the linker take in the generated files, which
// register their descriptions at startup, and the attribute keeps the compiler from dropping it. A
// service whose file is not in FILES may be unknown to MethodOf.
[[gnu::used]] static const void* const LINKED_FILES[] = {FILES(ADDRESS)};

namespace Drovix::DB {

namespace {

using google::protobuf::Descriptor;
using google::protobuf::Message;
using Field = google::protobuf::FieldDescriptor;
using EKind = TypeInfo::EKind;
using TimePoint = std::chrono::system_clock::time_point;

// Looks the method up as "Service.Method" among the descriptions linked into the program, so
// Service must include its protobuf package. A miss is a mistake in the program, hence the
// logic_error.
const google::protobuf::MethodDescriptor& MethodOf(const Backend::Call& p_call) {
    const std::string name = std::string(p_call.Service) + "." + std::string(p_call.Method);
    const auto* method = google::protobuf::DescriptorPool::generated_pool()->FindMethodByName(name);
    if (!method) throw std::logic_error(name + " is in no .proto file that Messages.cpp names");
    return *method;
}

// The prototype belongs to the factory. New() makes an empty message of the same type on the heap,
// which the caller owns.
std::unique_ptr<Message> NewMessage(const Descriptor* p_type) {
    return std::unique_ptr<Message>(google::protobuf::MessageFactory::generated_factory()->GetPrototype(p_type)->New());
}

const Field& FieldOf(const Descriptor& p_message, std::string_view p_name) {
    std::string name(p_name);
    // Protobuf's camel-case names begin with a small letter: UserIds becomes userIds, which finds
    // user_ids.
    name[0] = static_cast<char>(std::tolower(name[0]));
    const Field* field = p_message.FindFieldByCamelcaseName(name);
    if (!field) throw std::logic_error(p_message.full_name() + " has no field " + std::string(p_name));
    return *field;
}

// A type is recognized by the address of its TypeInfo, so this relies on InfoOf giving the same
// object for the same type.
bool IsTime(const TypeInfo& p_type) { return &p_type == &InfoOf<TimePoint>(); }

void CheckStruct(const TypeInfo& p_type, const Descriptor& p_message);

// Tells whether WriteOne and ReadOne may treat a value of this type as that field. Numbers must
// match exactly, because the value is accessed through a pointer to the field's C++ type: an
// int64_t member does not fit an int32 field.
bool Fits(const TypeInfo& p_type, const Field& p_field) {
    switch (p_field.cpp_type()) {
        case Field::CPPTYPE_BOOL:
            return p_type.Kind == EKind::Bool;
        case Field::CPPTYPE_INT32:
            return &p_type == &InfoOf<int32_t>();
        case Field::CPPTYPE_INT64:
            return &p_type == &InfoOf<int64_t>();
        case Field::CPPTYPE_UINT32:
            return &p_type == &InfoOf<uint32_t>();
        case Field::CPPTYPE_UINT64:
            return &p_type == &InfoOf<uint64_t>();
        case Field::CPPTYPE_FLOAT:
            return &p_type == &InfoOf<float>();
        case Field::CPPTYPE_DOUBLE:
            return &p_type == &InfoOf<double>();
        case Field::CPPTYPE_STRING:
            return p_type.Kind == EKind::String;
        case Field::CPPTYPE_ENUM:
            return p_type.Kind == EKind::Enumeration && p_type.Size == sizeof(int32_t);
        case Field::CPPTYPE_MESSAGE:
            break;
    }
    if (IsTime(p_type)) return p_field.message_type()->full_name() == "google.protobuf.Timestamp";
    // A nested struct that doesn't match throws from within, so the error names the inner field
    // rather than this one.
    if (p_type.Kind == EKind::Struct) CheckStruct(p_type, *p_field.message_type());
    return p_type.Kind == EKind::Struct;
}

void CheckStruct(const TypeInfo& p_type, const Descriptor& p_message) {
    for (const auto& [name, offset, type] : p_type.Members().Fields) {
        const Field& field = FieldOf(p_message, name);
        bool fits = false;
        // A map field also counts as repeated in protobuf, as a list of entries with a key and a
        // value, so it must be asked about first.
        if (field.is_map())
            fits = type->Kind == EKind::Map && Fits(*type->Key, *field.message_type()->map_key()) &&
                   Fits(*type->Element, *field.message_type()->map_value());
        else if (field.is_repeated())
            fits = type->Kind == EKind::List && Fits(*type->Element, field);
        else
            fits = Fits(type->Kind == EKind::Maybe ? *type->Element : *type, field);
        if (!fits) throw std::logic_error(p_type.Members().Class + " has another type for " + field.full_name());
    }
}

void WriteStruct(const TypeInfo& p_type, const void* p_value, Message& p_to);

// Rounds down instead of towards zero, because a Timestamp wants nanoseconds that are never
// negative. A quarter of a second before 1970 becomes -1 second and 750,000,000 nanoseconds.
void WriteTime(TimePoint p_time, Message& p_to) {
    const auto seconds = std::chrono::floor<std::chrono::seconds>(p_time.time_since_epoch());
    const std::chrono::nanoseconds rest = p_time.time_since_epoch() - seconds;
    // The fields are taken by position: in a Timestamp, 0 is the seconds and 1 the nanoseconds.
    p_to.GetReflection()->SetInt64(&p_to, p_to.GetDescriptor()->field(0), seconds.count());
    p_to.GetReflection()->SetInt32(&p_to, p_to.GetDescriptor()->field(1), static_cast<int32_t>(rest.count()));
}

/// Sets the field, or adds an element to it.
void WriteOne(const TypeInfo& p_type, const void* p_value, Message& p_to, const Field& p_field) {
    const auto& access = *p_to.GetReflection();
    const bool adds = p_field.is_repeated();
// The macro returns from the function, so the cases that use it need no break.
#define WRITE(KIND, TYPE)                                                               \
    return adds ? access.Add##KIND(&p_to, &p_field, *static_cast<const TYPE*>(p_value)) \
                : access.Set##KIND(&p_to, &p_field, *static_cast<const TYPE*>(p_value))
    switch (p_field.cpp_type()) {
        case Field::CPPTYPE_BOOL:
            WRITE(Bool, bool);
        case Field::CPPTYPE_INT32:
            WRITE(Int32, int32_t);
        case Field::CPPTYPE_INT64:
            WRITE(Int64, int64_t);
        case Field::CPPTYPE_UINT32:
            WRITE(UInt32, uint32_t);
        case Field::CPPTYPE_UINT64:
            WRITE(UInt64, uint64_t);
        case Field::CPPTYPE_FLOAT:
            WRITE(Float, float);
        case Field::CPPTYPE_DOUBLE:
            WRITE(Double, double);
        case Field::CPPTYPE_ENUM: {
            const auto number = static_cast<int32_t>(p_type.Load(p_value));
            return adds ? access.AddEnumValue(&p_to, &p_field, number) : access.SetEnumValue(&p_to, &p_field, number);
        }
        case Field::CPPTYPE_STRING:
            // Fields of type bytes share this C++ type but may hold anything, so only real string
            // fields are checked. The check comes before the value is stored.
            if (p_field.type() == Field::TYPE_STRING &&
                !google::protobuf::internal::IsStructurallyValidUTF8(*static_cast<const std::string*>(p_value)))
                throw std::invalid_argument(p_field.full_name() + " is no UTF-8");
            WRITE(String, std::string);
        case Field::CPPTYPE_MESSAGE:
            break;
    }
#undef WRITE
    // MutableMessage marks the field as present even if nothing is then set in it. A nested struct
    // that is no optional is therefore sent even when all its values are defaults.
    Message& inner = adds ? *access.AddMessage(&p_to, &p_field) : *access.MutableMessage(&p_to, &p_field);
    if (IsTime(p_type)) return WriteTime(*static_cast<const TimePoint*>(p_value), inner);
    WriteStruct(p_type, p_value, inner);
}

void WriteStruct(const TypeInfo& p_type, const void* p_value, Message& p_to) {
    for (const TypeMembers::Field& member : p_type.Members().Fields) {
        const Field& field = FieldOf(*p_to.GetDescriptor(), member.Name);
        const TypeInfo& type = *member.Type;
        const void* value = static_cast<const char*>(p_value) + member.Offset;
        // Without an element type, the member is one value: a number, text, enumeration, time or
        // nested struct. The others are containers, whose contents arrive through Visit.
        if (!type.Element) {
            WriteOne(type, value, p_to, field);
            continue;
        }
        // Called for each element that Visit hands over. Without a key it is an element of a list
        // or the value of an optional, and WriteOne adds or sets it depending on the field. With a
        // key, a new entry is added to the map field, and its key and value are set as ordinary
        // fields.
        auto write = [&](const void* p_key, const void* p_element) {
            if (!p_key) return WriteOne(*type.Element, p_element, p_to, field);
            Message& entry = *p_to.GetReflection()->AddMessage(&p_to, &field);
            WriteOne(*type.Key, p_key, entry, *field.message_type()->map_key());
            WriteOne(*type.Element, p_element, entry, *field.message_type()->map_value());
        };
        // Visit takes a plain function and an untyped pointer. The pointer leads to the local
        // lambda above, so it is valid only until this round of the loop ends.
        type.Visit(value, {&write, [](void* p_write, const void* p_key, const void* p_element) {
                               (*static_cast<decltype(write)*>(p_write))(p_key, p_element);
                           }});
    }
}

void ReadStruct(const Message& p_from, const TypeInfo& p_type, void* p_value);

TimePoint ReadTime(const Message& p_from) {
    constexpr int64_t MOST_SECONDS = 9'000'000'000;  // a time point holds little more
    const int64_t seconds = p_from.GetReflection()->GetInt64(p_from, p_from.GetDescriptor()->field(0));
    const int32_t rest = p_from.GetReflection()->GetInt32(p_from, p_from.GetDescriptor()->field(1));
    // Clamping comes before the sum because a time point that counts nanoseconds in 64 bits ends
    // near 9,223,372,036 seconds. 10,000,000,000 seconds becomes 9,000,000,000, which leaves room
    // for whatever nanoseconds the message holds.
    return TimePoint(std::chrono::seconds(std::clamp(seconds, -MOST_SECONDS, MOST_SECONDS)) +
                     std::chrono::nanoseconds(rest));
}

/// The index counts only for a field that is repeated.
void ReadOne(const Message& p_from, const Field& p_field, int p_index, const TypeInfo& p_type, void* p_value) {
    const auto& access = *p_from.GetReflection();
#define GET(KIND) \
    (p_field.is_repeated() ? access.GetRepeated##KIND(p_from, &p_field, p_index) : access.Get##KIND(p_from, &p_field))
    switch (p_field.cpp_type()) {
        case Field::CPPTYPE_BOOL:
            *static_cast<bool*>(p_value) = GET(Bool);
            return;
        case Field::CPPTYPE_INT32:
            *static_cast<int32_t*>(p_value) = GET(Int32);
            return;
        case Field::CPPTYPE_INT64:
            *static_cast<int64_t*>(p_value) = GET(Int64);
            return;
        case Field::CPPTYPE_UINT32:
            *static_cast<uint32_t*>(p_value) = GET(UInt32);
            return;
        case Field::CPPTYPE_UINT64:
            *static_cast<uint64_t*>(p_value) = GET(UInt64);
            return;
        case Field::CPPTYPE_FLOAT:
            *static_cast<float*>(p_value) = GET(Float);
            return;
        case Field::CPPTYPE_DOUBLE:
            *static_cast<double*>(p_value) = GET(Double);
            return;
        case Field::CPPTYPE_STRING:
            *static_cast<std::string*>(p_value) = GET(String);
            return;
        case Field::CPPTYPE_ENUM:
            // The number is stored as it came, without asking whether the enumeration has a name
            // for it.
            p_type.Store(p_value, GET(EnumValue));
            return;
        case Field::CPPTYPE_MESSAGE:
            break;
    }
    // For an absent message that is not repeated, reflection returns the default instance. A
    // nested struct then gets default values, and a time becomes the start of 1970.
    if (IsTime(p_type))
        *static_cast<TimePoint*>(p_value) = ReadTime(GET(Message));
    else
        ReadStruct(GET(Message), p_type, p_value);
#undef GET
}

// The mirror of WriteStruct. Single values are overwritten even if the message lacks them, while
// an optional is touched only when its field is present.
void ReadStruct(const Message& p_from, const TypeInfo& p_type, void* p_value) {
    const auto& access = *p_from.GetReflection();
    for (const TypeMembers::Field& member : p_type.Members().Fields) {
        const Field& field = FieldOf(*p_from.GetDescriptor(), member.Name);
        const TypeInfo& type = *member.Type;
        void* value = static_cast<char*>(p_value) + member.Offset;
        if (!type.Element) {
            ReadOne(p_from, field, 0, type, value);
            continue;
        }
        // Gives the number of elements for a list, of entries for a map, and 0 or 1 for an
        // optional. With 0, nothing is inserted and the member stays as the caller passed it.
        const int count = field.is_repeated() ? access.FieldSize(p_from, &field) : access.HasField(p_from, &field);
        for (int index = 0; index < count; ++index) {
            // Fills the places that Insert offers for one element. For an optional the index is 0
            // and ReadOne ignores it; for a map it selects the entry, whose key and value are then
            // read as single fields.
            auto read = [&](void* p_key, void* p_element) {
                if (!p_key) return ReadOne(p_from, field, index, *type.Element, p_element);
                const Message& entry = access.GetRepeatedMessage(p_from, &field, index);
                ReadOne(entry, *field.message_type()->map_key(), 0, *type.Key, p_key);
                ReadOne(entry, *field.message_type()->map_value(), 0, *type.Element, p_element);
            };
            type.Insert(value, index, {&read, [](void* p_read, void* p_key, void* p_element) {
                                           (*static_cast<decltype(read)*>(p_read))(p_key, p_element);
                                       }});
        }
    }
}

}

std::string EncodeRequest(const Backend::Call& p_call, const TypeInfo& p_type, const void* p_request) {
    const auto message = NewMessage(MethodOf(p_call).input_type());
    WriteStruct(p_type, p_request, *message);
    return message->SerializeAsString();
}

static bool Decode(Message& p_message, const std::string& p_bytes, const TypeInfo& p_type, void* p_value) {
    // Parsing comes first, so bytes that are no such message leave the caller's struct untouched.
    if (!p_message.ParseFromString(p_bytes)) return false;
    ReadStruct(p_message, p_type, p_value);
    return true;
}

bool DecodeReply(const Backend::Call& p_call, const std::string& p_bytes, const TypeInfo& p_type, void* p_reply) {
    return Decode(*NewMessage(MethodOf(p_call).output_type()), p_bytes, p_type, p_reply);
}

bool DecodeRequest(const Backend::Call& p_call, const std::string& p_bytes, const TypeInfo& p_type, void* p_request) {
    // The input type is also what EncodeRequest writes, so this reads back its bytes.
    return Decode(*NewMessage(MethodOf(p_call).input_type()), p_bytes, p_type, p_request);
}

// Compares descriptions only and needs no values. Encoding and decoding don't compare types
// themselves, so a struct that differs from its message must be found here, before its memory is
// read as another type.
void CheckMessages(const Backend::Call& p_call, const TypeInfo& p_request, const TypeInfo& p_reply) {
    CheckStruct(p_request, *MethodOf(p_call).input_type());
    CheckStruct(p_reply, *MethodOf(p_call).output_type());
}

}
