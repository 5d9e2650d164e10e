/*
 * Turns batches of interface quads into OpenGL draw calls, for canvases in the world and for the
 * overlay on the screen. Both ways go through a UiDrawer: its Quads are updated first, the result
 * tells whether the buffers must be filled again, and then the batches are drawn in their order. A
 * world canvas only enters itself in the draw list after visibility tests and is drawn later, with
 * the matrix of the view. The overlay is drawn from a graphics event instead.
 */
#include "engine/ui/CanvasRenderer.h"

#include "engine/devices/Gl.h"
#include "engine/devices/Graphics.h"
#include "engine/ui/UiBatches.h"

namespace Drovix::Engine {

class UiDrawer {
public:
    // The vertex array records the attribute layout and the index buffer, so drawing binds the
    // array alone. Attribute 4 reads four floats from the offset of a two-float field and so runs
    // on into the next one: reordering UiVertex changes what the shader receives.
    UiDrawer() {
        glBindVertexArray(m_array);
        glBindBuffer(GL_ARRAY_BUFFER, m_vertices);
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, m_indices);
        Gl::Attribute(0, 3, GL_FLOAT, sizeof(UiVertex), offsetof(UiVertex, Position));
        Gl::Attribute(1, 2, GL_FLOAT, sizeof(UiVertex), offsetof(UiVertex, Uv));
        Gl::Attribute(2, 4, GL_UNSIGNED_BYTE, sizeof(UiVertex), offsetof(UiVertex, Fill));
        Gl::Attribute(3, 4, GL_UNSIGNED_BYTE, sizeof(UiVertex), offsetof(UiVertex, Edge));
        Gl::Attribute(4, 4, GL_FLOAT, sizeof(UiVertex), offsetof(UiVertex, FromCenter));
        Gl::Attribute(5, 4, GL_FLOAT, sizeof(UiVertex), offsetof(UiVertex, Radius));
        Gl::Attribute(6, 1, GL_UNSIGNED_BYTE, sizeof(UiVertex), offsetof(UiVertex, Paint));
    }

    void Draw(bool p_hasChanged, const Matrix4& p_worldToClip) {
        glBindVertexArray(m_array);
        // Runs while the array is bound, because an index buffer binding belongs to the bound
        // vertex array.
        if (p_hasChanged) Upload();
        for (const UiBatches::Batch& batch : Quads.Batches) Draw(batch, p_worldToClip);
        glBindVertexArray(0);
    }

    UiBatches Quads;

private:
    // The index pattern is the same for each quad, so the index buffer only grows. Rounding up to
    // a power of two makes that rare: 20 vertices give indices for 32, which is 8 quads or 48
    // indices.
    void Upload() {
        Gl::Fill(GL_ARRAY_BUFFER, m_vertices, Quads.Vertices);
        if (Quads.Vertices.size() <= m_indexedVertices) return;
        m_indexedVertices = std::bit_ceil(Quads.Vertices.size());
        std::vector<uint32_t> indices;
        for (uint32_t first = 0; first < m_indexedVertices; first += 4)
            for (const uint32_t corner : {0, 1, 2, 2, 3, 0}) indices.push_back(first + corner);
        Gl::Fill(GL_ELEMENT_ARRAY_BUFFER, m_indices, indices, GL_STATIC_DRAW);
    }

    void Draw(const UiBatches::Batch& p_batch, const Matrix4& p_worldToClip) const {
        const std::string_view defines = p_batch.Clip >= 0 ? "#define MASKED\n" : "";
        const Material* look = p_batch.Look.get();
        const Gl::Program* program =
            look ? Gl::Program::Find(look->Shader, look->Keywords, defines) : Gl::Program::Find("Ui", {}, defines);
        if (!program) return;
        const Gl::Program::Locations& at = program->At();
        program->Use();
        static const ShaderValues NONE;
        program->Apply(look ? *look : NONE, p_batch.Map.get());
        glUniformMatrix4fv(at.WorldToClip, 1, GL_FALSE, p_worldToClip.Columns[0].data());
        if (look) glUniform4f(at.Shown, p_batch.Uv.X, p_batch.Uv.Y, p_batch.Uv.Width, p_batch.Uv.Height);
        if (p_batch.Clip >= 0) {
            const Clip& clip = Quads.Clips[p_batch.Clip];
            // Takes a point into the mask's own frame and then puts the mask's centre at the
            // origin, so the shader can compare it with half sizes.
            Matrix toMask = clip.Frame.Inverse();
            toMask.Position -= {CenterOf(clip.Area).X, CenterOf(clip.Area).Y, 0};
            glUniformMatrix4fv(at.WorldToMask, 1, GL_FALSE, Matrix4::From(toMask).Columns[0].data());
            glUniform3f(at.Mask, clip.Area.Width / 2, clip.Area.Height / 2, clip.Radius);
        }
        // Four vertices become six indices: First 8 and Count 12 draw 18 indices from byte 48.
        // Both numbers must be multiples of four.
        glDrawElements(GL_TRIANGLES, static_cast<GLsizei>(p_batch.Count / 4 * 6), GL_UNSIGNED_INT,
                       reinterpret_cast<const void*>(p_batch.First / 4 * 6 * sizeof(uint32_t)));
    }

    Gl::Name m_array{Gl::EKind::VertexArray}, m_vertices{Gl::EKind::Buffer}, m_indices{Gl::EKind::Buffer};
    size_t m_indexedVertices = 0;
};

void CanvasRenderer::AddTo(DrawList& p_list) {
    const auto* canvas = Owner().Find<Canvas>();
    if (p_list.IsForShadows() || !canvas || !canvas->IsEnabled() || canvas->Get().Mode != ECanvasMode::World ||
        !canvas->IsRoot())
        return;
    const Rect area = Owner().Find<RectTransform>()->GetRect();
    const Matrix& frame = Owner().WorldMatrix();
    const Sphere reach = Sphere::Around({{CenterOf(area).X, CenterOf(area).Y, 0}, {area.Width, area.Height, 0}}, frame);
    // Compares the direction from the view to the canvas with the canvas's forward axis; a canvas
    // seen from behind is left out unless it is two-sided.
    const bool isFacing = Dot(frame.Position - p_list.View().Pose.Position, Owner().WorldRotation() * FORWARD) > 0;
    if ((isFacing || canvas->Get().TwoSided) && p_list.Sees(reach))
        p_list.AddCustom(*this, {reach.Center, canvas->Get().SortingOrder.value_or(0)});
}

void CanvasRenderer::Draw(const Viewpoint& p_view) {
    if (!m_drawer) m_drawer = std::make_shared<UiDrawer>();
    m_drawer->Draw(m_drawer->Quads.Update(*Owner().Find<Canvas>()), p_view.WorldToClip);
}

static void DrawOverlay(Vector2Int p_size) {
    // Never destroyed, so no destructor runs at exit, when the context may be gone.
    static auto& drawer = *new UiDrawer;
    const Rect screen{0, 0, static_cast<float>(p_size.X), static_cast<float>(p_size.Y)};
    drawer.Draw(drawer.Quads.UpdateScreen(), Matrix4::Orthographic(screen, -1e4f, 1e4f));
}

// The static subscription is made once, however often this is called.
void ConnectOverlay() { static const JSubscription connected = Graphics::OnDrawOverlay.Subscribe(&DrawOverlay); }

}
