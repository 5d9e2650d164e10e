/*
 * Opens an off-screen display, draws with each known program and then compares what
 * Engine::Shaders reports as built with the list from KnownShaders.
 */
#include "engine/devices/Display.h"
#include "engine/devices/Shaders.h"
#include "presentation/rendering/Rehearsal.h"
#include "presentation/rendering/ShaderPreparation.h"
#include "tests/TestMatch.h"
#include "tests/TestScreen.h"
#include "tests/engine/TestScene.h"

namespace Drovix::Rendering {
namespace {

using Rehearsal = Engine::TestScene;

TEST_F(Rehearsal, DrawsWithEachProgramThatTheGameKnows) {
    TestMatch::ConfigsOfGame();  // shaders are content
    Engine::Display::OpenOffScreen();
    const Replaced screen = OnScreen({64, 64});
    DrawEachProgram();
    const std::vector<std::string> built = Engine::Shaders::Built();
    // Lines that begin with "Copy|" pass without having been built. A failure prints the line that
    // is absent.
    for (const std::string& line : KnownShaders())
        EXPECT_TRUE(line.starts_with("Copy|") || std::ranges::count(built, line)) << line;
    // A program may be listed as built and still have logged an error, so the log is searched as
    // well.
    for (const Engine::LogLine& line : Log.Lines()) EXPECT_NE(line.Level, Engine::ELogLevel::Error) << line.Text;
}

}
}
