// What the forms of entities as JSON have in common. For the sources of this folder.
#pragma once
#include <nlohmann/json.hpp>
#include <string>
#include <string_view>

#include "core/types/Json.h"
#include "core/types/TypeTable.h"

namespace Drovix::Serialization::Json {

/// Members in the order of the text.
using Document = nlohmann::ordered_json;

/// Throws a JsonError, also for a text that nests too deeply.
Document Parse(std::string_view p_text);
/// The list of a text that is {"Entities":[...]}.
Document ParseEntities(std::string_view p_text);

/// Appends a member to an open object: the short name of the type, and the component. An id is a bare number, a
/// position a vector, a rotation its angles in degrees, a template its key; every other one is the object of its
/// fields.
void WriteComponent(const TypeRecord& p_type, const AnyComponent& p_component, std::string& p_to, JsonStyle p_style);

/// Whether the type is one of those four.
bool HasShortForm(const TypeRecord& p_type);
/// Members that the type doesn't have are skipped. Throws a JsonError.
AnyComponent ReadComponent(const TypeRecord& p_type, const Document& p_value);

}
