// What it costs a client when a player comes into view or changes an item, and a square full of them in each frame.
#include <benchmark/benchmark.h>

#include "tests/presentation/avatars/TestAvatars.h"

namespace Drovix::Avatars {
namespace {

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
    avatars.Settle();
    for (auto _ : p_state) Engine::RunFrame(1 / 30.0);
}
BENCHMARK(FiftyAvatarsWalkAndLookAround)->Unit(benchmark::kMillisecond);

}
}
