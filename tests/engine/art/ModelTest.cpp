/*
 * Builds small models in memory and checks the meshes by geometry: enclosed volume, winding, bone
 * weights, blend shapes, openness and bounds. Most tests describe a Model, pass it to BuildModel
 * and compare the vertices with numbers worked out by hand. VolumeOf serves both the shapes and
 * their coarser versions, as one signed number shows holes, wrong winding and shrinking alike.
 * GltfWith feeds the reader of glTF files, which yields the same kind of mesh.
 */
#include "engine/art/Model.h"

#include <gtest/gtest.h>

#include "engine/art/ArtError.h"
#include "engine/render/RenderMesh.h"

namespace Drovix::Engine {
namespace {

/// The volume that the facets enclose. It is below 0 when they look inwards.
float VolumeOf(const RenderMesh& p_mesh) {
    const auto corner = [&](size_t p_index) { return p_mesh.Vertices[p_mesh.Indices[p_index]].Position; };
    float volume = 0;
    // Each facet and the origin span a tetrahedron, whose signed volume is a sixth of this
    // product. What lies outside the mesh cancels out, so the place of a closed mesh doesn't
    // matter.
    for (size_t i = 0; i < p_mesh.Indices.size(); i += 3) volume += Dot(corner(i), Cross(corner(i + 1), corner(i + 2)));
    return volume / 6;
}

TEST(Model, EveryShapeIsClosedAndLooksOutwardsAlsoInAMirror) {
    using enum EShape;
    // Each part comes with the volume of one copy. The capsule is a sphere of 4 * PI / 3 and a
    // cylinder of 2 * PI, so its Height is that of the straight piece. The torus is its middle
    // circle, 4 * PI, times a cross-section of 2.736, less than the PI of a round tube. The
    // outline is an L with an area of 3 + 2, which a Depth of 2 makes 10.
    const std::pair<ModelPart, float> shapes[] = {
        {{.Shape = Box, .Size = {1, 2, 5}}, 10},
        {{.Shape = Box, .Size = {1, 2, 5}, .Round = 0.1f}, 9.9f},
        {{.Shape = Cone, .Radius = 1, .Height = 3, .Sides = 64}, PI},
        {{.Shape = Sphere, .Radius = 1, .Sides = 64}, 4 * PI / 3},
        {{.Shape = Capsule, .Radius = 1, .Height = 2, .Sides = 64}, 10 * PI / 3},
        {{.Shape = Torus, .Radius = 2, .Tube = 1, .Sides = 64}, 4 * PI * 2.736f},
        {{.Shape = Blob, .Radius = 1, .Detail = 3, .Rough = 0}, 4 * PI / 3},
        {{.Shape = Extrude, .Outline = {{0, 0}, {0, 3}, {1, 3}, {1, 1}, {3, 1}, {3, 0}}, .Depth = 2}, 10},
    };
    for (auto [part, volume] : shapes) {
        // Moved off the mirror plane, so that the part and its image don't overlap and their
        // volumes add up. An image with unreversed winding would count below 0 and bring the sum
        // to about 0 instead of twice the volume.
        part.At = {4, 1, 0};
        part.Mirror = true;
        const RenderMesh mesh = BuildModel({.Occlusion = false, .Parts = {part}}, {});
        EXPECT_NEAR(VolumeOf(mesh), 2 * volume, 0.03f * volume) << NameOf(part.Shape);
        for (size_t i = 0; i < mesh.Indices.size(); i += 3) {
            const Vertex &a = mesh.Vertices[mesh.Indices[i]], &b = mesh.Vertices[mesh.Indices[i + 1]],
                         &c = mesh.Vertices[mesh.Indices[i + 2]];
            // The winding has to agree with the stored normal. The small tolerance also lets
            // facets without area pass, whose cross product is 0.
            ASSERT_GE(Dot(Cross(b.Position - a.Position, c.Position - a.Position), a.Normal), -1e-5f)
                << NameOf(part.Shape);
        }
    }
}

TEST(Model, SlipsOfThePenDoNotTakeForEver) {
    for (const ModelPart& part : {ModelPart{.Shape = EShape::Sphere, .Radius = 1e30f}, {.Ring = 1'000'000'000}})
        EXPECT_THROW(BuildModel({.Parts = {part}}, {}), ArtError);
}

TEST(Model, WhatIsWornBendsAndBulgesWithItsFigure) {
    // The bones sit at heights 1, 2 and 3. The bulge reaches from 1.6 to 3.4, so of the shirt's
    // rings at 1.5, 2.5 and 3.5 only the middle one is inside.
    const Model body{.Bones = {{"hips", {}, {0, 1, 0}}, {"waist", "hips", {0, 2, 0}}, {"chest", "waist", {0, 3, 0}}},
                     .Bulges = {{.Name = "Stout", .At = {0, 2.5f, 0}, .Radius = {5, 0.9f, 5}, .Scale = {2, 1, 2}}}};
    const Model shirt{
        .Figure = "Body",
        .Parts = {
            {.Shape = EShape::Lathe, .Profile = {{1, 1.5f}, {1, 2.5f}, {1, 3.5f}}, .Bend = "chest", .Bone = "hips"}}};
    const RenderMesh mesh = BuildModel(shirt, {.ModelNamed = [&](const std::string&) -> const Model& { return body; }});
    for (size_t i = 0; i < mesh.Vertices.size(); ++i) {
        // Heights 1.5, 2.5 and 3.5 become 0, 1 and 2, which are also the indices of hips, waist
        // and chest.
        const auto ring = static_cast<uint8_t>(mesh.Vertices[i].Position.Y - 1);
        // Takes the second bone where it has the whole weight of 255, and the first otherwise.
        EXPECT_EQ(mesh.Skin[i].Bones[mesh.Skin[i].Weights[1] == 255], ring);
        // Doubling a radius of 1 moves a vertex by 1, so the comparison, read as 0 or 1, is the
        // expected length.
        EXPECT_NEAR(mesh.BlendShapes.at(0).Offsets[i].Length(), ring == 1, 1e-4f);
    }
}

TEST(Model, AMirroredLimbFollowsTheOtherBonesAndBendsAtItsJoint) {
    const Model model{.Bones = {{"armL", {}, {-1, 2, 0}},
                                {"foreL", "armL", {-1, 1, 0}},
                                {"armR", {}, {1, 2, 0}},
                                {"foreR", "armR", {1, 1, 0}}},
                      .Parts = {{.Shape = EShape::Lathe,
                                 .Profile = {{0.1f, 0}, {0.1f, 1}, {0.1f, 2}},
                                 .At = -RIGHT,
                                 .Mirror = true,
                                 .Bend = "foreL",
                                 .Shapes = {{"Stout", {2, 1, 2}}},
                                 .Bone = "armL"}}};
    const RenderMesh mesh = BuildModel(model, {});
    ASSERT_EQ(mesh.FindBlendShape("Stout"), 0);
    for (size_t i = 0; i < mesh.Vertices.size(); ++i) {
        const Vector3 place = mesh.Vertices[i].Position;
        const bool isLeft = place.X < 0;
        EXPECT_EQ(mesh.Skin[i].Bones[0], mesh.FindBone(isLeft ? "armL" : "armR"));
        EXPECT_EQ(mesh.Skin[i].Bones[1], mesh.FindBone(isLeft ? "foreL" : "foreR"));
        // The upper arm's share falls from 255 at the shoulder, y = 2, to 0 at the lower end. At
        // the joint, y = 1, it is half, and the tolerance of 1 admits 127 as well as 128.
        EXPECT_NEAR(mesh.Skin[i].Weights[0], 127.5f * place.Y, 1);
        // The shape doubles the radius of 0.1 around the limb's own axis, at x = -1 or 1. Scaling
        // around the middle of the model would carry the limbs sideways and fail here.
        EXPECT_NEAR(Distance(place + mesh.BlendShapes[0].Offsets[i], {isLeft ? -1.f : 1.f, place.Y, 0}), 0.2f, 1e-4f);
    }
}

TEST(Model, IsDarkerUnderARoofAndSolidOnlyWhereItSaysSo) {
    const Model model{.OnGround = false,
                      .Parts = {{.Shape = EShape::Box, .Size = {8, 0.2f, 8}, .Solid = ESolid::Walkable},
                                {.Shape = EShape::Box, .Size = {4, 0.2f, 8}, .At = {2, 0.8f, 0}},
                                {.Shape = EShape::Box, .At = UP * 50, .Solid = ESolid::Obstacle, .Hidden = true}}};
    const RenderMesh mesh = BuildModel(model, {});
    // The hidden box, 50 up, must not count towards the bounds.
    EXPECT_LT(mesh.Box.Extents.Y, 1);
    // Reads the vertex nearest to the place, so the floor needs vertices between its corners for
    // the two probes to differ.
    const auto opennessAt = [&](Vector3 p_place) {
        return std::ranges::min(mesh.Vertices, {},
                                [&](const Vertex& p_vertex) { return Distance(p_vertex.Position, p_place); })
            .Openness;
    };
    EXPECT_GT(opennessAt({-2.4f, 0.2f, 0.8f}), 240);
    EXPECT_LT(opennessAt({2.4f, 0.2f, 0.8f}), 150);
    const Solids solids = BuildSolids(model, {});
    // A box has 12 triangles, thus 36 indices. The roof names no ESolid and is in neither mesh,
    // while the hidden box is an obstacle although it isn't drawn.
    EXPECT_EQ(solids.Walkable.Indices.size(), 36u);
    EXPECT_EQ(solids.Obstacles.Indices.size(), 36u);
}

/// The triangle (0 0 0) (1 0 0) (0 1 0), which looks along z, moved by 2 along x.
std::string GltfWith(int p_vertices) {
    // Only the accessor's count varies. The buffer stays at 36 bytes, which is 3 vertices of 3
    // floats, so a count of 6 asks for 72 bytes.
    return R"({"asset": {"version": "2.0"}, "scenes": [{"nodes": [0]}], "nodes": [{"mesh": 0, "translation": [2, 0, 0]}],
        "meshes": [{"primitives": [{"attributes": {"POSITION": 0}, "material": 0}]}],
        "materials": [{"pbrMetallicRoughness": {"baseColorFactor": [1, 0.218, 0, 1]}}],
        "buffers": [{"byteLength": 36,
            "uri": "data:application/octet-stream;base64,AAAAAAAAAAAAAAAAAACAPwAAAAAAAAAAAAAAAAAAgD8AAAAA"}],
        "bufferViews": [{"buffer": 0, "byteLength": 36}],
        "accessors": [{"bufferView": 0, "componentType": 5126, "type": "VEC3", "count": )" +
           std::to_string(p_vertices) + "}]}";
}

TEST(Gltf, BecomesLeftHandedAndIsNotReadBeyondItsBuffers) {
    const RenderMesh mesh = ReadGltf(GltfWith(3), "");
    ASSERT_EQ(mesh.Indices.size(), 3u);
    // X changes its sign on the way to left-handed space: the triangle from 2 to 3 ends up from -3
    // to -2.
    EXPECT_EQ(mesh.Box.Center, (Vector3{-2.5f, 0.5f, 0}));
    EXPECT_EQ(mesh.Vertices[0].Normal, FORWARD);
    // Colour factors in glTF are linear, so 0.218 becomes about half of full brightness, 128.
    // Without conversion it would be 56.
    EXPECT_EQ(mesh.Vertices[0].Color, (Color32{255, 128, 0, 255}));
    EXPECT_THROW(ReadGltf(GltfWith(6), ""), ArtError);
    // These four letters open a binary glTF file, here with the rest of its header cut off.
    EXPECT_THROW(ReadGltf("glTF", ""), ArtError);
}

TEST(Model, TheCrownOfATreeIsAsLargeFromAfar) {
    for (const std::vector<ModelBone>& bones : {std::vector<ModelBone>(), {{.Name = "hips"}}}) {
        const ModelPart leaves{.Shape = EShape::Blob, .Radius = 1.5f, .Detail = 2, .Wind = 1};
        RenderMesh mesh = BuildModel({.Occlusion = false, .Bones = bones, .Parts = {leaves}}, {});
        const float volume = VolumeOf(mesh);
        mesh.AddCoarser();
        const CoarseTriangles coarse = mesh.SubMeshes[0].Coarser.back();
        // The coarse version has to save more than two thirds of the triangles, or keeping the
        // volume would prove little.
        EXPECT_LT(coarse.IndexCount, mesh.SubMeshes[0].IndexCount / 3);
        if (!bones.empty()) {
            EXPECT_EQ(mesh.Vertices.size(), mesh.Skin.size()) << "each vertex of a figure follows bones";
            continue;
        }
        // Leaves only the coarse triangles for VolumeOf. The front goes first, as FirstIndex
        // counts from the start of the uncut list; after that the coarse range begins at 0 and the
        // rest can be dropped.
        mesh.Indices.erase(mesh.Indices.begin(), mesh.Indices.begin() + coarse.FirstIndex);
        mesh.Indices.resize(coarse.IndexCount);
        EXPECT_NEAR(VolumeOf(mesh), volume, 0.1f * volume);
    }
}

}
}
