/*
 * Turns the short form of a screen into the full form of an object file. Resolve first works on
 * the short form: it replaces pieces by their bodies, merges styles and puts children into slots.
 * ObjectOf then walks the finished tree, writes out shorthands, computes rectangles and splits
 * members into object fields and components. Theme supplies colours, sizes, styles and pieces to
 * both passes. Component names are looked up in the engine's table, so the components must be
 * registered before the first screen is expanded.
 */
#include "core/assets/ScreenContent.h"

#include <algorithm>

#include "core/assets/ContentFile.h"
#include "core/assets/SceneComponents.h"
#include "core/base/ContentFolder.h"
#include "core/math/ColorPalette.h"
#include "core/math/Times.h"
#include "engine/ui/Label.h"
#include "engine/ui/Layout.h"

namespace Drovix::Assets {
namespace {

using Json = ContentJson;
namespace fs = std::filesystem;

constexpr int DEEPEST = 48;  // a deeper tree must have a piece or a style that contains itself

// Removes the member as well as returning it, so that later loops over the node do not meet it
// again. An absent member gives null.
Json Take(Json& p_object, const char* p_member) {
    Json taken = p_object.contains(p_member) ? std::move(p_object[p_member]) : Json();
    p_object.erase(p_member);
    return taken;
}

// A lower-case first letter marks an argument of a piece, which sets it apart from members such as
// "Name" or "Label".
bool IsParameter(const std::string& p_name) { return !p_name.empty() && p_name[0] >= 'a' && p_name[0] <= 'z'; }

const Json& Entry(const Json& p_table, const std::string& p_name, const std::string& p_kind) {
    if (!p_table.contains(p_name)) throw JsonError("there is no " + p_kind + " \"" + p_name + "\"");
    return p_table[p_name];
}

/// Puts the name of an element before the description of an error in it.
Json Within(const Json& p_node, auto&& p_read) {
    // Falls back from "Name" to "Is". An element with neither adds no prefix, and nested calls
    // build a path of names from the outside in.
    const std::string name = p_node.is_object() ? p_node.value("Name", p_node.value("Is", Json(""))).dump() : "\"\"";
    try {
        return p_read();
    } catch (const std::exception& error) {
        throw JsonError(name == "\"\"" ? error.what() : name + ": " + error.what());
    }
}

class Theme {
public:
    Theme() {
        const fs::path folder = ContentFolder();
        Json theme = Read(folder / "ui/theme.json");
        m_colors = Take(theme, "Colors"), m_sizes = Take(theme, "Sizes"), m_styles = Take(theme, "Styles");
        for (const auto& file : fs::directory_iterator(folder / "ui/pieces")) {
            if (file.path().extension() != ".json") continue;
            const Json pieces = Read(file);
            for (const auto& [name, piece] : pieces.items())
                if (!m_pieces.emplace(name, Json(piece)).second)
                    RaiseIn(file, "there is another piece \"" + name + "\"");
        }
    }

    const Json& Piece(const std::string& p_name) const { return Entry(m_pieces, p_name, "piece"); }

    /// The settings of a component, with the values of the style that they name where they have none themselves.
    Json Styled(const std::string& p_component, Json p_settings, int p_depth = 0) const {
        // A bare string is short for naming a style, and a list holds the settings of several
        // components, each styled by itself.
        if (p_settings.is_string()) p_settings = {{"Style", p_settings}};
        if (p_settings.is_array())
            for (Json& one : p_settings) one = Styled(p_component, one, p_depth);
        if (!p_settings.is_object() || !p_settings.contains("Style")) return p_settings;
        if (p_depth > DEEPEST) throw JsonError("a style is made of itself");
        const std::string kind = p_component == "GradientImage" ? "Image" : p_component;
        const Json& styles = Entry(m_styles, kind, "style for");
        // A style may name another style, so it is resolved before the settings are laid over it.
        // With a style {"Size": 20, "Color": "ink"}, settings of {"Style": "Title", "Size": 30}
        // end as size 30 in ink. A null in the settings removes the style's value.
        Json styled = Styled(kind, Entry(styles, Take(p_settings, "Style"), kind + " style"), p_depth + 1);
        styled.merge_patch(p_settings);
        return styled;
    }

    /// A value in the form in which its type is read.
    Json Spelled(const TypeInfo& p_type, Json p_value) const {
        // Null passes through untouched, so an optional value can stay unset.
        if (p_value.is_null()) return p_value;
        if (&p_type == &InfoOf<Color>()) return p_value.is_string() ? ColorNamed(p_value) : p_value;
        if (p_type.Kind == TypeInfo::EKind::Float)
            return p_value.is_string() ? Entry(m_sizes, p_value, "size") : p_value;
        if (p_type.Kind == TypeInfo::EKind::Maybe) return Spelled(*p_type.Element, p_value);
        if (p_type.Kind == TypeInfo::EKind::List && p_value.is_array())
            for (Json& element : p_value) element = Spelled(*p_type.Element, element);
        if (p_type.Kind != TypeInfo::EKind::Struct) return p_value;
        if (!p_value.is_object()) p_value = WrittenOut(p_type, p_value);
        const auto& fields = p_type.Members().Fields;
        // A struct may be written as a list in field order or as an object by field name. Fields
        // that are not given are skipped, and the rest are spelled by their own types.
        for (size_t i = 0; i < fields.size(); ++i) {
            if (p_value.is_array() && i < p_value.size()) p_value[i] = Spelled(*fields[i].Type, p_value[i]);
            if (const auto member = p_value.find(fields[i].Name); member != p_value.end())
                *member = Spelled(*fields[i].Type, *member);
        }
        return p_value;
    }

    template <class T>
    T Value(const Json& p_value, T p_default = {}) const {
        // The value goes through text because FromJson reads text.
        return p_value.is_null() ? p_default : FromJson<T>(Spelled(InfoOf<T>(), p_value).dump());
    }

private:
    static Json Read(const fs::path& p_file) {
        try {
            return ParseContent(ReadContentFile(p_file));
        } catch (const JsonError& error) {
            RaiseIn(p_file, error.what());
        }
    }

    /// "ink", "#1c2040", or either with its opacity in percent: "ink/40".
    Json ColorNamed(const std::string& p_text) const {
        const size_t slash = p_text.find('/');
        const std::string name = p_text.substr(0, slash);
        const std::string color = name.starts_with('#') ? name : Entry(m_colors, name, "colour").get<std::string>();
        // Without a slash the colour is returned as it is, including any alpha it carries.
        if (slash == p_text.npos) return color;
        // Two hexadecimal digits and the terminating zero.
        char alpha[3];
        std::snprintf(alpha, sizeof alpha, "%02x",
                      Engine::ToByte(std::strtof(p_text.c_str() + slash + 1, nullptr) / 100));
        // Keeps "#rrggbb" only, so the given opacity replaces an alpha that the named colour
        // already had.
        return color.substr(0, 7) + alpha;
    }

    static Json WrittenOut(const TypeInfo& p_type, const Json& p_value) {
        const bool isList = p_value.is_array();
        if (&p_type == &InfoOf<Vector2>() && !isList) return Json::array({p_value, p_value});
        if (&p_type == &InfoOf<Vector3>() && !isList) return Json::array({p_value, p_value, p_value});
        if (&p_type == &InfoOf<LocalizedString>()) return {{"Term", p_value}};
        if (&p_type == &InfoOf<ColorPalette>()) return {{"Colors", isList ? p_value : Json::array({p_value})}};
        if (&p_type == &InfoOf<Times::Duration>() && p_value.is_number())
            return {{"Ticks", Times::Duration::FromSeconds(p_value.get<float>()).Ticks}};
        if (&p_type != &InfoOf<Engine::Insets>() || (isList && p_value.size() != 2 && p_value.size() != 4))
            return p_value;
        // The index wraps around the list, so [8, 4] gives left 8, top 4, right 8 and bottom 4,
        // while a single number goes to all four sides. Lists of other lengths were returned
        // unchanged above.
        const auto side = [&](size_t p_index) { return isList ? p_value[p_index % p_value.size()] : p_value; };
        return {{"Left", side(0)}, {"Top", side(1)}, {"Right", side(2)}, {"Bottom", side(3)}};
    }

    Json m_colors, m_sizes, m_styles, m_pieces = Json::object();
};

// --- Pieces

/// A member whose argument is null is left out.
void FillIn(Json& p_json, const Json& p_arguments) {
    // Only a whole string that starts with "$" is a parameter. The argument is put in as it stands
    // and is not searched for further parameters.
    if (p_json.is_string() && p_json.get_ref<const std::string&>().starts_with('$')) {
        p_json = Entry(p_arguments, p_json.get<std::string>().substr(1), "parameter");
        return;
    }
    if (!p_json.is_structured()) return;
    for (auto member = p_json.begin(); member != p_json.end();) {
        const bool wasNull = member->is_null();
        FillIn(*member, p_arguments);
        // Only a null that came from an argument removes its member; a null written in the piece
        // stays. "If" is kept, since AddChildren reads its null as a reason to drop the element,
        // and without it the element would appear. The is_object test must come before key(),
        // which throws for lists.
        const bool isLeftOut = member->is_null() && !wasNull && !(p_json.is_object() && member.key() == "If");
        member = isLeftOut ? p_json.erase(member) : std::next(member);
    }
}

// Searches depth first and returns the first open slot, or null. The pointer lies inside p_node,
// so it must not be used after the tree around it has been rearranged.
Json* SlotOf(Json& p_node) {
    if (p_node.contains("Slot")) return &p_node;
    for (Json& child : p_node["Children"])
        if (Json* slot = SlotOf(child)) return slot;
    return nullptr;
}

bool IsOneOf(const std::string& p_name, std::initializer_list<std::string_view> p_names) {
    return std::ranges::count(p_names, p_name) > 0;
}

bool IsComponent(const std::string& p_name) { return Engine::ComponentTypes::Find(p_name) != nullptr; }

Json Resolve(const Theme& p_theme, Json p_node, int p_depth, bool p_isPiece = false);

void AddChildren(const Theme& p_theme, const Json& p_children, int p_depth, Json& p_to) {
    // Null counts as no children. Nested lists are flattened into the same parent, which lets an
    // argument that is a list stand among other children.
    if (!p_children.is_null() && !p_children.is_array()) throw JsonError("Children: must be a list");
    for (const Json& child : p_children) {
        if (child.is_array())
            AddChildren(p_theme, child, p_depth, p_to);
        else if (!child.contains("If") || (!child["If"].is_null() && child["If"] != false))
            p_to.push_back(Within(child, [&] { return Resolve(p_theme, child, p_depth + 1); }));
    }
}

Json BodyOf(const Theme& p_theme, const std::string& p_piece, const Json& p_user, int p_depth) {
    // Copies the piece, as the theme's own must stay unfilled for the next use. "Takes" holds the
    // parameters with their defaults, and a lower-case member that is not listed there is an
    // error.
    Json body = p_theme.Piece(p_piece), arguments = Take(body, "Takes");
    for (const auto& [name, value] : p_user.items()) {
        if (!IsParameter(name)) continue;
        if (!arguments.contains(name)) throw JsonError("\"" + p_piece + "\" takes no \"" + name + "\"");
        arguments[name] = value;
    }
    // Filled in before Resolve, so that pieces, styles and conditions inside the body see the
    // arguments and not the "$" names.
    FillIn(body, arguments);
    if (!body.contains("Name")) body["Name"] = p_piece;
    return Resolve(p_theme, std::move(body), p_depth + 1, true);
}

/// Replaces all pieces and styles from this node down by what they stand for.
Json Resolve(const Theme& p_theme, Json p_node, int p_depth, bool p_isPiece) {
    if (!p_node.is_object()) throw JsonError("an element must be an object");
    if (p_depth > DEEPEST) throw JsonError("a piece is made of itself");
    const Json piece = Take(p_node, "Is");
    const bool isSlot = !Take(p_node, "Slot").is_null();
    Json own = {{"Children", Json::array()}};
    // The node's own children are kept apart until the end, so that the search for a slot below
    // sees only those of the piece.
    AddChildren(p_theme, Take(p_node, "Children"), p_depth, own["Children"]);
    Json node = piece.is_null() ? Json{{"Children", Json::array()}} : BodyOf(p_theme, piece, p_node, p_depth);
    for (const auto& [name, value] : p_node.items()) {
        // Arguments were already used by BodyOf. Without a piece a lower-case member is kept, and
        // ObjectOf then treats it as a component name.
        if (name == "If" || (IsParameter(name) && !piece.is_null())) continue;
        // A direction given here replaces the piece's own.
        for (const char* direction : {"Row", "Column", "Grid"})
            if (IsOneOf(name, {"Row", "Column", "Grid"}) && name != direction) node.erase(direction);
        // Objects merge member by member, lists are replaced whole, and null removes what the
        // piece had set.
        node.merge_patch(Json{{name, IsComponent(name) ? p_theme.Styled(name, value) : value}});
    }
    Json* slot = SlotOf(node);
    // A slot stays marked when this element is itself declared one, or when a piece's body is
    // built on another piece whose slot it has not replaced by one among its own children. The
    // user's children then land in that inner slot.
    const bool staysOpen = isSlot || (p_isPiece && slot && !SlotOf(own));
    if (!slot) slot = &node;
    slot->erase("Slot");
    if (staysOpen) (*slot)["Slot"] = true;
    // If a piece "Panel" has a child "Content" marked as its slot, the children of {"Is": "Panel"}
    // are added to "Content". Without a slot they go to the node itself.
    for (Json& child : own["Children"]) (*slot)["Children"].push_back(std::move(child));
    return node;
}

// --- Objects

Json RectOf(const Theme& p_theme, Json& p_node, const Engine::FitterSettings& p_fit) {
    using Engine::Along;
    const int place = static_cast<int>(p_theme.Value(Take(p_node, "At"), Engine::EAlign::Center));
    // The nine alignments are numbered row by row from the top, while y grows upwards. Place 5 is
    // column 2 of row 1 and gives the anchor (1, 0.5).
    const Vector2 anchor{static_cast<float>(place % 3) / 2, 1 - static_cast<float>(place / 3) / 2};
    const auto margin = p_theme.Value<Engine::Insets>(Take(p_node, "Margin"));
    Engine::RectSettings rect{anchor, anchor, p_theme.Value(Take(p_node, "Pivot"), anchor),
                              p_theme.Value<Vector2>(Take(p_node, "Offset")),
                              p_theme.Value<Vector2>(Take(p_node, "Size"))};
    for (const int axis : {0, 1}) {
        const float low = axis == 0 ? margin.Left : margin.Bottom, high = axis == 0 ? margin.Right : margin.Top;
        const float pivot = Along(rect.Pivot, axis), at = Along(anchor, axis);
        float &size = Along(rect.SizeDelta, axis), &position = Along(rect.AnchoredPosition, axis);
        if (size > 0 || (axis == 0 ? p_fit.Width : p_fit.Height)) {
            // Moves the pivot so that the element's edge, and not its pivot, sits at the anchor
            // plus the margin. At the right edge with size 100, pivot 0.5 and margin 10, the
            // position is -50 - 10 = -60. A centred axis ignores the margin.
            position += (pivot - at) * size + (at == 0 ? low : at == 1 ? -high : 0);
        } else {
            // An axis with neither a positive size nor a fitter stretches over the parent. With
            // margins 10 and 20 and pivot 0.5, the size becomes -30 and the position 10 - 15 = -5.
            Along(rect.AnchorMin, axis) = 0, Along(rect.AnchorMax, axis) = 1;
            size = -low - high;
            position += low + size * pivot;
        }
    }
    Json json = Json::parse(ToJson(rect));
    // Settings written out in full win over the computed ones.
    if (p_node.contains("RectTransform")) json.update(Take(p_node, "RectTransform"));
    return json;
}

/// Some members stand for a component, or for one of its settings. They are replaced by what they stand for.
void WriteOutShorthands(Json& p_node) {
    const auto move = [&](const char* p_from, const char* p_component, const char* p_setting) {
        // Creates the component when the node lacks it, so "Text" alone is enough to get a Label.
        if (Json value = Take(p_node, p_from); !value.is_null()) p_node[p_component][p_setting] = std::move(value);
    };
    for (const char* direction : {"Row", "Column", "Grid"}) {
        if (!p_node.contains(direction)) continue;
        Json layout = Take(p_node, direction);
        layout["Direction"] = direction;
        p_node["LayoutGroup"] = std::move(layout);
    }
    for (const char* setting : {"Grow", "MinSize", "Ignored"}) move(setting, "LayoutElement", setting);
    move("Term", "LocalizedLabel", "Term");
    move("Text", "Label", "Text");
    if (const Json fit = Take(p_node, "Fit"); !fit.is_null()) {
        if (fit != "Width" && fit != "Height" && fit != "Both") throw JsonError("Fit: must be Width, Height or Both");
        p_node["ContentSizeFitter"] = {{"Width", fit != "Height"}, {"Height", fit != "Width"}};
    }
    if (p_node.contains("Rotation") && p_node["Rotation"].is_number())
        p_node["Rotation"] = Json::array({0, 0, p_node["Rotation"]});
    if (p_node.contains("Scale") && p_node["Scale"].is_number())
        p_node["Scale"] = Json::array({p_node["Scale"], p_node["Scale"], p_node["Scale"]});
}

Json ObjectOf(const Theme& p_theme, Json p_node) {
    // Comes first because "Fit" becomes a ContentSizeFitter, which RectOf needs to know which axes
    // must not stretch.
    WriteOutShorthands(p_node);
    Json object = Json::object(), components = Json::object();
    const auto fit = p_theme.Value<Engine::FitterSettings>(p_node.value("ContentSizeFitter", Json()));
    // RectOf also takes "At", "Margin", "Pivot", "Offset" and "Size" off the node, which would
    // otherwise end up as component names below. An object made from a template gets no computed
    // rectangle.
    if (!p_node.contains("Template")) components["RectTransform"] = RectOf(p_theme, p_node, fit);
    for (Json& child : Take(p_node, "Children")) {
        if (!child.contains("Name") && !child.contains("Template")) child["Name"] = "";
        object["Children"].push_back(Within(child, [&] { return ObjectOf(p_theme, child); }));
    }
    for (const auto& [name, value] : p_node.items())
        if (IsOneOf(name, {"Name", "Template", "Tag", "Layer", "IsActive", "Position", "Rotation", "Scale"}))
            object[name] = value;
        else if (name != "Slot")
            components[name] = value;
    for (auto& [name, settings] : components.items()) {
        const Engine::ComponentType* type = Engine::ComponentTypes::Find(name);
        const TypeRecord* record = type ? SettingsOf(*type) : nullptr;
        if (!record) throw JsonError(name + ": no scene component has that name (new views need a row in app/views/)");
        // The full form holds a list per component name, since an object may have several of one
        // type.
        if (!settings.is_array()) settings = Json::array({settings});
        for (Json& one : settings) one = p_theme.Spelled(record->Info, one);
    }
    object["Components"] = std::move(components);
    return object;
}

}

ContentJson ExpandScreen(const ContentJson& p_screen) {
    // Read on the first call and shared by later ones; the language makes this initialisation
    // thread-safe. Later edits to the theme or the pieces are not picked up.
    static const Theme theme;
    return Within(p_screen, [&] {
        Json screen = Resolve(theme, p_screen, 0);
        // BodyOf names a nameless body after its piece, so that name has to be removed here.
        if (!p_screen.contains("Name")) screen.erase("Name");  // it is named as its asset
        return ObjectOf(theme, std::move(screen));
    });
}

}
