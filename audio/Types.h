#pragma once

namespace Drovix {

class TypeTable;

void AddAudioTypes(TypeTable& p_types);

}
