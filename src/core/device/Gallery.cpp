/*
 * Saves pictures as PNG files on background threads. Save starts one task per picture and keeps
 * its future in a list that only the main thread touches; the tasks report back through one atomic
 * flag. The future of such a task waits in its destructor, so clearing the list, or destroying it
 * at the end of the program, waits for the files.
 */
#include "core/device/Gallery.h"

#include <atomic>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <future>
#include <vector>

#include "core/base/JDebug.h"
#include "core/device/DeviceFile.h"

namespace Drovix::Gallery {

static std::vector<std::future<void>>& Savings() {
    static std::vector<std::future<void>> savings;
    return savings;
}

static std::atomic<bool> s_hasFailed;

static void Write(const Engine::Pixels& p_picture, const std::filesystem::path& p_album, const std::string& p_name) {
    const std::vector<uint8_t> bytes = Engine::EncodePng(p_picture);
    // Not looked at: if the folder is missing, fopen fails and reports it.
    std::error_code toldBelow;
    std::filesystem::create_directories(p_album, toldBelow);
    for (int taken = 0;; ++taken) {
        const auto name = p_album / (p_name + (taken > 0 ? "-" + std::to_string(taken) : "") + ".png");
        // The "x" makes fopen fail when the file exists, so two tasks with the same name can't
        // overwrite each other: the second goes on to "-1".
        FILE* file = std::fopen(name.c_str(), "wbx");
        if (!file && errno == EEXIST) continue;
        const bool isMade = file != nullptr;
        const bool isWritten = file && std::fwrite(bytes.data(), 1, bytes.size(), file) == bytes.size();
        // Closing writes the buffered rest, so a full disk may show only here. isWritten is tested
        // last, so that the file is closed in any case.
        if (!file || std::fclose(file) != 0 || !isWritten) {
            JDebug::LogError("Cannot save " + name.string() + ": " + std::strerror(errno));
            s_hasFailed = true;
            // Delete the part that was written: the disk may be full, and no program could open such a picture.
            if (isMade) std::remove(name.c_str());
        }
        return;
    }
}

void Save(Engine::Pixels p_picture, const std::string& p_album, const std::string& p_name) {
    // Drops finished tasks only, so this doesn't wait and the list stays short.
    std::erase_if(Savings(), [](const std::future<void>& p_saving) {
        return p_saving.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
    });
    Savings().push_back(std::async(std::launch::async, Write, std::move(p_picture),
                                   DeviceFolders::Current->Pictures / p_album, p_name));
}

bool TakeFailure() { return s_hasFailed.exchange(false); }

void Wait() { Savings().clear(); }

}
