/*
 * Queues pictures and sound as jobs, which one background thread runs in the order they were
 * posted. An empty job ends the loop and completes the file. The thread's return value, an error
 * text or nothing, becomes the future that tells callers how the recording ended.
 */
#include "engine/video/VideoRecorder.h"

namespace Drovix::Engine {

VideoRecorder::VideoRecorder(std::filesystem::path p_file, VideoFormat p_format, uintmax_t p_keptFree)
    : m_error(std::async(std::launch::async, &VideoRecorder::Write, this, std::move(p_file), p_format, p_keptFree)) {}

void VideoRecorder::CommitFrame(Pixels p_picture, double p_seconds) {
    constexpr size_t MOST_WAITING = 128 << 20;
    // A 1920 by 1080 picture has 8,294,400 bytes, so with 17 of them waiting the next is dropped.
    // Sound is never dropped, as its samples carry no times and a gap would shift all that follow.
    if (m_waitingBytes > MOST_WAITING) return;
    const size_t bytes = p_picture.Values.size() * sizeof(Color32);
    Post({bytes, [picture = std::move(p_picture), p_seconds](IVideoWriter& p_writer) {
              p_writer.AddFrame(reinterpret_cast<const uint8_t*>(picture.Values.data()), p_seconds);
          }});
}

void VideoRecorder::CommitSamples(std::vector<float> p_stereo) {
    Post({0, [samples = std::move(p_stereo)](IVideoWriter& p_writer) { p_writer.AddSamples(samples); }});
}

void VideoRecorder::Finish() { Post({}); }

bool VideoRecorder::HasEnded() const { return m_error.wait_for(std::chrono::seconds(0)) == std::future_status::ready; }

void VideoRecorder::Post(Job p_job) {
    const std::lock_guard lock(m_mutex);
    m_waitingBytes += p_job.Bytes;
    m_jobs.push_back(std::move(p_job));
    m_posted.notify_one();
}

std::string VideoRecorder::Write(const std::filesystem::path& p_file, const VideoFormat& p_format,
                                 uintmax_t p_keptFree) {
    try {
        std::filesystem::create_directories(p_file.parent_path());
        const std::unique_ptr<IVideoWriter> writer = VideoModule::Load().Create(p_file.c_str(), p_format);
        for (;;) {
            std::unique_lock lock(m_mutex);
            m_posted.wait(lock, [this] { return !m_jobs.empty(); });
            const Job job = std::move(m_jobs.front());
            m_jobs.pop_front();
            // Encoding runs without the lock, so that posting threads don't wait for it.
            lock.unlock();
            if (!job.Do) break;
            job.Do(*writer);
            // Subtracted only now, so the picture being encoded still counts as waiting.
            m_waitingBytes -= job.Bytes;
            // If the free space can't be read, it is reported as the largest number, and the
            // recording goes on.
            if (std::error_code ignored; space(p_file, ignored).available < p_keptFree) break;
        }
        writer->Finish();
        return "";
    } catch (const std::exception& error) {
        // The unfinished file is removed: no player could open it, and the disk may be full.
        if (std::error_code ignored; is_regular_file(symlink_status(p_file, ignored))) remove(p_file, ignored);
        return error.what();
    }
}

}
