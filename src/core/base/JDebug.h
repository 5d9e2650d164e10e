// The program's log: each line begins with the type that wrote it, as in "Drovix.GameRunner: text". From any thread.
#pragma once
#include <source_location>
#include <string>
#include <string_view>

namespace Drovix::Engine {
class Object;
}

namespace Drovix::JDebug {

using Caller = std::source_location;

/// An empty text is not logged. The context is the scene object that the line is about.
void Log(std::string_view p_text, const Engine::Object* p_context = nullptr, Caller p_caller = Caller::current());
void LogWarning(std::string_view p_text, const Engine::Object* p_context = nullptr,
                Caller p_caller = Caller::current());
void LogError(std::string_view p_text, const Engine::Object* p_context = nullptr, Caller p_caller = Caller::current());

/// "Drovix.GameRunner" from "void Drovix::GameRunner::Start(int)". Lines from a lambda or a routine get the name of the
/// type around it. A function directly in Drovix or in no named namespace has its file's name instead.
std::string CallingType(std::string_view p_function, std::string_view p_file);

}
