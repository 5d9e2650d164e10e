#include <cstdio>
#include <cstdlib>
#include <set>

#include "app/Types.h"
#include "core/assets/Catalogues.h"
#include "core/assets/ContentCheck.h"
#include "core/assets/ContentFile.h"
#include "core/base/ContentFolder.h"
#include "gameplay/ai/trees/TreeContent.h"
#include "tools/inspect/Commands.h"
#include "tools/inspect/HudKeys.h"
#include "tools/inspect/ServicesContent.h"

namespace Drovix::Inspect {

/// The texts of all assets of that type, joined.
static std::string AllIn(const std::filesystem::path& p_folder, std::string_view p_type) {
    Assets::Catalogues catalogues;
    Assets::ContentCatalogsInitializer::Load(p_folder, catalogues);
    std::string texts;
    for (const auto& [key, entry] : catalogues.All())
        if (entry.Type == p_type && !entry.IsBaked) texts += Assets::ReadContentFile(entry.File);
    return texts;
}

/// Prints names that nothing uses. That is no fault, but players never see them: each should get a place, or have a
/// reason to wait for one.
static void PrintUnused(const char* p_where, const auto& p_names, const auto& p_isUsed) {
    std::string unused;
    for (const auto& name : p_names)
        if (!p_isUsed(name)) unused.append(" ").append(name);
    if (!unused.empty()) std::printf("in no %s:%s\n", p_where, unused.c_str());
}

int CheckContent(std::span<const std::string_view> p_arguments) {
    // Screens look for their theme by themselves, and must find the theme in the folder that is checked.
    if (!p_arguments.empty()) setenv("DROVIX_CONTENT", std::string(p_arguments[0]).c_str(), 1);
    const std::filesystem::path folder = ContentFolder();
    std::set<std::string_view> used;
    std::vector<std::string> problems = Assets::CheckContent(folder, &used);
    std::ranges::move(CheckServicesContent(folder), std::back_inserter(problems));
    std::ranges::move(CheckHudKeys(folder), std::back_inserter(problems));
    for (const std::string& problem : problems) std::puts(problem.c_str());
    const auto isIn = [](const std::string& p_texts, std::string_view p_name) {
        return p_texts.find("\"" + std::string(p_name) + "\"") != p_texts.npos;
    };
    // A landscape names the view of its proxies.
    PrintUnused("object", ViewNames(), [&, lands = AllIn(folder, "Landscape")](const std::string& p_view) {
        return used.contains(p_view) || isIn(lands, p_view);
    });
    const std::string trees = AllIn(folder, "BehaviourTree") + AllIn(folder, "TreeParts");
    PrintUnused("tree", AI::TaskNames(), [&](std::string_view p_task) { return isIn(trees, p_task); });
    std::printf("%s: %zu problem%s\n", folder.c_str(), problems.size(), problems.size() == 1 ? "" : "s");
    return problems.empty() ? 0 : 1;
}

}
