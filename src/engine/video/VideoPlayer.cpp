/*
 * Plays a video against the game clock while a background thread decodes ahead of it. The thread
 * fills a short queue and sleeps when that is full; an update takes out the pictures that are due
 * and passes them to the texture. An entry without an image travels through the same queue to mark
 * the end or an error, so the update needs no other signal to stop.
 */
#include "engine/video/VideoPlayer.h"

#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

#include "engine/Log.h"
#include "engine/Loop.h"
#include "engine/video/VideoModule.h"

namespace Drovix::Engine {

class VideoPlayer::Reading {
public:
    struct Picture {
        std::shared_ptr<Pixels> Image;  ///< null at the end
        double Due = 0;
        double VideoLength = 0;
    };

    explicit Reading(std::filesystem::path p_file)
        : m_thread([this, file = std::move(p_file)](const std::stop_token& p_stop) { Run(file, p_stop); }) {}

    /// The next picture, if it has been read and is due at that time.
    std::optional<Picture> Take(double p_seconds) {
        const std::lock_guard lock(m_mutex);
        if (m_pictures.empty() || m_pictures.front().Due > p_seconds) return std::nullopt;
        Picture first = std::move(m_pictures.front());
        m_pictures.pop_front();
        m_hasRoom.notify_one();
        return first;
    }

private:
    void Run(const std::filesystem::path& p_file, const std::stop_token& p_stop) {
        try {
            const auto reader = VideoModule::Load().Open(p_file.c_str());
            for (double due = 0; !p_stop.stop_requested();) {
                auto image = std::make_shared<Pixels>(reader->Width, reader->Height);
                if (!reader->Next(&image->Values[0].R, due)) break;
                Put({std::move(image), due, reader->Length}, p_stop);
            }
            // Due at the video's length, so the last picture stays up until then before playing
            // stops.
            Put({nullptr, reader->Length}, p_stop);
        } catch (const std::exception& error) {
            WriteLog(ELogLevel::Error, p_file.string() + ": " + error.what());
            // Due at 0, so the update ends the video as soon as it reaches this entry.
            Put({}, p_stop);
        }
    }

    void Put(Picture p_picture, const std::stop_token& p_stop) {
        constexpr size_t AHEAD = 6;
        std::unique_lock lock(m_mutex);
        // A stop request also ends this wait; otherwise destroying the object while the queue is
        // full would hang in the join.
        m_hasRoom.wait(lock, p_stop, [this] { return m_pictures.size() < AHEAD; });
        m_pictures.push_back(std::move(p_picture));
    }

    std::mutex m_mutex;
    std::condition_variable_any m_hasRoom;
    std::deque<Picture> m_pictures;  // guarded
    // Declared last: the thread starts after the members it uses exist, and is stopped and joined
    // before they go.
    std::jthread m_thread;
};

VideoPlayer::VideoPlayer() = default;
VideoPlayer::~VideoPlayer() = default;

void VideoPlayer::Play(std::filesystem::path p_file) {
    m_size = {};
    m_length = 0;
    m_reading = std::make_unique<Reading>(std::move(p_file));
}

void VideoPlayer::Stop() { m_reading.reset(); }

void VideoPlayer::OnUpdate() {
    while (m_reading) {
        const bool isFirst = m_size.X == 0;
        // The first picture is taken whenever it is ready, so the time spent opening the file
        // doesn't count as playing time.
        const auto picture = m_reading->Take(isFirst ? std::numeric_limits<double>::max() : GameTime() - m_start);
        if (!picture) return;
        if (!picture->Image) return Stop();
        // With game time 12.0 and a first picture due at 0.5, the start is 11.5, and a picture due
        // at 0.75 shows at 12.25.
        if (isFirst) m_start = GameTime() - picture->Due;
        m_size = {picture->Image->Width, picture->Image->Height};
        m_length = picture->VideoLength;
        m_output->SetPixels(picture->Image);
    }
}

}
