/*
 * Reads authored files and turns failures into a ContentError that begins with the path. The typed
 * read goes through the text twice: ParseContent checks its form, then ReadJson fills the value.
 * Their JsonErrors know only the problem, and the file is added here.
 */
#include "core/assets/ContentFile.h"

#include <fstream>
#include <set>

#include "core/assets/ContentJson.h"

namespace Drovix::Assets {

void RaiseIn(const std::filesystem::path& p_file, std::string_view p_problem) {
    // A problem inside a list or a map may begin with the point that would follow a name. Here is no name before it.
    if (p_problem.starts_with('.')) p_problem.remove_prefix(1);
    throw ContentError(p_file.string() + ": " + std::string(p_problem));
}

void RaiseAny(const std::vector<std::string>& p_problems) {
    std::string text;
    for (const std::string& problem : p_problems) text += (text.empty() ? "" : "\n") + problem;
    if (!text.empty()) throw ContentError(text);
}

std::string ReadContentFile(const std::filesystem::path& p_file) {
    std::error_code error;
    const auto size = std::filesystem::file_size(p_file, error);
    if (error) RaiseIn(p_file, error.message());
    // The stream is binary so that the bytes read match the size on disk; translated line ends
    // could make the text shorter and the read fail. An empty file gives an empty text, and a file
    // that can't be opened fails at the read.
    std::string text(size, '\0');
    std::ifstream file(p_file, std::ios::binary);
    if (!file.read(text.data(), static_cast<std::streamsize>(size))) RaiseIn(p_file, "can't be read");
    return text;
}

void ReadContentFile(const std::filesystem::path& p_file, const TypeInfo& p_type, void* p_value) {
    const std::string text = ReadContentFile(p_file);
    try {
        // Called only for its checks; the result is dropped. It runs first, so a member that is
        // there twice is refused before p_value is touched.
        ParseContent(text);
        ReadJson(p_type, p_value, text);
    } catch (const JsonError& error) {
        RaiseIn(p_file, error.what());
    }
}

ContentJson ParseContent(std::string_view p_text) {
    constexpr int MAX_NESTING = 128;
    // One set for each open object, the innermost last. So {"A": {"A": 1}} passes, while {"A": 1,
    // "A": 2} is refused.
    std::vector<std::set<std::string>> names;  // of the objects around the present place
    const auto check = [&](int p_depth, ContentJson::parse_event_t p_event, ContentJson& p_value) {
        using enum ContentJson::parse_event_t;
        if (p_depth > MAX_NESTING) throw JsonError("is nested too deeply");
        if (p_event == object_start) names.emplace_back();
        if (p_event == object_end) names.pop_back();
        if (p_event == key && !names.back().insert(p_value.get<std::string>()).second)
            throw JsonError("has " + p_value.dump() + " twice in one object");
        return true;
    };
    try {
        return ContentJson::parse(p_text, check);
    } catch (const ContentJson::exception& error) {
        const std::string_view text = error.what();
        // Cuts off the library's own prefix in square brackets and keeps the readable part.
        throw JsonError(std::string(text.substr(text.find("] ") + 2)));
    }
}

}
