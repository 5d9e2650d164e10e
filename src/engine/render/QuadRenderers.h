// Renderers without a mesh and without light: lines, trails, and pictures in the world.
#pragma once
#include <deque>

#include "engine/render/DrawList.h"
#include "engine/render/Renderer.h"

namespace Drovix::Engine {

/// A transparent material without light. p_shape is a keyword of the shader "Unlit", or null.
const std::shared_ptr<Material>& PlainQuadMaterial(const char* p_shape);
/// Writes the corners of a quad around a centre. Returns the place for the next quad.
Vertex* PutQuad(Vertex* p_corners, Vector3 p_center, Vector3 p_right, Vector3 p_up, Color p_color);

/// The settings may name a Material.
template <class TSettings>
class AQuadRenderer : public RendererWith<TSettings> {
protected:
    AQuadRenderer(TSettings p_settings, const char* p_shape)
        : RendererWith<TSettings>(std::move(p_settings)), m_shape(p_shape) {}

    void OnSet() override { this->ForgetAuthoredMaterials(); }
    std::shared_ptr<Material> AuthoredMaterial(size_t) final {
        const MaterialReference& named = this->Get().Material;
        return named ? Material::Named(*named.Guid) : PlainQuadMaterial(m_shape);
    }

private:
    const char* const m_shape;
};

struct LineSettings {
    MaterialReference Material;
    std::vector<Vector3> Points;  ///< places in the world
    float StartWidth = 0.1f, EndWidth = 0.1f;
    Color StartColor = WHITE, EndColor = WHITE;
};
FIELDS(LineSettings, Material, Points, StartWidth, EndWidth, StartColor, EndColor)

/// A ribbon that faces the camera.
class LineRenderer final : public AQuadRenderer<LineSettings> {
public:
    LineRenderer(LineSettings p_settings = {}) : AQuadRenderer(std::move(p_settings), "BEAM") {}
    void AddTo(DrawList& p_list) override;
};

struct TrailSettings {
    MaterialReference Material;
    float Time = 0.5f;  ///< seconds that a place stays part of the trail
    float MinDistance = 0.1f;
    float StartWidth = 0.1f, EndWidth = 0;  ///< the trail starts at the object
    Color StartColor = WHITE, EndColor{1, 1, 1, 0};
};
FIELDS(TrailSettings, Material, Time, MinDistance, StartWidth, EndWidth, StartColor, EndColor)

/// A ribbon that faces the camera, along the way that the object has come.
class TrailRenderer final : public AQuadRenderer<TrailSettings> {
public:
    TrailRenderer(TrailSettings p_settings = {}) : AQuadRenderer(std::move(p_settings), "BEAM") {}

    bool IsEmitting = true;
    void Clear();
    /// Adds the object's present place to the trail. The trail does so in each frame, but a new trail only from the
    /// next frame on: a fast object has long left its start by then.
    void MarkPlace();
    void AddTo(DrawList& p_list) override;

private:
    void OnLateUpdate() override;
    void OnDisable() override;

    std::vector<Vector3> m_points;  // the newest first
    std::deque<double> m_times;
};

struct SpriteSettings {
    MaterialReference Material;
    PictureReference Picture;  ///< without a picture, a plain rectangle
    Vector2 Size{1, 1};        ///< along the x and y axes of the object
    Drovix::Color Color = WHITE;
    bool FacesCamera = false;
    int32_t Order = 0;
    EMasking Masking = EMasking::None;
};
FIELDS(SpriteSettings, Material, Picture, Size, Color, FacesCamera, Order, Masking)

class SpriteRenderer final : public AQuadRenderer<SpriteSettings> {
public:
    SpriteRenderer(SpriteSettings p_settings = {}) : AQuadRenderer(std::move(p_settings), nullptr) {}
    void AddTo(DrawList& p_list) override;

private:
    void OnSet() override;

    std::shared_ptr<Texture> m_picture;
};

}
