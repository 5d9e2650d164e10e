/*
 * Turns a tree of parts into triangles, for drawing and for collisions. PartWalker goes down the
 * tree, repeats parts for mirrors, rings, rows and used models, and hands each copy that has a
 * shape to a callback, with the values it inherits. BuildModel's callback feeds a ModelBuilder,
 * which appends vertices, indices and skin to one mesh; BuildSolids sorts the triangles into two
 * plain meshes. In BuildModel the order counts: first all parts, then the bulges, which move
 * finished vertices, then the blend shapes, and Finish last.
 */
#include "engine/art/Model.h"

#include <algorithm>

#include "engine/art/ArtError.h"
#include "engine/art/Noise.h"
#include "engine/art/Shapes.h"
#include "engine/render/RenderMesh.h"

namespace Drovix::Engine {
namespace {

/// The values that a part gets from the parts above it.
struct Inherited {
    Matrix Pose;
    bool IsFlat = false, IsHidden = false, IsFine = false;
    ESolid Solid = ESolid::No;
    std::string Bone;
    std::map<std::string, std::string> Colors;
    int32_t Depth = 0;

    // The sign of the determinant. A mirror inside a mirror gives -1 * -1 = 1, so such a copy
    // counts as not mirrored and keeps its winding and its bones.
    bool IsMirrored() const { return Dot(Cross(Pose.X, Pose.Y), Pose.Z) < 0; }
};

/// Calls a function for each copy of each part with a shape.
class PartWalker {
public:
    using Visit = std::function<void(const ModelPart&, const Inherited&)>;
    PartWalker(const ArtLibrary& p_library, Visit p_visit) : m_library(p_library), m_visit(std::move(p_visit)) {}

    void Walk(const Model& p_model, Inherited p_above = {}) {
        // A model can switch flatness on for its parts, but not off. A single part can still do
        // that with its own Flat.
        p_above.IsFlat |= p_model.Flat;
        Walk(p_model.Parts, p_above);
    }

private:
    void Walk(const std::vector<ModelPart>& p_parts, const Inherited& p_above) {
        ForEachOf("Parts", p_parts, [&](const ModelPart& p_part) { Walk(p_part, p_above); });
    }

    void Walk(const ModelPart& p_part, const Inherited& p_above) {
        constexpr int32_t MANY = 256;
        Demand(std::min(p_part.Ring, p_part.Row) >= 1 && std::max(p_part.Ring, p_part.Row) <= MANY,
               "Ring and Row must be from 1 to 256");
        // Each level of Parts and each Use adds 1 to Depth, so a model that uses itself ends here
        // and doesn't overflow the stack.
        Demand(p_above.Depth < 16, "is nested too deeply: does the model use itself?");
        // Two kinds of inheritance: Hidden and Fine can't be undone further down, while for Flat,
        // Solid and Bone the nearest part that sets a value wins.
        Inherited own{.IsFlat = p_part.Flat.value_or(p_above.IsFlat),
                      .IsHidden = p_part.Hidden || p_above.IsHidden,
                      .IsFine = p_part.Fine || p_above.IsFine,
                      .Solid = p_part.Solid.value_or(p_above.Solid),
                      .Bone = p_part.Bone.value_or(p_above.Bone),
                      .Colors = p_above.Colors,
                      .Depth = p_above.Depth + 1};
        // insert keeps keys that exist, so the outermost replacement wins. If the parts above turn
        // "red" into "blue" and this part turns "red" into "green", it stays "blue". That lets a
        // model recolour another one that it uses.
        own.Colors.insert(p_part.Colors.begin(), p_part.Colors.end());
        const Quaternion turn = Quaternion::FromEuler(p_part.Turn);
        for (int32_t side = 0; side <= p_part.Mirror; ++side) {
            for (int32_t inRing = 0; inRing < p_part.Ring; ++inRing) {
                // Read from right to left: a copy is placed by the part's own values first, then
                // turned around the parent's y axis, then mirrored, then moved with the parent. A
                // Ring of 4 stands at 0, 90, 180 and 270 degrees.
                const Matrix frame = p_above.Pose * Matrix{.X = RIGHT * (side ? -1 : 1)} *
                                     Matrix::From({}, Quaternion::FromAxisAngle(UP, 360.f * inRing / p_part.Ring));
                for (int32_t inRow = 0; inRow < p_part.Row; ++inRow) {
                    own.Pose = frame * Matrix::From(p_part.At + p_part.Step * inRow, turn, p_part.Scale);
                    WalkCopy(p_part, own);
                }
            }
        }
    }

    void WalkCopy(const ModelPart& p_part, const Inherited& p_own) {
        // Counts over the whole walk, and also counts parts without a shape. Rings and rows
        // multiply through the levels, so the limits for a single part wouldn't be enough: 256 *
        // 256 mirrored is already 131072 copies.
        Demand(++m_copies <= 20000, "makes the model more than 20000 parts");
        if (p_part.Shape != EShape::None) m_visit(p_part, p_own);
        if (p_part.Use) Walk(m_library.ModelNamed(*p_part.Use), p_own);
        Walk(p_part.Parts, p_own);
    }

    const ArtLibrary& m_library;
    const Visit m_visit;
    size_t m_copies = 0;
};

/// A part's shape, tapered and with the winding that its pose needs.
struct PosedShape : Shape {
    PosedShape(const ModelPart& p_part, const Inherited& p_own, EShapeUse p_use) : Shape(ShapeOf(p_part, p_use)) {
        const auto [lowest, highest] = std::ranges::minmax(Points, {}, &Vector3::Y);
        for (Vector3& point : Points) {
            // The lower limit avoids a division by 0 for a shape without height, whose points all
            // get height 0. With a Taper of 0.5, a point halfway up is scaled to 0.75 of its
            // width.
            Heights.push_back((point.Y - lowest.Y) / std::max(highest.Y - lowest.Y, 1e-6f));
            const float width = Lerp(1, p_part.Taper, Heights.back());
            point = Scale(point, {width, 1, width});
        }
        // A mirrored pose turns triangles inside out. Exchanging two corners, so that 0 1 2
        // becomes 1 0 2, makes them face outwards again. Flatten also relies on this order for its
        // normals.
        if (p_own.IsMirrored())
            for (size_t i = 0; i < Indices.size(); i += 3) std::swap(Indices[i], Indices[i + 1]);
    }
    std::vector<float> Heights;  ///< the height of each point, from 0 at the bottom to 1
};

// Result.Vertices leads, and the skin and the blend shape offsets catch up with it. Their sizes
// tell how far they have come, so each Add must finish its part before the next one begins.
class ModelBuilder {
public:
    ModelBuilder(const Model& p_model, const Palette& p_palette) : m_palette(p_palette) {
        Demand(p_model.Bones.size() <= RenderMesh::MAX_BONES, "Bones: there may be 64 at most");
        ForEachOf("Bones", p_model.Bones, [&](const ModelBone& p_bone) {
            Demand(!p_bone.Name.empty() && Result.FindBone(p_bone.Name) < 0, "needs a name of its own");
            // The parent is looked up among the bones added so far, so its index is lower than
            // that of its child. BonesBetween depends on this.
            Result.Bones.push_back(
                {p_bone.Name, p_bone.Parent ? BoneNamed(*p_bone.Parent) : -1, {.Position = p_bone.At}});
        });
    }

    void Add(const ModelPart& p_part, const Inherited& p_own, EShapeUse p_use) {
        const PosedShape shape(p_part, p_own, p_use);
        const size_t first = Result.Vertices.size();
        const bool isFlat = p_own.IsFlat || p_part.Shape == EShape::Extrude;
        // The point to which each new vertex belongs. The facets of a flat part don't share vertices.
        std::vector<uint32_t> points = shape.Indices;
        if (!isFlat) {
            points.resize(shape.Points.size());
            for (uint32_t i = 0; i < points.size(); ++i) points[i] = i;
        }
        // Indices count from the part's first vertex. If 100 vertices exist, the triangles 0 1 2
        // and 2 1 3 become 100 101 102 and 102 101 103 in a smooth part with 4 vertices, but 100
        // to 105 in a flat one with 6.
        for (uint32_t i = 0; i < shape.Indices.size(); ++i)
            Result.Indices.push_back(first + (isFlat ? i : shape.Indices[i]));
        AddVertices(p_part, p_own, shape, points);
        if (isFlat)
            for (size_t i = first; i < Result.Vertices.size(); i += 3)
                Flatten(p_part, std::span(Result.Vertices).subspan(i, 3));
        if (!Result.Bones.empty()) AddSkin(p_part, p_own);
        for (const auto& [name, scale] : p_part.Shapes) {
            std::vector<Vector3>& offsets = m_offsets[name];
            // Fills up with zeros for earlier parts that don't have this blend shape, so that
            // offsets and vertices stay in step.
            offsets.resize(first);
            // An offset is the way from the normal place to the scaled one: at x = 0.5, a scale of
            // 1.2 gives 0.1. It is a direction, so the position in the pose must stay out of it.
            for (const uint32_t point : points)
                offsets.push_back(p_own.Pose.Direction(Scale(shape.Points[point], scale - ONE)));
        }
    }

    // Reaches only the vertices that exist by now, so all parts must be added before.
    void AddBulge(const ModelBulge& p_bulge) {
        const auto [wide, high, deep] = p_bulge.Radius;
        Demand(wide > 0 && high > 0 && deep > 0, "Radius: must be above 0");
        std::vector<Vector3>& offsets = m_offsets[p_bulge.Name];
        offsets.resize(Result.Vertices.size());
        for (size_t i = 0; i < offsets.size(); ++i) {
            const Vector3 place = Result.Vertices[i].Position;
            // The middle takes the side of the vertex, which makes the second bulge at -x. With
            // At.X = 0.1, a vertex at x = -0.3 is -0.2 away from it.
            const Vector3 away = place - Vector3{std::copysign(p_bulge.At.X, place.X), p_bulge.At.Y, p_bulge.At.Z};
            const float share = Ease(1, 0.4f, Scale(away, {1 / wide, 1 / high, 1 / deep}).Length());
            // Adds to what is there, so bulges and parts can share the name of a blend shape.
            offsets[i] += Scale(away, p_bulge.Scale - ONE) * share;
        }
    }

    void AddBlendShapes() {
        for (auto& [name, offsets] : m_offsets) {
            // A merged avatar finds shapes by keys that have "_" instead of spaces.
            Demand(name.find(' ') == name.npos, "the name of a blend shape has \"_\" in place of a space");
            // Later parts may not have had this shape, so the end is filled up too. The offsets
            // are moved out in the next step, so this method can run only once.
            offsets.resize(Result.Vertices.size());
            Result.BlendShapes.push_back({name, std::move(offsets)});
        }
    }

    RenderMesh Result;

private:
    void AddVertices(const ModelPart& p_part, const Inherited& p_own, const PosedShape& p_shape,
                     std::span<const uint32_t> p_points) {
        // Replaces a name once. The new name isn't looked up among the replacements again.
        const auto colorOf = [&](const std::string& p_name) {
            const auto other = p_own.Colors.find(p_name);
            return m_palette[other == p_own.Colors.end() ? p_name : other->second];
        };
        const Color bottom = colorOf(p_part.Color), top = colorOf(p_part.TopColor.value_or(p_part.Color));
        // Normals need the transposed inverse, or they would tilt under an uneven scale. With a
        // scale of 2 in x, the normal (1, 1, 0) must become (0.5, 1, 0) before it is normalized,
        // not (2, 1, 0).
        const Matrix back = p_own.Pose.Inverse();
        for (const uint32_t point : p_points) {
            const Vector3 normal = p_shape.Normals[point];
            const float height = p_shape.Heights[point];
            Result.Vertices.push_back(
                {.Position = p_own.Pose.Point(p_shape.Points[point]),
                 .Normal = Vector3{Dot(back.X, normal), Dot(back.Y, normal), Dot(back.Z, normal)}.Normalized(),
                 .Color = Color32::From(Mix(bottom, top, height)),
                 .Tint = ToByte(p_part.Tint),
                 .Glow = ToByte(p_part.Glow),
                 .Gloss = ToByte(p_part.Gloss),
                 .Wind = ToByte(p_part.Wind * height)});
        }
    }

    static void Flatten(const ModelPart& p_part, std::span<Vertex> p_facet) {
        const Vector3 a = p_facet[0].Position, b = p_facet[1].Position, c = p_facet[2].Position;
        // The sides are enlarged first, because the facets of small things are too small to compute a direction.
        const Vector3 normal = Cross((b - a) * 100, (c - a) * 100).Normalized();
        // The place in the model decides the brightness, so copies of a part differ, but each
        // build gives the same result. With a Vary of 0.1, a Hash of 0.75 gives 1 + 0.1 * 0.5 =
        // 1.05.
        const float light = 1 + p_part.Vary * (2 * Hash(a + b + c) - 1);
        for (Vertex& vertex : p_facet) {
            vertex.Normal = Lerp(normal, vertex.Normal, p_part.Soft).Normalized();
            vertex.Color = Color32::From(Multiply(vertex.Color.ToColor(), {light, light, light, 1}));
        }
    }

    /// The bones from the lower one in the tree up to the other one.
    std::vector<uint8_t> BonesBetween(uint8_t p_one, uint8_t p_other) const {
        // Parents have lower indices, so the way up starts at the higher one. If 5 hangs on 3 and
        // 3 on 0, then 5 and 0 give 5, 3, 0. A bone with itself gives a chain of one.
        std::vector<uint8_t> chain{std::max(p_one, p_other)};
        while (chain.back() != std::min(p_one, p_other)) {
            const int32_t parent = Result.Bones[chain.back()].Parent;
            Demand(parent >= 0, "Bend: must be a bone above or below the part's own");
            chain.push_back(static_cast<uint8_t>(parent));
        }
        return chain;
    }

    /// A vertex bends around the joint whose height is nearest to its own.
    VertexSkin SkinAt(float p_height, std::span<const uint8_t> p_chain) const {
        constexpr float HALF_BEND = 0.08f;
        if (p_chain.size() == 1) return {{p_chain[0], p_chain[0]}};
        const auto heightOf = [&](uint8_t p_bone) { return Result.Bones[p_bone].Rest.Position.Y; };
        // The last bone of the chain is left out, because its joint leads to a parent outside the
        // chain.
        const uint8_t child = std::ranges::min(p_chain.first(p_chain.size() - 1), {},
                                               [&](uint8_t p_bone) { return std::abs(heightOf(p_bone) - p_height); });
        const auto parent = static_cast<uint8_t>(Result.Bones[child].Parent);
        // The sign of half tells on which side of the joint the child lies. For a joint at 1.0
        // under a parent at 1.4 it is -0.08: the child's weight is 0 at height 1.08, half at 1.0
        // and full at 0.92.
        const float joint = heightOf(child), half = std::copysign(HALF_BEND, joint - heightOf(parent));
        const uint8_t bent = ToByte(Ease(joint - half, joint + half, p_height));
        return {{parent, child}, {static_cast<uint8_t>(255 - bent), bent}};
    }

    /// Lower parts of the cloth follow the legs more. Between the legs, it follows both.
    void Drape(VertexSkin& p_skin, Vector3 p_place, const std::string& p_leg) const {
        constexpr float ABOVE_JOINT = 0.12f, BELOW_JOINT = 0.08f, MOST = 0.85f;
        const uint8_t leg = BoneNamed(p_leg);
        const Vector3 joint = Result.Bones[leg].Rest.Position;
        const float share = MOST * Ease(joint.Y + ABOVE_JOINT, joint.Y - BELOW_JOINT, p_place.Y);
        // The part of the named leg: all of it at its own joint, half in the middle, none at the
        // joint of the other leg. It works for a leg on either side, since the sign of joint.X
        // swaps the limits.
        const float own = Ease(-joint.X, joint.X, p_place.X);
        auto& [bones, weights] = p_skin;
        bones = {bones[0], bones[1], leg, BoneNamed(p_leg, true)};
        const auto part = [](float p_weight) { return static_cast<uint8_t>(p_weight); };
        // The casts round down, so the sum can't exceed 255, and the first bone gets the rest.
        // With a share of 0.85 in the middle and no second weight, each leg gets 108 and the first
        // bone 39.
        weights = {0, part(weights[1] * (1 - share)), part(255 * share * own), part(255 * share * (1 - own))};
        weights[0] = 255 - weights[1] - weights[2] - weights[3];
    }

    void AddSkin(const ModelPart& p_part, const Inherited& p_own) {
        // Parts without a bone follow the first one. In a mirrored copy, "armL" becomes "armR".
        const uint8_t bone = p_own.Bone.empty() ? 0 : BoneNamed(p_own.Bone, p_own.IsMirrored());
        const std::vector<uint8_t> chain =
            BonesBetween(bone, p_part.Bend ? BoneNamed(*p_part.Bend, p_own.IsMirrored()) : bone);
        // Skin.size() is where the new part begins, because all earlier vertices have their skin
        // already.
        for (const Vertex& vertex : std::span(Result.Vertices).subspan(Result.Skin.size())) {
            Result.Skin.push_back(SkinAt(vertex.Position.Y, chain));
            if (p_part.Over) Drape(Result.Skin.back(), vertex.Position, *p_part.Over);
        }
    }

    uint8_t BoneNamed(std::string p_name, bool p_isMirrored = false) const {
        if (p_isMirrored) p_name = OtherSide(p_name);
        const int32_t bone = Result.FindBone(p_name);
        if (bone < 0) throw ArtError("there is no bone \"" + p_name + "\"");
        return bone;
    }

    const Palette& m_palette;
    std::map<std::string, std::vector<Vector3>> m_offsets;
};

}

const Model& FigureOf(const Model& p_model, const ArtLibrary& p_library) {
    if (!p_model.Figure) return p_model;
    const Model& figure = p_library.ModelNamed(*p_model.Figure);
    // Bones come from one side only, so that clothes and body share the same indices.
    Demand(p_model.Bones.empty() && !figure.Bones.empty(), "Figure: must be a model with bones, and this one without");
    return figure;
}

std::string OtherSide(std::string p_bone) {
    if (p_bone.ends_with('L') || p_bone.ends_with('R')) p_bone.back() = p_bone.back() == 'L' ? 'R' : 'L';
    return p_bone;
}

RenderMesh BuildModel(const Model& p_model, const ArtLibrary& p_library, EDetail p_detail) {
    const bool isFar = p_detail == EDetail::Far;
    const Model& figure = FigureOf(p_model, p_library);
    ModelBuilder builder(figure, p_library.Colors);
    PartWalker(p_library, [&](const ModelPart& p_part, const Inherited& p_own) {
        if (!p_own.IsHidden && !(isFar && p_own.IsFine))
            builder.Add(p_part, p_own, isFar ? EShapeUse::Far : EShapeUse::Near);
    }).Walk(p_model);
    // The bulges come from the figure, like the bones, so clothes swell together with the body
    // under them.
    ForEachOf("Bulges", figure.Bulges, [&](const ModelBulge& p_bulge) { builder.AddBulge(p_bulge); });
    builder.AddBlendShapes();
    RenderMesh& mesh = builder.Result;
    Demand(!mesh.Indices.empty(), "Parts: there is nothing to be seen");
    mesh.CastsShadows = p_model.CastsShadows;
    mesh.Finish();
    constexpr float FAR_AWAY = 10'000;
    Demand(mesh.Box.Extents.Length() < FAR_AWAY, "Parts: they are kilometres apart");
    if (p_model.Occlusion) BakeOcclusion(mesh, p_model.OnGround);
    // mesh is a reference into the builder, so without the move the whole mesh would be copied.
    return std::move(mesh);
}

// Hidden and Fine don't matter here, so a hidden part can be a simple obstacle in place of a
// detailed one that is seen.
Solids BuildSolids(const Model& p_model, const ArtLibrary& p_library) {
    Solids solids;
    PartWalker(p_library, [&](const ModelPart& p_part, const Inherited& p_own) {
        if (p_own.Solid == ESolid::No) return;
        Mesh& mesh = p_own.Solid == ESolid::Walkable ? solids.Walkable : solids.Obstacles;
        const PosedShape shape(p_part, p_own, EShapeUse::Solid);
        // The indices go first, while the number of vertices is still that of the earlier parts.
        // After 8 vertices, index 0 becomes 8.
        for (const uint32_t index : shape.Indices) mesh.Indices.push_back(mesh.Vertices.size() + index);
        for (const Vector3 point : shape.Points) mesh.Vertices.push_back(p_own.Pose.Point(point));
    }).Walk(p_model);
    return solids;
}

}
