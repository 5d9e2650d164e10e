// Writes a video on a thread of its own. Only Error and the destructor wait for it.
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
    /// Makes the file's folder. The recording ends by itself when the disk has fewer than p_keptFree free bytes: there
    /// must be room for the last part of the file, without which no player could open it.
    VideoRecorder(std::filesystem::path p_file, VideoFormat p_format, uintmax_t p_keptFree = 64 << 20);
    ~VideoRecorder() { Finish(); }

    /// The picture must have the size of the format. It is left out while the encoder is far behind. This function and
    /// the next two may be called on any thread.
    void CommitFrame(Pixels p_picture, double p_seconds);
    void CommitSamples(std::vector<float> p_stereo);
    void Finish();

    /// Becomes true after Finish, or when the file can't be written or the disk is nearly full.
    bool HasEnded() const;
    /// Waits for the end. Empty when the file is complete; otherwise says why there is no file.
    const std::string& Error() const { return m_error.get(); }

private:
    struct Job {
        size_t Bytes = 0;
        std::function<void(IVideoWriter&)> Do;  // empty: the end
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
