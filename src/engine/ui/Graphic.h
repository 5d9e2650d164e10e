// The base of images and labels. An object has one graphic at most. Main thread only.
#pragma once
#include "engine/ui/RectTransform.h"
#include "engine/ui/drawing/UiMesh.h"

namespace Drovix::Engine {

class AMeshEffect;
class Material;

/// How a mesh will be drawn.
struct Brush {
    Rect Area;
    float Scale = 1;  ///< pixels for one unit
    float Blur = 0;   ///< units; for shadows
    bool operator==(const Brush&) const = default;
};

/// A disabled graphic is neither drawn nor touched.
class AGraphic : public Component {
public:
    virtual Color GetColor() const = 0;
    virtual void SetColor(Color p_color) = 0;
    void SetAlpha(float p_alpha);

    /// The material's shader is a function that paints the graphic: see docs/interface.md. Null for the normal look.
    const std::shared_ptr<Material>& GetMaterial() const { return m_material; }
    void SetMaterial(std::shared_ptr<Material> p_material);

    /// True when a finger at that point touches this graphic and nothing behind it. The point is in the graphic's own
    /// frame, and inside of its rectangle.
    virtual bool Catches(Vector2) const { return false; }
    /// The size that the graphic wants from a layout.
    virtual float Preferred(int) const { return 0; }
    /// Builds the mesh in the graphic's own frame, without effects.
    virtual void Build(UiMesh& p_mesh, const Brush& p_brush) = 0;

    /// The mesh with all effects. It is built again only when something has changed, and then has another serial
    /// number.
    const UiMesh& Mesh(const Brush& p_brush);
    uint64_t MeshSerial() const { return m_serial; }
    void SetVerticesDirty() { m_isDirty = true; }

protected:
    void OnAwake() override { Ensure<RectTransform>(Owner()).Parts.Graphic = this; }
    void SetLayoutDirty();

private:
    std::shared_ptr<Material> m_material;
    UiMesh m_mesh;
    Brush m_brush;
    uint64_t m_serial = 0;
    bool m_isDirty = true;
};

/// An effect stands beside a graphic on the same object, and changes its mesh while enabled.
class AMeshEffect : public Component {
public:
    virtual void ModifyMesh(UiMesh& p_mesh, AGraphic& p_graphic, const Brush& p_brush) = 0;

protected:
    void OnEnable() override { SetDirty(); }
    void OnDisable() override { SetDirty(); }
    void SetDirty();
};

}
