#include "net/inputs/InputCodec.h"

#include <algorithm>
#include <cmath>

#include "core/base/Format.h"
#include "core/types/SerializableData.h"

namespace Drovix::Networking {

namespace {

[[noreturn]] void Refuse(uint16_t p_key, const std::string& p_why) {
    const TypeRecord* type = AllTypes().FindKey(p_key);
    throw InputRefused((type ? std::string(type->Name) : Format("Data key %d", p_key)) + " " + p_why);
}

bool IsFinite(const TypeInfo& p_type, const void* p_value) {
    if (p_type.Kind == TypeInfo::EKind::Float)
        return std::isfinite(p_type.Size == sizeof(float) ? *static_cast<const float*>(p_value)
                                                          : *static_cast<const double*>(p_value));
    if (p_type.Kind == TypeInfo::EKind::Struct)
        return std::ranges::all_of(p_type.Members().Fields, [&](const TypeMembers::Field& p_field) {
            return IsFinite(*p_field.Type, static_cast<const char*>(p_value) + p_field.Offset);
        });
    if (!p_type.Visit) return true;
    struct Search {
        const TypeInfo& Element;
        bool AllFinite = true;
    } search{*p_type.Element};
    p_type.Visit(p_value, {&search, [](void* p_search, const void*, const void* p_element) {
                               auto& [element, allFinite] = *static_cast<Search*>(p_search);
                               allFinite = allFinite && IsFinite(element, p_element);
                           }});
    return search.AllFinite;
}

/// Without the value's own size. A list is counted as if every element had its own piece of memory.
size_t MemoryBehind(const TypeInfo& p_type, const void* p_value) {
    using enum TypeInfo::EKind;
    struct Sum {
        const TypeInfo& Type;
        size_t Bytes = 0;
    } sum{p_type};
    if (p_type.Kind == String) return static_cast<const std::string*>(p_value)->capacity();
    if (p_type.Kind == Struct)
        for (const TypeMembers::Field& field : p_type.Members().Fields)
            sum.Bytes += MemoryBehind(*field.Type, static_cast<const char*>(p_value) + field.Offset);
    else if (p_type.Visit)
        p_type.Visit(p_value, {&sum, [](void* p_sum, const void* p_key, const void* p_element) {
                                   auto& [type, bytes] = *static_cast<Sum*>(p_sum);
                                   bytes += type.Element->Size + MemoryBehind(*type.Element, p_element);
                                   if (p_key) bytes += type.Key->Size + MemoryBehind(*type.Key, p_key);
                               }});
    return sum.Bytes;
}

}

void Refuse(InputOrigin p_origin, uint16_t p_key, const std::string& p_why) {
    Refuse(p_key, p_why + Format(" (ClientID=%d)", p_origin.ClientId));
}

const InputContract& ContractOf(uint16_t p_key) {
    static constexpr InputContract NONE;
    const TypeRecord* type = AllTypes().FindKey(p_key);
    return type ? type->Input : NONE;
}

bool CheckSender(InputOrigin p_origin, uint16_t p_key, size_t p_bodySize) {
    const InputContract& contract = ContractOf(p_key);
    if (!Overlap(contract.From, p_origin.Rights)) {
        if (p_origin.IsClient() && Overlap(contract.From, ESender::AnyClient)) return false;
        Refuse(p_origin, p_key, "is not taken from a " + std::string(NameOf(p_origin.Type)));
    }
    if (p_origin.IsClient() && p_bodySize > contract.Bytes)
        Refuse(p_origin, p_key, Format("has %zu bytes", p_bodySize));
    return true;
}

AnyComponent DecodeInput(uint16_t p_key, std::span<const uint8_t> p_body) {
    MessagePackReader reader(p_body);
    AnyComponent data = SerializableDataFormatter::Deserialize<EForm::Input>(AllTypes(), reader, p_key);
    if (reader.Failed()) Refuse(p_key, "cannot be read: " + std::string(reader.Error()));
    const TypeRecord* type = AllTypes().FindKey(p_key);
    if (data && !IsFinite(type->Info, type->ValueOf(data))) Refuse(p_key, "holds a number that is not finite");
    return data;
}

size_t MemoryOf(uint16_t p_key, const AnyComponent& p_data) {
    const TypeInfo& type = AllTypes().FindKey(p_key)->Info;
    return type.Size + MemoryBehind(type, AllTypes().FindKey(p_key)->ValueOf(p_data));
}

ComponentNumber CommandNumberOf(uint16_t p_key) { return AllTypes().FindKey(p_key)->Row.Commands.Number; }

Packet InputPacket(const PacketInfos& p_header, const AnyComponent& p_data) {
    thread_local MessagePackWriter writer;
    writer.Clear();
    SerializableDataFormatter::Serialize<EForm::Input>(AllTypes(), writer, p_header.DataKey, p_data);
    return InputPacket(p_header, writer.Bytes());
}

Packet InputPacket(const PacketInfos& p_header, std::span<const uint8_t> p_body) {
    BytesBuffer buffer(static_cast<int32_t>(Packet::PACKET_OVERHEAD + PacketInfos::HEADER_SIZE + p_body.size()));
    buffer.WriteByte(static_cast<uint8_t>(InternalTag::InputMessage));
    p_header.Serialize(buffer);
    if (!p_body.empty()) buffer.WriteBlock(p_body);
    return Packet(std::move(buffer));
}

}
