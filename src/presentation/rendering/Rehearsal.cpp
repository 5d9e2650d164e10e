// A driver without a graphics card compiles a program when it first draws with it, for up to 0.3 s. It keeps the result
// on the disk, where other processes find it. So at the first start, a second process of the game draws with all
// programs. Nobody sees it, and it takes little time from the game.
#include "presentation/rendering/Rehearsal.h"

#include <spawn.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <sstream>

#include "core/base/JDebug.h"
#include "core/device/KeyStore.h"
#include "core/views/SimplePool.h"
#include "engine/Loop.h"
#include "engine/Provided.h"
#include "engine/Routine.h"
#include "engine/devices/Display.h"
#include "engine/devices/Graphics.h"
#include "engine/devices/Shaders.h"
#include "engine/input/Screen.h"
#include "engine/render/DrawList.h"
#include "engine/render/Lighting.h"
#include "engine/render/Renderer.h"
#include "engine/render/Texture.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Image.h"
#include "presentation/rendering/GraphicSettingsUtil.h"
#include "presentation/rendering/ShaderPreparation.h"

namespace Drovix::Rendering {
namespace {

using namespace Engine;

/// A line of the known shaders.
struct KnownProgram {
    explicit KnownProgram(const std::string& p_line) {
        std::istringstream line(p_line);
        std::string words;
        std::getline(line, Shader, '|');
        std::getline(line, words, '|');
        std::istringstream keywords(words);
        for (std::string keyword; std::getline(keywords, keyword, ',');) Keywords.push_back(keyword);
        std::getline(line, Adds);
        Adds = "," + Adds + ",";
    }
    bool Has(const std::string& p_word) const { return Adds.find("," + p_word + ",") != std::string::npos; }

    std::string Shader, Adds;
    std::vector<std::string> Keywords;
};

std::shared_ptr<Texture> Picture() {
    static const auto picture = std::make_shared<Texture>(Pixels(64, 64, {}));
    return picture;
}

/// As in the game, each map of the material has a picture.
std::shared_ptr<Material> LookOf(const KnownProgram& p_program) {
    auto look = std::make_shared<Material>(MaterialSettings{.Shader = p_program.Shader,
                                                            .Blend = p_program.Has("TRANSPARENT") ? EBlend::Transparent
                                                                     : p_program.Has("ADDITIVE")  ? EBlend::Additive
                                                                                                  : EBlend::Opaque,
                                                            .Keywords = p_program.Keywords});
    std::istringstream source(ArtSource::Instance().ReadShader(p_program.Shader + ".glsl"));
    constexpr std::string_view MAPS = "uniform sampler2D ";
    for (std::string line; std::getline(source, line);) {
        if (!line.starts_with(MAPS) || line.find("_BaseMap") != line.npos) continue;
        std::istringstream names(line.substr(MAPS.size()));
        for (std::string name; names >> name;) look->SetTexture(name.substr(0, name.find_first_of(",;")), Picture());
    }
    return look;
}

/// A small thing that is drawn by one program, whole and while it fades.
class RehearsedThing final : public Renderer {
public:
    explicit RehearsedThing(const KnownProgram& p_program) : m_look(LookOf(p_program)) {
        RenderMesh mesh = BoxMesh(ONE * 0.1f);
        if (p_program.Has("MAP")) m_map = Picture();
        mesh.SubMeshes[0].BaseMap = m_map;
        if (p_program.Has("SKIN")) {
            m_bones.resize(2);
            mesh.Bones = {{"First"}, {"Second"}};
            mesh.Skin.resize(mesh.Vertices.size(), {{0, 1, 0, 1}, {128, 127, 0, 0}});
            if (p_program.Has("FOUR_BONES")) mesh.Skin[0].Weights = {64, 64, 64, 63};
        }
        m_mesh = std::make_shared<RenderMesh>(std::move(mesh));
    }

private:
    void AddTo(DrawList& p_list) override {
        const Material* look = m_look.get();
        Matrix place = Owner().WorldMatrix();
        for (Rows& bone : m_bones) bone = RowsOf(place);
        // The driver compiles again for mirrored things.
        for (const float side : {1.f, -1.f}) {
            place.X = place.X * side;
            for (const float share : {1.f, 0.5f}) p_list.AddMesh({&look, 1}, *m_mesh, place, WHITE, share, m_bones);
        }
        if (look->Blend == EBlend::Opaque || p_list.IsForShadows()) return;
        for (Vertex& corner : p_list.AddQuads(1, *look, m_map.get(), {Owner().WorldPosition()}))
            corner.Position = Owner().WorldPosition();
    }

    const std::shared_ptr<Material> m_look;
    std::shared_ptr<Texture> m_map;
    std::shared_ptr<RenderMesh> m_mesh;
    std::vector<Rows> m_bones;
};

/// Shots, sparks and rings, which fights show when nobody expects them.
Object& MakeSuddenThings() {
    Object& stage = Object::Create("SuddenThings");
    for (const std::string& line : KnownShaders())
        if (const KnownProgram program(line); program.Shader == "Unlit" && !program.Keywords.empty())
            stage.Add<RehearsedThing>(program);
    return stage;
}

void PutOnStage(const std::string& p_line, Object& p_canvas) {
    const KnownProgram program(p_line);
    if (program.Shader.starts_with("Ui")) {
        Object &frame = Object::Create(p_line), &element = Object::Create(p_line);
        frame.SetParent(&p_canvas, EParentingMode::Reset);
        frame.Add<RectTransform>();
        if (program.Has("MASKED")) frame.Add<Mask>();
        element.SetParent(&frame, EParentingMode::Reset);
        element.Add<RectTransform>();
        element.Add<Image>().SetMaterial(
            std::make_shared<Material>(MaterialSettings{.Shader = program.Shader, .Keywords = program.Keywords}));
    } else if (program.Shader != "Copy" && program.Shader != "Sky" && program.Shader != "Shadow" &&
               !program.Has("SHADOW_TAPS") && !program.Has("FADING")) {
        Object& thing = Object::Create(p_line);
        thing.SetLocalPosition(FORWARD * 5);
        thing.Add<RehearsedThing>(program);
    }
}

/// Leaves the processors to the game, which draws with all of them, and ends with it.
void StayInBackground() {
    constexpr int TENTH = 10;  // so urgent that a tenth of a busy processor is left for it
    prctl(PR_SET_PDEATHSIG, SIGTERM);
    setpriority(PRIO_PROCESS, 0, TENTH);
}

/// With another build, there may be other programs.
std::string BuildOfGame() {
    std::error_code error;
    const auto time = std::filesystem::last_write_time("/proc/self/exe", error);
    return std::to_string(time.time_since_epoch().count());
}

constexpr const char* REHEARSED_BUILD = "RehearsedBuild";

bool g_isRehearsing = false;

Engine::Routine AwaitEnd(pid_t p_process) {
    int result = 0;
    while (waitpid(p_process, &result, WNOHANG) == 0) co_await Engine::Seconds(1);
    g_isRehearsing = false;
    if (result != 0) co_return JDebug::LogWarning("The shader programs could not be rehearsed");
    SettingsStore::SetString(REHEARSED_BUILD, BuildOfGame());
    JDebug::Log("The shader programs are rehearsed");
}

}

void DrawEachProgram() {
    Object& camera = Object::Create("Camera");
    camera.Add<Camera>();
    // The driver compiles again for pictures that don't go straight to the window, and for cameras without shadows.
    // Such are the preset "Low" in a large window, the people in menus, and what is drawn in front of the world.
    camera.Add<Camera>(CameraSettings{.HasShadows = false, .Target = Texture::Target(64, 64)});
    Object::Create("Sun").Add<DirectionalLight>();
    Object& canvas = Object::Create("Canvas");
    canvas.Add<Canvas>();
    for (const std::string& line : KnownShaders()) PutOnStage(line, canvas);
    for (const ERenderPreset preset : {ERenderPreset::Low, ERenderPreset::Medium, ERenderPreset::High}) {
        const Replaced shown(Quality(), RenderSettings::Of(preset));
        // Things fade only while the camera moves.
        for (int step = 0; step < 4; ++step) {
            camera.SetLocalPosition(RIGHT * (0.1f * static_cast<float>(step)));
            RunFrame(0.2);
            Graphics::DrawFrame();
        }
    }
}

void RehearsePreset(const GraphicSettings& p_preset) {
    const SimplePool::KeptObject sudden(&MakeSuddenThings());
    if (const Camera* camera = Camera::Main()) sudden->SetWorldPosition(camera->ViewportToWorld({0.5f, 0.5f, 1}));
    const Replaced shown(Quality(), GraphicSettingsUtil::QualityFor(p_preset));
    Graphics::DrawFrame();
}

int Rehearse() try {
    StayInBackground();
    Display::OpenUnseen();
    Screen::SetSize({64, 64});
    DrawEachProgram();
    ClearScenes();
    return EXIT_SUCCESS;
} catch (const std::exception& error) {
    std::fprintf(stderr, "The shader programs could not be rehearsed: %s\n", error.what());
    return EXIT_FAILURE;
}

void StartRehearsal() {
    if (!Display::HasWindow() || !Display::IsEmulated() || SettingsStore::GetString(REHEARSED_BUILD) == BuildOfGame())
        return;
    std::string program = std::filesystem::read_symlink("/proc/self/exe"), argument(REHEARSAL);
    char* const words[] = {program.data(), argument.data(), nullptr};
    posix_spawn_file_actions_t handles;
    posix_spawn_file_actions_init(&handles);
    posix_spawn_file_actions_addclosefrom_np(&handles, STDERR_FILENO + 1);  // otherwise it would keep our locks
    pid_t process = 0;
    const int error = posix_spawn(&process, program.c_str(), &handles, nullptr, words, environ);
    posix_spawn_file_actions_destroy(&handles);
    g_isRehearsing = error == 0;
    if (g_isRehearsing) LetRun(AwaitEnd(process));
}

bool IsRehearsing() { return g_isRehearsing; }

}
