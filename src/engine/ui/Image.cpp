/*
 * Keeps the sprites, textures and materials of images in step with their settings, and tells what
 * size they want and where they catch fingers. OnSet looks up a resource only when its reference
 * has changed, and marks the mesh dirty so that the next Mesh call reaches Build. Build adds
 * nothing while a picture is being loaded, and marks the mesh dirty again to be retried.
 */
#include "engine/ui/Image.h"

#include "engine/render/Material.h"
#include "engine/ui/ImageMesh.h"
#include "engine/ui/Stamps.h"

namespace Drovix::Engine {

// Remembers the wanted reference and acts only on a change, so a material set directly stays until
// the setting names another.
static void Follow(AGraphic& p_graphic, MaterialReference& p_known, const MaterialReference& p_wanted) {
    if (std::exchange(p_known, p_wanted) != p_wanted)
        p_graphic.SetMaterial(p_wanted ? Material::Named(*p_wanted.RuntimeKey()) : nullptr);
}

void Image::OnSet() {
    SetVerticesDirty();
    Follow(*this, m_materialKey, Get().Material);
    // A change of colour, for example, ends here without a sprite lookup or a new layout.
    if (m_spriteKey == Get().Sprite) return;
    m_spriteKey = Get().Sprite;
    m_sprite = m_spriteKey ? Sprite::Named(*m_spriteKey.RuntimeKey()) : nullptr;
    SetLayoutDirty();
}

void Image::SetOverrideSprite(std::shared_ptr<Sprite> p_sprite) {
    if (std::exchange(m_override, p_sprite) != p_sprite) SetLayoutDirty();
}

void Image::SetNativeSize() {
    if (!ActiveSprite() || !ActiveSprite()->IsReady()) return;
    RectTransform& rect = Ensure<RectTransform>(Owner());
    rect.SetAnchorMax(rect.Get().AnchorMin);
    rect.SetSizeDelta(ActiveSprite()->Size() * UnitsPerPixel(Get()));
}

// A sliced or tiled image asks only for its borders: 12 pixels left and 8 right give 20, times the
// units per pixel.
float Image::Preferred(int p_axis) const {
    if (!ActiveSprite() || !ActiveSprite()->IsReady()) return 0;
    const Insets& border = Get().SpriteBorder;
    const bool stretches = Get().Type == EImageType::Sliced || Get().Type == EImageType::Tiled;
    const Vector2 size =
        stretches ? Vector2{border.Left + border.Right, border.Top + border.Bottom} : ActiveSprite()->Size();
    return Along(size, p_axis) * UnitsPerPixel(Get());
}

bool Image::Catches(Vector2 p_point) const {
    const float threshold = Get().AlphaHitThreshold;
    if (!Get().Touchable || threshold > 1) return false;
    // Without a threshold or a ready sprite there is no alpha to test, so the whole rectangle
    // catches.
    if (threshold <= 0 || !ActiveSprite() || !ActiveSprite()->IsReady()) return true;
    const Rect area = Owner().Find<RectTransform>()->GetRect();
    return ActiveSprite()->AlphaAt(SharesOfSprite(Get(), ActiveSprite()->Size(), area, p_point)) >= threshold;
}

void Image::Build(UiMesh& p_mesh, const Brush& p_brush) {
    Sprite* sprite = ActiveSprite().get();
    if (sprite && !sprite->IsReady()) {
        m_wasAwaited = sprite->IsAwaited();
        // Mesh clears the dirty flag before it calls Build, so setting it here survives and causes
        // another try.
        if (m_wasAwaited) SetVerticesDirty();
        return;
    }
    // Preferred gave 0 while the sprite was loading, so the layout must be revised once it is
    // there.
    if (std::exchange(m_wasAwaited, false)) ReviseLayout(*Owner().Find<RectTransform>());
    const auto [start, end] = Colors();
    if (start.A > 0 || end.A > 0) BuildImage(p_mesh, {Get(), p_brush, sprite, start, end, Owner()});
}

void RawImage::OnSet() {
    SetVerticesDirty();
    Follow(*this, m_materialKey, Get().Material);
    if (std::exchange(m_pictureKey, Get().Picture) != Get().Picture)
        SetTexture(m_pictureKey ? Texture::Named(*m_pictureKey.RuntimeKey()) : nullptr);
}

void RawImage::SetTexture(std::shared_ptr<Texture> p_texture) {
    m_texture = std::move(p_texture);
    SetVerticesDirty();
}

void RawImage::Build(UiMesh& p_mesh, const Brush& p_brush) {
    // A texture with no width yet adds no quad, and is tried again with the next Mesh call.
    if (m_texture && m_texture->Size().X == 0) return SetVerticesDirty();
    const UiVertex like{.Fill = Color32::From(Get().Color),
                        .HalfSize = SizeOf(p_brush.Area) / 2,
                        .Radius = Get().Radius,
                        .Softness = p_brush.Blur,
                        .Paint = m_texture ? EPaint::Sprite : EPaint::Shape};
    for (UiVertex& vertex : p_mesh.AddQuad(p_brush.Area, Get().Uv, like, m_texture))
        vertex.FromCenter -= CenterOf(p_brush.Area);
}

}
