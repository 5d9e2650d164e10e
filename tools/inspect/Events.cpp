#include <cstdio>
#include <string>
#include <string_view>

#include "ecs/events/EventSystem.h"
#include "tools/inspect/Commands.h"

namespace Drovix::Inspect {

int PrintEvents(Arguments) {
    std::puts("context\torder\tevent");
    std::string_view context;
    int order = 0;
    for (const EventRow& event : AllEvents()) {
        if (event.Context != context) order = 0;
        context = event.Context;
        std::printf("%s\t%d\t%s\n", std::string(context).c_str(), order++, NameOf(event).c_str());
    }
    return 0;
}

}
