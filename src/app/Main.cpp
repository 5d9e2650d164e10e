#include "core/loop/Main.h"
#include "app/Program.h"
#include "core/base/CLIOptions.h"

int main(int p_count, char** p_arguments) {
    Drovix::CLIOptions::Initialize(p_count, p_arguments);
    return Drovix::Main::Run(Drovix::PartsOfProgram);
}
