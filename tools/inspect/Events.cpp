/*
 * Prints the events of each context with their order, which is their index in the context's table.
 */
#include <cstdio>
#include <string>

#include "core/types/TypeTable.h"
#include "tools/inspect/Commands.h"

namespace Drovix::Inspect {

int PrintEvents(Arguments) {
    std::puts("context\torder\tevent");
    for (const ContextTypes& types : AllTypes().AllContexts()) {
        const ContextInfo info = types.Info();
        for (size_t order = 0; order < info.Events.size(); ++order) {
            // An event is named after its listeners' component: "DeathListener" becomes "Death".
            // The ending is cut by length, unchecked.
            std::string_view name = info.ComponentNames[info.Events[order].Listeners];
            name.remove_suffix(std::string_view("Listener").size());
            std::printf("%s\t%zu\t%s\n", std::string(info.Name).c_str(), order, std::string(name).c_str());
        }
    }
    return 0;
}

}
