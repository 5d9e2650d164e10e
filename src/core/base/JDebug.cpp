/*
 * Turns a text and the place of the call into a log line that begins with the calling type. Log,
 * LogWarning and LogError go through Write, which asks CountLine whether the line may appear and
 * what to add to it, then hands it to the engine's log. CallingType gets the prefix by cutting the
 * function's signature into scopes and filling in template arguments. LogAlways and
 * TellLeftOutLines write to the engine's log directly, without asking CountLine.
 */
#include "core/base/JDebug.h"

#include <algorithm>
#include <cctype>
#include <filesystem>
#include <span>
#include <vector>

#include "core/base/RepeatedLines.h"
#include "engine/Log.h"

namespace Drovix::JDebug {

namespace {

bool IsNamePart(char p_character) {
    // The cast is needed because isalnum is undefined for negative values, which a plain char can
    // have.
    return std::isalnum(static_cast<unsigned char>(p_character)) || p_character == '_';
}

/// {"Drovix", "TimerSystem<T>"} from "void Drovix::TimerSystem<T>::Update(int) [with T = Drovix::GameEntity]". The
/// first parameter list ends the search: what a lambda or a routine adds to the name comes after it.
std::vector<std::string_view> ScopesOf(std::string_view p_function) {
    std::vector<std::string_view> scopes;
    size_t begin = 0;
    int depth = 0;
    for (size_t i = 0; i < p_function.size(); ++i) {
        if (p_function[i] == '<') ++depth;
        if (p_function[i] == '>') --depth;
        // Blanks, colons and parentheses inside angle brackets belong to an argument, so "Map<int,
        // A::B>" stays one scope.
        if (depth > 0) continue;
        if (p_function[i] == '(') break;
        if (p_function[i] == ' ') {  // what came before was the return type
            scopes.clear();
            begin = i + 1;
        }
        if (p_function.substr(i).starts_with("::")) {
            scopes.push_back(p_function.substr(begin, i - begin));
            begin = i + 2;
            if (p_function.substr(begin).starts_with("operator")) break;  // "operator<" opens no bracket
        }
    }
    return scopes;
}

/// "GameEntity" from "T" where the arguments are "[with U = int; T = Drovix::GameEntity]"; the name itself when it is
/// not among them.
std::string_view TemplateArgument(std::string_view p_name, std::string_view p_arguments) {
    // The blank in front keeps "T" from matching the end of a longer name such as "KeyT".
    const std::string start = " " + std::string(p_name) + " = ";
    const size_t found = p_arguments.find(start);
    if (found == std::string_view::npos) return p_name;
    const std::string_view value = p_arguments.substr(found + start.size());
    return value.substr(0, value.find_first_of(";]"));
}

/// "TimerSystem<GameEntity>" from "TimerSystem<T>": arguments filled in, without their namespaces and without blanks.
std::string PrettyName(std::string_view p_type, std::string_view p_arguments) {
    std::string result;
    for (size_t i = 0; i < p_type.size();) {
        const size_t end = std::find_if_not(p_type.begin() + i, p_type.end(), IsNamePart) - p_type.begin();
        const std::string_view name = p_type.substr(i, end - i);
        if (name.empty()) {
            // A blank stays only after a name: "unsigned int" keeps its blank, but "Pair<A, B>"
            // becomes "Pair<A,B>".
            const bool separatesNames = p_type[i] != ' ' || (i > 0 && IsNamePart(p_type[i - 1]));
            if (separatesNames) result += p_type[i];
            ++i;
        } else if (p_type.substr(end).starts_with("::")) {
            // A name before "::" is dropped, so "Drovix::GameEntity" gives "GameEntity".
            i = end + 2;
        } else {
            const std::string_view argument = TemplateArgument(name, p_arguments);
            // The argument is shortened with an empty list, so its own names aren't replaced again
            // and the recursion stops after one level.
            result += argument == name ? std::string(name) : PrettyName(argument, {});
            i = end;
        }
    }
    return result;
}

bool ContainsGlobal(std::string p_namespace) {
    std::ranges::transform(p_namespace, p_namespace.begin(),
                           [](unsigned char p_letter) { return std::tolower(p_letter); });
    return p_namespace.find("global") != std::string::npos;
}

std::string LineOf(const Caller& p_caller, std::string_view p_text) {
    return CallingType(p_caller.function_name(), p_caller.file_name()).append(": ").append(p_text);
}

void Write(Engine::ELogLevel p_level, std::string_view p_text, const Engine::Object* p_context,
           const Caller& p_caller) {
    if (p_text.empty()) return;
    // Counting comes before the prefix is built, so a line that is left out costs little.
    const std::optional<std::string> repetitions = CountLine(p_caller, p_level, p_text);
    if (!repetitions) return;
    Engine::WriteLog(p_level, LineOf(p_caller, std::string(p_text) + *repetitions), p_context);
}

}

void LogAlways(std::string_view p_text, Caller p_caller) {
    Engine::WriteLog(Engine::ELogLevel::Information, LineOf(p_caller, p_text));
}

void TellLeftOutLines(bool p_isEnd) {
    // TakeLeftOutLines has already applied the limit to these lines; Write would count them a
    // second time.
    for (const LeftOutLine& line : TakeLeftOutLines(p_isEnd))
        Engine::WriteLog(line.Level, LineOf(line.Place, line.Text));
}

std::string CallingType(std::string_view p_function, std::string_view p_file) {
    constexpr std::string_view ANONYMOUS = "{anonymous}";
    // Without template arguments find returns npos, and substr would throw; the minimum makes it
    // an empty text.
    const std::string_view arguments = p_function.substr(std::min(p_function.find("[with "), p_function.size()));
    std::vector<std::string_view> scopes = ScopesOf(p_function);
    const std::string file = std::filesystem::path(p_file).stem();
    const bool isInType = !scopes.empty() && scopes.back() != ANONYMOUS && scopes.back() != "Drovix";
    // The scopes are views, so the file's name must live until the return. "void Drovix::Start()"
    // in GameRunner.cpp gives "Drovix.GameRunner".
    if (!isInType) scopes.push_back(file);

    std::string space;
    for (const std::string_view scope : std::span(scopes).first(scopes.size() - 1))
        if (scope != ANONYMOUS) space.append(scope).append(".");
    // A single scope with "global" in it, in upper or lower case, drops the whole prefix and
    // leaves the type's name.
    if (ContainsGlobal(space)) space.clear();
    return space + PrettyName(scopes.back(), arguments);
}

void Log(std::string_view p_text, const Engine::Object* p_context, Caller p_caller) {
    Write(Engine::ELogLevel::Information, p_text, p_context, p_caller);
}

void LogWarning(std::string_view p_text, const Engine::Object* p_context, Caller p_caller) {
    Write(Engine::ELogLevel::Warning, p_text, p_context, p_caller);
}

void LogError(std::string_view p_text, const Engine::Object* p_context, Caller p_caller) {
    Write(Engine::ELogLevel::Error, p_text, p_context, p_caller);
}

}
