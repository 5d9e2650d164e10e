// Reading of authored files. Any thread.
#pragma once
#include <filesystem>
#include <string>
#include <vector>

#include "core/assets/ContentError.h"
#include "core/types/Json.h"

namespace Drovix::Assets {

std::string ReadContentFile(const std::filesystem::path& p_file);

/// Reads JSON. Members that the file leaves out stay as they are in p_value.
void ReadContentFile(const std::filesystem::path& p_file, const TypeInfo& p_type, void* p_value);

template <class T>
T ReadContentFile(const std::filesystem::path& p_file) {
    T value{};
    ReadContentFile(p_file, InfoOf<T>(), &value);
    return value;
}

/// Throws a ContentError such as "content/Crate.json: Lifetime.Duration: is a JSON string, must be an object".
[[noreturn]] void RaiseIn(const std::filesystem::path& p_file, std::string_view p_problem);
/// Throws one ContentError with a line for each problem, unless there is none.
void RaiseAny(const std::vector<std::string>& p_problems);

}
