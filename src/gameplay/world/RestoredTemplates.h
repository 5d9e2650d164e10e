// An update of the content also reaches players and things that were made from a template before a restart. A backup
// has the values that the templates had then. Where an entity has another value, something has happened to it in play,
// and it keeps that value. All its other values become those of today's template.
#pragma once
#include "core/systems/Contexts.h"
#include "replication/json/TemplatesJson.h"

namespace Drovix::Backup {

/// A server has one as its state: the templates of everything that is or was in its world.
using Serialization::Json::TemplateValues;

/// Call it before a world is saved. Adds the templates that are new in it.
void NoteTemplates(GameContext& p_game, TemplateValues& p_known);

/// Call it when the world is restored, before the server's systems exist. p_former has the values of the backup. It is
/// empty when the backup is of a version that didn't save them: then all entities stay as they are.
void FollowTemplates(Contexts& p_server, const TemplateValues& p_former);

}
