/*
 * Finds component settings that refer to an object by a name that cannot be found from their
 * owner. The checker first notes which keys serve as templates, then builds each remaining file's
 * objects as bare named trees in the templates scene, with templates unfolded. The settings are
 * walked by their type information, and each PartName in them is looked up in that tree with
 * FindNearest. Nothing is thrown for a missing name: the messages gather in Problems, which
 * CheckParts hands back.
 */
#include "core/assets/PartCheck.h"

#include <set>

#include "core/assets/SceneComponents.h"
#include "engine/Part.h"
#include "engine/Scene.h"

namespace Drovix::Assets {
namespace {

/// Calls p_visit(name, place) for each PartName in a value, however deep it is.
void ForEachPartName(const TypeInfo& p_type, const void* p_value, const std::string& p_place, const auto& p_visit) {
    // The type is recognised by the address of its TypeInfo, and this test comes first so that a
    // PartName is reported whole, whatever kind its type has.
    if (&p_type == &InfoOf<PartName>()) {
        p_visit(*static_cast<const PartName*>(p_value), p_place);
    } else if (p_type.Kind == TypeInfo::EKind::Struct) {
        for (const TypeMembers::Field& field : p_type.Members().Fields)
            ForEachPartName(*field.Type, static_cast<const char*>(p_value) + field.Offset,
                            p_place + "." + std::string(field.Name), p_visit);
    } else if (p_type.Element) {
        // Elements keep the place of their container, so a message names the list but not the
        // index in it.
        const auto visit = [&](const void* p_element) {
            ForEachPartName(*p_type.Element, p_element, p_place, p_visit);
        };
        // Visit takes a context pointer and a function without captures, so the lambda travels as
        // the context and is cast back inside. It lives on this stack frame, which is enough while
        // Visit runs.
        p_type.Visit(p_value, {const_cast<void*>(static_cast<const void*>(&visit)),
                               [](void* p_context, const void*, const void* p_element) {
                                   (*static_cast<decltype(visit)*>(p_context))(p_element);
                               }});
    }
}

class PartChecker {
public:
    explicit PartChecker(const std::map<std::string, ObjectFile>& p_files) : m_files(p_files) {
        // All files are scanned before the first Check, because a template may be used by a file
        // that comes later in the map.
        for (const auto& [key, file] : m_files)
            for (const ObjectContent& root : file.Roots) NoteTemplates(root);
    }

    /// A template itself is not checked: each of its copies is, and may have added the parts.
    void Check(const std::string& p_key, const ObjectFile& p_file) {
        if (m_templates.contains(p_key)) return;
        for (const ObjectContent& root : p_file.Roots) {
            Engine::Object& object = Engine::Object::Create(p_key, Engine::Scene::Templates());
            // The pointers noted for the previous root refer to objects that DestroyNow has ended,
            // so they must go before the next tree is placed.
            m_placed.clear();
            Place(root, object);
            // Runs only once the whole tree stands, since a setting may name an object that is
            // placed after its owner.
            for (const auto& [owner, content] : m_placed) CheckComponents(*content, *owner, p_file.File);
            object.DestroyNow();
        }
    }

    std::vector<std::string> Problems;

private:
    void NoteTemplates(const ObjectContent& p_object) {
        if (p_object.Values.Template) m_templates.insert(*p_object.Values.Template);
        for (const ObjectContent& child : p_object.Children) NoteTemplates(child);
    }

    /// Makes the tree of names that this content will have in the game.
    void Place(const ObjectContent& p_content, Engine::Object& p_object) {
        const Text &name = p_content.Values.Name, &original = p_content.Values.Template;
        // The template is laid on the same object first, so its children and components count as
        // this object's own. The object then appears in m_placed once for the template and once
        // for its user, and a name given by the user replaces the template's.
        if (const auto found = m_files.find(original.value_or("")); found != m_files.end())
            Place(found->second.Roots[0], p_object);
        if (name || original) p_object.SetName(name ? *name : *original);
        m_placed.emplace_back(&p_object, &p_content);
        for (const ObjectContent& child : p_content.Children) {
            Engine::Object& part = Engine::Object::Create("", p_object.Scene());
            part.SetParent(&p_object);
            Place(child, part);
        }
    }

    void CheckComponents(const ObjectContent& p_content, Engine::Object& p_owner, const std::string& p_file) {
        for (const auto& [type, settings] : p_content.Components) {
            // Component types must have been added through AddSceneComponents by now, as
            // SettingsOf gives null for others.
            const TypeRecord& record = *SettingsOf(*type);
            const auto check = [&](const PartName& p_name, const std::string& p_place) {
                // An empty name refers to nothing and is accepted.
                if (!p_name.empty() && !Engine::FindNearest(p_owner, p_name))
                    Problems.push_back(p_file + ": " + p_owner.Name() + ": " + p_place + ": no object is named \"" +
                                       p_name + "\"");
            };
            ForEachPartName(record.Info, record.ValueOf(settings), std::string(type->Name), check);
        }
    }

    const std::map<std::string, ObjectFile>& m_files;
    std::set<std::string> m_templates;
    std::vector<std::pair<Engine::Object*, const ObjectContent*>> m_placed;
};

}

std::vector<std::string> CheckParts(const std::map<std::string, ObjectFile>& p_files) {
    PartChecker checker(p_files);
    for (const auto& [key, file] : p_files) checker.Check(key, file);
    return std::move(checker.Problems);
}

}
