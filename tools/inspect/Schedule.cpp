/*
 * Prints the rows of Schedule() as a table with tabs between the columns. With --deep, a system
 * that is made of others is followed by its members, which PrintMembers finds by calling itself
 * down the tree.
 */
#include <cstdio>
#include <string>

#include "app/Program.h"
#include "engine/Fields.h"
#include "tools/inspect/Commands.h"

namespace Drovix::Inspect {

static void PrintRow(const std::string& p_place, const Runnable& p_system, std::string_view p_entity,
                     std::string_view p_roles) {
    // "%s" needs a closing zero, which a string_view doesn't promise; hence the copies.
    std::printf("%s%s\t%s\t%s\n", p_place.c_str(), std::string(p_system.Name).c_str(), std::string(p_entity).c_str(),
                std::string(p_roles).c_str());
}

static void PrintMembers(const Runnable& p_feature, std::string_view p_entity, const std::string& p_indent) {
    if (!p_feature.Rows) return;
    for (const FeatureRow& row : p_feature.Rows()) {
        // A row written for "TEntity" takes the entity of the feature that holds it. The result is
        // handed down, so this also works through several levels.
        const std::string_view entity = row.System.Entity == "TEntity" ? p_entity : row.System.Entity;
        PrintRow(p_indent, row.System, entity, row.Condition);
        PrintMembers(row.System, entity, p_indent + "  ");
    }
}

int PrintSchedule(Arguments p_arguments) {
    const bool isDeep = p_arguments.size() == 1 && p_arguments[0] == "--deep";
    if (!isDeep && !p_arguments.empty()) {
        std::fputs("usage: inspect schedule [--deep]\n", stderr);
        return 2;
    }
    std::puts("phase\torder\tsystem\tentity\troles");
    int order = 0;
    for (const SystemRow& row : Schedule()) {
        // The number runs on from one phase to the next.
        const std::string place = std::string(NameOf(row.Phase)) + "\t" + std::to_string(++order) + "\t";
        PrintRow(place, row.System, row.System.Entity, NameOf(row.Target));
        // The two tabs leave phase and order empty, so members stay in the system column.
        if (isDeep) PrintMembers(row.System, row.System.Entity, "\t\t  ");
    }
    return 0;
}

}
