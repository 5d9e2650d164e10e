#include <cstdio>

#include "core/assets/ContentCheck.h"
#include "core/base/ContentFolder.h"
#include "tools/inspect/Commands.h"
#include "tools/inspect/ServicesContent.h"

namespace Drovix::Inspect {

int CheckContent(std::span<const std::string_view> p_arguments) {
    const std::filesystem::path folder = p_arguments.empty() ? ContentFolder() : std::filesystem::path(p_arguments[0]);
    std::vector<std::string> problems = Assets::CheckContent(folder);
    std::ranges::move(CheckServicesContent(folder), std::back_inserter(problems));
    for (const std::string& problem : problems) std::puts(problem.c_str());
    std::printf("%s: %zu problems\n", folder.c_str(), problems.size());
    return problems.empty() ? 0 : 1;
}

}
