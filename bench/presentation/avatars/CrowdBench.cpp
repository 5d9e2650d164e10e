// A client's time for each picture when it stands in the middle of a full hub: 500 players walk around it, dressed
// differently. The driver's drawing calls do nothing.
#include <epoxy/gl.h>

#include <benchmark/benchmark.h>

#include <numeric>

#include "bench/CpuTime.h"
#include "engine/devices/Display.h"
#include "engine/devices/Graphics.h"
#include "engine/input/Screen.h"
#include "engine/render/Camera.h"
#include "engine/render/Lighting.h"
#include "engine/render/MeshRenderers.h"
#include "tests/TestScreen.h"
#include "tests/presentation/avatars/TestAvatars.h"

namespace Drovix::Avatars {
namespace {

// Splits a client's picture into the frame's work and the drawing, and measures the main thread's
// processor time for each. The crowd is dressed and settled first; then the drawing calls are
// swapped for empty ones, and untimed pictures follow. In each timed round the crowd moves a step,
// and the caches are filled anew before either part starts. The swap stays in place for the rest
// of the process.
void DrawNothing() {
    glClear = [](GLbitfield) {};
    glDrawArrays = [](GLenum, GLint, GLsizei) {};
    glDrawElements = [](GLenum, GLsizei, GLenum, const void*) {};
    glDrawElementsInstancedBaseInstanceEXT = [](GLenum, GLsizei, GLenum, const void*, GLsizei, GLuint) {};
    glBlitFramebuffer = [](GLint, GLint, GLint, GLint, GLint, GLint, GLint, GLint, GLbitfield, GLenum) {};
}

void ACrowdWalksAround(benchmark::State& p_state) {
    const Replaced screen = OnScreen({1280, 720});
    const Replaced quality(Engine::Quality(), {});
    TestAvatars avatars;
    Engine::Display::OpenOffScreen();
    const std::vector<std::string> items = Item::AllNames();
    std::vector<AvatarRenderer*> crowd;
    const auto walk = [&](int32_t p_frame) {
        for (size_t i = 0; i < crowd.size(); ++i) {
            // Half of them are within 14 m, as in the hub.
            constexpr float GOLDEN_ANGLE = 137.5f;
            // The root spreads them evenly over the area instead of crowding the middle: number 0
            // stands at 1.5 m, number 10 at 1.5 + 14 * 0.2 = 4.3 m.
            const float index = static_cast<float>(i), distance = 1.5f + 14 * std::sqrt(index / 250);
            // Dividing by the distance gives all the same pace: at 10 m a frame turns them by 0.5
            // degrees, at 5 m by 1 degree, both about 9 cm of path.
            const float angle = index * GOLDEN_ANGLE + static_cast<float>(p_frame) * 5 / distance;
            const Quaternion way = Quaternion::FromAxisAngle(UP, angle);
            crowd[i]->Owner().SetLocalPosition(way * FORWARD * distance);
            // A quarter turn more than the position's makes each one face along its circle rather
            // than outwards.
            crowd[i]->Owner().SetLocalRotation(way * Quaternion::FromAxisAngle(UP, 90));
        }
    };
    for (int32_t i = 0; i < p_state.range(0); ++i) {
        AuthoredAvatar look{.SkinColorInColorpalette = i % 7, .Deformations = {{"Stout", i % 5 / 4.f}}};
        // Steps of seven through the names, begun at the avatar's own number: number 3 starts with
        // 3, 10 and 17, wrapped at the end of the list.
        for (int32_t item = 0; item < 8; ++item) look.Items.push_back({items[(i + item * 7) % items.size()], i % 6});
        AvatarRenderer& avatar = *crowd.emplace_back(&avatars.Add(look));
        avatar.ShowFullAvatar(true);
        avatar.Owner().Find<Animation::AvatarAnimator>()->SetMotion({0, 0, 0.1f});
    }
    walk(0);
    avatars.Settle();
    Engine::Object& sun = Engine::Object::Create("Sun");
    sun.SetLocalRotation(Quaternion::FromEuler({38, -40, 0}));
    sun.Add<Engine::DirectionalLight>();
    Engine::Object& floor = Engine::Object::Create("Floor");
    floor.SetLocalPosition(UP * -1);
    floor.Add<Engine::MeshRenderer>().SetMesh(std::make_shared<const Engine::RenderMesh>(Engine::BoxMesh({60, 2, 60})));
    Engine::Object& eyes = Engine::Object::Create("Eyes");
    eyes.SetLocalPosition(UP * 1.6f);
    eyes.Add<Engine::Camera>();
    DrawNothing();
    // The first pictures give the device its copies of the meshes.
    for (int i = 0; i < 200; ++i) Engine::RunFrame(1 / 30.0), Engine::Graphics::DrawFrame();
    double frames = 0, drawing = 0;
    int32_t frame = 0;
    // At four bytes each these take 32 MB; reading them all pushes out much of what the last step
    // left in the caches.
    std::vector<int32_t> others(8'000'000);
    for (auto _ : p_state) {
        // All other work of a client also needs the processor's caches.
        const auto fillCaches = [&] { benchmark::DoNotOptimize(std::reduce(others.begin(), others.end())); };
        walk(++frame);
        fillCaches();
        const double start = CpuSeconds(CLOCK_THREAD_CPUTIME_ID);
        Engine::RunFrame(1 / 30.0);
        frames += CpuSeconds(CLOCK_THREAD_CPUTIME_ID) - start;
        fillCaches();
        const double begin = CpuSeconds(CLOCK_THREAD_CPUTIME_ID);
        Engine::Graphics::DrawFrame();
        drawing += CpuSeconds(CLOCK_THREAD_CPUTIME_ID) - begin;
    }
    // The frame number has gone up once a round, so it serves as the divisor. The benchmark's own
    // time also holds the filling of the caches, which these two counters leave out.
    p_state.counters["frame_ms"] = 1000 * frames / frame;
    p_state.counters["drawing_ms"] = 1000 * drawing / frame;
    p_state.counters["triangles"] = static_cast<double>(Engine::Graphics::Stats().Triangles);
    p_state.counters["draw_calls"] = Engine::Graphics::Stats().DrawCalls;
}
BENCHMARK(ACrowdWalksAround)->Arg(500)->ArgName("players")->Iterations(300)->Unit(benchmark::kMillisecond);

}
}
