#pragma once

namespace Drovix {

class TypeTable;

void AddTelemetryTypes(TypeTable& p_types);

}
