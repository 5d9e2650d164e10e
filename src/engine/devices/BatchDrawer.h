// Turns a draw list into draw calls. For engine/devices only.
#pragma once
#include <unordered_map>

#include "engine/devices/Gl.h"
#include "engine/render/DrawList.h"

namespace Drovix::Engine {

/// Draws into the current framebuffer and viewport, with the frame's uniforms that are bound.
class BatchDrawer {
public:
    BatchDrawer();

    /// Comes before all other calls. p_shadowTaps is 0 without a shadow map.
    void Begin(const DrawList& p_list, int32_t p_shadowTaps);
    void DrawOpaque();
    void DrawTransparent();

private:
    void Draw(const DrawList::Batch& p_batch);
    const Gl::Program* ProgramFor(const DrawList::Batch& p_batch, const Material& p_material);
    void DrawMesh(const DrawList::Batch& p_batch, const Gl::Program& p_program);
    void DrawQuads(const DrawList::Batch& p_batch);

    /// The look that the device is set up for. In a crowd, most draw calls need the same one as the call before.
    struct Prepared {
        const Material* Look = nullptr;
        Texture* Map = nullptr;
        EMasking Masking = EMasking::None;
        bool IsFading = false;
        bool HasBones = false, HasFourBones = false;
        bool operator==(const Prepared&) const = default;
    };
    const Gl::Program* Prepare(const DrawList::Batch& p_batch);

    struct Known {
        std::string Shader;
        std::vector<std::string> Keywords;
        const Gl::Program* Program;  ///< null when it is broken
    };
    std::unordered_map<uint32_t, std::vector<Known>> m_known;  // by what the batch adds to the shader

    const DrawList* m_list = nullptr;
    Prepared m_prepared;
    const Gl::Program* m_program = nullptr;  // of m_prepared
    int32_t m_shadowTaps = 0;
    Gl::Name m_quads{Gl::EKind::VertexArray};
    Gl::Name m_corners{Gl::EKind::Buffer};
    Gl::Name m_quadIndices{Gl::EKind::Buffer};
    size_t m_indexedCorners = 0;
};

}
