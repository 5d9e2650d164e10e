/*
 * Starts the process: reads the command line and the environment, provides the backend address and
 * the voice service, then hands over to Main::Run, whose result is the exit code. The rehearsal
 * argument, when alone, ends the process before any of that.
 */
#include "core/loop/Main.h"

#include <cstdio>
#include <cstdlib>

#include "app/Program.h"
#include "app/Types.h"
#include "backend/calls/Endpoints.h"
#include "core/base/CLIOptions.h"
#include "core/device/Device.h"
#include "core/localization/TermTable.h"
#include "engine/voice/VoiceToken.h"
#include "gameplay/social/VoiceService.h"
#include "presentation/rendering/Rehearsal.h"

static std::string VariableNamed(const char* p_name) {
    const char* value = std::getenv(p_name);
    return value ? value : "";
}

/// When no address is given, the voice service has the host and the port of the backend.
static std::string VoiceEndPoint() {
    const std::string named = VariableNamed(Drovix::Audio::Voice::VOICE_VARIABLE);
    const std::string backend = VariableNamed(Drovix::DB::BACKEND_VARIABLE);
    // Keeps what follows the last slash. Without a slash, rfind gives npos, npos + 1 wraps to 0,
    // and the whole text stays.
    return named.empty() ? backend.substr(backend.rfind('/') + 1) : named;
}

int main(int p_count, char** p_arguments) {
    using namespace Drovix;
    if (p_count == 2 && p_arguments[1] == Rendering::REHEARSAL) {
        TypesOfProgram();
        return Rendering::Rehearse();
    }
    CLIOptions::Initialize(p_count, p_arguments);
    Localization::TermTable::PreferLanguages(Device::Languages());
    try {
        auto backend = DB::BackendAddress::Of(VariableNamed(DB::BACKEND_VARIABLE));
        // Any text that is not empty counts, even "0".
        backend.IsOwn = !VariableNamed(DB::OWN_WORLD_VARIABLE).empty();
        DB::BackendOfProcess.Provide(std::move(backend));
    } catch (const std::invalid_argument& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return EXIT_FAILURE;
    }
    // Without a key, the start goes on without this service.
    if (const std::string key = VariableNamed(Voip::KEY_VARIABLE); !key.empty())
        Audio::Voice::VoiceServiceOfProcess.Provide({{VoiceEndPoint(), key}});
    return Main::Run(PartsOfProgram);
}
