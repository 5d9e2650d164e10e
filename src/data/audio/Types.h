// data/audio/: sounds and voice chat.
#pragma once

namespace Drovix {

class TypeTable;

void AddAudioTypes(TypeTable& p_types);

}
