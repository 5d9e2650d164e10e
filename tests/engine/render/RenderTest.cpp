// Tests the parts of rendering that work without a device.
#include "engine/render/DrawList.h"
#include "engine/render/MeshRenderers.h"
#include "tests/engine/TestScene.h"

namespace Drovix::Engine {
namespace {

using Render = TestScene;

TEST_F(Render, ACameraFindsItsWayBetweenWorldAndScreen) {
    Camera& camera = Object::Create("").Add<Camera>(
        CameraSettings{.FieldOfView = 90, .Viewport = {0.5f, 0, 0.5f, 1}, .Target = Texture::Target(400, 100)});
    camera.Owner().SetLocalPosition({1, 2, 3});
    camera.Owner().SetLocalRotation(Quaternion::FromEuler({0, 90, 0}));
    const Vector3 point{11, 7, -7};  // 10 ahead, 10 to its right, 5 above
    EXPECT_LT(Distance(camera.WorldToScreen(point), {350, 75, 10}), 1e-3f);
    EXPECT_LT(Distance(camera.ScreenToWorld({350, 75, 10}), point), 1e-3f);
    const CameraRay ray = camera.ScreenRay({350, 75});
    EXPECT_LT(Distance(ray.Origin + ray.Direction * Distance(ray.Origin, point), point), 1e-3f);
    EXPECT_LT(camera.WorldToViewport({-5, 2, 3}).Z, 0);
}

TEST_F(Render, InstancesAreCulledOneByOneAndFollowTheirObject) {
    const Viewpoint view = Viewpoint::Of(Object::Create("").Add<Camera>(), 1);
    auto& wood =
        Object::Create("").Add<InstancesRenderer>(MeshRendererSettings{.Mesh = StandInMesh(), .MaxDistance = 30});
    std::vector<MeshInstance> trees;
    for (const float z : {-10, 5, 10, 50}) trees.push_back({{.Position = FORWARD * z}});
    wood.SetInstances(trees);
    DrawList list;
    list.Gather(view);
    EXPECT_EQ(list.Opaque.size(), 1u);
    EXPECT_EQ(list.Instances.size(), 2u);
    wood.Owner().SetLocalPosition(FORWARD * 15);
    list.Gather(view);
    EXPECT_EQ(list.Instances.size(), 3u);
    wood.Owner().Destroy();
    list.Gather(view);
    EXPECT_TRUE(list.Opaque.empty());
}

TEST_F(Render, ARenderersOwnMaterialLeavesTheSharedOneAlone) {
    const auto shared = std::make_shared<Material>(MaterialSettings{.Floats = {{"_Glow", 0.25f}}});
    auto& renderer = Object::Create("").Add<MeshRenderer>();
    renderer.SetMaterial(shared);
    renderer.OwnMaterial().SetFloat("_Glow", 0.75f);
    renderer.SetTint(Rgb(0x3d9bff));
    EXPECT_TRUE(renderer.SharedMaterial()->IsCopy());
    Material between;
    between.Lerp(*shared, renderer.OwnMaterial(), 0.5f);
    EXPECT_EQ(between.GetFloat("_Glow"), 0.5f);
}

TEST(RenderMesh, CombiningJoinsBonesAndShapesOfOneName) {
    RenderMesh body = BoxMesh(ONE), hat = BoxMesh(ONE);
    const size_t count = body.Vertices.size();
    body.Bones = {{"Hips"}, {"Head", 0}};
    body.Skin.resize(count);
    hat.Bones = {{"Head"}};
    hat.Skin.resize(count);
    hat.BlendShapes = {{"Wide", std::vector<Vector3>(count, RIGHT)}};
    RenderMesh all = RenderMesh::Combine(std::array<const RenderMesh*, 2>{&body, &hat});
    EXPECT_EQ(all.Bones.size(), 2u);
    EXPECT_EQ(all.Skin[count].Bones[0], 1);
    EXPECT_EQ(all.Indices[all.SubMeshes.at(1).FirstIndex], count);
    EXPECT_EQ(all.BlendShapes[0].Offsets[count - 1], Vector3{});
    EXPECT_EQ(all.BlendShapes[0].Offsets[count], RIGHT);
    all.Indices[0] = 1000;
    EXPECT_THROW(all.Finish(), std::invalid_argument);
}

}
}
