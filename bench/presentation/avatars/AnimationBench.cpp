// A crowd that runs in all directions and shoots: its poses, and its bones as a picture asks for them.
#include <benchmark/benchmark.h>

#include "core/assets/AssetLoad.h"
#include "engine/Loop.h"
#include "engine/animation/Animator.h"
#include "engine/render/MeshRenderers.h"
#include "tests/TestMatch.h"

namespace Drovix::Engine {
namespace {

// Clones one body prefab per avatar, gives each animator its own direction, and times frames
// followed by a read of every bone's world position, so the cost of both is in one figure.
void AnimatesAvatars(benchmark::State& p_state) {
    TestMatch::ConfigsOfGame();
    const auto body = Assets::GetOrLoadAssetAsync("Avatar/Core/Body");
    // The prefab is used right below, so the load must end here.
    Assets::FinishLoads();
    std::vector<SkinnedMeshRenderer*> skins;
    for (int32_t i = 0; i < p_state.range(0); ++i) {
        Object& avatar = body->Prefab()->Clone();
        Animator& animator = *avatar.Find<Animator>();
        // Cosine and sine of the same number give every avatar the same speed in another
        // direction: number 0 gets 0.11 forward and 0 sideways.
        animator.SetFloat("Forward-Walking", 0.11f * std::cos(i));
        animator.SetFloat("Side-Walking", 0.11f * std::sin(i));
        animator.SetInt("WeaponPose", 3);
        animator.SetInt("AttackState", 2);
        skins.push_back(avatar.Find<SkinnedMeshRenderer>());
    }
    for (auto _ : p_state) {
        RunFrame(1 / 30.0);
        for (SkinnedMeshRenderer* skin : skins)
            for (const Ref<Object>& bone : skin->Bones()) benchmark::DoNotOptimize(bone->WorldPosition());
    }
    ClearScenes();
}
BENCHMARK(AnimatesAvatars)->Arg(50)->Unit(benchmark::kMillisecond);

}
}
