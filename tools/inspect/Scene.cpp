// Runs a server and a client on the content for a moment and prints what they show.
#include <cstdio>

#include "app/Program.h"
#include "core/base/Format.h"
#include "core/loop/Main.h"
#include "core/math/Numbers.h"
#include "engine/Clock.h"
#include "engine/ComponentTypes.h"
#include "engine/Loop.h"
#include "engine/Scene.h"
#include "tools/inspect/Commands.h"

namespace Drovix::Inspect {

/// Prints lines like " Crate (12) at 3.0 0.0 5.0: BoxCollider, EntityView"
static void PrintTree(const Engine::Object& p_object, int p_depth) {
    const Vector3 place = p_object.WorldPosition();
    // "%*s" with an empty string prints 2 * p_depth spaces, so a root at depth 1 starts two spaces
    // in and its children four.
    std::string line = Format("%*s%s%s at %.1f %.1f %.1f", 2 * p_depth, "", p_object.Name().c_str(),
                              p_object.IsActive() ? "" : " (inactive)", place.X, place.Y, place.Z);
    const char* separator = ": ";
    for (const Engine::Component* component : p_object.FindAll<Engine::Component>()) {
        const Engine::ComponentType* type = Engine::ComponentTypes::Find(*component);
        // A component without a known type is left out. The separator stays ": " until a name has
        // been written, so an object with nothing to list ends after its position.
        if (!type) continue;
        line.append(separator).append(type->Name);
        separator = ", ";
    }
    std::puts(line.c_str());
    for (const Engine::Object* child : p_object.Children()) PrintTree(*child, p_depth + 1);
}

static void RunFor(double p_seconds) {
    const double start = Engine::SecondsSinceStart();
    // Each frame gets the real time since the frame before it, and the first gets almost none. The
    // clock is compared before a frame starts, so the last one may run past the end; with 0
    // seconds no frame runs.
    for (double last = start, now = start; now < start + p_seconds; last = now) {
        now = Engine::SecondsSinceStart();
        Engine::RunFrame(now - last);
    }
}

int PrintScene(Arguments p_arguments) {
    const Replaced options(CLIOptions::Current, {.Target = ETarget::ClientServer});
    Main::Start(PartsOfProgram());
    // A missing argument and one that isn't a number both give 2 seconds.
    RunFor(p_arguments.empty() ? 2 : ParseNumber<float>(p_arguments[0]).value_or(2));
    for (const auto& scene : Engine::Scene::All()) {
        std::printf("\n%s\n", scene->Name().c_str());
        for (const Engine::Object* root : scene->Roots()) PrintTree(*root, 1);
    }
    // The tree has to be printed before this, while the scenes still exist; they are cleared only
    // after the program has stopped.
    Main::Stop();
    Engine::ClearScenes();
    return 0;
}

}
