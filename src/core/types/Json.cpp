/*
 * Turns values that a TypeInfo describes into JSON text and back. Writer walks the type and the
 * value together and appends straight to the caller's string. Reader walks the type along a tree
 * that nlohmann::json has parsed and fills the value in place. Both choose by the kind of the type
 * and recurse through Write or Read, with special forms for curves and colours, and the reader
 * also takes short forms of vectors and layer masks. A chain of Place objects on the stack lets
 * the reader name the path to a problem, which it throws as a JsonError or collects in a list.
 */
#include "core/types/Json.h"

#include <charconv>
#include <cmath>
#include <nlohmann/json.hpp>

#include "core/math/ColorExtension.h"
#include "engine/Layers.h"

namespace Drovix {

namespace {

using EKind = TypeInfo::EKind;
using Json = nlohmann::json;

/// No honest text nests deeper, and a shared value may contain itself.
constexpr int MAX_NESTING = 64;

/// Vectors, rotations and colours name their members x, y, z and w.
bool HasAxes(const TypeInfo& p_type) {
    // Types are told apart by the address of their TypeInfo, so this and the other comparisons
    // with InfoOf need one object per type.
    static constexpr const TypeInfo* TYPES[] = {&InfoOf<Vector2>(), &InfoOf<Vector3>(), &InfoOf<Vector2Int>(),
                                                &InfoOf<Quaternion>(), &InfoOf<Color>()};
    return std::ranges::find(TYPES, &p_type) != std::end(TYPES);
}

// The index counts the fields of the type. For a type with axes it picks the letter instead of the
// field's own name, so field 2 of a Vector3 is "z".
std::string_view NameOfMember(const TypeInfo& p_type, size_t p_index) {
    static constexpr std::string_view AXES[] = {"x", "y", "z", "w"};
    return HasAxes(p_type) ? AXES[p_index] : p_type.Members().Fields[p_index].Name;
}

constexpr std::string_view CHANNELS[] = {"r", "g", "b", "a"};

// A colour answers to two sets of names: its first member is found as "x" and as "r". So the
// reader takes both styles without being told which one it gets.
bool IsMember(const TypeInfo& p_type, size_t p_index, std::string_view p_name) {
    return NameOfMember(p_type, p_index) == p_name || (&p_type == &InfoOf<Color>() && CHANNELS[p_index] == p_name);
}

// Visit calls back only when there is a value, and the callback clears the flag. The flag
// therefore stays true for an empty Maybe; other kinds are never absent.
bool IsAbsent(const TypeInfo& p_type, const void* p_value) {
    if (p_type.Kind != EKind::Maybe) return false;
    bool isAbsent = true;
    p_type.Visit(p_value,
                 {&isAbsent, [](void* p_flag, const void*, const void*) { *static_cast<bool*>(p_flag) = false; }});
    return isAbsent;
}

/// The number of bytes of the letter beyond ASCII with which the text begins; 0 when it is no UTF-8.
size_t Utf8Length(std::string_view p_text) {
    // The smallest code that needs each length, with the length as index. It refuses letters
    // written with more bytes than necessary: C0 80 gives code 0, which is below 0x80.
    constexpr uint32_t LOWEST[] = {0, 0, 0x80, 0x800, 0x10000};
    // The leading one bits of the first byte give the length: E2 is 11100010, so 3. ASCII gives 0
    // and a stray following byte gives 1, and both are refused below. The text must not be empty.
    const size_t length = std::countl_one(static_cast<uint8_t>(p_text[0]));
    if (length < 2 || length > 4 || length > p_text.size()) return 0;
    // The shift binds before the mask, so length 3 keeps the low four bits. For E2 82 AC the code
    // goes from 2 to 0x82 to 0x20ac, as each following byte adds six bits.
    uint32_t code = p_text[0] & 0x7f >> length;
    for (const char next : p_text.substr(1, length - 1)) {
        if ((next & 0xc0) != 0x80) return 0;
        code = code << 6 | (next & 0x3f);
    }
    // Codes from 0xd800 to 0xdfff are halves of UTF-16 pairs and not letters, so UTF-8 may not
    // hold them.
    return code >= LOWEST[length] && code <= 0x10ffff && (code < 0xd800 || code > 0xdfff) ? length : 0;
}

// Serves for one document. When it throws, the string keeps what was already appended and m_depth
// stays raised.
class Writer {
public:
    Writer(std::string& p_to, JsonStyle p_style) : m_to(p_to), m_style(p_style) {}

    void Write(const TypeInfo& p_type, const void* p_value) {
        // Each nested value passes through here, so the count is the number of values that are
        // open. The outermost is 1; the 65th level throws.
        if (++m_depth > MAX_NESTING) throw JsonError("values nested too deeply");
        switch (p_type.Kind) {
            case EKind::Bool:
                m_to += *static_cast<const bool*>(p_value) ? "true" : "false";
                break;
            case EKind::Integer:
                // The cast makes the loaded number unsigned again, so the largest 64-bit value
                // prints as 18446744073709551615 and not as -1.
                if (p_type.IsSigned)
                    Plain(p_type.Load(p_value));
                else
                    Plain(static_cast<uint64_t>(p_type.Load(p_value)));
                break;
            case EKind::Float:
                // A float must be formatted as a float. Widened to double first, 0.1f would print
                // as 0.10000000149011612 instead of 0.1.
                if (p_type.Size == sizeof(float))
                    Number(*static_cast<const float*>(p_value));
                else
                    Number(*static_cast<const double*>(p_value));
                break;
            case EKind::String:
                String(*static_cast<const std::string*>(p_value));
                break;
            case EKind::Enumeration:
                m_style.IsLegacy ? Plain(p_type.Load(p_value)) : String(p_type.NameOf(p_type.Load(p_value)));
                break;
            case EKind::Struct:
                // A curve has a fixed layout of its own, in either style, and doesn't go through
                // its fields.
                if (&p_type == &InfoOf<Curve>())
                    CurveOf(*static_cast<const Curve*>(p_value));
                else
                    Struct(p_type, p_value);
                break;
            case EKind::List:
            case EKind::Map:
            case EKind::Maybe:
                Contents(p_type, p_value);
                break;
            case EKind::Opaque:
                // Struct leaves opaque members out, so only an opaque value that stands elsewhere,
                // such as in a list, gets here. It needs some text to keep the document well
                // formed.
                m_to += "null";
                break;
        }
        --m_depth;
    }

private:
    template <class T>
    void Plain(T p_value) {
        // Large enough without a check for errors: a 64-bit integer takes at most 20 characters,
        // and the shortest form of a double at most 24.
        char text[32];
        m_to.append(text, std::to_chars(text, std::end(text), p_value).ptr);
    }

    template <class T>
    void Number(T p_value) {
        Plain(Finite(p_value));  // the shortest text that reads back as the same number
    }

    template <class T>
    T Finite(T p_value) const {
        // Every floating-point number of the output passes here. Without a counter from the
        // caller, an infinity or NaN ends the writing; with one, it is counted and 0 is written in
        // its place.
        if (std::isfinite(p_value)) return p_value;
        if (!m_style.ZeroedNumbers) throw JsonError("JSON can't hold a number that is infinite or none");
        ++*m_style.ZeroedNumbers;
        return 0;
    }

    void Rounded(float p_value) {
        // Fixed notation has no exponent, so the largest float needs 39 digits and perhaps a sign.
        char text[64];
        // Three decimals: 0.12345 becomes 123.45, then 123, then 0.123. The product is taken in
        // double because it could overflow a float. -0.0004 rounds to -0, and adding 0.0 makes
        // that 0.
        const double rounded = std::round(static_cast<double>(Finite(p_value)) * 1000) / 1000 + 0.0;  // no "-0"
        m_to.append(text, std::to_chars(text, std::end(text), rounded, std::chars_format::fixed).ptr);
    }

    void String(std::string_view p_text) {
        m_to += '"';
        for (size_t i = 0; i < p_text.size(); ++i) {
            const char letter = p_text[i];
            const auto code = static_cast<unsigned char>(letter);
            if (letter == '"' || letter == '\\') {
                m_to.append({'\\', letter});
            } else if (code < 0x20) {
                static constexpr char DIGITS[] = "0123456789abcdef";
                m_to.append("\\u00").append({DIGITS[code >> 4], DIGITS[code & 15]});
            } else if (code >= 0x80) {
                // A peer's text may hold any bytes, and one wrong byte would make the whole document unreadable.
                const size_t length = Utf8Length(p_text.substr(i));
                // A valid letter is copied whole. Otherwise only one byte is replaced and the next
                // one is tried as a new beginning, so a single bad byte doesn't swallow the good
                // text after it.
                m_to += length > 0 ? p_text.substr(i, length) : "\\ufffd";
                // The loop itself adds the last step, so a letter of three bytes moves the index
                // by 2 here.
                if (length > 0) i += length - 1;
            } else {
                m_to += letter;
            }
        }
        m_to += '"';
    }

    void Name(std::string_view p_name) {
        // The last character tells whether this is the first member. No value ends in an opening
        // brace, because texts end in a quote and objects in a closing one. The caller must have
        // written the brace before.
        if (m_to.back() != '{') m_to += ',';
        String(p_name);
        m_to += ':';
    }

    void Struct(const TypeInfo& p_type, const void* p_value) {
        const auto& fields = p_type.Members().Fields;
        m_to += '{';
        for (size_t i = 0; i < fields.size(); ++i) {
            const TypeInfo& type = *fields[i].Type;
            const void* value = static_cast<const char*>(p_value) + fields[i].Offset;
            // Outside the legacy style an empty Maybe is still written, as null.
            if (type.IsOpaque() || (m_style.IsLegacy && IsAbsent(type, value))) continue;
            Name(m_style.IsLegacy && &p_type == &InfoOf<Color>() ? CHANNELS[i] : NameOfMember(p_type, i));
            // Only the float members of vectors, rotations and colours are rounded. Other floats
            // keep their full precision, and a Vector2Int goes on to Write.
            if (m_style.IsLegacy && type.Kind == EKind::Float && HasAxes(p_type))
                Rounded(*static_cast<const float*>(value));
            else
                Write(type, value);
        }
        m_to += '}';
    }

    void Contents(const TypeInfo& p_type, const void* p_value) {
        // Visit takes a plain function and a pointer, so the lambda can't capture anything. This
        // struct carries the writer, the type and the count to it.
        struct Walk {
            Writer& Self;
            const TypeInfo& Type;
            size_t Count = 0;
        } walk{*this, p_type};
        const auto visit = [](void* p_walk, const void* p_key, const void* p_element) {
            auto& [self, type, count] = *static_cast<Walk*>(p_walk);
            // Name sets the commas between the entries of a map, so only lists need the count for
            // theirs.
            if (type.Kind == EKind::Map)
                self.Key(*type.Key, p_key);
            else if (count > 0)
                self.m_to += ',';
            ++count;
            self.Write(*type.Element, p_element);
        };
        // A Maybe adds no brackets: it is written as its bare value, or as null when Visit found
        // nothing.
        if (p_type.Kind != EKind::Maybe) m_to += p_type.Kind == EKind::Map ? '{' : '[';
        p_type.Visit(p_value, {&walk, visit});
        if (p_type.Kind != EKind::Maybe)
            m_to += p_type.Kind == EKind::Map ? '}' : ']';
        else if (walk.Count == 0)
            m_to += "null";
    }

    /// A member's name is always a text.
    void Key(const TypeInfo& p_type, const void* p_key) {
        // Other keys are written by name even in the legacy style, which writes enumeration values
        // elsewhere as numbers.
        if (p_type.Kind == EKind::String)
            Name(*static_cast<const std::string*>(p_key));
        else
            Name(p_type.NameOf(p_type.Load(p_key)));
    }

    void CurveOf(const Curve& p_curve) {
        const auto tangent = [this](const char* p_name, float p_value) {
            Name(p_name);
            // JSON has no infinity, so a step is written as a text, which Float in the reader
            // turns back. A NaN is not infinite and goes to Number, with its rule for such values.
            std::isinf(p_value) ? String(p_value > 0 ? "Infinity" : "-Infinity") : Number(p_value);  // a step
        };
        m_to += R"({"keys":[)";
        for (const Curve::KeyFrame& key : p_curve.Keys) {
            if (&key != p_curve.Keys.data()) m_to += ',';
            m_to += R"({"time":)";
            Number(key.Time);
            m_to += R"(,"value":)";
            Number(key.Value);
            tangent("inTangent", key.InTangent);
            tangent("outTangent", key.OutTangent);
            // These members are constant, and the reader ignores them along with the length.
            m_to += R"(,"inWeight":0,"outWeight":0,"weightedMode":0,"tangentMode":0})";
        }
        m_to += R"(],"length":)";
        Plain(p_curve.Keys.size());
        m_to += R"(,"preWrapMode":)";
        Plain(static_cast<int32_t>(p_curve.PreWrap));
        m_to += R"(,"postWrapMode":)";
        Plain(static_cast<int32_t>(p_curve.PostWrap));
        m_to += '}';
    }

    std::string& m_to;
    const JsonStyle m_style;
    int m_depth = 0;
};

/// The place that a reader has reached. Only an error makes a text of it.
struct Place {
    const Place* Parent = nullptr;
    // Empty for an element of a list, which is named by its index. It is only a view, so the key
    // or field name behind it must live as long.
    std::string_view Name{};
    size_t Index = 0;
    // Relies on the order of the members: Parent is set before this is computed. The root has
    // depth 0.
    int Depth = Parent ? Parent->Depth + 1 : 0;

    std::string ToText() const {
        if (!Parent) return std::string(Name);
        // Builds the path from the root down, such as Type.items[2].name.
        return Parent->ToText() + (Name.empty() ? "[" + std::to_string(Index) + "]" : "." + std::string(Name));
    }
    [[noreturn]] void Raise(std::string_view p_problem) const {
        throw JsonError(ToText() + ": " + std::string(p_problem));
    }
    [[noreturn]] void RaiseKind(const Json& p_json, std::string_view p_expected) const {
        // Null stands alone, others get a prefix: "is null, must be a list", but "is a JSON
        // string, must be a number".
        const std::string kind = p_json.is_null() ? "null" : std::string("a JSON ") + p_json.type_name();
        Raise("is " + kind + ", must be " + std::string(p_expected));
    }
};

// Holds no state of the walk, as the position travels in the Place. Without a list of misfits the
// first problem ends the reading; with one, the problem is noted and the reading goes on beside
// it.
class Reader {
public:
    Reader(EUnknownMember p_unknown, std::vector<std::string>* p_misfits)
        : m_unknown(p_unknown), m_misfits(p_misfits) {}

    void Read(const TypeInfo& p_type, void* p_value, const Json& p_json, const Place& p_place) const {
        if (p_place.Depth > MAX_NESTING) p_place.Raise("is nested too deeply");
        switch (p_type.Kind) {
            case EKind::Bool:
                if (!p_json.is_boolean()) p_place.RaiseKind(p_json, "true or false");
                *static_cast<bool*>(p_value) = p_json.get<bool>();
                break;
            case EKind::Integer:
                Integer(p_type, p_value, p_json, p_place);
                break;
            case EKind::Float:
                // Whole numbers are accepted too, so 1 reads as 1.0.
                if (!p_json.is_number()) p_place.RaiseKind(p_json, "a number");
                if (p_type.Size == sizeof(double))
                    *static_cast<double*>(p_value) = p_json.get<double>();
                else
                    *static_cast<float*>(p_value) = Single(p_json, p_place);
                break;
            case EKind::String:
                if (!p_json.is_string()) p_place.RaiseKind(p_json, "a text");
                *static_cast<std::string*>(p_value) = p_json.get_ref<const std::string&>();
                break;
            case EKind::Enumeration:
                Enumeration(p_type, p_value, p_json, p_place);
                break;
            case EKind::Struct:
                // The order matters: the special forms are tried first, by type and by the kind of
                // JSON, and whatever is left must be an object. So a layer mask is read from a
                // list of names or from its ordinary fields.
                if (&p_type == &InfoOf<Curve>())
                    CurveOf(*static_cast<Curve*>(p_value), p_json, p_place);
                else if (&p_type == &InfoOf<LayerMask>() && p_json.is_array())
                    Layers(*static_cast<LayerMask*>(p_value), p_json, p_place);
                else if (&p_type == &InfoOf<Color>() && p_json.is_string())
                    Html(*static_cast<Color*>(p_value), p_json, p_place);
                else if (HasAxes(p_type) && p_json.is_array())
                    Axes(p_type, p_value, p_json, p_place);
                else
                    Struct(p_type, p_value, p_json, p_place);
                break;
            case EKind::List:
                // Cleared before null is tested, so null empties the list. Old elements never mix
                // with the read ones.
                p_type.Clear(p_value);
                if (p_json.is_null()) break;
                if (!p_json.is_array()) p_place.RaiseKind(p_json, "a list");
                // Each element has its own Try, so one that doesn't fit leaves the others to be
                // read. The index in the path is the position in the JSON.
                for (size_t i = 0; i < p_json.size(); ++i)
                    Try([&] { Insert(p_type, p_value, p_json[i], {.Parent = &p_place, .Index = i}); });
                break;
            case EKind::Map:
                p_type.Clear(p_value);
                if (p_json.is_null()) break;
                if (!p_json.is_object()) p_place.RaiseKind(p_json, "an object");
                for (const auto& [name, element] : p_json.items())
                    Try([&] { Insert(p_type, p_value, element, {.Parent = &p_place, .Name = name}); });
                break;
            case EKind::Maybe:
                p_type.Clear(p_value);
                // Uses the same place, so a Maybe adds nothing to the path or to the depth.
                if (!p_json.is_null()) Insert(p_type, p_value, p_json, p_place);
                break;
            case EKind::Opaque:
                p_place.Raise("can't be read from a text");
        }
    }

private:
    void Try(auto&& p_read) const {
        // Calls may nest, and the innermost one catches. So a wrong member deep inside costs only
        // that member, and not the element or struct around it.
        if (!m_misfits) return p_read();
        try {
            p_read();
        } catch (const JsonError& error) {
            m_misfits->emplace_back(error.what());
        }
    }

    static float Single(const Json& p_json, const Place& p_place) {
        const double value = p_json.get<double>();
        // The shortest text of the largest float is a little larger than that float. So every number that rounds to it
        // must be accepted.
        constexpr double LARGEST = std::numeric_limits<float>::max(), HALF_A_STEP = 0x1p103;
        // Floats next to the largest are 2^104 apart, so half a step is 2^103. From there on a
        // number would round to infinity: 3.4028235e38 passes, 3.5e38 is refused.
        if (std::abs(value) >= LARGEST + HALF_A_STEP) p_place.Raise(p_json.dump() + " doesn't fit");
        // The clamp brings the accepted numbers just above the largest float back to it, before
        // the conversion.
        return static_cast<float>(std::clamp(value, -LARGEST, LARGEST));
    }

    void Integer(const TypeInfo& p_type, void* p_value, const Json& p_json, const Place& p_place) const {
        // The parser keeps 1.0 as a floating-point number, so it is refused here although its
        // value is whole.
        if (!p_json.is_number_integer()) p_place.RaiseKind(p_json, "a whole number");
        // Eight-byte types need this test before the number becomes an int64_t. A signed one
        // refuses 2^63, which would turn negative. An unsigned one refuses -1, which would turn
        // into 2^64 - 1; the parser stores whole numbers without a minus as unsigned, so the
        // stored kind shows the sign.
        const bool isTooLarge =
            p_type.Size == 8 && (p_type.IsSigned ? p_json.is_number_unsigned() && p_json.get<uint64_t>() > INT64_MAX
                                                 : !p_json.is_number_unsigned());
        if (isTooLarge || !p_type.Store(p_value, p_json.get<int64_t>())) p_place.Raise(p_json.dump() + " doesn't fit");
    }

    void Enumeration(const TypeInfo& p_type, void* p_value, const Json& p_json, const Place& p_place) const {
        // Takes the numbers that the legacy style writes, so both styles can be read.
        if (p_json.is_number_integer()) return Integer(p_type, p_value, p_json, p_place);
        if (!p_json.is_string()) p_place.RaiseKind(p_json, "the name of a value");
        const auto& name = p_json.get_ref<const std::string&>();
        const std::optional<int64_t> number = p_type.FindValue(name);
        if (!number || !p_type.Store(p_value, *number))
            p_place.Raise("\"" + name + "\" is no value of " + std::string(p_type.Members().Name));
    }

    void Struct(const TypeInfo& p_type, void* p_value, const Json& p_json, const Place& p_place) const {
        if (!p_json.is_object()) p_place.RaiseKind(p_json, "an object");
        const auto& fields = p_type.Members().Fields;
        // Goes through the members of the JSON and not through the fields, so a field that the
        // text doesn't mention keeps the value it had. Callers can fill in defaults before.
        for (const auto& [name, member] : p_json.items()) {
            size_t index = 0;
            while (index < fields.size() && !IsMember(p_type, index, name)) ++index;
            const Place place{.Parent = &p_place, .Name = name};
            // An index past the last field means that no name matched. The refusal of an unknown
            // member is raised outside Try, so it ends this struct, and a Try further out, if
            // there is one, notes it.
            if (index < fields.size())
                Try([&] {
                    Read(*fields[index].Type, static_cast<char*>(p_value) + fields[index].Offset, member, place);
                });
            else if (m_unknown == EUnknownMember::Refuse)
                place.Raise("is unknown to " + std::string(p_type.Members().Name));
        }
    }

    void Insert(const TypeInfo& p_type, void* p_container, const Json& p_json, const Place& p_place) const {
        // Carries the context to the callback, as Walk does in the writer.
        struct Element {
            const Reader& Self;
            const TypeInfo& Type;
            const Json& Value;
            const Place& Where;
        } element{*this, p_type, p_json, p_place};
        const auto fill = [](void* p_element, void* p_key, void* p_value) {
            const auto& [self, type, json, place] = *static_cast<Element*>(p_element);
            // The container hands over the slot to fill. The key comes from the name in the place,
            // not from the JSON value; without a key only the value is read.
            if (p_key) self.Key(*type.Key, p_key, place);
            self.Read(*type.Element, p_value, json, place);
        };
        p_type.Insert(p_container, p_place.Index, {&element, fill});
    }

    // The reverse of the writer's Key: a text is copied, and any other key must be a name that
    // FindValue knows.
    void Key(const TypeInfo& p_type, void* p_key, const Place& p_place) const {
        if (p_type.Kind == EKind::String) {
            *static_cast<std::string*>(p_key) = p_place.Name;
            return;
        }
        const std::optional<int64_t> number = p_type.FindValue(p_place.Name);
        if (!number || !p_type.Store(p_key, *number)) p_place.Raise("is no key of this map");
    }

    static void Html(Color& p_color, const Json& p_json, const Place& p_place) {
        if (!ColorExtension::TryGetColorFromHtml(p_json.get_ref<const std::string&>(), p_color))
            p_place.Raise(p_json.dump() + " is no colour, as \"#3d9bff\" or \"#3d9bff80\" are");
    }

    void Axes(const TypeInfo& p_type, void* p_value, const Json& p_json, const Place& p_place) const {
        const auto& fields = p_type.Members().Fields;
        // Checked before the elements are indexed, because nlohmann does not check the index on a
        // constant list. The numbers follow the order of the fields, so [1, 2, 3] sets x, y and z
        // of a Vector3.
        if (p_json.size() != fields.size()) p_place.Raise("must have " + std::to_string(fields.size()) + " numbers");
        for (size_t i = 0; i < fields.size(); ++i)
            Read(*fields[i].Type, static_cast<char*>(p_value) + fields[i].Offset, p_json[i],
                 {.Parent = &p_place, .Index = i});
    }

    /// People write the names of the layers, the program writes their bits.
    static void Layers(LayerMask& p_mask, const Json& p_json, const Place& p_place) {
        // Starts from an empty mask, so an empty list selects no layer.
        p_mask = {};
        for (const Json& name : p_json) {
            // An entry that is no text gets -1 and fails like an unknown name.
            const int32_t layer = name.is_string() ? Engine::LayerNamed(name.get_ref<const std::string&>()) : -1;
            if (layer < 0) p_place.Raise("no layer is named " + name.dump());
            // One bit for each layer: 0 and 3 together give 9. A name that is listed twice changes
            // nothing.
            p_mask.Value |= 1 << layer;
        }
    }

    /// It skips unknown members, which hold settings that this program's curves don't have.
    void CurveOf(Curve& p_curve, const Json& p_json, const Place& p_place) const {
        if (!p_json.is_object()) p_place.RaiseKind(p_json, "a curve");
        // Begins with an empty curve, so unlike in Struct nothing of the old value stays when a
        // member is missing.
        p_curve = {};
        const Place keys{.Parent = &p_place, .Name = "keys"};
        for (const Json& json : p_json.value("keys", Json::array())) {
            // The number of keys read so far is also the position of this one, because a faulty
            // key frame ends the loop.
            const Place place{.Parent = &keys, .Index = p_curve.Keys.size()};
            if (!json.is_object()) place.RaiseKind(json, "a key frame");
            p_curve.Keys.push_back({Float(json, "time", place), Float(json, "value", place),
                                    Float(json, "inTangent", place), Float(json, "outTangent", place)});
        }
        p_curve.PreWrap = static_cast<ECurveWrap>(p_json.value("preWrapMode", int32_t{0}));
        p_curve.PostWrap = static_cast<ECurveWrap>(p_json.value("postWrapMode", int32_t{0}));
    }
    static float Float(const Json& p_object, const char* p_name, const Place& p_place) {
        const auto found = p_object.find(p_name);
        // A missing number counts as 0, also for the time and the value of a key frame.
        if (found == p_object.end()) return 0;
        constexpr float STEP = std::numeric_limits<float>::infinity();
        if (found->is_string()) return *found == "Infinity" ? STEP : *found == "-Infinity" ? -STEP : 0;
        const Place place{.Parent = &p_place, .Name = p_name};
        if (!found->is_number()) place.RaiseKind(*found, "a number");
        return Single(*found, place);
    }

    const EUnknownMember m_unknown;
    std::vector<std::string>* const m_misfits;
};

}

// Appends to the string and doesn't clear it.
void WriteJson(const TypeInfo& p_type, const void* p_value, std::string& p_to, JsonStyle p_style) {
    Writer(p_to, p_style).Write(p_type, p_value);
}

void ReadJson(const TypeInfo& p_type, void* p_value, std::string_view p_text, EUnknownMember p_unknown,
              std::vector<std::string>* p_misfits) {
    // The name of the type begins every path in the messages.
    const Place root{.Name = p_type.Members().Name};
    // The limit must hold during parsing: even copying or printing a value that is nested too deeply exhausts the
    // stack.
    const auto limitDepth = [&](int p_depth, Json::parse_event_t, Json&) {
        if (p_depth > MAX_NESTING) root.Raise("is nested too deeply");
        // False would make the parser drop the element silently.
        return true;
    };
    try {
        // The whole text is parsed before Read begins, so a syntax error leaves the value
        // untouched. A later error can leave it partly filled.
        Reader(p_unknown, p_misfits).Read(p_type, p_value, Json::parse(p_text, limitDepth), root);
    } catch (const Json::exception& error) {
        // Not only the parser throws these: value() in CurveOf does so too when a wrap mode is no
        // number. The message then names just the root.
        root.Raise(error.what());
    }
}

}
