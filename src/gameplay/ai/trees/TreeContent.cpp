/*
 * Turns JSON text into behaviour trees, shared parts and blackboards, and registers a reader for
 * each as an asset type. ReadTree gives one TreeReader the shared parts first and the tree last,
 * so the tree's own Variables and Parts win. The reader descends node by node, and each task fills
 * its fields through ReadField and ReadParameter, which take members out of m_fields. Problems
 * travel up as JsonError and gather the path to the faulty node on their way.
 */
#include "gameplay/ai/trees/TreeContent.h"

#include <set>

#include "core/assets/AssetContent.h"
#include "core/assets/ContentFile.h"
#include "core/assets/ContentJson.h"
#include "core/math/Ranges.h"
#include "core/types/Json.h"
#include "engine/behaviour/CommentNode.h"
#include "gameplay/ai/tasks/TaskTable.h"

namespace Drovix::AI {
namespace {

using Assets::ContentJson;
using Engine::NodeDesign;
using Tasks::TaskTable;
using EKind = NodeDesign::EKind;

const TaskTable& AllTasks() {
    static const TaskTable table = [] {
        using namespace Tasks;
        TaskTable made;
        // Rows.emplace doesn't overwrite, so if two of these functions added the same task name,
        // the earlier row would stay.
        for (auto add : {AddConditionTasks, AddCombatTasks, AddPositionTasks, AddExplorationTasks, AddMovementTasks})
            add(made);
        return made;
    }();
    return table;
}

// Nested calls build a path from the outside in: an unknown task Wlk in the first guard reads
// "If[0]: Wlk: there is no task of that name".
template <class TRead>
auto At(const std::string& p_place, TRead&& p_read) {
    try {
        return p_read();
    } catch (const JsonError& error) {
        throw JsonError(p_place + ": " + error.what());
    }
}

void Demand(bool p_isSo, const std::string& p_problem) {
    if (!p_isSo) throw JsonError(p_problem);
}

/// Takes a member out of the object; null when it isn't there.
ContentJson Take(ContentJson& p_object, const char* p_member) {
    // The check comes first because the index operator would insert a missing member. The caller
    // must have made sure that this is an object.
    ContentJson taken = p_object.contains(p_member) ? std::move(p_object[p_member]) : ContentJson();
    p_object.erase(p_member);
    return taken;
}

class TreeReader final : Tasks::ITaskReader {
public:
    /// Takes the Variables and Parts out of the object. They replace earlier ones with the same names.
    void Declare(ContentJson& p_json) {
        Demand(p_json.is_object(), "must be an object: a node, with its Variables");
        for (const auto& [member, all] : {std::pair{"Variables", &m_declared}, {"Parts", &m_parts}}) {
            // Taking them out matters for a tree, since ReadNode later accepts a single remaining
            // member.
            const ContentJson added = Take(p_json, member);
            if (added.is_null()) continue;
            Demand(added.is_object(), std::string(member) + ": must be an object");
            all->update(added);
        }
    }

    Engine::TreeDesign Read(ContentJson p_json) {
        Declare(p_json);
        m_tree.Root = ReadNode(std::move(p_json), false);
        return std::move(m_tree);
    }

private:
    NodeDesign ReadNode(ContentJson p_json, bool p_isGuard) {
        // A bare text is short for a task without parameters: "GetHome" becomes {"GetHome": {}}.
        if (p_json.is_string()) p_json = {{p_json.get<std::string>(), ContentJson::object()}};
        Demand(p_json.is_object(), "must be a node: the name of a task, or an object");
        NodeDesign node;
        if (const ContentJson note = Take(p_json, "Comment"); !note.is_null())
            At("Comment", [&] { return Engine::CommentNode{FromJson<std::string>(note.dump())}; });
        if (const ContentJson seconds = Take(p_json, "Cooldown"); !seconds.is_null())
            node.Cooldown = At("Cooldown", [&] { return FromJson<float>(seconds.dump()); });
        node.If = ReadList("If", Take(p_json, "If"), true);
        node.While = ReadList("While", Take(p_json, "While"), true);
        // All settings have been taken out by now, so a misspelt one is caught here as a second
        // member.
        Demand(p_json.size() == 1, "must have one task or one list of nodes");

        const std::string name = p_json.begin().key();
        if (name == "Use") {
            NodeDesign part =
                At(name, [&] { return ReadPart(FromJson<std::string>(p_json.front().dump()), p_isGuard); });
            // Only a node's own While can interrupt the nodes behind it, so the part must not be wrapped without need.
            if (node.If.empty() && node.While.empty() && node.Cooldown == 0) return part;
            // The node has settings of its own, so the part becomes its only child and both keep
            // theirs.
            node.Children = {std::move(part)};
        } else if (name != "Task" && FindValue(name, node.Kind)) {
            Demand(!p_isGuard || node.Kind != EKind::Repeat, "Repeat never ends, so it is no condition");
            node.Children = ReadList(name, p_json.front(), p_isGuard);
        } else {
            // Every name that is no kind of list lands here, so a misspelt kind is reported as a
            // missing task.
            node.Kind = EKind::Task;
            node.MakeTask = At(name, [&] { return ReadTask(name, p_json.front(), p_isGuard); });
        }
        return node;
    }

    // The set holds the parts that are being read at this moment. A part may thus be used twice
    // side by side, but if A uses B and B uses A, the second visit to A throws instead of
    // recursing without end.
    NodeDesign ReadPart(const std::string& p_name, bool p_isGuard) {
        Demand(m_parts.contains(p_name), p_name + " is not among the Parts");
        Demand(m_partsInUse.insert(p_name).second, p_name + " uses itself");
        // ReadNode gets a copy and empties that, so the stored part stays whole for its next use.
        NodeDesign part = At(p_name, [&] { return ReadNode(m_parts[p_name], p_isGuard); });
        m_partsInUse.erase(p_name);
        return part;
    }

    std::vector<NodeDesign> ReadList(const std::string& p_name, const ContentJson& p_json, bool p_areGuards) {
        std::vector<NodeDesign> nodes;
        if (p_json.is_null()) return nodes;
        // A single node may stand without brackets and counts as a list of one.
        for (const ContentJson& one : p_json.is_array() ? p_json : ContentJson::array({p_json}))
            nodes.push_back(
                At(p_name + "[" + std::to_string(nodes.size()) + "]", [&] { return ReadNode(one, p_areGuards); }));
        return nodes;
    }

    TaskTable::Maker ReadTask(const std::string& p_name, const ContentJson& p_fields, bool p_isGuard) {
        const auto row = AllTasks().Rows.find(p_name);
        Demand(row != AllTasks().Rows.end(), "there is no task of that name");
        Demand(row->second.IsCondition || !p_isGuard, "is an action, must be a condition");
        Demand(p_fields.is_object(), "must be an object with its parameters");
        m_fields = p_fields;
        TaskTable::Maker make = row->second.Read(*this);
        // What is left was claimed by no field. Demand would build its message before the check,
        // and an empty object has no first key to name.
        if (!m_fields.empty()) throw JsonError(m_fields.begin().key() + ": the task has no such parameter");
        return make;
    }

    static void ReadValue(const ContentJson& p_json, const TypeInfo& p_type, void* p_value) {
        // A missing or null member keeps the default from the task's struct.
        if (p_json.is_null()) return;
        Demand(!p_type.IsOpaque(), "can't be written down: only tasks fill such a variable");
        ReadJson(p_type, p_value, p_json.dump());
    }

    void ReadField(const char* p_name, const TypeInfo& p_type, void* p_value) override {
        At(p_name, [&] { ReadValue(Take(m_fields, p_name), p_type, p_value); });
    }

    // A text such as "$Home" binds the parameter to the variable Home. Anything else is read into
    // the parameter's own value, and the empty name means that it is unbound.
    std::string ReadParameter(const char* p_name, const TypeInfo& p_type, void* p_own, Access p_access) override {
        const auto given = m_fields.find(p_name);
        if (given == m_fields.end() || !given->is_string() || !given->get<std::string>().starts_with('$')) {
            ReadField(p_name, p_type, p_own);
            return "";
        }
        const std::string variable = Take(m_fields, p_name).get<std::string>().substr(1);
        At(p_name + (": $" + variable), [&] {
            Demand(m_declared.contains(variable), "is not among the Variables");
            // The first task that uses a variable fixes its type. If one reads $Range as a float
            // and a later one as a vector, the later one gets null and the tree is refused.
            void* value = p_access(m_tree.Defaults.Variables[variable]);
            Demand(value, "another task uses it with another type");
            ReadValue(m_declared[variable], p_type, value);
        });
        return variable;
    }

    Engine::TreeDesign m_tree;
    ContentJson m_declared = ContentJson::object(), m_parts = ContentJson::object();
    std::set<std::string> m_partsInUse;
    ContentJson m_fields;  // the members of the present task that nobody has read yet
};

// A blackboard has no declared types, so the form of the JSON decides: 3 becomes a float, an array
// a Vector3 and an object a FloatRange.
std::any ReadVariable(const ContentJson& p_json) {
    if (p_json.is_boolean()) return p_json.get<bool>();
    if (p_json.is_string()) return p_json.get<std::string>();
    if (p_json.is_array()) return FromJson<Vector3>(p_json.dump());
    if (p_json.is_object()) return FromJson<FloatRange>(p_json.dump());
    return FromJson<float>(p_json.dump());
}

Assets::AssetContent ReadBlackboard(const std::string& p_text, const Assets::AssetRequest&) {
    const ContentJson json = Assets::ParseContent(p_text);
    Demand(json.is_object(), "must be an object with a member for each variable");
    Engine::Blackboard board;
    for (const auto& [name, value] : json.items())
        board.Variables[name] = At(name, [&] { return ReadVariable(value); });
    return std::make_shared<const Engine::Blackboard>(std::move(board));
}

/// Checks each part, also those that no tree uses yet.
Assets::AssetContent ReadSharedParts(const std::string& p_text, const Assets::AssetRequest&) {
    const ContentJson json = Assets::ParseContent(p_text);
    Demand(json.is_object() && json.contains("Parts"), "must be an object with Parts");
    // Each part is read as a tree of its own and the result is dropped. Only this text is at hand,
    // so a part can use just the Parts and Variables that stand beside it.
    for (const auto& [name, part] : json["Parts"].items()) ReadTree(R"({"Use": ")" + name + R"("})", {&p_text, 1});
    return p_text;
}

Assets::AssetContent ReadTreeAsset(const std::string& p_text, const Assets::AssetRequest& p_request) {
    std::vector<std::string> parts;
    // The order of the dependencies counts: when two share a part name, the later one wins.
    for (const std::string& key : p_request.Entry.Dependencies)
        if (const auto* entry = p_request.Others.Find(key); entry && entry->Type == "TreeParts")
            parts.push_back(Assets::ReadContentFile(entry->File));
    return std::make_shared<const Engine::TreeDesign>(ReadTree(p_text, parts));
}

}

Engine::TreeDesign ReadTree(std::string_view p_text, std::span<const std::string> p_sharedParts) {
    TreeReader reader;
    for (const std::string& text : p_sharedParts) {
        ContentJson parts = Assets::ParseContent(text);
        reader.Declare(parts);
    }
    return reader.Read(Assets::ParseContent(p_text));
}

std::vector<std::string_view> TaskNames() {
    // The names come out sorted, because Rows is an ordered map.
    std::vector<std::string_view> names;
    for (const auto& [name, row] : AllTasks().Rows) names.push_back(name);
    return names;
}

void AddTreeAssetTypes() {
    Assets::AddAssetType("Blackboard", ReadBlackboard);
    // ReadTreeAsset compares with this type name, so both must change together.
    Assets::AddAssetType("TreeParts", ReadSharedParts);
    Assets::AddAssetType("BehaviourTree", ReadTreeAsset);
}

}
