/*
 * Turns the bytes of a glTF file, in its binary or its text form, into one RenderMesh. The
 * constructor parses the bytes; Read then walks down the nodes of one scene and multiplies their
 * poses on the way, so that all vertices end up in one common space. A primitive becomes one
 * submesh: ElementsOf fetches its numbers, VerticesOf poses and colours them, and TextureOf
 * supplies its picture. What is broken ends in an ArtError, which gains a place such as
 * "primitives[1]: " on its way up. Read moves the mesh out, so a reader serves for one call.
 */
#include <tiny_gltf.h>

#include <cstring>
#include <numeric>

#include "engine/art/ImageFiles.h"
#include "engine/art/Model.h"
#include "engine/render/RenderMesh.h"
#include "engine/render/Texture.h"

namespace Drovix::Engine {
namespace {

// Indices come from the file and may point anywhere, so lists of the file are read through this
// check. The library marks a missing reference with -1, which fails here too: callers for whom a
// reference is optional must test for it first.
template <class T>
const T& ItemOf(const std::vector<T>& p_list, int p_index, const char* p_name) {
    if (p_index >= 0 && p_index < std::ssize(p_list)) return p_list[p_index];
    throw ArtError(p_name + ("[" + std::to_string(p_index)) + "]: is named but missing");
}

template <class T>
double Load(const uint8_t* p_bytes, bool p_isShare) {
    // Copied byte by byte, because a number in the buffer need not be aligned for its type.
    T value;
    std::memcpy(&value, p_bytes, sizeof value);
    // A normalized integer becomes a share of the largest value of its type: a byte of 255 gives
    // 1, and 51 gives 0.2. Floats are never divided, whatever the flag says.
    return p_isShare && std::is_integral_v<T> ? static_cast<double>(value) / std::numeric_limits<T>::max() : value;
}

Vector3 VectorOf(const double* p_numbers) {
    return {static_cast<float>(p_numbers[0]), static_cast<float>(p_numbers[1]), static_cast<float>(p_numbers[2])};
}

Matrix PoseOf(const tinygltf::Node& p_node) {
    // The 16 numbers stand column by column, so the axes start at 0, 4 and 8, and the position at
    // 12. The fourth number of each column is dropped. A node with a matrix ignores its separate
    // translation, rotation and scale.
    if (const auto& m = p_node.matrix; m.size() == 16)
        return {VectorOf(&m[0]), VectorOf(&m[4]), VectorOf(&m[8]), VectorOf(&m[12])};
    Quaternion rotation = Quaternion::IDENTITY;
    // The file stores X, Y, Z and then W. Without four numbers the node is not turned.
    if (p_node.rotation.size() == 4) {
        const Vector3 axis = VectorOf(p_node.rotation.data());
        rotation = {axis.X, axis.Y, axis.Z, static_cast<float>(p_node.rotation[3])};
    }
    return Matrix::From(p_node.translation.size() == 3 ? VectorOf(p_node.translation.data()) : Vector3{}, rotation,
                        p_node.scale.size() == 3 ? VectorOf(p_node.scale.data()) : ONE);
}

class GltfReader {
public:
    GltfReader(std::string_view p_bytes, const std::string& p_folder) {
        tinygltf::TinyGLTF loader;
        // Keeps the library from decoding pictures. They stay packed until TextureOf needs them,
        // so a picture that no primitive uses costs no decoding.
        loader.SetImageLoader(KeepImageBytes, nullptr);
        std::string error, warning;
        const auto* bytes = reinterpret_cast<const uint8_t*>(p_bytes.data());
        const bool isRead =
            p_bytes.starts_with("glTF")
                ? loader.LoadBinaryFromMemory(&m_file, &error, &warning, bytes, p_bytes.size(), p_folder)
                : loader.LoadASCIIFromString(&m_file, &error, &warning, p_bytes.data(), p_bytes.size(), p_folder);
        // The library may report several lines. The first is enough for a message that gets places
        // and names put before it.
        if (!isRead) throw ArtError(error.substr(0, error.find('\n')));
    }

    RenderMesh Read() {
        // The format is right-handed.
        for (const int node : ItemOf(m_file.scenes, std::max(m_file.defaultScene, 0), "scenes").nodes)
            AddNode(node, {.X = -RIGHT}, 0);
        // Checked before Finish, so that a scene of empty nodes or cameras is reported instead of
        // giving an empty mesh.
        Demand(!m_mesh.Indices.empty(), "has no triangles");
        m_mesh.Finish();
        return std::move(m_mesh);
    }

private:
    using Elements = std::vector<std::array<double, 4>>;

    static bool KeepImageBytes(tinygltf::Image* p_image, int, std::string*, std::string*, int, int,
                               const uint8_t* p_bytes, int p_size, void*) {
        // The bytes belong to the library only during this call, so they are copied.
        p_image->image.assign(p_bytes, p_bytes + p_size);
        return true;
    }

    void AddNode(int p_index, const Matrix& p_above, int p_depth) {
        // A node that is its own descendant would recurse without end. The limit also refuses
        // honest trees with more than 64 levels.
        Demand(p_depth < 64, "nodes: one is its own child");
        const tinygltf::Node& node = ItemOf(m_file.nodes, p_index, "nodes");
        // The pose from above stands on the left, so a point is first moved by its own node and
        // last by the mirroring that Read starts with.
        const Matrix pose = p_above * PoseOf(node);
        if (node.mesh >= 0)
            ForEachOf("primitives", ItemOf(m_file.meshes, node.mesh, "meshes").primitives,
                      [&](const tinygltf::Primitive& p_primitive) { AddPrimitive(p_primitive, pose); });
        for (const int child : node.children) AddNode(child, pose, p_depth + 1);
    }

    void AddPrimitive(const tinygltf::Primitive& p_primitive, const Matrix& p_pose) {
        Demand(p_primitive.mode == TINYGLTF_MODE_TRIANGLES, "mode: only lists of triangles are read");
        const tinygltf::PbrMetallicRoughness look =
            p_primitive.material < 0 ? tinygltf::PbrMetallicRoughness()
                                     : ItemOf(m_file.materials, p_primitive.material, "materials").pbrMetallicRoughness;
        const std::vector<Vertex> vertices = VerticesOf(p_primitive, p_pose, look);
        // Without an index list the vertices are used in their order: 6 vertices give 0 to 5. With
        // a list this starts empty and is filled below.
        std::vector<uint32_t> indices(p_primitive.indices < 0 ? vertices.size() : 0);
        std::iota(indices.begin(), indices.end(), 0);
        if (p_primitive.indices >= 0)
            for (const auto& index : ElementsOf(p_primitive.indices)) {
                // Must hold before the loop below, which looks up vertices by these numbers
                // without a check.
                Demand(index[0] >= 0 && index[0] < vertices.size(), "indices: one names no vertex");
                indices.push_back(static_cast<uint32_t>(index[0]));
            }
        Demand(indices.size() % 3 == 0, "indices: there must be three for each triangle");
        // Taken before any index is added. The count is right for both ways below, since flat and
        // smooth triangles add three indices each.
        m_mesh.SubMeshes.push_back({.FirstIndex = static_cast<uint32_t>(m_mesh.Indices.size()),
                                    .IndexCount = static_cast<uint32_t>(indices.size()),
                                    .BaseMap = TextureOf(look.baseColorTexture.index)});
        // The determinant is negative when the pose mirrors. Because Read starts with a mirrored X
        // axis, this is so for ordinary nodes; a node with a scale of -1 along one axis is
        // mirrored twice and keeps its order. Swapping two corners makes the front of a triangle
        // face outwards again.
        const bool isMirrored = Dot(Cross(p_pose.X, p_pose.Y), p_pose.Z) < 0;
        const size_t first = m_mesh.Vertices.size();
        if (p_primitive.attributes.contains("NORMAL"))
            m_mesh.Vertices.insert(m_mesh.Vertices.end(), vertices.begin(), vertices.end());
        for (size_t i = 0; i < indices.size(); i += 3) {
            if (isMirrored) std::swap(indices[i], indices[i + 1]);
            if (!p_primitive.attributes.contains("NORMAL"))
                AddFlat({vertices[indices[i]], vertices[indices[i + 1]], vertices[indices[i + 2]]});
            else
                for (size_t corner = i; corner < i + 3; ++corner) m_mesh.Indices.push_back(first + indices[corner]);
        }
    }

    // Gives the triangle three vertices of its own, since a shared vertex could not hold the
    // normals of several facets. Expects corners whose order is already corrected for mirroring.
    void AddFlat(std::array<Vertex, 3> p_facet) {
        const Vector3 a = p_facet[0].Position, b = p_facet[1].Position, c = p_facet[2].Position;
        for (Vertex& vertex : p_facet) {
            // The factor leaves the direction alone but keeps the product of tiny edges away from
            // 0: for two edges of 0.001 at a right angle it is 0.01 instead of 0.000001.
            vertex.Normal = Cross((b - a) * 100, (c - a) * 100).Normalized();
            // The index must be taken before the vertex is added, while the size is still the
            // number of the new vertex.
            m_mesh.Indices.push_back(m_mesh.Vertices.size());
            m_mesh.Vertices.push_back(vertex);
        }
    }

    std::vector<Vertex> VerticesOf(const tinygltf::Primitive& p_primitive, const Matrix& p_pose,
                                   const tinygltf::PbrMetallicRoughness& p_look) const {
        const auto attribute = [&](const char* p_name) {
            const auto found = p_primitive.attributes.find(p_name);
            return found == p_primitive.attributes.end() ? Elements() : ElementsOf(found->second);
        };
        const Elements points = attribute("POSITION"), normals = attribute("NORMAL"), uvs = attribute("TEXCOORD_0"),
                       colors = attribute("COLOR_0");
        // Normals need the transposed inverse, or they would lean wrongly under uneven scales.
        // With a scale of 2 along X, the normal (1, 1, 0) becomes (0.5, 1, 0) before it is
        // normalized.
        const Matrix back = p_pose.Inverse();
        std::vector<Vertex> vertices(points.size());
        for (size_t i = 0; i < points.size(); ++i) {
            vertices[i].Position = p_pose.Point(VectorOf(points[i].data()));
            const Vector3 normal = i < normals.size() ? VectorOf(normals[i].data()) : UP;
            vertices[i].Normal = Vector3{Dot(back.X, normal), Dot(back.Y, normal), Dot(back.Z, normal)}.Normalized();
            // The format counts V from the top of the picture, so 0.25 becomes 0.75.
            if (i < uvs.size()) vertices[i].Uv = {static_cast<float>(uvs[i][0]), static_cast<float>(1 - uvs[i][1])};
            // The colours of such a file are linear.
            const auto channel = [&](size_t p_which) {
                // The material's factor tints the vertex colour. Red, green and blue then go from
                // linear to display values, so 0.5 becomes about 0.73; the alpha is a plain share
                // and stays.
                const double share = p_look.baseColorFactor.at(p_which) * (i < colors.size() ? colors[i][p_which] : 1);
                return ToByte(static_cast<float>(p_which < 3 ? std::pow(share, 1 / 2.2) : share));
            };
            vertices[i].Color = {channel(0), channel(1), channel(2), channel(3)};
        }
        return vertices;
    }

    /// Missing numbers of an element are 1.
    Elements ElementsOf(int p_accessor) const {
        const tinygltf::Accessor& accessor = ItemOf(m_file.accessors, p_accessor, "accessors");
        const tinygltf::BufferView& view = ItemOf(m_file.bufferViews, accessor.bufferView, "bufferViews");
        const std::vector<uint8_t>& bytes = ItemOf(m_file.buffers, view.buffer, "buffers").data;
        const auto load = accessor.componentType == TINYGLTF_COMPONENT_TYPE_FLOAT            ? Load<float>
                          : accessor.componentType == TINYGLTF_COMPONENT_TYPE_UNSIGNED_INT   ? Load<uint32_t>
                          : accessor.componentType == TINYGLTF_COMPONENT_TYPE_UNSIGNED_SHORT ? Load<uint16_t>
                          : accessor.componentType == TINYGLTF_COMPONENT_TYPE_UNSIGNED_BYTE  ? Load<uint8_t>
                                                                                             : nullptr;
        const int stride = accessor.ByteStride(view), width = tinygltf::GetNumComponentsInType(accessor.type);
        // Signed integers have no loader above and are refused here, as are sparse accessors.
        Demand(load && stride > 0 && width <= 4 && !accessor.sparse.isSparse, "accessors: one is of an unknown kind");
        const size_t size = tinygltf::GetComponentSizeInBytes(accessor.componentType);
        const size_t start = view.byteOffset + accessor.byteOffset;
        // The first test bounds the three numbers, because a huge one could make the sum wrap
        // round and seem to fit. In the second, the last element needs only its own bytes, not a
        // full stride: 3 elements of 12 bytes at a stride of 16 need 44 bytes, not 48. The stride
        // stands on the right so that a count of 0 subtracts nothing.
        Demand(std::max({accessor.count, view.byteOffset, accessor.byteOffset}) <= bytes.size() &&
                   start + accessor.count * stride + width * size <= bytes.size() + stride,
               "accessors: one reaches beyond its buffer");
        Elements elements(accessor.count, {1, 1, 1, 1});
        for (size_t i = 0; i < elements.size(); ++i)
            for (int part = 0; part < width; ++part)
                elements[i][part] = load(&bytes[start + i * stride + part * size], accessor.normalized);
        return elements;
    }

    std::shared_ptr<Texture> TextureOf(int p_texture) {
        if (p_texture < 0) return nullptr;
        const int source = ItemOf(m_file.textures, p_texture, "textures").source;
        const std::vector<uint8_t>& bytes = ItemOf(m_file.images, source, "images").image;
        // Kept by picture, not by texture, so two textures with the same picture share one object.
        // The file's own sampler is not read: the picture always repeats.
        std::shared_ptr<Texture>& texture = m_textures[source];
        if (!texture)
            texture = std::make_shared<Texture>(
                DecodeImage({reinterpret_cast<const char*>(bytes.data()), bytes.size()}), Sampling{.Repeats = true});
        return texture;
    }

    tinygltf::Model m_file;
    RenderMesh m_mesh;
    std::map<int, std::shared_ptr<Texture>> m_textures;
};

}

RenderMesh ReadGltf(std::string_view p_bytes, const std::string& p_folder) {
    return GltfReader(p_bytes, p_folder).Read();
}

}
