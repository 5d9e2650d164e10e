// Tests the clips and controllers of the content on the body.
#include <gtest/gtest.h>

#include "core/assets/AssetLoad.h"
#include "engine/Loop.h"
#include "engine/animation/Animator.h"
#include "engine/render/MeshRenderers.h"
#include "tests/TestMatch.h"

namespace Drovix::Engine {
namespace {

// Holds the body made last, and PlaceOf reads its bones, so Create must come first. The scenes are
// cleared after each test so that no body is left for the next.
class AvatarClips : public testing::Test {
public:
    AvatarClips() { TestMatch::ConfigsOfGame(); }
    ~AvatarClips() override { ClearScenes(); }

    Animator& Create(const std::string& p_key) {
        m_template = Assets::GetOrLoadAssetAsync(p_key);
        // Loading is asynchronous; the prefab can only be cloned once the loads are finished.
        Assets::FinishLoads();
        m_body = m_template->Prefab()->Clone();
        // An animator waits until the last mesh below it is loaded, and the body would not move until then.
        for (AMeshRenderer* renderer : m_body->FindAllBelow<AMeshRenderer>(ESearch::All))
            EXPECT_TRUE(renderer->GetMesh()) << renderer->Owner().Name() << " comes later than the body";
        return *m_body->Find<Animator>();
    }
    Vector3 PlaceOf(std::string_view p_bone) {
        return m_body->Find<SkinnedMeshRenderer>()->FindBone(p_bone)->WorldPosition();
    }
    static void Run(Animator& p_animator, int32_t p_ticks) {
        // Steps of a thirtieth of a second, so 15 ticks give a blend half a second.
        for (int32_t tick = 0; tick < p_ticks; ++tick) p_animator.Advance(1 / 30.f);
    }

private:
    std::shared_ptr<Assets::AssetLoad> m_template;
    Ref<Object> m_body;
};

TEST_F(AvatarClips, ChinAndBeltAreWhereTheHitRulesExpectThem) {
    Animator& animator = Create("Avatar/Core/Body");
    // Each Vector3 is unpacked as pose, chin height and belt height. The chin is taken 3 cm below
    // the head joint, so in pose 0 the joint may lie between 1.39 and 1.47.
    for (const auto [pose, chin, belt] : {Vector3{0, 1.4f, 1}, {1, 0.9f, 0.6f}}) {
        animator.SetFloat("RootPose", pose);
        Run(animator, 15);
        EXPECT_NEAR(PlaceOf("avatar_head01_joint").Y - 0.03f, chin, 0.04f);
        EXPECT_NEAR(PlaceOf("avatar_spine01_joint").Y - 0.02f, belt, 0.06f);
    }
}

TEST_F(AvatarClips, SomebodyBelowALowRoofFallsAndGetsUpWithoutRisingIntoIt) {
    Animator& animator = Create("Avatar/Core/Body");
    animator.SetFloat("RootPose", 1);
    Run(animator, 15);
    // The roof is 5 cm above the head joint in the low pose. Each single tick is compared with it,
    // because a blend could rise in between and still end low.
    const float low = PlaceOf("avatar_head01_joint").Y + 0.05f;
    for (const bool isDead : {true, false}) {
        animator.SetBool("IsDead", isDead);
        animator.SetFloat("RootPose", isDead ? 2 : 1);
        for (int32_t tick = 0; tick < 45; ++tick) {
            Run(animator, 1);
            ASSERT_LT(PlaceOf("avatar_head01_joint").Y, low) << isDead << ", " << tick;
        }
        EXPECT_EQ(PlaceOf("avatar_head01_joint").Y < 0.5f, isDead);
    }
}

TEST_F(AvatarClips, AFootOnTheGroundNeitherSinksNorSlides) {
    constexpr float STEP = 1 / 120.f, ANKLE = 0.12f;
    Animator& animator = Create("Avatar/Core/Body");
    for (const Vector3 speed :
         {Vector3{0, 0, 1.8f}, {0, 0, 3.4f}, {0, 0, 5}, {0, 0, -3.5f}, {4.2f, 0, 0}, {-4.2f, 0, 0}}) {
        // The parameters are distances per tick: 1.8 a second becomes 0.06.
        animator.SetFloat("Side-Walking", speed.X / 30);
        animator.SetFloat("Forward-Walking", speed.Z / 30);
        Run(animator, 30);
        float slid = 0, standing = 0;
        for (int32_t step = 0; step < 240; ++step) {
            const Vector3 before = PlaceOf("footL");
            animator.Advance(STEP);
            const Vector3 foot = PlaceOf("footL");
            ASSERT_GT(foot.Y, ANKLE - 0.025f);
            // A foot more than 5 mm above ankle height is in the air and may move freely.
            if (foot.Y > ANKLE + 0.005f) continue;
            // The body stays in place, so a planted foot must move back as fast as the body would
            // go forward: at 1.8 a second, 0.015 in each step of 1/120 s. What is left after
            // adding that distance is sliding.
            slid += (foot - before + speed * STEP).Length();
            standing += STEP;
        }
        // Without enough time on the ground the next check would say nothing about sliding.
        EXPECT_GT(standing, 0.2f) << speed.X << ", " << speed.Z;
        EXPECT_LT(slid / standing, 0.3f * speed.Length()) << speed.X << ", " << speed.Z;
    }
}

TEST_F(AvatarClips, EveryWayOfHoldingIsReachedAndSeenInFirstPerson) {
    Animator& animator = Create("Avatar/Core/FirstPersonBody");
    // Parameter, its value, AttackState and the state expected. Nothing is reset between cases, so
    // the HoldableType rows run with WeaponPose still at 4 and must win over it.
    const std::tuple<const char*, int32_t, int32_t, const char*> cases[] = {
        {"WeaponPose", 3, 0, "rifle"},        {"WeaponPose", 3, 2, "rifle_fire"},
        {"WeaponPose", 3, 5, "rifle_aim"},    {"WeaponPose", 3, 6, "rifle_reload"},
        {"WeaponPose", 2, 1, "blunt_charge"}, {"WeaponPose", 2, 2, "blunt_swing"},
        {"WeaponPose", 2, 4, "blunt_block"},  {"WeaponPose", 1, 1, "slingshot_draw"},
        {"WeaponPose", 4, 0, "throw_ready"},  {"WeaponPose", 4, 5, "throw_charge"},
        {"HoldableType", 2, 0, "tool"},       {"HoldableType", 3, 0, "map"},
        {"HoldableType", 5, 0, "carry"},      {"HoldableType", 6, 0, "lens"}};
    for (const auto& [parameter, value, attack, state] : cases) {
        animator.SetInt(parameter, value);
        animator.SetInt("AttackState", attack);
        Run(animator, 45);
        EXPECT_EQ(animator.CurrentState(animator.LayerIndex("Hold")).Name, state);
        // Takes the eye to be at height 1.6 and 0.2 behind the body's origin.
        const Vector3 fromEye = PlaceOf("handR") - Vector3{0, 1.6f, -0.2f};
        // The hand must be in front and within about 33 degrees above or below the view: 0.5
        // ahead, it may be at most 0.32 off. A hand behind the eye fails, since the right side
        // turns negative.
        EXPECT_LT(std::abs(fromEye.Y), 0.64f * fromEye.Z) << state;
    }
}

}
}
