/*
 * Dresses avatars through AvatarRenderer and checks what ends up in the scene: meshes, materials,
 * animator states and things held in the hand. Add only prepares a renderer. A body comes after
 * Apply, ShowBodyOnly, ShowFullAvatar or auto load, and frames have to run and loads to finish
 * before a test looks at it. Several tests build a second body, because what sits on the owner
 * must serve each new one. The last two test merging and drawing on meshes made by hand.
 */
#include "engine/Part.h"
#include "engine/animation/Animator.h"
#include "engine/devices/Display.h"
#include "engine/devices/Graphics.h"
#include "presentation/avatars/CharacterAnimatorHelper.h"
#include "presentation/avatars/MergedMesh.h"
#include "tests/presentation/avatars/TestAvatars.h"

namespace Drovix::Avatars {

using Animation::AvatarAnimator;
using Animation::EPose;
using Engine::Object;
using Engine::RenderMesh;

struct AvatarRendererTest : testing::Test, TestAvatars {
    AvatarRenderer& Dressed(const AuthoredAvatar& p_look = {}) {
        AvatarRenderer& renderer = Add(p_look);
        renderer.Apply();
        Settle();
        return renderer;
    }
};

TEST_F(AvatarRendererTest, EveryItemCanBeWornInItsColourWithoutTouchingOtherAvatars) {
    AvatarRenderer& other = Dressed();
    // Read before the loop and compared after it, so a dye written into a material that avatars
    // share would show up.
    const Color othersSkin = other.BodyRenderer()->SharedMaterial()->GetColor("_BaseColor");
    for (const std::string& name : Item::AllNames()) {
        const Item& item = *Item::Named(name);
        AvatarRenderer& renderer = Dressed({.SkinColorInColorpalette = 4, .Items = {{name, 2}}});
        EXPECT_EQ(renderer.GetItem(item.BodyPart())->Asset->Name, name);
        if (item.Palette) {
            EXPECT_EQ(renderer.GetColor(item.BodyPart()), (*item.Palette)[2]) << name;
        }
        // Material 0 is the skin. The player's own items come next, before those of the default look.
        if (item.Asset.Mesh && item.Palette) {
            EXPECT_EQ(renderer.BodyRenderer()->SharedMaterial(1)->GetColor("_BaseColor"), (*item.Palette)[2]) << name;
        }
        renderer.Owner().Destroy();
    }
    EXPECT_EQ(other.BodyRenderer()->SharedMaterial()->GetColor("_BaseColor"), othersSkin);
    EXPECT_EQ(Content.Errors(), "");
}

TEST_F(AvatarRendererTest, OnlyTheLastApplyMakesABody) {
    AvatarRenderer &twice = Add(), &arms = Add(), &cleared = Add(), &destroyed = Add();
    // With workers the body is still on its way meanwhile.
    const Replaced threads(AIOThreadPool::ThreadingDisabled, false);
    // The first one is in the list twice: its second Apply comes with no frame in between, while
    // the first may still be at work.
    for (AvatarRenderer* renderer : {&twice, &twice, &arms, &cleared, &destroyed}) renderer->Apply();
    // Each of the next three calls overrides an Apply that is still under way, and the body of
    // that Apply must not appear afterwards.
    arms.ShowBodyOnly("Avatar/Core/FirstPersonBody");
    cleared.Clear();
    destroyed.Owner().Destroy();
    Settle();
    // Had both Applies been carried through, there would be two bodies below the owner.
    EXPECT_EQ(twice.Owner().Children().size(), 1);
    EXPECT_EQ(arms.BodyRenderer()->GetMesh()->SubMeshes.size(), 1);
    EXPECT_EQ(cleared.BodyInstance(), nullptr);
    EXPECT_EQ(Content.Errors(), "");
}

TEST_F(AvatarRendererTest, ACrowdIsDressedOnAnotherThreadAsIfItWereDressedAtOnce) {
    const AuthoredAvatar look{.Items = {{"top_armor", 1}, {"pants_cargo", 2}, {"hair_curls", 1}},
                              .Deformations = {{"Stout", 1}}};
    const auto shapeOf = [](const AvatarRenderer& p_avatar) {
        const RenderMesh& mesh = *p_avatar.BodyRenderer()->GetMesh();
        std::vector<Vector3> places;
        for (const Engine::Vertex& vertex : mesh.Vertices) places.push_back(vertex.Position);
        return std::tuple(places, mesh.Indices, mesh.SubMeshes.size());
    };
    // Made before threading is switched on below. The crowd has to match it exactly, down to the
    // order of vertices and indices.
    const auto expected = shapeOf(Dressed(look));
    const Replaced threads(AIOThreadPool::ThreadingDisabled, false);
    std::vector<AvatarRenderer*> crowd;
    for (int i = 0; i < 20; ++i) crowd.emplace_back(&Add(look))->ShowFullAvatar(false, true);
    while (std::ranges::any_of(crowd, &AvatarRenderer::IsApplying)) Engine::RunFrame(1 / 30.0);
    for (const AvatarRenderer* avatar : crowd) EXPECT_TRUE(shapeOf(*avatar) == expected);
    EXPECT_EQ(Content.Errors(), "");
}

TEST_F(AvatarRendererTest, TheFirstPersonBodyHasTheSleevesOfWhatThePlayerWears) {
    AvatarRenderer& renderer = Add({.Items = {{"top_tunic", 3}}});
    renderer.ShowBodyOnly("Avatar/Core/FirstPersonBody");
    Settle();
    // The sleeves are an object of their own with their own material, so the colour is looked up
    // there.
    const Object& sleeves = PartOf(renderer.Owner(), "Sleeves");
    EXPECT_EQ(sleeves.Find<Engine::SkinnedMeshRenderer>()->SharedMaterial()->GetColor("_BaseColor"),
              (*Item::Named("top_tunic")->Palette)[3]);
}

TEST_F(AvatarRendererTest, TheFacadeGivesEachNewBodyWhatItWasToldBefore) {
    AvatarRenderer& renderer = Add();
    auto& facade = *renderer.Owner().Find<AvatarAnimator>();
    const auto lean = Engine::AnimationClip::Named("AvatarIdles[arms_folded]");
    const auto stateOf = [&](const char* p_layer) {
        return renderer.BodyAnimator()->CurrentState(renderer.BodyAnimator()->LayerIndex(p_layer)).Name;
    };
    // Nothing has been applied yet: the facade has to keep these three and hand them to the body
    // when there is one.
    facade.SetPose(EPose::Sit);
    facade.SetEmote("Emote2");
    facade.OverrideAnimation("idle_blendshapes", lean);
    for (int body = 0; body < 2; ++body) {
        renderer.Apply();
        Settle();
        EXPECT_EQ(renderer.BodyAnimator()->GetInt("RootPose"), 3);
        // Two names in one string: the torso plays Emote2 while the layer for the whole body stays
        // in Default.
        EXPECT_EQ(stateOf("Torso One Shot") + stateOf("Body One Shot"), "Emote2Default");
        EXPECT_EQ(renderer.BodyAnimator()->GetClip("idle_blendshapes"), lean);
    }
    // The clips for the whole body begin upright, and there may be a roof.
    for (const auto& [pose, emote, death] : {std::tuple(EPose::Crouch, "Emote2Default", "DefaultDefault"),
                                             {EPose::Stand, "DefaultEmote2", "DefaultDeath"}}) {
        // The round before ended dead. Emote2 isn't set again, yet it has to come back with the
        // pose.
        facade.SetDead(false);
        facade.SetPose(pose);
        EXPECT_EQ(stateOf("Torso One Shot") + stateOf("Body One Shot"), emote);
        // Lying down comes first, and still the pose before it decides: after Crouch there is no
        // death clip, after Stand there is one.
        facade.SetPose(EPose::LyingDown);
        facade.SetDead(true);
        EXPECT_EQ(stateOf("Torso One Shot") + stateOf("Body One Shot"), death);
    }
    // A null clip takes the override back, and the slot has its own clip again.
    facade.OverrideAnimation("idle_blendshapes", nullptr);
    EXPECT_EQ(renderer.BodyAnimator()->GetClip("idle_blendshapes")->Name, "idle_blendshapes");
    EXPECT_EQ(Content.Errors(), "");
}

TEST_F(AvatarRendererTest, NobodySmilesWhileHitOrKnockedOut) {
    AvatarRenderer& renderer = Dressed();
    auto& facade = *renderer.Owner().Find<AvatarAnimator>();
    // Runs the frames first and then reads the face, so each call also moves time on: 30 frames
    // are one second.
    const auto frowns = [&](int p_frames) {
        for (int i = 0; i < p_frames; ++i) Engine::RunFrame(1 / 30.0);
        return renderer.BodyRenderer()->OwnMaterial().GetFloat("_Frown") == 1;
    };
    EXPECT_FALSE(frowns(1));
    facade.GetHit(0, 1);
    EXPECT_TRUE(frowns(2));
    EXPECT_FALSE(frowns(30));
    facade.SetDead(true);
    EXPECT_TRUE(frowns(30));
    renderer.Apply();
    Settle();
    EXPECT_TRUE(frowns(2)) << "the new body of somebody on the ground";
}

TEST_F(AvatarRendererTest, APropHangsOnOneDummyAndGoesBackToWhereItWas) {
    AvatarRenderer& renderer = Add();
    auto& attacher = *renderer.Owner().Find<Animations::BoneMagnetAttacher>();
    Object &table = Object::Create("Table"), &cup = Object::Create("Cup");
    cup.SetParent(&table);
    EXPECT_FALSE(attacher.Attach(cup, EDummyType::HAND_RIGHT));
    EXPECT_TRUE(Content.Errors().ends_with("Trying to attach Cup to HAND_RIGHT, but no bones are initialized.\n"));

    // The second round shows that the attacher finds the hands of the new body and not those of
    // the old one.
    for (int body = 0; body < 2; ++body) {
        renderer.Apply();
        Settle();
        ASSERT_TRUE(attacher.Attach(cup, EDummyType::HAND_RIGHT));
        // Hanging it where it already hangs is refused, but the other hand takes it over without a
        // Detach in between.
        EXPECT_FALSE(attacher.Attach(cup, EDummyType::HAND_RIGHT));
        EXPECT_GT(cup.WorldPosition().X, 0.1f);
        ASSERT_TRUE(attacher.Attach(cup, EDummyType::HAND_LEFT));
        const Vector3 held = cup.WorldPosition();
        // The cup keeps its place in the world, and its parent is the table again, not the right
        // hand it hung on in between.
        EXPECT_EQ(attacher.Detach(EDummyType::HAND_LEFT, false), std::vector{&cup});
        EXPECT_EQ(cup.Parent(), &table);
        EXPECT_LT(Distance(cup.WorldPosition(), held), 1e-4f);
        EXPECT_FALSE(attacher.Detach(cup, true));
    }
}

TEST_F(AvatarRendererTest, AnAuthoredFigureWalksAsItIsMovedAndHoldsItsItemInEachBody) {
    AvatarRenderer& renderer = Add();
    Animation::AnimatorHelperSettings values{.ItemInHand = {"TouchInputObject"}};
    values.Pose.Weights = {0.2f, 0.9f, 0.9f};
    renderer.Owner().Add<Animation::CharacterAnimatorHelper>().Set(values);
    renderer.SetAutoLoad(true);
    for (int frame = 1; frame <= 20; ++frame) {
        // A new body in the middle of the walk: speed, pose and item must all carry over to it.
        if (frame == 10) renderer.Apply();
        renderer.Owner().SetLocalPosition(FORWARD * (0.1f * frame));
        Assets::FinishLoads();
        Engine::RunFrame(0.033);
    }
    // The figure moves 0.1 per frame and the test sets no speed, so the value has to come from the
    // change of place.
    EXPECT_NEAR(renderer.BodyAnimator()->GetFloat("Forward-Walking"), 0.1f, 0.005f);
    EXPECT_EQ(renderer.BodyAnimator()->GetInt("RootPose"), 1);
    EXPECT_EQ(renderer.Owner().FindAllBelow<AttachedBoneMagnet>().size(), 1);
    renderer.SetAutoLoad(false);
    Settle();
    EXPECT_EQ(renderer.BodyInstance(), nullptr);
}

// A box of 24 vertices, four for each face, which all hang on the one given bone if there are
// bones. The shapes push them to the right by 1, 2, 3 and so on, so the way a vertex has moved
// tells which shapes were used.
static std::shared_ptr<const RenderMesh> Box(std::vector<Engine::Bone> p_bones, uint8_t p_bone,
                                             const std::vector<std::string>& p_shapes) {
    RenderMesh mesh = Engine::BoxMesh(ONE);
    mesh.Bones = std::move(p_bones);
    if (!mesh.Bones.empty()) mesh.Skin.assign(24, {{p_bone}});
    for (float x = 1; const std::string& name : p_shapes) mesh.BlendShapes.push_back({name, {24, RIGHT * x++}});
    return std::make_shared<const RenderMesh>(std::move(mesh));
}

TEST_F(AvatarRendererTest, MergedItemsFollowTheBodysBonesAndShapes) {
    auto& body = Object::Create("Body").Add<Engine::SkinnedMeshRenderer>();
    body.SetMesh(Box({{"hips"}, {"arm", 0}}, 0, {"body.Big Nose", "Stout"}));
    const Object* arm = body.FindBone("arm");
    const auto cloth = Engine::Material::Default()->Copy();
    // The sleeve has its arm at index 0, the body has it at index 1. The tail needs a bone that
    // the body lacks.
    const Mergeable items[] = {{"sleeve", Box({{"arm"}}, 0, {"Other", "sleeve.Stout_2", "Stout"}), cloth},
                               {"boneless", Box({}, 0, {})},
                               {"tail", Box({{"hips"}, {"tail"}}, 1, {})}};
    const std::vector<Custo::Deformation> deformations{{"Big_Nose", 7}, {"Stout", 0.5f}};
    Merging merging(body, Skeleton(body.Bones()), items, deformations);
    merging.Work();
    merging.ShowOn(body);

    const RenderMesh& merged = *body.GetMesh();
    // Body, sleeve and boneless box have 24 vertices each: 0 to 23, 24 to 47 and 48 to 71. The
    // tail is left out.
    ASSERT_EQ(merged.Vertices.size(), 72);
    EXPECT_EQ(merged.SubMeshes.size(), 3);
    EXPECT_EQ(body.SharedMaterial(1), cloth);
    EXPECT_EQ(body.FindBone("arm"), arm);
    // The sleeve's bone 0 has become the body's bone 1. What has no bones hangs on bone 0.
    EXPECT_EQ(merged.Skin[24].Bones[0], 1);
    EXPECT_EQ(merged.Skin[48].Bones[0], 0);
    EXPECT_TRUE(Content.Errors().ends_with("tail not found on skeleton.\n"));
    // The weights go up to 1, and the second shape of the sleeve is the first one whose name has the key.
    const Vector3 start = Box({}, 0, {})->Vertices[0].Position;
    const auto moved = [&](size_t p_vertex) { return merged.Vertices[p_vertex].Position - start; };
    // Big Nose is cut from 7 to 1 and moves by 1; Stout moves by 2 at half weight, so 2 in all.
    EXPECT_EQ(moved(0), RIGHT * (1 + 0.5f * 2));
    // The second shape moves by 2, which is 1 at half weight. The third would give 1.5, and both
    // together 2.5.
    EXPECT_EQ(moved(24), RIGHT * (0.5f * 2));
    EXPECT_EQ(moved(48), Vector3{});
}

TEST_F(AvatarRendererTest, ClothesThatWereDrawnByThemselvesCanStillBeWorn) {
    const std::shared_ptr<const RenderMesh> hat = Box({{"head"}}, 0, {});
    Engine::Display::OpenOffScreen();
    Object::Create("Eyes").Add<Engine::Camera>();
    Object& stand = Object::Create("Stand");
    stand.SetLocalPosition(FORWARD * 5);
    stand.Add<Engine::SkinnedMeshRenderer>().SetMesh(hat);
    for (int picture = 0; picture < 2; ++picture) Engine::Graphics::DrawFrame();
    // Without this the test could pass although the hat was never in the picture.
    EXPECT_GT(Engine::Graphics::Stats().Triangles, 0);
    EXPECT_FALSE(hat->Vertices.empty());
}

}
