#include <cstdio>
#include <string>

#include "core/types/TypeTable.h"
#include "tools/inspect/Commands.h"

namespace Drovix::Inspect {

int PrintInputs(Arguments) {
    std::puts("data_key\tclass\tclient\trelay\tserver");
    for (size_t key = 0; key < AllTypes().KeyCount(); ++key) {
        const TypeRecord* type = AllTypes().FindKey(static_cast<uint16_t>(key));
        if (!type || !type->Input.IsInput()) continue;
        const auto mark = [&](ESender p_sender) { return Overlap(type->Input.From, p_sender) ? "yes" : "-"; };
        std::printf("%zu\t%s\t%s\t%s\t%s\n", key, std::string(type->Class).c_str(), mark(ESender::AnyClient),
                    mark(ESender::Relay), mark(ESender::Server));
    }
    return 0;
}

static int PrintFreeNumbers() {
    for (const ContextTypes& types : AllTypes().AllContexts())
        std::printf("%s: %zu\n", std::string(types.Context()).c_str(), types.Count());
    std::printf("Key: %zu\n", AllTypes().KeyCount());
    return 0;
}

int PrintCatalogue(Arguments p_arguments) {
    if (!p_arguments.empty() && p_arguments[0] == "--free") return PrintFreeNumbers();
    std::puts("context\tindex\tname\tclass\tkind\tunique\tdata_key\tsync");
    for (const ContextTypes& types : AllTypes().AllContexts()) {
        const ContextInfo info = types.Info();
        for (size_t number = 0; number < types.Count(); ++number) {
            const TypeRecord* type = types[static_cast<ComponentNumber>(number)];
            const bool hasKey = type && type->Key != NO_DATA_KEY;
            std::printf("%s\t%zu\t%s\t%s\t%s\t%d\t%s\t%s\n", std::string(info.Name).c_str(), number,
                        std::string(info.ComponentNames[number]).c_str(),
                        std::string(info.ComponentTypes[number]).c_str(),
                        !type          ? "listeners"
                        : type->IsFlag ? "flag"
                                       : "data",
                        type && type->Row.IsUnique, hasKey ? std::to_string(type->Key).c_str() : "",
                        !hasKey               ? ""
                        : type->Row.ForRelays ? "private"
                                              : "public");
        }
    }
    return 0;
}

}
