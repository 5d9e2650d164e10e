// Records the picture of a camera, with the sound, as an MP4 file in the user's videos folder. Main thread only.
#pragma once
#include <string>
#include <vector>

#include "data/body/Cameras.h"
#include "engine/JAction.h"
#include "engine/Ref.h"
#include "presentation/audio/recording/AudioInput.h"

namespace Drovix::Engine {
class Camera;
}

namespace Drovix::Recording {

/// Changes are used from the next recording on.
struct RecordingSettings {
    static RecordingSettings& Instance();
    /// The device keeps what the player can choose.
    static RecordingSettings Load();
    void Save() const;

    int32_t CaptureDimension = 1280;  ///< pixels along the longer side, at most
    float CaptureFrameRate = 30;
    bool CaptureAudio = true, CaptureUI = false, HideLabels = false;
    AudioInputSettings AudioSettings;
};

/// The size of the video. Both sides are even numbers, and never larger than the source.
Vector2Int VideoSize(Vector2 p_source, int32_t p_dimension);

class CameraRecorder;

class CameraRecordingManager {
public:
    static CameraRecordingManager& Instance();

    /// Does nothing during a recording. The last recording may still be saved meanwhile.
    void StartRecording(Engine::Camera* p_camera) { StartMultipleCameraRecording({p_camera}); }
    /// Makes a file for each camera. The first file has the sound and the interface.
    void StartMultipleCameraRecording(const std::vector<Engine::Camera*>& p_cameras);
    /// Returns at once. The files are finished and shared in the background.
    void StopRecording();

    bool IsRecording() const;
    bool IsSaving() const;  ///< true while files are written, and no new recording has begun
    JAction<> OnStateChanged;
    /// Called with the term of a message for the player, and the folder of the video.
    JAction<std::string, std::string> OnNews;

private:
    friend class CameraRecorder;
    void OnEnded(const CameraRecorder& p_recorder);

    std::vector<CameraRecorder*> m_recorders;  // each stays until its file is written
    std::optional<float> m_renderScale;        // the scale to restore after the last recording
};

inline bool AreLabelsHidden() {
    return RecordingSettings::Instance().HideLabels && CameraRecordingManager::Instance().IsRecording();
}

}
