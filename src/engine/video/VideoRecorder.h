// Writes a video on a thread of its own. No call waits for it, but the destructor.
#pragma once
#include <condition_variable>
#include <deque>
#include <filesystem>
#include <functional>
#include <future>
#include <mutex>

#include "engine/render/Pixels.h"
#include "engine/video/VideoModule.h"

namespace Drovix::Engine {

class VideoRecorder {
public:
    /// Makes the file's folder. The recording ends by itself before its disk has fewer free bytes: without its last
    /// part, no player could open the file.
    VideoRecorder(std::filesystem::path p_file, VideoFormat p_format, uintmax_t p_keptFree = 64 << 20);
    ~VideoRecorder() { Finish(); }

    /// Of the format's size. Left out while the encoder is far behind. Any thread, as the next two.
    void CommitFrame(Pixels p_picture, double p_seconds);
    void CommitSamples(std::vector<float> p_stereo);
    void Finish();

    /// After Finish, or at once when the file cannot be written or the disk is nearly full.
    bool HasEnded() const;
    /// Waits for the end. Empty when the file is complete; else why there is none.
    const std::string& Error() const { return m_error.get(); }

private:
    struct Job {
        size_t Bytes = 0;
        std::function<void(IVideoWriter&)> Do;  // none: the end
    };
    void Post(Job p_job);
    std::string Write(const std::filesystem::path& p_file, const VideoFormat& p_format, uintmax_t p_keptFree);

    std::mutex m_mutex;
    std::condition_variable m_posted;
    std::deque<Job> m_jobs;
    std::atomic<size_t> m_waitingBytes = 0;
    const std::shared_future<std::string> m_error;  // the last member: its end waits for the thread
};

}
