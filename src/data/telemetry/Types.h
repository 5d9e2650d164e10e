// data/telemetry/: what we learn about players and faults, and what testers can do.
#pragma once

namespace Drovix {

class TypeTable;

void AddTelemetryTypes(TypeTable& p_types);

}
