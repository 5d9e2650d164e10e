// Draws something of the content into a file, off screen.
#include <cstdio>
#include <map>

#include "core/assets/AssetLoad.h"
#include "core/base/ContentFolder.h"
#include "core/localization/TermTable.h"
#include "core/types/Json.h"
#include "engine/Layers.h"
#include "engine/Loop.h"
#include "engine/devices/Display.h"
#include "engine/devices/Graphics.h"
#include "engine/input/Screen.h"
#include "engine/render/Camera.h"
#include "engine/render/Lighting.h"
#include "engine/render/MeshRenderers.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Gui.h"
#include "tools/inspect/Commands.h"
#include "tools/inspect/Picture.h"

namespace Drovix::Inspect {

using namespace Engine;

// Draws until no load is left, then lets the time pass in steps of a thirtieth of a second,
// rounded up: 0.05 seconds take two steps.
void Settle(float p_seconds) {
    constexpr float FRAME = 1 / 30.f;
    // Art is loaded when it is first drawn, and loaded art may name more art.
    do {
        for (int frame = 0; frame < 2; ++frame) RunFrame(0);
        Graphics::DrawFrame();
    } while (Assets::FinishLoads());
    for (float passed = 0; passed < p_seconds; passed += FRAME) RunFrame(FRAME);
    // What happened in that time may have asked for more art. The inner call has 0 seconds, so it
    // goes no deeper.
    if (p_seconds > 0) Settle(0);
}

// The light's heading is relative to the camera's, so the camera must be aimed first.
void PlaceSun(const Camera& p_camera, bool p_isBacklit) {
    // Kept between calls, to tell the sun made here from one that the content brought.
    static Ref<DirectionalLight> own;
    if (!DirectionalLight::Sun()) own = Object::Create("Sun").Add<DirectionalLight>();
    // The content's own sun stays as it is, unless the picture is to be against the light.
    if (DirectionalLight::Sun() != own.Get() && !p_isBacklit) return;
    // For a camera with heading 30, the light gets -15, or 190 when backlit, which is nearly
    // against the view.
    const float heading = p_camera.Owner().WorldRotation().EulerAngles().Y + (p_isBacklit ? 160.f : -45.f);
    DirectionalLight::Sun()->Owner().SetWorldRotation(Quaternion::FromEuler({38, heading, 0}));
}

// The two points must differ, since their difference is the direction of the view.
void Aim(Camera& p_camera, Vector3 p_from, Vector3 p_at) {
    p_camera.Owner().SetWorldPosition(p_from);
    p_camera.Owner().SetWorldRotation(Quaternion::LookRotation(p_at - p_from));
}

Bounds BoxOfAll() {
    // Starts inside out, so that the first point sets both ends.
    Vector3 low = ONE * 1e9f, high = -low;
    Renderer::ForEachShown([&](Renderer& p_renderer) {
        auto* meshes = dynamic_cast<AMeshRenderer*>(&p_renderer);
        // Renderers of other kinds, and those without a mesh, don't count.
        if (!meshes || !meshes->GetMesh()) return;
        const Bounds& box = meshes->GetMesh()->Box;
        for (int corner = 0; corner < 8; ++corner) {
            // The bits of the number choose the sides: corner 5 is 101 in binary and gives 1, -1,
            // 1. All eight corners are needed, because in a turned object any of them may be the
            // outermost.
            const Vector3 sides{corner & 1 ? 1.f : -1.f, corner & 2 ? 1.f : -1.f, corner & 4 ? 1.f : -1.f};
            const Vector3 point = p_renderer.Owner().WorldMatrix().Point(box.Center + Scale(box.Extents, sides));
            low = {std::min(low.X, point.X), std::min(low.Y, point.Y), std::min(low.Z, point.Z)};
            high = {std::max(high.X, point.X), std::max(high.Y, point.Y), std::max(high.Z, point.Z)};
        }
    });
    // When nothing was shown, low is still above high. The box is then 2 wide in each direction
    // around UP, so callers never get an extent below zero.
    return low.X <= high.X ? Bounds{(low + high) / 2, (high - low) / 2} : Bounds{UP, ONE};
}

void Stage(Camera& p_camera, const Bounds& p_box, float p_distance) {
    Object& lawn = Object::Create("Lawn");
    lawn.Add<MeshRenderer>().SetMesh(
        std::make_shared<RenderMesh>(BoxMesh({20 * p_distance, 0, 20 * p_distance}, Rgb(0x7fba48))));
    // The lawn lies at height 0, unless the thing reaches below that by more than 0.3 of its half
    // height. With a half height of 1, a center at 0.9 has its bottom at -0.1 and the lawn stays
    // at 0; a center at 0.5 has it at -0.5, and the lawn goes down there.
    lawn.SetLocalPosition(
        UP * (p_box.Center.Y - p_box.Extents.Y < -0.3f * p_box.Extents.Y ? p_box.Center.Y - p_box.Extents.Y : 0));
    // A shadow distance of 0 stays 0, so quality without shadows remains so. Any value from 1 up
    // becomes 1.6 times the camera's distance.
    Quality().ShadowDistance = std::min(Quality().ShadowDistance, 1.f) * 1.6f * p_distance;
    p_camera.Change([&](CameraSettings& p_settings) {
        // Both planes grow with the distance: at 5, they are at 0.5 and 100.
        p_settings = {.FieldOfView = 30, .Near = p_distance / 10, .Far = 20 * p_distance, .HasFog = false};
    });
}

namespace {

constexpr const char* USAGE = R"(inspect picture KEY FILE.png [NAME=VALUE ...]
  From=[0,1.7,0] At=[0,1,10] FieldOfView=55   where the camera is; else the scene's own, or four sides of a thing
  Backlit=true                                the sun stands before the camera
  Size=[1280,720] Preset=Low|Medium|High Tint=#3d9bff Language=French Seconds=1
  Figure=MinionBody Clips=walk Frames=8 Heading=215   of an animation: who plays it, and how its clips' names start)";

PictureOptions ReadOptions(Arguments p_arguments) {
    PictureOptions options;
    for (const std::string_view argument : p_arguments) {
        const size_t equals = argument.find('=');
        if (equals == argument.npos) throw std::runtime_error(USAGE);
        std::string value(argument.substr(equals + 1));
        // JSON wants quotes around text, and this adds them: High becomes "High", while
        // [1280,720], -3 and true stay as they are.
        if (value.find_first_of("[{-.0123456789") != 0 && value != "true" && value != "false")
            value = '"' + value + '"';
        // Every argument becomes an object with one member, and all are read into the same
        // options.
        ReadJson(InfoOf<PictureOptions>(), &options,
                 "{\"" + std::string(argument.substr(0, equals)) + "\":" + value + "}");
    }
    return options;
}

/// Draws a model from its front, from its side, against the light and from above, on a lawn that shows its shadow.
Pixels DrawFourSides(Camera& p_camera, const PictureOptions& p_options) {
    const Bounds box = BoxOfAll();
    const float distance = 3.8f * box.Extents.Length();
    Stage(p_camera, box, distance);
    // Each view gets a quarter of the picture: 1280 by 720 gives four of 640 by 360. The whole is
    // made from the halves, so an odd size loses a pixel.
    const Vector2Int size{p_options.Size.X / 2, p_options.Size.Y / 2};
    Pixels all(2 * size.X, 2 * size.Y);
    constexpr Vector3 TURNS[] = {{10, 205, 0}, {6, 270, 0}, {10, 25, 0}, {55, 150, 0}};
    for (int i = 0; i < 4; ++i) {
        Aim(p_camera, box.Center - Quaternion::FromEuler(TURNS[i]) * FORWARD * distance, box.Center);
        // The third view is the one against the light. A sun made here follows the camera, hence
        // the call after each Aim.
        PlaceSun(p_camera, i == 2);
        // The remainder is the column and the quotient the row, so view 2 begins the second row.
        all.Paste(Graphics::Photograph(p_camera, size), i % 2 * size.X, i / 2 * size.Y);
    }
    return all;
}

Pixels DrawWhatIsThere(const PictureOptions& p_options, bool p_isScene) {
    // Asked before a camera is made below, because the choice of the view depends on it.
    const bool hasOwnCamera = Camera::Main() != nullptr;
    Camera& camera = hasOwnCamera ? *Camera::Main() : Object::Create("Camera").Add<Camera>();
    if (p_options.From) Aim(camera, *p_options.From, p_options.At);
    // Must come before BoxOfAll, which counts only meshes that are loaded.
    Settle(p_options.Seconds);
    if (p_options.Tint)
        for (Object* root : Scene::Default().Roots())
            for (AMeshRenderer* renderer : root->FindAllBelow<AMeshRenderer>()) renderer->SetTint(*p_options.Tint);
    if (!p_options.From && !hasOwnCamera) {
        // Returns before FieldOfView and Backlit are looked at; the four views have their own.
        if (!p_isScene) return DrawFourSides(camera, p_options);
        const Bounds box = BoxOfAll();
        // For a box with an extent of length 10, the camera stands 9 above and 12 behind the
        // center, which is 15 away, and sees as far as 41.
        Aim(camera, box.Center + Vector3{0, 0.9f, -1.2f} * box.Extents.Length(), box.Center);
        camera.Change([&](CameraSettings& p_settings) {
            p_settings = {.Near = 1, .Far = 1 + 4 * box.Extents.Length(), .HasFog = false};
        });
    }
    if (p_options.FieldOfView > 0)
        camera.Change([&](CameraSettings& p_settings) { p_settings.FieldOfView = p_options.FieldOfView; });
    PlaceSun(camera, p_options.Backlit);
    Pixels picture = Graphics::TakePicture();
    std::printf("%u draw calls, %lu triangles\n", Graphics::Stats().DrawCalls, Graphics::Stats().Triangles);
    return picture;
}

Pixels DrawModel(Assets::AssetLoad& p_asset, const PictureOptions& p_options) {
    Object::Create(p_asset.Key()).Add<MeshRenderer>().SetMesh(p_asset.GetShared<RenderMesh>());
    return DrawWhatIsThere(p_options, false);
}

Pixels DrawObject(Assets::AssetLoad& p_asset, const PictureOptions& p_options) {
    p_asset.Prefab()->Clone();
    return DrawWhatIsThere(p_options, false);
}

Pixels DrawScene(Assets::AssetLoad& p_asset, const PictureOptions& p_options) {
    // An asset that creates no scene is cloned like an object.
    if (!p_asset.CreateScene(Scene::EPhysics::Shared)) p_asset.Prefab()->Clone();
    return DrawWhatIsThere(p_options, true);
}

/// Draws the screen on a canvas, also when it is authored as hidden.
Pixels DrawScreen(Assets::AssetLoad& p_asset, const PictureOptions& p_options) {
    Object& screen = p_asset.Prefab()->Clone();
    // A screen with a canvas in the world is drawn like any other thing, from a camera in front of
    // it.
    if (const auto* own = screen.Find<Canvas>(); own && own->Get().Mode == ECanvasMode::World) {
        PictureOptions options = p_options;
        // Replaces At too, so a given At counts only together with From.
        if (!options.From) options.From = (options.At = screen.WorldPosition()) - FORWARD * 2.5f;
        return DrawWhatIsThere(options, false);
    }
    // Other screens need a canvas above them, and keep their local values under it.
    screen.SetParent(&Object::Create("Canvas").Add<Canvas>().Owner(), EParentingMode::KeepLocalValues);
    if (auto* group = screen.Find<CanvasGroup>()) group->Show();
    Object::Create("Camera").Add<Camera>();
    // Shorter times are raised to half a second: Seconds=0.2 still gives 0.5.
    Settle(std::max(p_options.Seconds, 0.5f));
    for (const VisibleText& text : VisibleTexts())
        if (text.Overflows) std::printf("overflows: %s\n", text.Text.c_str());
    return Graphics::TakePicture();
}

Pixels DrawPixels(Assets::AssetLoad& p_asset, const PictureOptions&) { return *p_asset.GetShared<Pixels>(); }

// Connects a type of asset with the function that draws it. A new type needs only a row in KINDS.
struct KindRow {
    std::string_view Type;  ///< in the catalogue
    Pixels (*Draw)(Assets::AssetLoad& p_asset, const PictureOptions& p_options);
};
constexpr KindRow KINDS[] = {{"Animation", DrawClips}, {"Landscape", DrawScene}, {"Model", DrawModel},
                             {"Object", DrawObject},   {"Picture", DrawPixels},  {"Scene", DrawScene},
                             {"Screen", DrawScreen}};

// Names and language are set before the asset is loaded, and the display opens only when the asset
// is known to be whole. Each failure on the way throws, and DrawPicture prints its text.
Pixels Draw(const std::string& p_key, const PictureOptions& p_options) {
    const auto loaded = Assets::ContentCatalogsInitializer::Load(ContentFolder(), Assets::AllCatalogues());
    if (!loaded.Error.empty()) throw std::runtime_error(loaded.Error);
    Assets::ContentCatalogsInitializer::LoadNames(ContentFolder());
    if (p_options.Language && !Localization::TermTable::SetCurrentLanguage(*p_options.Language))
        throw std::runtime_error("the texts have no " + *p_options.Language);
    const Assets::CatalogueEntry* entry = Assets::AllCatalogues().Find(p_key);
    if (!entry) throw std::runtime_error("no catalogue has \"" + p_key + "\"");
    const auto* kind = std::ranges::find(KINDS, entry->Type, &KindRow::Type);
    if (kind == std::end(KINDS)) throw std::runtime_error("there is nothing to see of a " + entry->Type);
    const auto asset = Assets::GetOrLoadAssetAsync(p_key);
    Assets::FinishLoads();
    if (asset->HasFailed()) throw std::runtime_error("\"" + p_key + "\" is broken");

    Display::OpenOffScreen();
    Screen::SetSize(p_options.Size);
    // Must come before the drawing, because Stage derives the shadow distance from this preset.
    Quality() = RenderSettings::Of(p_options.Preset);
    return kind->Draw(*asset, p_options);
}

}

// Errors of reading, loading, drawing and saving all end here, as a line on stderr and the result
// 1.
int DrawPicture(Arguments p_arguments) {
    int result = 0;
    try {
        if (p_arguments.size() < 2) throw std::runtime_error(USAGE);
        SavePng(Draw(std::string(p_arguments[0]), ReadOptions(p_arguments.subspan(2))), p_arguments[1]);
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        result = 1;
    }
    // Stands after the try block, so the scenes are cleared after a failure too.
    ClearScenes();
    return result;
}

}
