#include "core/loop/Main.h"

#include <cstdio>
#include <cstdlib>

#include "app/Program.h"
#include "backend/calls/Endpoints.h"
#include "core/base/CLIOptions.h"
#include "core/device/Device.h"
#include "core/localization/TermTable.h"

int main(int p_count, char** p_arguments) {
    using namespace Drovix;
    CLIOptions::Initialize(p_count, p_arguments);
    Localization::TermTable::PreferLanguage(Device::Language());
    std::optional<DB::BackendScope> backend;
    try {
        const char* address = std::getenv(DB::BACKEND_VARIABLE);
        backend.emplace(address ? address : "");
    } catch (const std::invalid_argument& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return EXIT_FAILURE;
    }
    return Main::Run(PartsOfProgram);
}
