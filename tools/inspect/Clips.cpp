// Draws clips as strips of frames, so that one can judge them.
#include <cstdio>

#include "engine/Loop.h"
#include "engine/animation/Animator.h"
#include "engine/devices/Graphics.h"
#include "engine/render/MeshRenderers.h"
#include "tools/inspect/Picture.h"

namespace Drovix::Inspect {

using namespace Engine;

// An asset with a prefab is cloned. A bare model gets a skinned renderer on a new object, and
// anything else throws.
static Object& CreateFigure(const Assets::AssetLoad& p_asset) {
    if (p_asset.Prefab()) return p_asset.Prefab()->Clone();
    if (!p_asset.GetShared<RenderMesh>()) throw std::runtime_error("Figure: must be an object or a model");
    Object& figure = Object::Create(p_asset.Key());
    figure.Add<SkinnedMeshRenderer>().SetMesh(p_asset.GetShared<RenderMesh>());
    return figure;
}

// One layer with one state and one clip. DrawClips plays the state by this name, "Clip".
static std::shared_ptr<AnimatorController> PlayingOnly(std::shared_ptr<const AnimationClip> p_clip) {
    return std::make_shared<AnimatorController>(
        AnimatorController{.Layers = {{.States = {{"Clip", {{}}}}}}, .Clips = {std::move(p_clip)}});
}

static Camera& CameraOn(const Bounds& p_box, const PictureOptions& p_options) {
    Camera& camera = Object::Create("Camera").Add<Camera>();
    const float distance = 4.3f * p_box.Extents.Length();
    // Stage replaces all settings of the camera, so the changes to Near and FieldOfView must come
    // later.
    Stage(camera, p_box, distance);
    Aim(camera, p_box.Center - Quaternion::FromEuler({8, p_options.Heading, 0}) * FORWARD * distance, p_box.Center);
    if (p_options.From) {
        Aim(camera, *p_options.From, p_options.At);
        camera.Change([&](CameraSettings& p_settings) { p_settings.Near = 0.05f; });
    }
    if (p_options.FieldOfView > 0)
        camera.Change([&](CameraSettings& p_settings) { p_settings.FieldOfView = p_options.FieldOfView; });
    // Reads the camera's heading, so the camera must be aimed by now.
    PlaceSun(camera, p_options.Backlit);
    return camera;
}

Pixels DrawClips(Assets::AssetLoad& p_asset, const PictureOptions& p_options) {
    auto clips = AnimatorController::Named(p_asset.Key())->Clips;
    // Erases from a copy; the controller of the asset keeps its clips.
    std::erase_if(clips, [&](const auto& p_clip) { return !p_clip->Name.starts_with(p_options.Clips); });
    // A clip that doesn't loop is divided by Frames - 1 below, which must not be 0.
    if (!p_options.Figure || clips.empty() || p_options.Frames < 2)
        throw std::runtime_error("an animation needs a Figure, a clip, and 2 Frames or more");
    const auto figureAsset = Assets::GetOrLoadAssetAsync(*p_options.Figure);
    Assets::FinishLoads();
    Object& figure = CreateFigure(*figureAsset);
    // A camera just for settling: art loads when it is drawn, and BoxOfAll needs the loaded meshes
    // before the real camera can be placed.
    Object& watcher = Object::Create("Watcher").Add<Camera>().Owner();
    Settle(0.1f);
    watcher.Destroy();
    if (p_options.Tint)
        for (AMeshRenderer* renderer : figure.FindAllBelow<AMeshRenderer>()) renderer->SetTint(*p_options.Tint);
    Animator& animator = figure.FindBelow<Animator>() ? *figure.FindBelow<Animator>() : figure.Add<Animator>();
    Camera& camera = CameraOn(BoxOfAll(), p_options);
    const int32_t width = p_options.Size.X / p_options.Frames;
    // With 1280 pixels and 8 frames, a cell is 160 wide and 200 high, or 90 high when From is
    // given.
    const Vector2Int cell{width, p_options.From ? width * 9 / 16 : width * 5 / 4};
    Pixels all(width * p_options.Frames, cell.Y * static_cast<int32_t>(clips.size()));
    for (int32_t row = 0; std::cmp_less(row, clips.size()); ++row) {
        std::printf("%s\n", clips[row]->Name.c_str());
        animator.SetController(PlayingOnly(clips[row]));
        for (int32_t frame = 0; frame < p_options.Frames; ++frame) {
            // The end of a loop is its start again, so 8 frames show 0, 1/8 and so on to 7/8.
            // Other clips are divided by 7, and the last frame shows their end.
            animator.Play("Clip", 0,
                          static_cast<float>(frame) / static_cast<float>(p_options.Frames - !clips[row]->Loops));
            // No time passes, so the photograph shows just the moment that was asked for.
            animator.Advance(0);
            all.Paste(Graphics::Photograph(camera, cell), frame * cell.X, row * cell.Y);
        }
    }
    return all;
}

}
