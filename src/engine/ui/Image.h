// Panels, icons, bars and pictures. Main thread only.
#pragma once
#include "engine/ui/Graphic.h"
#include "engine/ui/Layout.h"
#include "engine/ui/Sprite.h"

namespace Drovix::Engine {

/// A rounded rectangle that the shader computes: sharp at any size. A sprite or texture is cut to it.
struct UiShape {
    float Radius = 0;  ///< a large one makes a pill or a circle
    Color Top = WHITE, Bottom = WHITE;
    float Border = 0;  ///< inside of the rectangle
    float Lip = 0;     ///< more border at the bottom
    Color BorderColor = Rgb(0x1c2040);
    float Ring = 0;      ///< above 0: only a rim that thick, and no border
    float Softness = 0;  ///< how wide the rim fades: a glow
    float Shadow = 0;    ///< how dark, from 0 to 1
    float Gloss = 0;     ///< how bright a glint along its top is, from 0 to 1
    bool operator==(const UiShape&) const = default;
};
FIELDS(UiShape, Radius, Top, Bottom, Border, Lip, BorderColor, Ring, Softness, Shadow, Gloss)

enum class EImageType : int32_t { Simple, Sliced, Tiled, Filled };
VALUES(EImageType, Simple, Sliced, Tiled, Filled)

/// The origins of each, from 0 on: left, right; bottom, top; the corners clockwise from the bottom left; bottom, left,
/// top, right; bottom, right, top, left.
enum class EFillMethod : int32_t { Horizontal, Vertical, Radial90, Radial180, Radial360 };
VALUES(EFillMethod, Horizontal, Vertical, Radial90, Radial180, Radial360)

struct ImageSettings {
    Drovix::Color Color = WHITE;  ///< multiplies all but the border
    SpriteReference Sprite;
    UiShape Shape;
    MaterialReference Material;
    EImageType Type = EImageType::Simple;
    bool PreserveAspect = false;  ///< simple and filled
    bool UseSpriteMesh = false;   ///< simple: leaves out the transparent corners
    Insets SpriteBorder;          ///< sliced and tiled: in the sprite's pixels
    float PixelsPerUnit = 1;      ///< of the sprite
    bool FillCenter = true;
    EFillMethod FillMethod = EFillMethod::Radial360;
    float FillAmount = 1;
    bool FillClockwise = true;
    int32_t FillOrigin = 0;
    bool Touchable = false;       ///< fingers stop here, however transparent it is
    float AlphaHitThreshold = 0;  ///< but only where the sprite has that much alpha
};
FIELDS(ImageSettings, Color, Sprite, Shape, Material, Type, PreserveAspect, UseSpriteMesh, SpriteBorder, PixelsPerUnit,
       FillCenter, FillMethod, FillAmount, FillClockwise, FillOrigin, Touchable, AlphaHitThreshold)

class Image : public Authored<ImageSettings, AGraphic> {
public:
    Color GetColor() const override { return Get().Color; }
    void SetColor(Color p_color) override { Put(&ImageSettings::Color, p_color); }

    /// It shows the one that was named last, as soon as that is loaded, and nothing until then. None: its shape.
    void SetSprite(const SpriteReference& p_sprite) { Put(&ImageSettings::Sprite, p_sprite); }
    /// Shown instead while it is there.
    void SetOverrideSprite(std::shared_ptr<Sprite> p_sprite);
    const std::shared_ptr<Sprite>& ActiveSprite() const { return m_override ? m_override : m_sprite; }
    void SetShape(const UiShape& p_shape) { Put(&ImageSettings::Shape, p_shape); }

    float FillAmount() const { return Clamp(Get().FillAmount, 0, 1); }
    void SetFillAmount(float p_amount) { Put(&ImageSettings::FillAmount, Clamp(p_amount, 0, 1)); }
    void SetFillMethod(EFillMethod p_method);  ///< another one starts from origin 0
    /// The size of its sprite, once that is loaded.
    void SetNativeSize();

    bool Catches(Vector2 p_point) const override;
    float Preferred(int p_axis) const override;
    void Build(UiMesh& p_mesh, const Brush& p_brush) override;

protected:
    /// From its left edge to its right one.
    virtual std::pair<Color, Color> Colors() const { return {Get().Color, Get().Color}; }
    void OnSet() override;

private:
    std::shared_ptr<Sprite> m_sprite, m_override;
    SpriteReference m_spriteKey;
    MaterialReference m_materialKey;
    bool m_wasAwaited = false;
};

struct RawImageSettings {
    Drovix::Color Color = WHITE;
    PictureReference Picture;
    MaterialReference Material;
    Rect Uv{0, 0, 1, 1};
    float Radius = 0;
    bool Touchable = false;
};
FIELDS(RawImageSettings, Color, Picture, Material, Uv, Radius, Touchable)

/// Shows a texture as it is: what a camera or a video draws, a photo, a map. One draw call each.
class RawImage final : public Authored<RawImageSettings, AGraphic> {
public:
    Color GetColor() const override { return Get().Color; }
    void SetColor(Color p_color) override { Put(&RawImageSettings::Color, p_color); }
    const std::shared_ptr<Texture>& GetTexture() const { return m_texture; }
    void SetTexture(std::shared_ptr<Texture> p_texture);

    bool Catches(Vector2) const override { return Get().Touchable; }
    void Build(UiMesh& p_mesh, const Brush& p_brush) override;

private:
    void OnSet() override;

    std::shared_ptr<Texture> m_texture;
    PictureReference m_pictureKey;
    MaterialReference m_materialKey;
};

}
