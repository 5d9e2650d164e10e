// Any described value as JSON: an object with a member for each field, named as the field. An absent value is null, an
// enumeration its name, an asset its key, a vector {"x":1,"y":2}. Handles and callbacks are left out. Readers also
// accept the layers of a mask by their names, a vector as [1,2] and a colour as "#3d9bff".
#pragma once
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "core/types/TypeInfo.h"

namespace Drovix {

/// The message is, for example, "Zone.Points[2].x: is a string, must be a number".
struct JsonError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

/// Says what a reader does with a member that the type doesn't have.
enum class EUnknownMember : uint8_t { Refuse, Skip };

struct JsonStyle {
    /// The form of dumps of whole contexts: absent values are left out, an enumeration is its number, a colour has r,
    /// g, b and a, and the members of vectors and colours have three decimals at most.
    bool IsLegacy = false;
    /// JSON can't hold infinity or not-a-number. With this counter they are written as 0 and counted; without it they
    /// are an error.
    int* ZeroedNumbers = nullptr;
};

/// Appends the value, without any white space.
void WriteJson(const TypeInfo& p_type, const void* p_value, std::string& p_to, JsonStyle p_style = {});
/// Members that the text lacks stay as they are. With a list p_misfits, a part that doesn't fit is no error: the list
/// gets the message, a field keeps its value, and an element is left out.
void ReadJson(const TypeInfo& p_type, void* p_value, std::string_view p_text,
              EUnknownMember p_unknown = EUnknownMember::Refuse, std::vector<std::string>* p_misfits = nullptr);

template <class T>
std::string ToJson(const T& p_value) {
    std::string text;
    WriteJson(InfoOf<T>(), &p_value, text);
    return text;
}
template <class T>
T FromJson(std::string_view p_text, EUnknownMember p_unknown = EUnknownMember::Refuse) {
    T value{};
    ReadJson(InfoOf<T>(), &value, p_text, p_unknown);
    return value;
}

}
