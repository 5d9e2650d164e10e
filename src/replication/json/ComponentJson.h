// The parts that all JSON forms of entities share. For the sources of this folder.
#pragma once
#include <nlohmann/json.hpp>
#include <string>
#include <string_view>

#include "core/types/Json.h"
#include "core/types/TypeTable.h"

namespace Drovix::Serialization::Json {

/// Keeps the members in the order of the text.
using Document = nlohmann::ordered_json;

/// Throws a JsonError, also for a text that nests too deeply.
Document Parse(std::string_view p_text);
/// Reads the list from a text of the form {"Entities":[...]}.
Document ParseEntities(std::string_view p_text);

/// Appends a member to an open object: the short name of the type, and the component. An id is a plain number, a
/// position a vector, a rotation its angles in degrees, a template its key. All others are objects with their fields.
void WriteComponent(const TypeRecord& p_type, const AnyComponent& p_component, std::string& p_to, JsonStyle p_style);

/// True when the type is one of these four.
bool HasShortForm(const TypeRecord& p_type);
/// Members that the type doesn't have are skipped. Throws a JsonError, or adds to the list p_misfits what ReadJson
/// (core/types/Json.h) adds there.
AnyComponent ReadComponent(const TypeRecord& p_type, const Document& p_value,
                           std::vector<std::string>* p_misfits = nullptr);

}
