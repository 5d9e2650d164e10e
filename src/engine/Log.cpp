/*
 * Formats log lines and prints them, or hands them to the one LogCapture that is alive. WriteLog
 * builds the line first, then takes the mutex, which guards the capture pointer, the captured
 * lines and the output. Captured lines stay unformatted: time, level and indentation are added
 * only for printing.
 */
#include "engine/Log.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <mutex>
#include <stdexcept>

#include "engine/Object.h"

namespace Drovix::Engine {

static constinit std::mutex g_mutex;
static constinit LogCapture* g_capture = nullptr;  // guarded by g_mutex

static std::string Format(const LogLine& p_line) {
    // The system clock counts from a midnight in UTC, so the remainder after whole days is the
    // time of day.
    const auto sinceMidnight = std::chrono::system_clock::now().time_since_epoch() % std::chrono::days(1);
    const std::chrono::hh_mm_ss time(std::chrono::floor<std::chrono::milliseconds>(sinceMidnight));
    char prefix[32];
    std::snprintf(prefix, sizeof prefix, "%02d:%02d:%02d.%03d ", static_cast<int>(time.hours().count()),
                  static_cast<int>(time.minutes().count()), static_cast<int>(time.seconds().count()),
                  static_cast<int>(time.subseconds().count()));

    static constexpr std::string_view LEVELS[] = {"", "WARNING ", "ERROR "};
    std::string result(prefix);
    result += LEVELS[static_cast<size_t>(p_line.Level)];
    // Later lines of a text are indented, so that they don't look like the start of a new log line. Parts of the text
    // may come from anybody: other signs than these could move the cursor of a terminal, and overwrite lines.
    for (const char c : p_line.Text) {
        const auto byte = static_cast<unsigned char>(c);
        // For U+0085, the bytes C2 85, the C2 is already in the result when 85 arrives. It is
        // taken back, and one question mark stands for both. C2 A9 passes unchanged. The prefix
        // ends with a space, so back() always has a character to read.
        const bool isSecondOfControl = result.back() == '\xc2' && byte >= 0x80 && byte < 0xa0;  // U+0080 to U+009F
        if (isSecondOfControl) result.pop_back();
        if (c == '\n')
            result += "\n    ";
        else
            result += isSecondOfControl || (byte < ' ' && c != '\t') || byte == 127 ? '?' : c;
    }
    if (!p_line.ObjectName.empty()) result += " [" + p_line.ObjectName + "]";
    return result += '\n';
}

void WriteLog(ELogLevel p_level, std::string_view p_text, const Object* p_context) {
    LogLine line{p_level, std::string(p_text), p_context ? p_context->Name() : std::string()};
    const std::lock_guard lock(g_mutex);
    if (g_capture) {
        g_capture->m_lines.push_back(std::move(line));
        return;
    }
    const std::string formatted = Format(line);
    // Still under the lock, so that lines of several threads don't mix. The flush keeps a line
    // from being lost in the buffer if the program aborts later.
    std::fwrite(formatted.data(), 1, formatted.size(), stdout);
    std::fflush(stdout);
}

// Rethrows the exception to reach its text, so p_exception must not be null.
std::string TextOf(const std::exception_ptr& p_exception) {
    try {
        std::rethrow_exception(p_exception);
    } catch (const std::exception& exception) {
        return exception.what();
    } catch (...) {
        return "an exception without a text";
    }
}

LogCapture::LogCapture() {
    const std::lock_guard lock(g_mutex);
    // The earlier capture stays in place: no destructor runs for an object whose constructor has
    // thrown.
    if (g_capture) throw std::logic_error("LogCapture: another one is still alive");
    g_capture = this;
}

LogCapture::~LogCapture() {
    const std::lock_guard lock(g_mutex);
    g_capture = nullptr;
}

std::vector<LogLine> LogCapture::Lines() const {
    // The copy is made under the lock, because other threads may be adding lines.
    const std::lock_guard lock(g_mutex);
    return m_lines;
}

bool LogCapture::Contains(std::string_view p_part) const {
    const std::lock_guard lock(g_mutex);
    return std::ranges::any_of(m_lines,
                               [&](const LogLine& p_line) { return p_line.Text.find(p_part) != std::string::npos; });
}

}
