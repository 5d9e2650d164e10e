// Shows how values look on the wire.
#include <cstdio>
#include <map>
#include <set>
#include <sstream>

#include "app/Types.h"
#include "core/types/Json.h"
#include "core/types/TypeTable.h"
#include "core/types/WireNumber.h"
#include "data/audio/Voice.h"
#include "tools/inspect/Commands.h"

namespace Drovix::Inspect {

// The included file has to hold a string literal. WireTable reads the text as words between
// blanks: a word with a colon at its end opens a namespace, and the words after it are names in
// that namespace.
static constexpr char ORDER[] =
#include "tools/inspect/WireOrder.inc"
    ;

// Builds the word by walking down the type: a list of optional 4-byte signed integers becomes
// "array of int32 or nil". The table of own words goes first, so a type that stands there never
// reaches the switch.
static std::string WordFor(const TypeInfo& p_type) {
    static const std::pair<const TypeInfo*, const char*> OWN_WORDS[] = {
        {&InfoOf<Vector2>(), "vec2"},
        {&InfoOf<Vector3>(), "vec3"},
        {&InfoOf<Vector2Int>(), "vec2i"},
        {&InfoOf<Quaternion>(), "quat"},
        {&InfoOf<Color>(), "color"},
        {&InfoOf<Curve>(), "curve"},
        {&InfoOf<ESpace>(), "space"},
        {&InfoOf<LocalizedString>(), "localized string"},
        {&InfoOf<AssetReference>(), "asset reference"},
        {&InfoOf<ObjectReference>(), "object asset reference"},
        {&InfoOf<SpriteReference>(), "sprite asset reference"},
        {&InfoOf<std::vector<uint8_t>>(), "bytes"},
        {&InfoOf<Audio::Voice::EAudioFadeModel>(), "audio fade model"},
    };
    // Types are compared by address, which relies on InfoOf giving the same object for a type each
    // time.
    for (const auto& [type, word] : OWN_WORDS)
        if (type == &p_type) return word;
    switch (p_type.Kind) {
        case TypeInfo::EKind::Bool:
            return "bool";
        case TypeInfo::EKind::Integer:
            // Size counts bytes and the word counts bits, so a signed integer of size 4 gives 8 *
            // 4, "int32".
            return (p_type.IsSigned ? "int" : "uint") + std::to_string(8 * p_type.Size);
        case TypeInfo::EKind::Float:
            return "float" + std::to_string(8 * p_type.Size);
        case TypeInfo::EKind::String:
            return "string";
        case TypeInfo::EKind::Enumeration:
        case TypeInfo::EKind::Struct:
            return std::string(p_type.Members().Name);
        case TypeInfo::EKind::List:
            return "array of " + WordFor(*p_type.Element);
        case TypeInfo::EKind::Map:
            return "map of " + WordFor(*p_type.Key) + " to " + WordFor(*p_type.Element);
        case TypeInfo::EKind::Maybe: {
            // Texts and classes can always be nil, so only numbers that can be nil say so.
            const bool isNumber = p_type.Element->Kind == TypeInfo::EKind::Integer;
            return WordFor(*p_type.Element) + (isNumber ? " or nil" : "");
        }
        case TypeInfo::EKind::Opaque:
            return "nothing";
    }
    return "";
}

// What is neither a struct nor a class counts as a component, and one without fields on the wire
// has nothing but its presence to tell, hence "flag".
static const char* KindOf(const TypeRecord& p_type) {
    if (p_type.WireKind == EWireKind::Struct) return "struct";
    if (p_type.WireKind == EWireKind::Class) return "class";
    return p_type.Info.Members().WireFields.empty() ? "flag" : "component";
}

// Writes rows of five columns, parted by tabs. The key is the position in WireFields, so a change
// in the order of the fields changes the keys in the table. A type without fields still gets one
// row, with the last three columns empty.
static void AppendMembers(const TypeRecord& p_type, std::string& p_table) {
    const std::string start = std::string(p_type.Class) + "\t" + KindOf(p_type) + "\t";
    const auto& members = p_type.Info.Members().WireFields;
    if (members.empty()) p_table += start + "\t\t\n";
    for (size_t key = 0; key < members.size(); ++key)
        p_table += start + std::to_string(key) + "\t" + std::string(members[key].Name) + "\t" +
                   WordFor(*members[key].Type) + "\n";
}

using TypesByClass = std::map<std::string, const TypeInfo*>;

// Follows keys and elements, so it finds an enumeration inside a map or an array of optional
// values. It doesn't enter the fields of a struct; WireTable calls it for the fields of each type
// that travels. A name that is already in the map keeps its first type.
static void CollectEnumerations(const TypeInfo& p_type, TypesByClass& p_enumerations) {
    if (p_type.Kind == TypeInfo::EKind::Enumeration) p_enumerations.emplace(p_type.Members().Class, &p_type);
    if (p_type.Key) CollectEnumerations(*p_type.Key, p_enumerations);
    if (p_type.Element) CollectEnumerations(*p_type.Element, p_enumerations);
}

// Writes the types in the order of ORDER, then the types that travel but aren't in that list, and
// at last the enumerations that the fields use, sorted by name because they come from a map.
std::string WireTable() {
    std::string table =
        "class\tkind\tkey\tmember\ttype\nWIRE_NUMBER\tnumber\t" + std::to_string(WIRE_NUMBER) + "\t\t\n";
    std::istringstream words(ORDER);
    std::string space;
    std::set<const TypeRecord*> listed;
    for (std::string word; words >> word;) {
        if (word.ends_with(':')) {
            // The colon is cut off. After "A:", the word "B" is looked up as "A.B", until another
            // namespace begins.
            space = word.substr(0, word.size() - 1);
        } else if (const TypeRecord* type = TypesOfProgram().Find(space + "." + word)) {
            AppendMembers(*type, table);
            listed.insert(type);
        } else {
            // A name that the type table doesn't know gets a row of its own, so an outdated entry
            // in the order shows up in the output and doesn't stop the table.
            table += space + "." + word + "\tis declared nowhere\n";
        }
    }
    // Without this pass, a new type would be missing from the table until somebody added it to the
    // order.
    for (const TypeRecord& type : TypesOfProgram().All())
        if (type.Travels() && !listed.contains(&type)) AppendMembers(type, table);
    TypesByClass enumerations;
    for (const TypeRecord& type : TypesOfProgram().All())
        if (type.Travels())
            for (const TypeMembers::Field& member : type.Info.Members().WireFields)
                CollectEnumerations(*member.Type, enumerations);
    for (const auto& [name, type] : enumerations)
        for (const TypeMembers::Value& value : type->Members().Values)
            table += name + "\tenumeration\t" + std::to_string(value.Number) + "\t" + std::string(value.Name) + "\t\n";
    return table;
}

int PrintWire(Arguments) {
    std::fputs(WireTable().c_str(), stdout);
    return 0;
}

/// Returns null and prints a message when there is no such type on the wire.
static const TypeRecord* TypeNamed(std::string_view p_class) {
    const TypeTable& types = TypesOfProgram();
    const TypeRecord* type = types.Find(p_class);
    // The name is tried as it was typed first, then with the namespace in front, so the short form
    // is enough for types directly in Drovix.
    if (!type) type = types.Find("Drovix." + std::string(p_class));
    if (!type)
        std::fprintf(stderr, "No type is named %s\n", std::string(p_class).c_str());
    else if (!type->Travels())
        std::fprintf(stderr, "%s doesn't travel\n", std::string(type->Class).c_str());
    return type && type->Travels() ? type : nullptr;
}

/// Inputs and snapshots write a few types in different ways.
static bool IsForSnapshots(Arguments p_arguments) { return p_arguments.size() == 3 && p_arguments[2] == "--snapshot"; }
// The form is optional: with two arguments, the callers take the form of inputs. They return 2
// when this fails, and 1 for a bad type or value.
static bool AreUsable(Arguments p_arguments) {
    if (p_arguments.size() == 2 || IsForSnapshots(p_arguments)) return true;
    if (p_arguments.size() == 3 && p_arguments[2] == "--input") return true;
    std::fputs("Needed: a class, a value, and perhaps --input or --snapshot\n", stderr);
    return false;
}

int EncodeValue(Arguments p_arguments) {
    if (!AreUsable(p_arguments)) return 2;
    const TypeRecord* type = TypeNamed(p_arguments[0]);
    if (!type) return 1;
    MessagePackWriter writer;
    // The bytes are printed only after the whole value is written, so a JSON error leaves the
    // standard output empty.
    try {
        const AnyComponent value = type->FromJson(p_arguments[1]);
        if (IsForSnapshots(p_arguments))
            type->Write<EForm::Snapshot>(writer, value);
        else
            type->Write<EForm::Input>(writer, value);
    } catch (const JsonError& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
    for (const uint8_t byte : writer.Bytes()) std::printf("%02x", byte);
    std::puts("");
    return 0;
}

/// The bytes of hexadecimal digits, which may have blanks between them.
static std::optional<std::vector<uint8_t>> BytesOf(std::string_view p_hex) {
    std::vector<uint8_t> bytes;
    int digits = 0;
    for (const char letter : p_hex) {
        if (letter == ' ') continue;
        // The text holds the sixteen digits twice, in small and in capital letters: "A" stands at
        // 26, and 26 % 16 is 10. A letter that isn't found gives a meaningless digit, which the
        // next line rejects before it is used.
        const size_t digit = std::string_view("0123456789abcdef0123456789ABCDEF").find(letter) % 16;
        if (!std::isxdigit(static_cast<unsigned char>(letter))) return std::nullopt;
        // The first digit of a pair opens a new byte and the second one moves it up: "a3" gives
        // 10, then 10 * 16 + 3 = 163. Blanks don't count as digits, so they may even part a pair.
        if (digits++ % 2 == 0) bytes.push_back(0);
        bytes.back() = static_cast<uint8_t>(bytes.back() << 4 | digit);
    }
    // An odd number of digits leaves half a byte, which is an error. An empty text gives an empty
    // list.
    return digits % 2 == 0 ? std::optional(std::move(bytes)) : std::nullopt;
}

int DecodeValue(Arguments p_arguments) {
    if (!AreUsable(p_arguments)) return 2;
    const TypeRecord* type = TypeNamed(p_arguments[0]);
    if (!type) return 1;
    const auto bytes = BytesOf(p_arguments[1]);
    if (!bytes) {
        std::fputs("Bytes are pairs of hexadecimal digits\n", stderr);
        return 1;
    }
    MessagePackReader reader(*bytes);
    const AnyComponent value =
        IsForSnapshots(p_arguments) ? type->Read<EForm::Snapshot>(reader) : type->Read<EForm::Input>(reader);
    // Bytes that remain after the first value are an error too; otherwise a wrong class could seem
    // to fit because it reads only the beginning.
    if (reader.Failed() || !reader.IsAtEnd()) {
        const std::string_view problem = reader.Failed() ? reader.Error() : "more than one value";
        std::fprintf(stderr, "Byte %zu: %s\n", reader.Position(), std::string(problem).c_str());
        return 1;
    }
    try {
        std::puts(type->ToJson(value).c_str());
    } catch (const JsonError& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
    return 0;
}

}
