#include "ecs/catalogue/Catalogue.h"

#include <cstdio>
#include <string>

#include "tools/inspect/Commands.h"

namespace Drovix::Inspect {

static const char* NameOf(EComponentKind p_kind) {
    switch (p_kind) {
        case EComponentKind::Data:
            return "data";
        case EComponentKind::Flag:
            return "flag";
        case EComponentKind::Listeners:
            return "listeners";
    }
    return "";
}

int PrintInputs(Arguments) {
    std::puts("data_key\tclass\tclient\trelay\tserver");
    for (const DataKey& key : AllDataKeys()) {
        if (key.SentBy == Senders::Nobody) continue;
        const auto mark = [&](uint8_t p_sender) { return key.SentBy & p_sender ? "yes" : "-"; };
        std::printf("%d\t%s\t%s\t%s\t%s\n", key.Key, std::string(key.Class).c_str(), mark(Senders::Client),
                    mark(Senders::Relay), mark(Senders::Server));
    }
    return 0;
}

int PrintCatalogue(Arguments p_arguments) {
    if (!p_arguments.empty() && p_arguments[0] == "--missing") return PrintMissingTypes();
    std::puts("context\tindex\tname\tclass\tkind\tunique\tdata_key\tsync");
    for (const ContextTable& table : AllTables()) {
        for (size_t number = 0; number < table.Rows.size(); ++number) {
            const ComponentRow& row = table.Rows[number];
            const DataKey* key = FindDataKey(row.Class);
            std::printf("%s\t%zu\t%s\t%s\t%s\t%d\t%s\t%s\n", std::string(table.Name).c_str(), number,
                        std::string(row.Name).c_str(), std::string(row.Class).c_str(), NameOf(row.Kind), row.IsUnique,
                        key ? std::to_string(key->Key).c_str() : "",
                        !key                         ? ""
                        : key->Sync == ESync::Public ? "public"
                                                     : "private");
        }
    }
    return 0;
}

}
