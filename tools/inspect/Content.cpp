#include <cstdio>
#include <cstdlib>

#include "core/assets/ContentCheck.h"
#include "core/base/ContentFolder.h"
#include "tools/inspect/Commands.h"
#include "tools/inspect/ServicesContent.h"

namespace Drovix::Inspect {

int CheckContent(std::span<const std::string_view> p_arguments) {
    // Screens look for their theme by themselves, and must find that of the folder that is checked.
    if (!p_arguments.empty()) setenv("DROVIX_CONTENT", std::string(p_arguments[0]).c_str(), 1);
    const std::filesystem::path folder = ContentFolder();
    std::vector<std::string> problems = Assets::CheckContent(folder);
    std::ranges::move(CheckServicesContent(folder), std::back_inserter(problems));
    for (const std::string& problem : problems) std::puts(problem.c_str());
    std::printf("%s: %zu problems\n", folder.c_str(), problems.size());
    return problems.empty() ? 0 : 1;
}

}
