/*
 * Carries template values inside a backup text and brings existing components up to a changed
 * template. WithTemplates splices a second member into the finished text without parsing it,
 * ReadTemplates gets that member back, and FollowTemplate merges one component field by field.
 */
#include "replication/json/TemplatesJson.h"

#include "replication/json/ComponentJson.h"

namespace Drovix::Serialization::Json {

std::string WithTemplates(std::string p_backup, const TemplateValues& p_templates) {
    const ContextTypes& types = AllTypes().Of("Game");
    // The text must end in this bracket, without white space after it: {"Entities":[]} goes on as
    // {"Entities":[], and the return closes both objects again.
    p_backup.back() = ',';  // the closing bracket
    p_backup += R"("Templates":{)";
    for (const auto& [key, components] : p_templates) {
        if (p_backup.back() != '{') p_backup += ',';
        p_backup += ToJson(key) + ":{";
        for (const auto& [number, component] : components) WriteComponent(*types[number], component, p_backup, {});
        p_backup += '}';
    }
    return p_backup + "}}";
}

TemplateValues ReadTemplates(std::string_view p_backup) {
    const ContextTypes& types = AllTypes().Of("Game");
    const Document backup = Parse(p_backup);
    TemplateValues read;
    const auto templates = backup.find("Templates");
    if (templates == backup.end()) return read;
    for (const auto& [key, components] : templates->items()) {
        // The key stays in the result even when none of its components can be read.
        auto& values = read[key];
        for (const auto& [name, value] : components.items()) {
            const TypeRecord* type = AllTypes().FindNamed(name, "Game");
            if (!type || types.Find(type->Name) != type) continue;
            try {
                std::vector<std::string> misfits;  // restored entities have the same, and the log names them there
                values.emplace(types.NumberOf(type->Name), ReadComponent(*type, value, &misfits));
            } catch (const JsonError&) {
            }
        }
    }
    return read;
}

AnyComponent FollowTemplate(const TypeRecord& p_type, const AnyComponent& p_own, const AnyComponent& p_former,
                            const AnyComponent& p_new) {
    const auto fieldsOf = [&](const AnyComponent& p_value) { return Document::parse(p_type.ToJson(p_value)); };
    Document own = fieldsOf(p_own);
    const Document former = fieldsOf(p_former), wanted = fieldsOf(p_new);
    // With a former value of 12 and a new one of 15, an own 12 becomes 15 and an own 20 stays. A
    // field that is itself an object is compared and replaced as a whole.
    for (const auto& [name, value] : wanted.items())
        if (own[name] == former.at(name)) own[name] = value;
    return p_type.FromJson(own.dump());
}

}
