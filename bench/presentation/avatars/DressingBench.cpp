// A client's time when a player comes into view or changes an item, and for a square full of players in each frame.
#include <benchmark/benchmark.h>

#include "bench/CpuTime.h"
#include "tests/presentation/avatars/TestAvatars.h"

namespace Drovix::Avatars {
namespace {

// Times avatars being dressed and avatars in motion: one that dresses again and again, a crowd
// that appears at once, and a crowd that walks. The call that starts the dressing doesn't finish
// it; frames carry it on, so the cases run frames and don't just make the call. What a case needs
// is settled before its timed part, except for the arriving crowd, whose dressing is what counts.
const AuthoredAvatar MUCH_TO_WEAR{
    .Items = {{"top_armor"}, {"pants_cargo"}, {"hair_curls"}, {"beard_full"}, {"glasses_goggles"}, {"piercing_hoops"}},
    .Deformations = {{"Stout", 0.5f}}};

void DressingAnAvatar(benchmark::State& p_state) {
    TestAvatars avatars;
    AvatarRenderer& renderer = avatars.Add(MUCH_TO_WEAR);
    renderer.Apply();
    avatars.Settle();
    for (auto _ : p_state) {
        renderer.Apply();
        Engine::RunFrame(0);
    }
}
BENCHMARK(DressingAnAvatar)->Unit(benchmark::kMillisecond);

/// Players who come into sight together, each in clothes of its own, until the last one is dressed.
void ArriveTogether(benchmark::State& p_state) {
    TestAvatars avatars;
    const std::vector<std::string> items = Item::AllNames();
    for (const std::string& item : items)
        avatars.Add({.Items = {{item}}}).Apply();  // the game loads them on other threads
    avatars.Settle();
    const Replaced threads(AIOThreadPool::ThreadingDisabled, false);  // as in the game
    std::vector<Engine::Ref<AvatarRenderer>> crowd;
    double longest = 0, frames = 0;
    for (auto _ : p_state) {
        p_state.PauseTiming();
        // The last round's crowd goes while the clock stands still, so each round starts with the
        // same avatars in the scene.
        for (const auto& avatar : crowd) avatar->Owner().DestroyNow();
        crowd.clear();
        for (int32_t i = 0; i < p_state.range(0); ++i) {
            AuthoredAvatar look{.SkinColorInColorpalette = i % 7, .Deformations = {{"Stout", i % 5 / 4.f}}};
            for (int32_t item = 0; item < 8; ++item)
                look.Items.push_back({items[(i + item * 7) % items.size()], i % 6});
            // Rows of twenty, a metre apart: number 47 stands at x = 7 and z = 2, since the
            // division is of whole numbers.
            crowd.emplace_back(avatars.Add(look))->Owner().SetLocalPosition({i % 20 * 1.f, 0, i / 20 * 1.f});
            crowd.back()->ShowFullAvatar(false, true);
        }
        p_state.ResumeTiming();
        const auto isDressing = [](const auto& p_avatar) { return p_avatar->IsApplying(); };
        // At least one frame runs, even if nobody reports dressing before it.
        for (bool isFirst = true; isFirst || std::ranges::any_of(crowd, isDressing); isFirst = false, ++frames) {
            const double start = CpuSeconds(CLOCK_THREAD_CPUTIME_ID);
            Engine::RunFrame(1 / 30.0);
            longest = std::max(longest, CpuSeconds(CLOCK_THREAD_CPUTIME_ID) - start);
        }
    }
    // The longest frame is that of all rounds together, while the frames are an average per round:
    // 60 frames in 3 rounds give 20.
    p_state.counters["longest_ms"] = longest * 1000;
    p_state.counters["frames"] = frames / static_cast<double>(p_state.iterations());
}
BENCHMARK(ArriveTogether)->Arg(20)->Arg(100)->Arg(500)->ArgName("players")->Unit(benchmark::kMillisecond);

void FiftyAvatarsWalkAndLookAround(benchmark::State& p_state) {
    TestAvatars avatars;
    for (int i = 0; i < 50; ++i) {
        AvatarRenderer& renderer = avatars.Add(MUCH_TO_WEAR);
        renderer.Apply();
        auto& facade = *renderer.Owner().Find<Animation::AvatarAnimator>();
        facade.SetMotion({0.05f, 0, 0.1f});
        facade.SetWeaponPose(Animations::EWeaponPose::Rifle);
        facade.XRotation = 70;
    }
    // Dressing belongs before the loop, which is meant to time only the usual work of a frame.
    avatars.Settle();
    for (auto _ : p_state) Engine::RunFrame(1 / 30.0);
}
BENCHMARK(FiftyAvatarsWalkAndLookAround)->Unit(benchmark::kMillisecond);

}
}
