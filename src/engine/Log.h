// engine/: the layer below the game: scene objects, routines, physics, animation, pictures, sound, input and the
// interface. Includes nothing of the game.
#pragma once
#include <cstdint>
#include <exception>
#include <string>
#include <string_view>
#include <vector>

namespace Drovix::Engine {

class Object;

enum class ELogLevel : uint8_t { Information, Warning, Error };

struct LogLine {
    ELogLevel Level;
    std::string Text;
    std::string ObjectName = {};  ///< the name of the context object; empty without one
};

/// One line of the program's log, on standard output, with the time of day in UTC. Any thread may write, and lines
/// never mix. A line with a context may come only from the main thread.
void WriteLog(ELogLevel p_level, std::string_view p_text, const Object* p_context = nullptr);

/// The text of an exception, for a log line.
std::string TextOf(const std::exception_ptr& p_exception);

/// While it lives, lines are kept here instead of being printed. For tests; one at a time.
class LogCapture {
public:
    LogCapture();
    ~LogCapture();
    LogCapture(const LogCapture&) = delete;
    LogCapture& operator=(const LogCapture&) = delete;

    std::vector<LogLine> Lines() const;
    bool Contains(std::string_view p_part) const;

private:
    friend void WriteLog(ELogLevel p_level, std::string_view p_text, const Object* p_context);
    std::vector<LogLine> m_lines;
};

}
