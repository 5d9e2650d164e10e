// The templates in a backup: {"Entities":[...],"Templates":{"Rifle":{"WeaponMagazineCapacity":{"Value":12}}}}
// Programs that don't know them read only the entities.
#pragma once
#include <map>
#include <string>
#include <string_view>

#include "core/types/TypeRecord.h"
#include "ecs/Component.h"

namespace Drovix::Serialization::Json {

/// The components that templates give to entities of the game. By the template's key and the component's number.
using TemplateValues = std::map<std::string, std::map<ComponentNumber, AnyComponent>>;

/// Adds the templates to a backup that has none. Any thread.
std::string WithTemplates(std::string p_backup, const TemplateValues& p_templates);
/// Values that don't fit this version of the program are left out. Throws a JsonError when the text is no JSON.
TemplateValues ReadTemplates(std::string_view p_backup);

/// A component of an entity after its template has changed. Each field that was as in the former template becomes as in
/// the new one. The others were changed by something else, and stay.
AnyComponent FollowTemplate(const TypeRecord& p_type, const AnyComponent& p_own, const AnyComponent& p_former,
                            const AnyComponent& p_new);

}
