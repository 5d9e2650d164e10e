#include "presentation/rendering/ShaderPreparation.h"

#include <sstream>

#include "engine/Routine.h"
#include "engine/devices/Display.h"
#include "engine/devices/Shaders.h"
#include "engine/render/Art.h"
#include "presentation/rendering/Rehearsal.h"

namespace Drovix::Rendering {

std::vector<std::string> KnownShaders() {
    std::vector<std::string> lines;
    std::istringstream text(Engine::ArtSource::Instance().ReadShader("Programs.txt"));
    for (std::string line; std::getline(text, line);) lines.push_back(std::move(line));
    return lines;
}

static bool g_isBuilding = false;

static Engine::Routine BuildKnownShaders() {
    for (const std::string& line : KnownShaders()) {
        Engine::Shaders::Build(line);
        // The software driver needs 0.2 s for all of them. Each one gives free memory back, so all must come before the
        // memory for a crowd is made ready.
        if (!Engine::Display::IsEmulated()) co_await Engine::NextFrame();
    }
    Engine::Shaders::FreeCompiler();
    g_isBuilding = false;
}

void PrepareShaders() {
    g_isBuilding = Engine::Display::HasWindow();
    if (g_isBuilding) Engine::LetRun(BuildKnownShaders());
    StartRehearsal();
}

bool AreShadersReady() { return !g_isBuilding; }

}
