#pragma once
#include <filesystem>
#include <memory>

#include "engine/Component.h"
#include "engine/render/Texture.h"

namespace Drovix::Engine {

/// Shows the pictures of a video file in a texture, without its sound. A thread reads ahead; no frame waits for it.
class VideoPlayer final : public Component {
public:
    VideoPlayer();
    ~VideoPlayer() override;

    /// Plays a file from its start. When the file can't be played, the log gets an error and the video ends at once.
    void Play(std::filesystem::path p_file);
    void Stop();
    bool IsPlaying() const { return m_reading != nullptr; }

    /// Transparent before the first picture. The last picture stays.
    const std::shared_ptr<Texture>& Output() const { return m_output; }
    // Size and length are zero before the first picture.
    Vector2Int Size() const { return m_size; }
    double Length() const { return m_length; }

private:
    class Reading;
    void OnUpdate() override;
    void OnDisable() override { Stop(); }

    const std::shared_ptr<Texture> m_output = std::make_shared<Texture>(Pixels(1, 1), Sampling{.HasMipmaps = false});
    std::unique_ptr<Reading> m_reading;
    Vector2Int m_size;
    double m_length = 0;
    double m_start = 0;  // the game time of the first picture
};

}
