/*
 * Turns what cameras draw into video files. The manager makes one object with a recorder per
 * camera; in each late update the recorder checks whether a frame is due, draws it into its own
 * texture, asks for the pixels, and hands pixels and mixed sound to the writer. Stopping only
 * flushes these and tells the writer to finish: the recorder lives on until the writer has ended,
 * then reports the result, destroys its object and so leaves the manager's list.
 */
#include "presentation/audio/recording/CameraRecording.h"

#include "core/base/Format.h"
#include "core/base/JDebug.h"
#include "core/device/DeviceFile.h"
#include "core/device/KeyStore.h"
#include "engine/Clock.h"
#include "engine/Loop.h"
#include "engine/Object.h"
#include "engine/devices/Desktop.h"
#include "engine/devices/Display.h"
#include "engine/devices/Graphics.h"
#include "engine/render/Camera.h"
#include "engine/render/Lighting.h"
#include "engine/render/Texture.h"
#include "engine/video/VideoRecorder.h"
#include "presentation/rendering/CameraHolders.h"

namespace Drovix::Recording {

using Engine::Camera;
namespace Graphics = Engine::Graphics;

RecordingSettings& RecordingSettings::Instance() {
    static RecordingSettings settings = Load();
    return settings;
}

constexpr const char *DIMENSION_KEY = "Video.Dimension", *FRAME_RATE_KEY = "Video.FrameRate";
constexpr std::pair<const char*, bool RecordingSettings::*> SWITCHES[] = {
    {"Video.Audio", &RecordingSettings::CaptureAudio},
    {"Video.Interface", &RecordingSettings::CaptureUI},
    {"Video.HideLabels", &RecordingSettings::HideLabels}};

RecordingSettings RecordingSettings::Load() {
    RecordingSettings settings;
    settings.CaptureDimension = SettingsStore::GetInt(DIMENSION_KEY, settings.CaptureDimension);
    settings.CaptureFrameRate = Clamp(SettingsStore::GetFloat(FRAME_RATE_KEY, settings.CaptureFrameRate), 1, 60);
    for (const auto& [key, field] : SWITCHES) settings.*field = SettingsStoreExtension::GetBool(key, settings.*field);
    return settings;
}

void RecordingSettings::Save() const {
    SettingsStore::SetInt(DIMENSION_KEY, CaptureDimension);
    SettingsStore::SetFloat(FRAME_RATE_KEY, CaptureFrameRate);
    for (const auto& [key, field] : SWITCHES) SettingsStoreExtension::SetBool(key, this->*field);
}

// Both sides shrink by the same factor, then lose their lowest bit. With a limit of 1280, 1366 by
// 768 becomes 1280 by 719.6, which is cut to 719 and then to 718. The 1 in the maximum prevents a
// division by zero for an empty source, and no side falls below 2.
Vector2Int VideoSize(Vector2 p_source, int32_t p_dimension) {
    const double longer = std::max({p_source.X, p_source.Y, 1.0f}), kept = std::min<double>(longer, p_dimension);
    const auto even = [&](float p_side) { return std::max(static_cast<int32_t>(p_side * kept / longer) & ~1, 2); };
    return {even(p_source.X), even(p_source.Y)};
}

/// With a window, picture and speakers follow real time. Without one there is only the game's time.
static double Now() { return Engine::Display::HasWindow() ? Engine::SecondsSinceStart() : Engine::GameTime(); }

static std::filesystem::path NewFile() {
    static int count = 0;  // the recording thread creates the file later, so a name that looks free may be taken
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    char date[32];
    std::strftime(date, sizeof date, "%Y-%m-%d %H.%M.%S", localtime_r(&now, &local));
    std::filesystem::path file;
    std::error_code ignored;
    // The count starts at 1 in each run of the program, so files of an earlier run are looked for
    // on the disk. If that check fails with an error, exists returns false and the loop ends.
    do file = DeviceFolders::Current->Videos / "Marrow Vale" / Format("%s (%d).mp4", date, ++count);
    while (exists(file, ignored));
    return file;
}

/// Writes one file, from the first picture until the file is shared. It has an object of its own.
class CameraRecorder final : public Engine::Component {
public:
    void StartRecording(Camera& p_camera, bool p_isMainCamera) {
        const RecordingSettings& settings = RecordingSettings::Instance();
        const Vector2Int size =
            VideoSize({p_camera.PixelRect().Width, p_camera.PixelRect().Height}, settings.CaptureDimension);
        // The sound comes before the writer, whose format needs to know whether there is any:
        // without it the sample rate is 0.
        if (p_isMainCamera && settings.CaptureAudio) m_audio.emplace(settings.AudioSettings);
        m_camera = p_camera;
        m_isPlayersCamera = m_camera == Cameras::PlayerCamera::Instance || m_camera == Cameras::RenderCamera::Instance;
        m_capturesUI = p_isMainCamera && settings.CaptureUI;
        m_frameRate = std::max(settings.CaptureFrameRate, 1.0f);
        m_frameBuffer = Engine::Texture::Target(size.X, size.Y);
        m_writer.emplace(
            m_file, Engine::VideoFormat{size.X, size.Y, m_frameRate, m_audio ? settings.AudioSettings.OutputRate : 0,
                                        static_cast<int64_t>(static_cast<float>(size.X * size.Y) * 11.4f)});
        JDebug::Log(Format("Recording started (Camera: %s, Dimensions: (%d, %d), Framerate: %g)",
                           p_camera.Owner().Name().c_str(), size.X, size.Y, m_frameRate));
    }

    // The frame buffer is also the mark of a running recording: StartRecording makes it and
    // StopRecording drops it, while the writer may still be busy.
    bool IsRecording() const { return m_frameBuffer != nullptr; }

    void StopRecording() {
        if (!IsRecording()) return;
        JDebug::Log("Recording stopped");
        // Takes the frames that are still under way and the last stretch of sound, so it must come
        // before the sound is dropped and the writer finishes.
        Commit(0);
        m_audio.reset();
        m_frameBuffer.reset();
        m_writer->Finish();
    }

private:
    struct Frame {
        std::unique_ptr<Graphics::PixelRequest> Pixels;
        double Seconds = 0;
    };

    void OnLateUpdate() override {
        // The writer can end after Finish, or by itself during the recording. End tells the two
        // cases apart by IsRecording.
        if (m_writer->HasEnded()) return End();
        if (!IsRecording()) return;
        if (!m_start) m_start = Now();
        // The number of the frame that belongs to this moment. At 30 frames a second, 0.1 seconds
        // give 3; if the next update comes at 0.2 seconds, frame 6 follows, and 4 and 5 are left
        // out instead of delaying the rest.
        const int64_t due = std::llround((Now() - *m_start) * m_frameRate);
        Camera* const camera = Source();
        if (due > m_lastFrame && (camera || m_capturesUI)) {
            m_lastFrame = due;
            Draw(camera);
            m_frames.push_back(
                {std::make_unique<Graphics::PixelRequest>(*m_frameBuffer), static_cast<double>(due) / m_frameRate});
        }
        constexpr size_t MOST_IN_FLIGHT = 3;
        Commit(MOST_IN_FLIGHT);
    }

    /// Null while there is none. During an emote or a cinematic, the player's eyes don't see what the player sees. On
    /// another server, or after a lost connection, the player has new eyes.
    Camera* Source() const {
        if (!m_isPlayersCamera) return m_camera.Get();
        const auto& shown = Cameras::RenderCamera::Instance;
        return shown ? shown.Get() : Cameras::PlayerCamera::Instance.Get();
    }

    void Draw(Camera* p_camera) {
        if (m_capturesUI) return Graphics::DrawFrameInto(*m_frameBuffer);
        // The camera is only borrowed: its own target and viewport must be back before it draws
        // for anything else.
        const Engine::CameraSettings before = p_camera->Get();
        p_camera->Change([&](Engine::CameraSettings& p_settings) {
            p_settings.Target = m_frameBuffer;
            p_settings.Viewport = {0, 0, 1, 1};
        });
        Graphics::Render(*p_camera);
        p_camera->Set(before);
    }

    // Frames leave in the order in which they were drawn, so an unfinished one holds back those
    // behind it. Above p_mostLeft, the oldest is taken even if it isn't done: with 4 waiting and 3
    // allowed, one goes in any case, and the next only if it is ready.
    void Commit(size_t p_mostLeft) {
        for (; !m_frames.empty() && (m_frames.size() > p_mostLeft || m_frames.front().Pixels->IsDone());
             m_frames.pop_front())
            m_writer->CommitFrame(m_frames.front().Pixels->Take(), m_frames.front().Seconds);
        if (m_audio && m_start) m_writer->CommitSamples(m_audio->MixUntil(Now() - *m_start));
    }

    void End() {
        const auto tell = [&](const char* p_term) {
            CameraRecordingManager::Instance().OnNews.Invoke(p_term, m_file.parent_path().string());
        };
        if (!m_writer->Error().empty()) {
            JDebug::LogError("Cannot save " + m_file.string() + ": " + m_writer->Error());
            tell("Settings.VideoFailed");
        } else {
            JDebug::Log("Video saved at " + m_file.string());
            tell(IsRecording() ? "Settings.VideoDiskFull" : "Settings.VideoSaved");
            // When the recording has ended by itself, the player may be fighting, and must not lose the keys to another
            // window.
            if (!IsRecording()) Engine::Desktop::Share({.Files = {m_file}});
        }
        Owner().Destroy();
    }

    void OnDestroy() override {
        StopRecording();
        m_writer.reset();
        CameraRecordingManager::Instance().OnEnded(*this);
    }

    const std::filesystem::path m_file = NewFile();
    Engine::Ref<Camera> m_camera;
    bool m_isPlayersCamera = false, m_capturesUI = false;
    float m_frameRate = 30;
    std::optional<double> m_start;
    int64_t m_lastFrame = -1;
    std::shared_ptr<Engine::Texture> m_frameBuffer;
    std::deque<Frame> m_frames;
    std::optional<AudioInput> m_audio;
    std::optional<Engine::VideoRecorder> m_writer;
};

CameraRecordingManager& CameraRecordingManager::Instance() {
    static auto& manager = *new CameraRecordingManager;
    return manager;
}

void CameraRecordingManager::StartMultipleCameraRecording(const std::vector<Camera*>& p_cameras) {
    if (IsRecording()) return;
    for (Camera* const& camera : p_cameras) {
        if (!camera) {
            JDebug::LogError("Cannot record because no camera is here.");
            continue;
        }
        // Remembers the scale only once. A second camera, or a recording begun while the last one
        // is saved, would otherwise store the 1 set here as the scale to restore.
        if (!camera->Get().Target && !m_renderScale) m_renderScale = std::exchange(Engine::Quality().RenderScale, 1);
        Engine::Object& object = Engine::Object::Create("[Camera Recorder]");
        object.KeepAcrossScenes();
        m_recorders.push_back(&object.Add<CameraRecorder>());
        // Compares places in the list, not cameras, so a camera listed twice gets the sound and
        // the interface only in its first file.
        m_recorders.back()->StartRecording(*camera, &camera == &p_cameras.front());
    }
    OnStateChanged.Invoke();
}

void CameraRecordingManager::StopRecording() {
    if (!IsRecording()) return;
    for (CameraRecorder* recorder : m_recorders) recorder->StopRecording();
    OnStateChanged.Invoke();
}

bool CameraRecordingManager::IsRecording() const {
    return std::ranges::any_of(m_recorders, &CameraRecorder::IsRecording);
}
bool CameraRecordingManager::IsSaving() const { return !m_recorders.empty() && !IsRecording(); }

void CameraRecordingManager::OnEnded(const CameraRecorder& p_recorder) {
    std::erase(m_recorders, &p_recorder);
    // The scale comes back only when the last recorder is gone, including those still saving.
    // Emptying m_renderScale lets the next recording remember the scale anew.
    if (m_recorders.empty() && m_renderScale)
        Engine::Quality().RenderScale = *std::exchange(m_renderScale, std::nullopt);
    OnStateChanged.Invoke();
}

}
