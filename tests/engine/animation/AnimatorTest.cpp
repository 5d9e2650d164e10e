/*
 * Checks what an Animator does to joints over time. A test describes clips, parameters and layers
 * in an AnimationFile, Built turns that into a controller, and Playing puts it on Root, with the
 * joints Upper and Lower below it. RunFrame then moves time on, and the expectations read the
 * joints. The clips of Standing hold both joints at one x, so a single number tells which clips
 * play and how much. Tests that need bones and a mesh use LEG, and the last test feeds broken
 * files to Built.
 */
#include "engine/animation/Animator.h"

#include "engine/Provided.h"
#include "engine/Scene.h"
#include "engine/animation/AnimationFile.h"
#include "engine/animation/BoneSocket.h"
#include "engine/art/ArtError.h"
#include "engine/render/DrawList.h"
#include "engine/render/MeshRenderers.h"
#include "tests/engine/TestScene.h"

namespace Drovix::Engine {
namespace {

// Bones give their name, parent and place in the model, not relative to the parent: legL at (-0.1,
// 1, 0) below hips at (0, 1, 0) has the local place (-0.1, 0, 0). The shins stand 0.02 ahead of
// the line from leg to foot.
const Model LEG{.Bones = {{"hips", {}, {0, 1, 0}},
                          {"legL", "hips", {-0.1f, 1, 0}},
                          {"shinL", "legL", {-0.1f, 0.5f, 0.02f}},
                          {"footL", "shinL", {-0.1f, 0, 0}},
                          {"legR", "hips", {0.1f, 1, 0}},
                          {"shinR", "legR", {0.1f, 0.5f, 0.02f}},
                          {"footR", "shinR", {0.1f, 0, 0}}},
                .Parts = {{.Shape = EShape::Box}}};

// Any model name gives LEG, and any name under Use gives p_used, so no file is read.
std::shared_ptr<const AnimatorController> Built(const AnimationFile& p_file, const AnimationFile& p_used = {}) {
    const ArtLibrary library{.ModelNamed = [](const std::string&) -> const Model& { return LEG; }};
    return std::make_shared<const AnimatorController>(
        BuildController(p_file, library, [&](const std::string&) { return p_used; }));
}

/// A clip that holds both joints at p_x on the x axis.
ClipText Standing(float p_x) { return {.Move = {{"upper", {{p_x, 0, 0}}}, {"lower", {{p_x, 0, 0}}}}}; }

class AnimatorTest : public TestScene {
public:
    AnimatorTest() {
        Upper.SetParent(&Root);
        Lower.SetParent(&Upper);
        Lower.SetLocalPosition(UP);
    }
    Animator& Playing(const AnimationFile& p_file) {
        Animator& animator = Root.Add<Animator>();
        animator.SetController(Built(p_file));
        return animator;
    }
    static float X(const Object& p_joint) { return p_joint.LocalPosition().X; }

    Object &Root = Object::Create("root"), &Upper = Object::Create("upper"), &Lower = Object::Create("lower");
};

TEST_F(AnimatorTest, AClipMovesFromTheRestAndLoopsOrStaysAtItsEnd) {
    // A key is its share of the clip's length, then x, y and z: x goes from 0 at the start to 4 at
    // the end.
    const KeysByJoint keys{{"lower", {{0, 0, 0, 0}, {1, 4, 0, 0}}}};
    Animator& animator = Playing(
        {.Clips = {{"once", {.Seconds = 2, .Move = keys}}, {"loop", {.Seconds = 2, .Loops = true, .Move = keys}}},
         .Layers = {{.States = {{"Loop", "loop"}, {"Once", "once"}}}}});
    RunFrame(2.5);
    // 2.5 s in a loop of 2 s is a quarter of the second round: x is 4 * 0.25 = 1, and y is still
    // that of the rest.
    EXPECT_LT(Distance(Lower.LocalPosition(), {1, 1, 0}), 1e-3f);
    EXPECT_FLOAT_EQ(animator.CurrentState().NormalizedTime, 1.25f);

    animator.Play("Once", 0, 0.25f);
    animator.Speed = 0.5f;
    // The clip starts at a quarter; one second at half speed adds 0.5 s of 2, another quarter, so
    // x is 4 * 0.5 = 2.
    RunFrame(1);
    EXPECT_NEAR(X(Lower), 2, 1e-3f);
    RunFrame(20);
    EXPECT_NEAR(X(Lower), 4, 1e-3f);
}

TEST_F(AnimatorTest, AClipKeepsItsSpeedForDays) {
    const KeysByJoint keys{{"lower", {{0, 0, 0, 0}, {1, 4, 0, 0}}}};
    Animator& animator = Playing(
        {.Clips = {{"loop", {.Seconds = 2, .Loops = true, .Move = keys}}}, .Layers = {{.States = {{"Loop", "loop"}}}}});
    // A million seconds are 500,000 whole rounds, so the clip is at its start again, and the 100
    // steps after it make half a round. A float of that size has steps of 0.0625, and adding 0.01
    // to it would change nothing.
    animator.Advance(1e6f);
    for (int frame = 0; frame < 100; ++frame) animator.Advance(0.01f);
    EXPECT_NEAR(X(Lower), 2, 1e-2f);
}

TEST_F(AnimatorTest, WhatIsTurnedOnTopOfThePoseLastsOneFrame) {
    struct Nodder : Component {
        void OnLateUpdate() override {
            // Turns what it finds by 10 degrees, so without a return to the rest in each frame,
            // five frames would add up to 50.
            Owner().SetLocalRotation(Owner().LocalRotation() * Quaternion::FromEuler({10, 0, 0}));
        }
    };
    Lower.Add<Nodder>();
    Playing({.Clips = {{"unplayed", Standing(1)}}, .Layers = {{.States = {{"Default"}}}}});
    for (int frame = 0; frame < 5; ++frame) RunFrame(0.1);
    EXPECT_NEAR(Angle(Lower.LocalRotation(), Quaternion::IDENTITY), 10, 0.1f);
}

TEST_F(AnimatorTest, FarAwayAndOutOfSightItPosesLessOften) {
    Root.Add<SkinnedMeshRenderer>().SetMesh(std::make_shared<const RenderMesh>(BuildModel(LEG, {})));
    Animator& animator = Playing({.Clips = {{"a", Standing(1)}}, .Layers = {{.States = {{"A", "a"}}}}});
    const Camera& camera = Object::Create("camera").Add<Camera>();
    DrawList picture;
    const auto posesInASecond = [&](float p_distance) {
        // The camera looks along FORWARD from here: a positive distance has the figure before it,
        // a negative one behind it.
        camera.Owner().SetLocalPosition(FORWARD * -p_distance);
        int32_t poses = 0;
        for (int frame = 0; frame < 30; ++frame) {
            RunFrame(1 / 30.0);
            poses += animator.HasPosed();
            picture.Gather(Viewpoint::Of(camera, 1));
        }
        return poses;
    };
    EXPECT_EQ(posesInASecond(2), 30);
    const int32_t far = posesInASecond(40), behind = posesInASecond(-40);
    EXPECT_LT(far, 30);
    EXPECT_LT(behind, far);
    EXPECT_GE(behind, 4) << "somebody who comes into sight is never in an old pose";
    EXPECT_EQ(posesInASecond(-1), 30) << "a player's own body holds things, and is never in the picture";
}

TEST_F(AnimatorTest, FarAwayAMeshIsPosedWithoutItsJoints) {
    const auto bonesInPicture = [&](bool p_leavesJoints) {
        Object& figure = Object::Create("figure");
        figure.SetLocalPosition({3, 0, 0});
        figure.SetLocalRotation(Quaternion::FromEuler({0, 30, 0}));
        auto& skin = figure.Add<SkinnedMeshRenderer>();
        skin.SetMesh(std::make_shared<const RenderMesh>(BuildModel(LEG, {})));
        auto& animator = figure.Add<Animator>();
        animator.SetController(Built({.Clips = {{"a",
                                                 {.Turn = {{"shinL", {{40, 0, 0}}}, {"legR", {{0, 0, 25}}}},
                                                  .Move = {{"legL", {{0.1f, 0.2f, 0.3f}}}}}}},
                                      .Layers = {{.States = {{"A", "a"}}}}}));
        animator.LeavesJoints = p_leavesJoints;
        const Camera& camera = Object::Create("camera").Add<Camera>();
        camera.Owner().SetLocalPosition(FORWARD * -50);
        for (int frame = 0; frame < 10; ++frame) RunFrame(0.1);
        figure.SetLocalPosition({4, 0, 0});  // between two steps
        DrawList picture;
        picture.Gather(Viewpoint::Of(camera, 1));
        const bool hasMoved = skin.FindBone("legL")->LocalPosition() != Vector3{-0.1f, 0, 0};
        EXPECT_EQ(hasMoved, !p_leavesJoints);
        // Gone at once, so that the picture of the second call holds one figure.
        figure.DestroyNow();
        camera.Owner().DestroyNow();
        return picture.BoneRows;
    };
    const auto expected = bonesInPicture(false), drawn = bonesInPicture(true);
    // Three rows for a bone: 21 for the seven of LEG.
    ASSERT_EQ(drawn.size(), 3 * LEG.Bones.size());
    for (size_t row = 0; row < drawn.size(); ++row)
        for (size_t i = 0; i < 4; ++i) EXPECT_NEAR(drawn[row][i], expected[row][i], 1e-4f) << row;
}

TEST_F(AnimatorTest, BlendsClipsByTheirPlaces) {
    Animator& animator = Playing(
        {.Clips = {{"still", Standing(0)}, {"ahead", Standing(10)}, {"right", Standing(100)}},
         .Parameters = {{"X", EParameter::Float}, {"Y", EParameter::Float}},
         .Layers = {
             {.States = {{.Blend = {{"still", {0, 0}}, {"ahead", {0, 2}}, {"right", {1, 0}}}, .X = "X", .Y = "Y"}}}}});
    // The x and y of the parameters, then the expected place. (0, 1) is halfway between still and
    // ahead: 5. (0, 9) lies beyond ahead and stays at 10, and (-3, -3) gives still alone.
    for (const auto [x, y, expected] : {Vector3{0, 0, 0}, {0, 1, 5}, {0, 9, 10}, {1, 0, 100}, {-3, -3, 0}}) {
        animator.SetFloat("X", x);
        animator.SetFloat("Y", y);
        // Must leave X as it was; a NaN that got in would reach the weights of the blend.
        animator.SetFloat("X", NAN);
        RunFrame(2);
        EXPECT_NEAR(X(Upper), expected, 0.01f) << x << ", " << y;
    }
}

TEST_F(AnimatorTest, TheFirstTransitionThatHoldsDecides) {
    // Transitions are tried from the top, so Dead goes before Hurt, Hurt before Sit, and Stand,
    // without a condition, is what remains.
    Animator& animator = Playing(
        {.Clips = {{"a", Standing(0)}},
         .Parameters = {{"IsDead", EParameter::Bool}, {"Pose", EParameter::Int}, {"Hit", EParameter::Trigger}},
         .Layers = {{.States = {{"Stand", "a"}, {"Sit", "a"}, {"Dead", "a"}, {.Name = "Hurt", .Clip = "a", .Holds = 1}},
                     .Transitions = {{.To = "Dead", .When = {"IsDead"}},
                                     {.To = "Hurt", .When = {"Hit"}},
                                     {.To = "Sit", .When = {"Pose == 3", "!IsDead"}},
                                     {.To = "Stand"}}}}});
    const auto after = [&](double p_seconds) {
        RunFrame(p_seconds);
        return animator.CurrentState().Name;
    };
    animator.SetInt("Pose", 3);
    EXPECT_EQ(after(0.1), "Sit");
    animator.SetTrigger("Hit");
    EXPECT_EQ(after(0.6), "Hurt");
    // Hurt holds for 1. It is 0.6 old when this frame begins, so it stays and is 1.2 old at the
    // end; the next frame may leave it, and the used trigger does not bring it back.
    EXPECT_EQ(after(0.6), "Hurt");
    EXPECT_EQ(after(0.1), "Sit");
    animator.SetBool("IsDead", true);
    EXPECT_EQ(after(0.25), "Dead");
    EXPECT_EQ(after(0.25), "Dead");
    // Two frames of 0.25 s in a clip of 1 s: a condition that still holds does not start Dead
    // again.
    EXPECT_FLOAT_EQ(animator.CurrentState().NormalizedTime, 0.5f);
}

TEST_F(AnimatorTest, AFadeThatIsInterruptedGoesOnWithoutAJump) {
    Animator& animator = Playing({.Clips = {{"a", Standing(0)}, {"b", Standing(8)}, {"c", Standing(-8)}},
                                  .Layers = {{.States = {{"A", "a"}, {"B", "b"}, {"C", "c"}}}}});
    animator.CrossFade("B", 0.4f);
    RunFrame(0.2);
    EXPECT_NEAR(X(Upper), 4, 1e-3f);
    animator.CrossFade("C", 0.4f);
    // The second fade starts from the 4 that is shown, not from 0 or 8: 12 to go in four steps of
    // 0.1 s, so 3 a step.
    for (const float expected : {1, -2, -5, -8, -8}) {
        RunFrame(0.1);
        EXPECT_NEAR(X(Upper), expected, 1e-2f);
    }
}

TEST_F(AnimatorTest, LayersCoverOrAddWithinTheirMasks) {
    Animator& animator = Playing({.Clips = {{"one", Standing(1)}, {"ten", Standing(10)}},
                                  .Layers = {{.States = {{"One", "one"}}},
                                             {"Cover", {"lower"}, false, {{"Default"}, {"Ten", "ten"}}},
                                             {"Add", {}, true, {{"Default"}, {"Ten", "ten"}}}}});
    const auto pose = [&] {
        RunFrame(0.1);
        return Vector2{X(Upper), X(Lower)};
    };
    EXPECT_EQ(pose(), (Vector2{1, 1}));
    // Cover replaces what the first layer gives, but its mask names lower alone, so Upper stays at
    // 1.
    animator.Play("Ten", animator.LayerIndex("Cover"));
    EXPECT_EQ(pose(), (Vector2{1, 10}));
    animator.Play("Ten", animator.LayerIndex("Add"));
    animator.Play("Ten", animator.LayerIndex("Missing"));
    // Add lays 10 on both joints: 1 + 10 for Upper, and 10 + 10 for Lower, which Cover had set.
    // The missing layer changes nothing.
    EXPECT_EQ(pose(), (Vector2{11, 20}));
}

TEST_F(AnimatorTest, OverridesAndNewControllersKeepTheRest) {
    const AnimationFile file{.Clips = {{"idle", Standing(1)}, {"other", Standing(5)}},
                             .Parameters = {{"Kept", EParameter::Int}},
                             .Layers = {{.States = {{"Idle", "idle"}}}}};
    Animator& animator = Playing(file);
    animator.SetInt("Kept", 7);
    AnimatorParameter kept{"Kept"}, missing{"Missing"};
    // An Int reads as true when it is not zero; here it is 7.
    EXPECT_TRUE(animator.GetBool(kept));
    const auto x = [&] {
        RunFrame(0.1);
        return X(Lower);
    };
    EXPECT_EQ(x(), 1);
    animator.OverrideClip("idle", animator.GetClip("other"));
    EXPECT_EQ(x(), 5);
    animator.OverrideClip("idle", nullptr);
    EXPECT_EQ(x(), 1);
    AnimationFile other = file;
    // Moves Kept from the first place to the second, so an index remembered from the old
    // controller would read Before.
    other.Parameters = {{"Before", EParameter::Int}, {"Kept", EParameter::Int}};
    animator.SetController(Built(other));
    EXPECT_EQ(x(), 1);
    EXPECT_EQ(animator.GetInt("Kept"), 7);
    EXPECT_TRUE(animator.GetBool(kept)) << "at its new place";
    EXPECT_FALSE(animator.GetBool(missing));
}

TEST_F(AnimatorTest, AServerLoadsAndMovesNothingUnlessARuleNeedsIt) {
    int32_t reads = 0;
    // Counts how often a controller is asked for, to show that the hidden scene loads none.
    const Replaced source(ControllerSource(), [&](const std::string&) {
        ++reads;
        return Built({.Clips = {{"a", Standing(1)}}, .Layers = {{.States = {{"A", "a"}}}}});
    });
    Scene& server = Scene::Create("server", Scene::EPhysics::Shared);
    HideScene(server);
    Root.MoveTo(server);
    Animator& animator = Root.Add<Animator>(AnimatorSettings{.Controller = {"Key"}});
    animator.SetBool("IsDead", true);
    RunFrame(0.1);
    EXPECT_EQ(reads, 0);
    EXPECT_EQ(X(Upper), 0);
    animator.SetCulling(EAnimatorCulling::AlwaysAnimate);
    RunFrame(0.1);
    EXPECT_EQ(X(Upper), 1);
}

TEST_F(AnimatorTest, FeetReachTheirPlacesWhateverTheHipsDo) {
    auto& skin = Root.Add<SkinnedMeshRenderer>();
    skin.SetMesh(std::make_shared<const RenderMesh>(BuildModel(LEG, {})));
    Upper.Add<BoneSocket>(BoneSocketSettings{"footL"});
    // The hips sink from 0.2 to 0.5 and lean while the clip runs, but the feet have fixed places:
    // footL at (-0.3, 0, 0.1), and footR at its mirror image, with the sign of x changed.
    Playing({.Model = "Leg",
             .Clips = {{"squat",
                        {.Turn = {{"hips", {{30, 20, 0}}}, {"footL", {{0, 0, 0}}}},
                         .Move = {{"hips", {{0, 0, -0.2f, 0}, {1, 0, -0.5f, -0.1f}}}},
                         .Reach = {{"footL", {{-0.3f, 0, 0.1f}}}},
                         .Mirror = 0}}},
             .Layers = {{.States = {{"Squat", "squat"}}}}});
    for (int frame = 0; frame < 4; ++frame) {
        RunFrame(0.21);
        EXPECT_LT(Distance(Upper.WorldPosition(), {-0.3f, 0, 0.1f}), 0.002f);
        EXPECT_LT(Distance(skin.FindBone("footR")->WorldPosition(), {0.3f, 0, 0.1f}), 0.002f);
        EXPECT_LT(Angle(Upper.WorldRotation(), Quaternion::IDENTITY), 0.5f);
        // Two bends of the knee would reach the foot; the one that points forward is wanted.
        EXPECT_GT(skin.FindBone("shinL")->WorldPosition().Z, 0.15f);
    }
}

TEST(AnimationFile, TellsWhatIsBrokenAndWhere) {
    const auto moving = [](const char* p_joint, KeyFrames p_keys) {
        return AnimationFile{.Model = "Leg", .Clips = {{"a", {.Move = {{p_joint, std::move(p_keys)}}}}}};
    };
    const auto when = [](const char* p_condition) {
        return AnimationFile{.Layers = {{.States = {{"A"}}, .Transitions = {{.To = "A", .When = {p_condition}}}}}};
    };
    const std::pair<AnimationFile, const char*> cases[] = {
        {moving("tail", {{0, 0, 0}}), "Clips.a: the model has no bone \"tail\""},
        {moving("hips", {{0.5f, 0, 0, 0}, {0.5f, 0, 0, 0}}), "Clips.a: Move.hips: the shares"},
        {moving("hips", {{0, 0}}), "Clips.a: Move.hips: a key is"},
        {{.Model = "Leg", .Clips = {{"a", {.Reach = {{"legL", {{0, 0, 0}}}}}}}}, "Clips.a: Reach: a bone that reaches"},
        {{.Clips = {{"a", {.Base = "a"}}}}, "Clips.a: Base: does the clip stand on itself?"},
        {{.Clips = {{"a", {.Seconds = 0}}}}, "Clips.a: Seconds"},
        {{.Layers = {{.States = {{"A", "a"}}}}}, "Layers[0]: States[0]: there is no clip \"a\""},
        {when("Speed > 1"), "Layers[0]: Transitions[0]: there is no parameter \"Speed\""},
        {when("Speed = 1"), "Layers[0]: Transitions[0]: \"Speed = 1\" must be like"},
        {{.Use = {"Itself"}}, "Use[0]: Use[0]"},
    };
    for (const auto& [file, problem] : cases) {
        try {
            // The file is also what Use leads to, so "Itself" uses itself, and the place in the
            // message names both steps: Use[0]: Use[0].
            Built(file, file);
            ADD_FAILURE() << problem;
        } catch (const ArtError& error) {
            EXPECT_TRUE(std::string(error.what()).starts_with(problem)) << error.what();
        }
    }
}

}
}
