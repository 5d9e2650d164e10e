#include "presentation/rendering/ShaderPreparation.h"

#include <sstream>

#include "engine/Routine.h"
#include "engine/devices/Display.h"
#include "engine/devices/Shaders.h"
#include "engine/render/Art.h"

namespace Drovix::Rendering {

std::vector<std::string> KnownShaders() {
    std::vector<std::string> lines;
    std::istringstream text(Engine::ArtSource::Instance().ReadShader("Programs.txt"));
    for (std::string line; std::getline(text, line);) lines.push_back(std::move(line));
    return lines;
}

static Engine::Routine BuildKnownShaders() {
    for (const std::string& line : KnownShaders()) {
        Engine::Shaders::Build(line);
        co_await Engine::NextFrame();
    }
    Engine::Shaders::FreeCompiler();
}

void PrepareShaders() {
    if (Engine::Display::HasWindow()) Engine::LetRun(BuildKnownShaders());
}

}
