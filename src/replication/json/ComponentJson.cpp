/*
 * Translates between one component and its JSON member, and parses the texts that hold such
 * members. Id, Position, Rotation and EntityTemplateInstance have their own branches, which write
 * the inner value without its wrapper; other types go by their field descriptions. A further short
 * form needs a branch in HasShortForm, WriteComponent and ReadComponent alike, or what is written
 * can't be read back.
 */
#include "replication/json/ComponentJson.h"

#include "core/components/AssetComponents.h"
#include "core/components/Components.h"
#include "core/components/TransformComponents.h"

namespace Drovix::Serialization::Json {

using Templates::EntityTemplateInstance;
using Transforms::Position;
using Transforms::Rotation;

Document Parse(std::string_view p_text) {
    constexpr int MAX_NESTING = 64;
    try {
        // The parser calls this as it goes deeper, so the text is refused before its whole tree is
        // built. The limit also bounds the recursion of dump in ReadComponent.
        return Document::parse(p_text, [](int p_depth, Document::parse_event_t, const Document&) {
            if (p_depth > MAX_NESTING) throw JsonError("the text is nested too deeply");
            return true;
        });
    } catch (const Document::exception& error) {
        throw JsonError(error.what());
    }
}

Document ParseEntities(std::string_view p_text) {
    Document document = Parse(p_text);
    const auto list = document.find("Entities");
    // For a document that is no object, find gives end() as well, so a bare number or list ends in
    // the same error.
    if (list == document.end() || !list->is_array()) throw JsonError("the text has no list \"Entities\"");
    return std::move(*list);
}

template <class T>
static bool Is(const TypeRecord& p_type) {
    return &p_type.Info == &InfoOf<T>();
}

bool HasShortForm(const TypeRecord& p_type) {
    return Is<Id>(p_type) || Is<Position>(p_type) || Is<Rotation>(p_type) || Is<EntityTemplateInstance>(p_type);
}

void WriteComponent(const TypeRecord& p_type, const AnyComponent& p_component, std::string& p_to, JsonStyle p_style) {
    const auto write = [&]<class T>(const T& p_value) { WriteJson(InfoOf<T>(), &p_value, p_to, p_style); };
    // Right after an opening bracket the name follows directly; after {"Id":12 a comma comes
    // first.
    p_to.append(p_to.back() == '{' ? "\"" : ",\"").append(p_type.Name).append("\":");
    if (Is<Id>(p_type)) return write(p_component.As<Id>().Value);
    if (Is<Position>(p_type)) return write(p_component.As<Position>().Value);
    // Adding zero turns -0 into 0.
    if (Is<Rotation>(p_type)) return write(p_component.As<Rotation>().Value.EulerAngles() + Vector3());
    if (Is<EntityTemplateInstance>(p_type)) return write(p_component.As<EntityTemplateInstance>().Id);
    WriteJson(p_type.Info, p_type.ValueOf(p_component), p_to, p_style);
}

template <class T>
static T ReadShortForm(const TypeRecord& p_type, const std::string& p_text) {
    try {
        return FromJson<T>(p_text, EUnknownMember::Skip);
    } catch (const JsonError& error) {
        throw JsonError(std::string(p_type.Name) + ": " + error.what());
    }
}

AnyComponent ReadComponent(const TypeRecord& p_type, const Document& p_value, std::vector<std::string>* p_misfits) {
    const std::string text = p_value.dump();
    // A bad value in a short form throws even when p_misfits is given, since the list is handed to
    // ReadJson alone.
    if (Is<Id>(p_type)) return MakeComponent<Id>({ReadShortForm<uint32_t>(p_type, text)});
    if (Is<Position>(p_type)) return MakeComponent<Position>({ReadShortForm<Vector3>(p_type, text)});
    if (Is<Rotation>(p_type))
        return MakeComponent<Rotation>({Quaternion::FromEuler(ReadShortForm<Vector3>(p_type, text))});
    if (Is<EntityTemplateInstance>(p_type))
        return MakeComponent<EntityTemplateInstance>({ReadShortForm<Text>(p_type, text)});
    AnyComponent made = p_type.New();
    // The value is still ours alone. It becomes constant when others can see it.
    ReadJson(p_type.Info, const_cast<void*>(p_type.ValueOf(made)), text, EUnknownMember::Skip, p_misfits);
    return made;
}

}
