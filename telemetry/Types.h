// telemetry/: what we learn about players and faults, and what testers can do. May include every folder but app.
#pragma once

namespace Drovix {

class TypeTable;

void AddTelemetryTypes(TypeTable& p_types);

}
