// audio/: sounds and voice chat. May include avatars.
#pragma once

namespace Drovix {

class TypeTable;

void AddAudioTypes(TypeTable& p_types);

}
