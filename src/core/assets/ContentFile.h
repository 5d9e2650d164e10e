// Reading of authored files. Any thread.
#pragma once
#include <filesystem>
#include <string>
#include <vector>

#include "core/assets/ContentError.h"
#include "core/types/Json.h"

namespace Drovix::Assets {

std::string ReadContentFile(const std::filesystem::path& p_file);

/// From JSON. What the file leaves out stays as it is in p_value.
void ReadContentFile(const std::filesystem::path& p_file, const TypeInfo& p_type, void* p_value);

template <class T>
T ReadContentFile(const std::filesystem::path& p_file) {
    T value{};
    ReadContentFile(p_file, InfoOf<T>(), &value);
    return value;
}

/// "content/Crate.json: Lifetime.Duration: is a JSON string, must be an object".
[[noreturn]] void RaiseIn(const std::filesystem::path& p_file, std::string_view p_problem);
/// One error with a line for each, unless there is none.
void RaiseAny(const std::vector<std::string>& p_problems);

}
