// Tests the parts of rendering that work without a device.
#include <set>

#include "engine/Provided.h"
#include "engine/render/DrawList.h"
#include "engine/render/Instances.h"
#include "engine/render/Lighting.h"
#include "tests/engine/TestScene.h"

namespace Drovix::Engine {
namespace {

using Render = TestScene;

TEST_F(Render, ACameraFindsItsWayBetweenWorldAndScreen) {
    // The viewport is the right half of 400 by 100 pixels: 200 by 100, starting at x = 200. With
    // 90 degrees from bottom to top, the picture at depth 10 reaches 10 up and 20 sideways from
    // its middle.
    Camera& camera = Object::Create("").Add<Camera>(
        CameraSettings{.FieldOfView = 90, .Viewport = {0.5f, 0, 0.5f, 1}, .Target = Texture::Target(400, 100)});
    camera.Owner().SetLocalPosition({1, 2, 3});
    camera.Owner().SetLocalRotation(Quaternion::FromEuler({0, 90, 0}));
    const Vector3 point{11, 7, -7};  // 10 ahead, 10 to its right, 5 above
    // 10 of 20 to the right gives 300 + 50 = 350, 5 of 10 up gives 50 + 25 = 75, and the third
    // value is the depth.
    EXPECT_LT(Distance(camera.WorldToScreen(point), {350, 75, 10}), 1e-3f);
    EXPECT_LT(Distance(camera.ScreenToWorld({350, 75, 10}), point), 1e-3f);
    const CameraRay ray = camera.ScreenRay({350, 75});
    // This only holds if the direction has length 1, since it is scaled by the full distance.
    EXPECT_LT(Distance(ray.Origin + ray.Direction * Distance(ray.Origin, point), point), 1e-3f);
    // The point is 6 behind the camera, which the sign of the depth must tell.
    EXPECT_LT(camera.WorldToViewport({-5, 2, 3}).Z, 0);
}

static InstancesSettings InstancesOf(std::vector<MeshGroup> p_groups) {
    return {std::make_shared<const std::vector<MeshGroup>>(std::move(p_groups))};
}

TEST_F(Render, InstancesAreCulledOneByOneAndFollowTheirObject) {
    const Viewpoint view = Viewpoint::Of(Object::Create("").Add<Camera>(), 1);
    MeshGroup trees{{.Mesh = StandInMesh(), .MaxDistance = 30}, {}};
    // Seen from the origin, -10 is behind the camera and 50 is beyond MaxDistance, so two of the
    // four are left, in a single batch.
    for (const float z : {-10, 5, 10, 50}) trees.Instances.push_back({{.Position = FORWARD * z}});
    auto& wood = Object::Create("").Add<InstancesRenderer>(InstancesOf({trees}));
    DrawList list;
    list.Gather(view);
    EXPECT_EQ(list.Opaque.size(), 1u);
    EXPECT_EQ(list.Instances.size(), 2u);
    // The instances now stand at 5, 20, 25 and 65, so only the last is dropped. The same list is
    // gathered again, so Gather must start afresh rather than add to what it holds.
    wood.Owner().SetLocalPosition(FORWARD * 15);
    list.Gather(view);
    EXPECT_EQ(list.Instances.size(), 3u);
    wood.Owner().Destroy();
    list.Gather(view);
    EXPECT_TRUE(list.Opaque.empty());
}

TEST_F(Render, OnlyThingsWhoseShadowCanReachThePictureCastOne) {
    const Viewpoint view = Viewpoint::Of(Object::Create("").Add<Camera>(), 1);
    auto& thing = Object::Create("").Add<MeshRenderer>(MeshRendererSettings{.Mesh = StandInMesh()});
    // Places the thing, gathers for the camera and for a light with these angles, and tells
    // whether anything was put into the shadow list.
    const auto casts = [&](Vector3 p_place, Vector3 p_light) {
        thing.Owner().SetLocalPosition(p_place);
        // The inverse of the light's rotation takes the world into the light's own view, which the
        // orthographic box then cuts to 100 in each direction.
        const Matrix sun = Matrix::From({}, Quaternion::FromEuler(p_light)).Inverse();
        DrawList list, shadows;
        list.Gather(view, shadows, Matrix4::Orthographic({-50, -50, 100, 100}, -50, 50) * Matrix4::From(sun));
        return !shadows.Opaque.empty();
    };
    const Vector3 forwards{30, 0, 0}, backwards{30, 180, 0};
    // The light falls at 30 degrees, so on its way down from 5 to 0 it travels 5 / tan 30 = 8.7
    // ahead. The shadow of a thing behind the viewer at -5 thus lands in front of him at 3.7.
    // Turned around, the same light carries it further away.
    EXPECT_TRUE(casts({0, 5, -5}, forwards));
    EXPECT_FALSE(casts({0, 5, -5}, backwards));
    EXPECT_TRUE(casts({0, 5, 20}, backwards));
    EXPECT_TRUE(casts({0, 20, 30}, backwards)) << "it is above the picture";
}

TEST_F(Render, ARenderersOwnMaterialLeavesTheSharedOneAlone) {
    const auto shared = std::make_shared<Material>(MaterialSettings{.Floats = {{"_Glow", 0.25f}}});
    auto& renderer = Object::Create("").Add<MeshRenderer>();
    renderer.SetMaterial(shared);
    renderer.OwnMaterial().SetFloat("_Glow", 0.75f);
    renderer.SetTint(Rgb(0x3d9bff));
    // From the first call of OwnMaterial on, SharedMaterial returns the renderer's copy as well.
    EXPECT_TRUE(renderer.SharedMaterial()->IsCopy());
    Material between;
    between.Lerp(*shared, renderer.OwnMaterial(), 0.5f);
    // Halfway between 0.25 and 0.75. Had the shared material changed along with the copy, this
    // would be 0.75.
    EXPECT_EQ(between.GetFloat("_Glow"), 0.5f);
}

/// A lawn of 20 by 20 m whose facets share no vertices, with a road of another colour across it.
static RenderMesh LawnWithRoad() {
    RenderMesh mesh;
    for (int x = 0; x < 20; ++x)
        for (int z = 0; z < 20; ++z)
            for (const auto& corners : {std::array{0, 1, 3}, std::array{0, 3, 2}})
                for (const int corner : corners) {
                    // Corners 0 to 3 are (0, 0), (0, 1), (1, 0) and (1, 1) in x and z. The
                    // divisions are meant to be whole ones: corner 2 gives 2 / 2 = 1 and 2 % 2 =
                    // 0.
                    const Vector3 place{static_cast<float>(x + corner / 2), 0, static_cast<float>(z + corner % 2)};
                    // Three strips of 20 squares, so the road has an area of 60.
                    const bool isRoad = x >= 8 && x < 11;
                    mesh.Indices.push_back(static_cast<uint32_t>(mesh.Vertices.size()));
                    mesh.Vertices.push_back({place, UP, {}, Color32::From(isRoad ? WHITE : Rgb(0x208020))});
                }
    // Finish throws on an index without a vertex, so it has to come after the last of both.
    mesh.Finish();
    return mesh;
}

TEST_F(Render, FarThingsHaveFewerTrianglesWithTheSameBorderAndColours) {
    auto lawn = std::make_shared<RenderMesh>(LawnWithRoad());
    lawn->AddCoarser(true);
    const SubMesh& part = lawn->SubMeshes.at(0);
    ASSERT_FALSE(part.Coarser.empty());
    const CoarseTriangles& coarse = part.Coarser.front();
    float area = 0, road = 0;
    std::set<std::pair<float, float>> onBorder;
    for (uint32_t i = coarse.FirstIndex; i < coarse.FirstIndex + coarse.IndexCount; i += 3) {
        const Vertex *a = &lawn->Vertices[lawn->Indices[i]], *b = &lawn->Vertices[lawn->Indices[i + 1]],
                     *c = &lawn->Vertices[lawn->Indices[i + 2]];
        // Half the upward part of the cross product is an area with a sign. A triangle that was
        // turned over would count as negative and spoil the sum of 400.
        const float size = Cross(b->Position - a->Position, c->Position - a->Position).Y / 2;
        area += size;
        // One colour for each triangle means that none may span the edge of the road.
        EXPECT_EQ(a->Color, b->Color);
        EXPECT_EQ(b->Color, c->Color);
        if (a->Color == Color32::From(WHITE)) road += size;
        for (const Vertex* corner : {a, b, c})
            if (std::fmod(corner->Position.X, 20) * std::fmod(corner->Position.Z, 20) == 0)
                onBorder.emplace(corner->Position.X, corner->Position.Z);
    }
    EXPECT_FLOAT_EQ(area, 400);
    EXPECT_FLOAT_EQ(road, 60);
    EXPECT_EQ(onBorder.size(), 80u) << "neighbours meet there";

    const Viewpoint view = Viewpoint::Of(Object::Create("").Add<Camera>(CameraSettings{.Far = 10000}), 1);
    auto& renderer = Object::Create("").Add<MeshRenderer>(MeshRendererSettings{.Mesh = lawn});
    DrawList list;
    const auto trianglesAt = [&](float p_distance) {
        renderer.Owner().SetLocalPosition(FORWARD * p_distance);
        list.Gather(view);
        return list.Opaque.at(0).Triangles.IndexCount / 3;
    };
    // 20 * 20 squares of two triangles each: near by, nothing is left out.
    EXPECT_EQ(trianglesAt(1), 800u);
    EXPECT_LT(trianglesAt(300), 200u);
}

TEST_F(Render, ThingsGoOverToOtherTrianglesInStepsThatNobodySees) {
    auto lawn = std::make_shared<RenderMesh>(LawnWithRoad());
    lawn->AddCoarser(true);
    Object& eyes = Object::Create("");
    const Camera& camera = eyes.Add<Camera>(CameraSettings{.Far = 10000});
    Object::Create("").Add<MeshRenderer>(MeshRendererSettings{.Mesh = lawn});
    DrawList list;
    const auto gatherAt = [&](float p_distance) {
        eyes.SetLocalPosition({10, 0, -p_distance});
        list.Gather(Viewpoint::Of(camera, 1));
    };
    float distance = 0;
    size_t changes = 0;
    for (; distance < 300; distance += 0.2f) {
        // Time has to pass between pictures, as the change from one set of triangles to the other
        // takes a few frames. 0.2 in 0.04 seconds is a walk of 5 per second.
        RunFrame(0.04);
        gatherAt(distance);
        if (list.Opaque.size() == 1) continue;
        // Counts the pictures that show both sets, not the number of changes from one set to
        // another.
        ++changes;
        ASSERT_EQ(list.Opaque.size(), 2u);
        EXPECT_NE(list.Opaque[0].Triangles, list.Opaque[1].Triangles);
        // Opposite values of A mark the two halves of one change, so the sum of the two must be 0.
        EXPECT_EQ(list.Instances.at(0).Tint.A, -list.Instances.at(1).Tint.A) << "each pixel has one of the two";
    }
    EXPECT_GE(changes, 4u);
    EXPECT_LT(list.Opaque[0].Triangles.IndexCount, lawn->SubMeshes[0].IndexCount);

    // A player who stands still, or is suddenly elsewhere, sees only one of them.
    for (const float place : {distance, distance, distance, 1.f}) {
        gatherAt(place);
        RunFrame(0.3);
    }
    ASSERT_EQ(list.Opaque.size(), 1u);
    EXPECT_EQ(list.Opaque[0].Triangles.IndexCount, lawn->SubMeshes[0].IndexCount);

    // Another preset changes all of them at once.
    gatherAt(distance);
    const float usual = Quality().DetailBias;
    const Replaced detail(Quality().DetailBias, usual);  // in case the test ends inside the loop
    for (const float bias : {100.f, usual}) {
        // A copy, since the next Gather replaces the batches.
        const DrawList::Triangles before = list.Opaque[0].Triangles;
        Quality().DetailBias = bias;
        RunFrame(0.04);
        gatherAt(distance);
        ASSERT_EQ(list.Opaque.size(), 1u);
        EXPECT_NE(list.Opaque[0].Triangles, before);
    }
}

/// The instances that a list draws, whatever their order.
static auto DrawnBy(const DrawList& p_list) {
    // A sorted multiset makes two lists equal when they draw the same things in another order or
    // in other batches, while duplicates still count. The number of indices tells which set of
    // triangles is used.
    std::multiset<std::tuple<uint32_t, bool, std::array<Float4, 3>, float>> drawn;
    for (const DrawList::Batch& batch : p_list.Opaque)
        for (const auto& [rows, tint] : std::span(p_list.Instances).subspan(batch.First, batch.Count))
            drawn.emplace(batch.Triangles.IndexCount, batch.IsFading, rows, tint.A);
    return drawn;
}

TEST_F(Render, InstancesLookLikeThingsWithObjectsOfTheirOwn) {
    auto lawn = std::make_shared<RenderMesh>(LawnWithRoad());
    lawn->AddCoarser(true);
    MeshGroup group{{.Mesh = lawn, .MaxDistance = 160}, {}};
    for (int i = 0; i < 200; ++i)
        group.Instances.push_back(
            {Matrix::From({i % 20 * 25.f - 250, 0, i / 20 * 25.f}, Quaternion::IDENTITY, ONE * (0.1f + i % 7 * 0.2f))});
    group.Sort();
    Object& objects = Object::Create("");
    for (const MeshInstance& one : group.Instances) {
        Object& object = Object::Create("");
        object.SetParent(&objects);
        object.SetLocalPosition(one.Pose.Position);
        // Without a rotation, the first value of the X axis is the scale, which is the same on all
        // axes.
        object.SetLocalScale(ONE * one.Pose.X.X);
        object.Add<MeshRenderer>(group.Look);
    }
    Object& wood = Object::Create("");
    wood.Add<InstancesRenderer>(InstancesOf({group}));
    Object& eyes = Object::Create("");
    const Camera& camera = eyes.Add<Camera>(CameraSettings{.Far = 10000});
    DrawList list;
    size_t fading = 0;
    for (float z = -50; z < 100; z += 0.5f) {
        RunFrame(0.05);
        eyes.SetLocalPosition({0, 2, z});
        std::array<decltype(DrawnBy(list)), 2> drawn;
        // Both kinds are gathered within one frame and from one place, so their changes must be
        // equally far along. Only one kind is active at a time, and being switched off in between
        // must not disturb the other pictures.
        for (const bool isWood : {false, true}) {
            wood.SetActive(isWood);
            objects.SetActive(!isWood);
            list.Gather(Viewpoint::Of(camera, 1));
            drawn[isWood] = DrawnBy(list);
        }
        ASSERT_TRUE(drawn[0] == drawn[1]) << z;
        fading += std::ranges::count_if(drawn[0], [](const auto& p_one) { return std::get<1>(p_one); });
    }
    // Makes sure that changes really took place, as equal lists without any would prove little.
    EXPECT_GT(fading, 100u);
}

/// A box with one bone, the hips.
static SkinnedMeshRenderer& AddFigure() {
    auto figure = std::make_shared<RenderMesh>(BoxMesh(ONE));
    figure->Bones = {{"Hips"}};
    // Each vertex needs its entry in Skin, and this has to be there before Finish.
    figure->Skin.resize(figure->Vertices.size());
    figure->Finish();
    auto& person = Object::Create("").Add<SkinnedMeshRenderer>();
    person.SetMesh(figure);
    return person;
}

TEST_F(Render, AFigureGoesOverToItsSimpleShapeWhoeverWalksAway) {
    SkinnedMeshRenderer& person = AddFigure();
    const auto look = std::make_shared<Material>();
    // The simple shape is the mesh itself, so only its material tells the two apart.
    person.SetSimple({[](SkinnedMeshRenderer&, const RenderMesh& p_mesh) { return p_mesh; }, look, 0.04f});
    Object& eyes = Object::Create("");
    const Camera& camera = eyes.Add<Camera>();
    DrawList list;
    for (Object* walker : {&person.Owner(), &eyes}) {
        SCOPED_TRACE(walker == &eyes ? "the viewer walks" : "the figure walks");
        int changes = 0, pictures = 0;
        for (float distance = 2; distance < 80; distance += 0.2f, ++pictures) {
            RunFrame(0.05);
            // Both go back to the origin first, so only the walker is away from it. Either way the
            // figure is ahead of the viewer at the same distance, and both walks must give the
            // same result.
            eyes.SetLocalPosition({});
            person.Owner().SetLocalPosition({});
            walker->SetLocalPosition(FORWARD * (walker == &eyes ? -distance : distance));
            list.Gather(Viewpoint::Of(camera, 1));
            if (list.Opaque.size() == 1) continue;
            ++changes;
            ASSERT_EQ(list.Opaque.size(), 2u);
            EXPECT_NE(list.Opaque[0].Look, list.Opaque[1].Look);
            EXPECT_EQ(list.Instances.at(0).Tint.A, -list.Instances.at(1).Tint.A) << "each pixel has one of the two";
        }
        EXPECT_GE(changes, 3);
        // Frames take 0.05 seconds, so a quarter of a second is about five pictures that show
        // both.
        EXPECT_LE(changes, 6) << "a quarter of a second";
        ASSERT_EQ(list.Opaque.size(), 1u);
        EXPECT_EQ(list.Opaque[0].Look, look.get());
    }
}

TEST_F(Render, AFarFigureMovesAsAWholeUntilItsAnimatorMovesItsBones) {
    SkinnedMeshRenderer& person = AddFigure();
    const Camera& camera = Object::Create("").Add<Camera>();
    DrawList list;
    // Each row sets the figure's place and the height of its hips, says whether the bones are
    // noted as posed, and gives the place where the bone must be drawn. In the second row the far
    // figure moves to x = 1 but its raised hips do not show yet. The third notes them, and they
    // appear at height 1. In the last one the figure is near, so its bones count without a note.
    const struct {
        Vector3 Place;
        float HeightOfHips;
        bool IsPosed;
        Vector3 Drawn;
    } STEPS[] = {{{0, 0, 30}, 0, true, {0, 0, 30}},
                 {{1, 0, 30}, 1, false, {1, 0, 30}},
                 {{2, 0, 30}, 1, true, {2, 1, 30}},
                 {{0, 0, 5}, 0, false, {0, 0, 5}}};
    for (const auto& [place, height, isPosed, drawn] : STEPS) {
        person.Owner().SetLocalPosition(place);
        person.FindBone("Hips")->SetLocalPosition(UP * height);
        if (isPosed) person.NoteBonesPosed();
        RunFrame(0.03);
        list.Gather(Viewpoint::Of(camera, 1));
        // One bone takes three rows of four values, and the fourth of each row is the position.
        ASSERT_EQ(list.BoneRows.size(), 3u);
        const Vector3 bone{list.BoneRows[0][3], list.BoneRows[1][3], list.BoneRows[2][3]};
        EXPECT_LT(Distance(bone, drawn), 1e-3f) << place.X << " " << place.Z;
    }
}

TEST(RenderMesh, CombiningJoinsBonesAndShapesOfOneName) {
    RenderMesh body = BoxMesh(ONE), hat = BoxMesh(ONE);
    const size_t count = body.Vertices.size();
    body.Bones = {{"Hips"}, {"Head", 0}};
    body.Skin.resize(count);
    hat.Bones = {{"Head"}};
    hat.Skin.resize(count);
    hat.BlendShapes = {{"Wide", std::vector<Vector3>(count, RIGHT)}};
    hat.SubMeshes[0].Coarser = {{.FirstIndex = 3, .IndexCount = 3}};
    RenderMesh all = RenderMesh::Combine(std::array<const RenderMesh*, 2>{&body, &hat});
    EXPECT_EQ(all.Bones.size(), 2u);
    // Head is bone 0 of the hat but bone 1 of the body, so the hat's first vertex must be given
    // the new number.
    EXPECT_EQ(all.Skin[count].Bones[0], 1);
    EXPECT_EQ(all.Indices[all.SubMeshes.at(1).FirstIndex], count);
    // Where the coarser triangles start moves on by the number of the body's indices, just as the
    // sub mesh does.
    EXPECT_EQ(all.SubMeshes[1].Coarser.at(0).FirstIndex, body.Indices.size() + 3);
    // The body has no shape of this name, so its vertices get offsets of zero and those of the hat
    // follow.
    EXPECT_EQ(all.BlendShapes[0].Offsets[count - 1], Vector3{});
    EXPECT_EQ(all.BlendShapes[0].Offsets[count], RIGHT);
    all.Indices[0] = 1000;
    EXPECT_THROW(all.Finish(), std::invalid_argument);
}

}
}
