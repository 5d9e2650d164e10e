/*
 * Looks up the record of an input's type by its data key, and uses it to check the sender, decode
 * and measure the value, and build the packet. A received body passes OpenSeal where its origin
 * has a key, then CheckSender, then DecodeInput. MemoryOf and CommandNumberOf use the type record
 * without a null check, so they come last. The sending side ends in InputPacket, which puts the
 * seal where OpenSeal cuts it off. The scratch buffers are thread_local, so calls on different
 * threads don't mix their bytes.
 */
#include "net/inputs/InputCodec.h"

#include <algorithm>
#include <cmath>

#include "core/base/Format.h"
#include "core/types/SerializableData.h"

namespace Drovix::Networking {

namespace {

[[noreturn]] void Refuse(uint16_t p_key, const std::string& p_why) {
    throw InputRefused(NameOfKey(p_key) + " " + p_why);
}

[[noreturn]] void Refuse(InputOrigin p_origin, uint16_t p_key, const std::string& p_why) {
    Refuse(p_key, p_why + Format(" (ClientID=%d)", p_origin.ClientId));
}

// Follows the type description down through struct fields and container elements until it reaches
// floats. A type that is no float, no struct and has no Visit counts as finite.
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
    // The lambda captures nothing, so its state travels through the first pointer. The binding
    // names the members of Search by their order, so reordering them would break it. After the
    // first element that fails, && skips the check of the others.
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
    // The capacity counts, not the length, because the reserved bytes are what the string holds on
    // to.
    if (p_type.Kind == String) return static_cast<const std::string*>(p_value)->capacity();
    // A field's own bytes are already in the Size of the struct, so only what lies behind it is
    // added.
    if (p_type.Kind == Struct)
        for (const TypeMembers::Field& field : p_type.Members().Fields)
            sum.Bytes += MemoryBehind(*field.Type, static_cast<const char*>(p_value) + field.Offset);
    else if (p_type.Visit)
        p_type.Visit(p_value, {&sum, [](void* p_sum, const void* p_key, const void* p_element) {
                                   auto& [type, bytes] = *static_cast<Sum*>(p_sum);
                                   // Elements lie outside the container's own Size, so theirs is
                                   // added here: three elements of 8 bytes add 24, plus whatever
                                   // each one points to.
                                   bytes += type.Element->Size + MemoryBehind(*type.Element, p_element);
                                   if (p_key) bytes += type.Key->Size + MemoryBehind(*type.Key, p_key);
                               }});
    return sum.Bytes;
}

}

std::string NameOfKey(uint16_t p_key) {
    const TypeRecord* type = AllTypes().FindKey(p_key);
    return type ? std::string(type->Name) : Format("Data key %d", p_key);
}

const InputContract& ContractOf(uint16_t p_key) {
    // Static, because the function returns a reference to it.
    static constexpr InputContract NONE;
    const TypeRecord* type = AllTypes().FindKey(p_key);
    return type ? type->Input : NONE;
}

bool CheckSender(InputOrigin p_origin, uint16_t p_key, size_t p_bodySize) {
    const InputContract& contract = ContractOf(p_key);
    if (!Overlap(contract.From, p_origin.Rights)) {
        // A stranger who sends a type meant for logged-in clients ends here with false. A client
        // that sends a type only the server may send goes on to the throw.
        if (p_origin.IsClient() && Overlap(contract.From, ESender::AnyClient)) return false;
        Refuse(p_origin, p_key, "is not taken from a " + std::string(NameOf(p_origin.Type)));
    }
    // Only clients are held to the size limit, and a body of exactly that size still passes.
    if (p_origin.IsClient() && p_bodySize > contract.Bytes)
        Refuse(p_origin, p_key, Format("has %zu bytes", p_bodySize));
    return true;
}

AnyComponent DecodeInput(uint16_t p_key, std::span<const uint8_t> p_body) {
    MessagePackReader reader(p_body);
    AnyComponent data = SerializableDataFormatter::Deserialize<EForm::Input>(AllTypes(), reader, p_key);
    if (reader.Failed()) Refuse(p_key, "cannot be read: " + std::string(reader.Error()));
    const TypeRecord* type = AllTypes().FindKey(p_key);
    // A nil body leaves the component empty. There is no value to check then, and ReceiveInput
    // drops the empty result.
    if (data && !IsFinite(type->Info, type->ValueOf(data))) Refuse(p_key, "holds a number that is not finite");
    return data;
}

// The key must have a type record and the component a value. A struct of 32 bytes with one string
// of capacity 100 gives 132.
size_t MemoryOf(uint16_t p_key, const AnyComponent& p_data) {
    const TypeInfo& type = AllTypes().FindKey(p_key)->Info;
    return type.Size + MemoryBehind(type, AllTypes().FindKey(p_key)->ValueOf(p_data));
}

ComponentNumber CommandNumberOf(uint16_t p_key) { return AllTypes().FindKey(p_key)->Row.Commands.Number; }

// Also true for a key without a type, whose contract admits nobody. It doesn't tell whether a key
// for the seal exists, so InputReceived and InputPacket check that as well.
bool NeedsSeal(uint16_t p_key) { return !Overlap(ContractOf(p_key).From, ESender::Stranger); }

/// A relay writes the sender into the header, so the seal covers only the rest of it.
static uint64_t SealOf(const PacketInfos& p_header, std::span<const uint8_t> p_body, const Engine::SealKey& p_key) {
    thread_local std::vector<uint8_t> sealed;
    sealed.clear();
    // Each number goes in as four bytes, lowest first, so both ends seal the same bytes whatever
    // their byte order: 0x01020304 becomes 04 03 02 01. The body starts after these 12 bytes.
    for (const uint32_t number : {p_header.Id, p_header.Tick, uint32_t{p_header.DataKey}})
        for (int shift = 0; shift < 32; shift += 8) sealed.push_back(static_cast<uint8_t>(number >> shift));
    sealed.insert(sealed.end(), p_body.begin(), p_body.end());
    return Engine::SealOf(sealed, p_key);
}

static std::array<uint8_t, SEAL_BYTES> BytesOf(uint64_t p_seal) {
    std::array<uint8_t, SEAL_BYTES> bytes;
    for (uint8_t& byte : bytes) byte = static_cast<uint8_t>(p_seal), p_seal >>= 8;
    return bytes;
}

std::optional<std::span<const uint8_t>> OpenSeal(const PacketInfos& p_header, std::span<const uint8_t> p_body,
                                                 const Engine::SealKey& p_key) {
    // Without this check the subtraction below would wrap around for a short body. One of 20 bytes
    // splits into 12 for the body and 8 for the seal. The result points into p_body and is valid
    // only as long as that memory.
    if (p_body.size() < SEAL_BYTES) return std::nullopt;
    const std::span<const uint8_t> body = p_body.first(p_body.size() - SEAL_BYTES);
    const bool isRight = std::ranges::equal(p_body.last(SEAL_BYTES), BytesOf(SealOf(p_header, body, p_key)));
    return isRight ? std::optional(body) : std::nullopt;
}

Packet InputPacket(const PacketInfos& p_header, const AnyComponent& p_data,
                   const std::optional<Engine::SealKey>& p_seal) {
    // Reused by the next call on this thread. The overload below copies the bytes into its own
    // buffer before that can happen.
    thread_local MessagePackWriter writer;
    writer.Clear();
    SerializableDataFormatter::Serialize<EForm::Input>(AllTypes(), writer, p_header.DataKey, p_data);
    return InputPacket(p_header, writer.Bytes(), p_seal);
}

Packet InputPacket(const PacketInfos& p_header, std::span<const uint8_t> p_body,
                   const std::optional<Engine::SealKey>& p_seal) {
    const bool isSealed = p_seal && NeedsSeal(p_header.DataKey);
    BytesBuffer buffer(static_cast<int32_t>(Packet::PACKET_OVERHEAD + PacketInfos::HEADER_SIZE + p_body.size() +
                                            (isSealed ? SEAL_BYTES : 0)));
    buffer.WriteByte(static_cast<uint8_t>(InternalTag::InputMessage));
    p_header.Serialize(buffer);
    if (!p_body.empty()) buffer.WriteBlock(p_body);
    // The seal comes last, so the receiver can cut it off by its fixed size without knowing the
    // length of the body.
    if (isSealed) buffer.WriteBlock(BytesOf(SealOf(p_header, p_body, *p_seal)));
    return Packet(std::move(buffer));
}

}
