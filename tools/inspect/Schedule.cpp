#include <cstdio>
#include <string>

#include "app/Program.h"
#include "engine/Fields.h"
#include "tools/inspect/Commands.h"

namespace Drovix::Inspect {

int PrintSchedule(Arguments) {
    std::puts("phase\torder\tsystem\tentity\troles\tstate");
    for (const SystemRow& row : Schedule())
        std::printf("%s\t%d\t%s\t%s\t%s\t%s\n", std::string(NameOf(row.Phase)).c_str(), row.Order,
                    std::string(row.System).c_str(), std::string(row.Entity).c_str(),
                    std::string(NameOf(row.Target)).c_str(), row.Make ? "built" : "missing");
    return 0;
}

}
