// The scene LookScene at 1280 x 720. Without a graphics card, the processor's own drawing is in the real time; "Gather"
// is what the game itself adds to it.
#include <benchmark/benchmark.h>

#include "bench/Allocations.h"
#include "core/assets/AssetLoad.h"
#include "engine/Clock.h"
#include "engine/Provided.h"
#include "engine/Scene.h"
#include "engine/devices/Display.h"
#include "engine/devices/Graphics.h"
#include "engine/devices/Shaders.h"
#include "engine/render/DrawList.h"
#include "engine/render/Lighting.h"
#include "presentation/rendering/Rehearsal.h"
#include "presentation/rendering/ShaderPreparation.h"
#include "tests/TestMatch.h"

namespace Drovix::Engine {
namespace {

void LoadScene(const std::string& p_key = "LookScene") {
    TestMatch::ConfigsOfGame();
    Display::OpenOffScreen();
    const auto asset = Assets::GetOrLoadAssetAsync(p_key);
    Assets::FinishLoads();
    asset->CreateScene(Scene::EPhysics::Shared);
    if (!Camera::Main()) {
        Object& eyes = Object::Create("Eyes");
        eyes.Add<Camera>(CameraSettings{.FieldOfView = 50});
        eyes.SetLocalPosition({112, 26, 90});
        eyes.SetLocalRotation(Quaternion::LookRotation({58, -6, 60}));
    }
    do {
        RunFrame(0);
        Graphics::TakePicture();
    } while (Assets::FinishLoads());
}

void FirstPicture(benchmark::State& p_state) {
    for (auto _ : p_state) LoadScene();
    ClearScenes();
}
BENCHMARK(FirstPicture)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);

void Frame(benchmark::State& p_state) {
    const Replaced quality(Quality(), RenderSettings::Of(static_cast<ERenderPreset>(p_state.range(0))));
    LoadScene();
    for (auto _ : p_state) benchmark::DoNotOptimize(Graphics::TakePicture());
    const size_t before = s_allocations;
    RunFrame(0);
    Graphics::DrawFrame();
    const size_t allocations = s_allocations - before;
    p_state.counters["allocations"] = static_cast<double>(allocations);
    p_state.counters["draw calls"] = Graphics::Stats().DrawCalls;
    p_state.counters["triangles"] = static_cast<double>(Graphics::Stats().Triangles);
    ClearScenes();
}
BENCHMARK(Frame)->DenseRange(0, 2)->ArgName("preset")->MeasureProcessCPUTime()->UseRealTime()->Unit(
    benchmark::kMillisecond);

/// Smooth edges at the preset "Medium", by the samples of each pixel.
void Smoothing(benchmark::State& p_state) {
    const Replaced quality(Quality(), RenderSettings::Of(ERenderPreset::Medium));
    Quality().Samples = static_cast<int32_t>(p_state.range(0));
    LoadScene();
    for (auto _ : p_state) benchmark::DoNotOptimize(Graphics::TakePicture());
    ClearScenes();
}
BENCHMARK(Smoothing)->Arg(1)->Arg(2)->Arg(4)->ArgName("samples")->MeasureProcessCPUTime()->UseRealTime()->Unit(
    benchmark::kMillisecond);

/// All of the valley at the preset "Low". Without a graphics card, the main thread computes the corners of all
/// triangles: "CPU" is its time.
void Valley(benchmark::State& p_state) {
    const Replaced quality(Quality(), RenderSettings::Of(ERenderPreset::Low));
    LoadScene("Wilderness");
    for (auto _ : p_state) benchmark::DoNotOptimize(Graphics::TakePicture());
    p_state.counters["triangles"] = static_cast<double>(Graphics::Stats().Triangles);
    p_state.counters["draw calls"] = Graphics::Stats().DrawCalls;
    ClearScenes();
}
BENCHMARK(Valley)->Unit(benchmark::kMillisecond);

void Gather(benchmark::State& p_state, const std::string& p_scene) {
    const Replaced quality(Quality(), {});
    LoadScene(p_scene);
    DrawList list;
    for (auto _ : p_state) list.Gather(Viewpoint::Of(*Camera::Main(), 16 / 9.0f));
    ClearScenes();
}
BENCHMARK_CAPTURE(Gather, Look, "LookScene")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Gather, Valley, "Wilderness")->Unit(benchmark::kMillisecond);

/// The longest of the first pictures after a change of the preset, without and with a rehearsal behind the loading
/// screen. Drivers keep what they have built: MESA_SHADER_CACHE_DISABLE=true shows the first start of the game, and
/// each case needs a process of its own.
void PresetChange(benchmark::State& p_state) {
    const Replaced quality(Quality(), RenderSettings::Of(static_cast<ERenderPreset>(p_state.range(0))));
    LoadScene();
    for (const std::string& program : Drovix::Rendering::KnownShaders()) Shaders::Build(program);
    const auto& config = *Configs::RuntimeConfigCollection::Get<Drovix::Rendering::GraphicSettingsConfigComponent>();
    if (p_state.range(2))
        for (const auto* preset : {&config.LowQualitySettings, &config.MidQualitySettings, &config.HighQualitySettings})
            Drovix::Rendering::RehearsePreset(*preset);
    for (auto _ : p_state) {
        Quality() = RenderSettings::Of(static_cast<ERenderPreset>(p_state.range(1)));
        double longest = 0;
        for (int i = 0; i < 3; ++i) {
            const double start = SecondsSinceStart();
            Graphics::TakePicture();
            longest = std::max(longest, SecondsSinceStart() - start);
        }
        p_state.SetIterationTime(longest);
        const double start = SecondsSinceStart();
        Graphics::TakePicture();
        p_state.counters["usual ms"] = 1000 * (SecondsSinceStart() - start);
    }
    ClearScenes();
}
BENCHMARK(PresetChange)
    ->ArgNames({"from", "to", "rehearsed"})
    ->ArgsProduct({{0, 1, 2}, {0, 1, 2}, {0, 1}})
    ->Iterations(1)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

}
}
