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
    float Border = 0;  ///< width, inside of the rectangle
    float Lip = 0;     ///< more border at the bottom
    Color BorderColor = Rgb(0x1c2040);
    float Ring = 0;      ///< above 0: the shape is only a rim of this width, without a border
    float Softness = 0;  ///< how wide the rim fades: a glow
    float Shadow = 0;    ///< how dark, from 0 to 1
    float Gloss = 0;     ///< how bright the glint along the top is, from 0 to 1
    bool operator==(const UiShape&) const = default;
};
FIELDS(UiShape, Radius, Top, Bottom, Border, Lip, BorderColor, Ring, Softness, Shadow, Gloss)

enum class EImageType : int32_t { Simple, Sliced, Tiled, Filled };
VALUES(EImageType, Simple, Sliced, Tiled, Filled)

/// The origins of each method, counted from 0. Horizontal: left, right. Vertical: bottom, top. Radial90: the corners,
/// clockwise from the bottom left. Radial180: bottom, left, top, right. Radial360: bottom, right, top, left.
enum class EFillMethod : int32_t { Horizontal, Vertical, Radial90, Radial180, Radial360 };
VALUES(EFillMethod, Horizontal, Vertical, Radial90, Radial180, Radial360)

struct ImageSettings {
    Drovix::Color Color = WHITE;  ///< multiplies everything but the border
    SpriteReference Sprite;
    UiShape Shape;
    MaterialReference Material;
    EImageType Type = EImageType::Simple;
    bool PreserveAspect = false;  ///< for simple and filled images
    bool UseSpriteMesh = false;   ///< for simple images: leaves out the transparent corners
    Insets SpriteBorder;          ///< for sliced and tiled images, in pixels of the sprite
    float PixelsPerUnit = 1;      ///< of the sprite
    bool FillCenter = true;
    EFillMethod FillMethod = EFillMethod::Radial360;
    float FillAmount = 1;
    bool FillClockwise = true;
    int32_t FillOrigin = 0;
    bool Touchable = false;       ///< fingers stop here, however transparent the image is
    float AlphaHitThreshold = 0;  ///< fingers stop only where the sprite has this much alpha
};
FIELDS(ImageSettings, Color, Sprite, Shape, Material, Type, PreserveAspect, UseSpriteMesh, SpriteBorder, PixelsPerUnit,
       FillCenter, FillMethod, FillAmount, FillClockwise, FillOrigin, Touchable, AlphaHitThreshold)

class Image : public Authored<ImageSettings, AGraphic> {
public:
    Color GetColor() const override { return Get().Color; }
    void SetColor(Color p_color) override { Put(&ImageSettings::Color, p_color); }

    /// The image shows the sprite that was named last. It shows nothing until that is loaded. Without a sprite it shows
    /// its shape.
    void SetSprite(const SpriteReference& p_sprite) { Put(&ImageSettings::Sprite, p_sprite); }
    /// This sprite is shown in place of the other until it is set to null.
    void SetOverrideSprite(std::shared_ptr<Sprite> p_sprite);
    const std::shared_ptr<Sprite>& ActiveSprite() const { return m_override ? m_override : m_sprite; }

    float FillAmount() const { return Clamp(Get().FillAmount, 0, 1); }
    void SetFillAmount(float p_amount) { Put(&ImageSettings::FillAmount, Clamp(p_amount, 0, 1)); }
    /// Takes the size of the sprite, as soon as that is loaded.
    void SetNativeSize();

    bool Catches(Vector2 p_point) const override;
    float Preferred(int p_axis) const override;
    void Build(UiMesh& p_mesh, const Brush& p_brush) override;

protected:
    /// The colours of the left and the right edge.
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

/// Shows a texture as it is: the picture of a camera or a video, a photo, a map. Each costs one draw call.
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
