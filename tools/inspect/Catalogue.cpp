/*
 * Prints what the type table knows: the inputs with their senders and limits, and the numbered
 * components of each context. With "--free", the catalogue command prints the next numbers to give
 * out instead. Everything is read from AllTypes(), and nothing is changed.
 */
#include <algorithm>
#include <bit>
#include <cstdio>
#include <map>
#include <string>
#include <vector>

#include "core/types/TypeTable.h"
#include "tools/inspect/Commands.h"

namespace Drovix::Inspect {

// Tests every value of the enum against p_senders, so an input with two senders gets both names
// with a comma between them.
static std::string NamesOf(ESender p_senders) {
    std::string names;
    VisitValues(&p_senders, [&](const char* p_name, ESender p_sender) {
        if (Overlap(p_senders, p_sender)) names += (names.empty() ? "" : ", ") + std::string(p_name);
    });
    return names;
}

// AtReception wins: MustArrive counts only for inputs that wait for their tick.
static const char* When(const InputContract& p_contract) {
    return p_contract.AtReception  ? "at reception"
           : p_contract.MustArrive ? "in its tick, or when it arrives"
                                   : "in its tick";
}

/// The inputs that most people may send come first: an attacker begins there.
int PrintInputs(Arguments) {
    std::vector<const TypeRecord*> inputs;
    // Not every key has a type, so null records are skipped.
    for (size_t key = 0; key < AllTypes().KeyCount(); ++key)
        if (const TypeRecord* type = AllTypes().FindKey(static_cast<uint16_t>(key)); type && type->Input.IsInput())
            inputs.push_back(type);
    // Sorts by the lowest bit that is set: 0b0110 gives 1 and comes before 0b0100, which gives 2.
    // A value of 0 gives 8 and comes last. The sort is stable, so inputs with the same lowest bit
    // stay in the order of their keys.
    std::ranges::stable_sort(inputs, {}, [](const TypeRecord* p_type) {
        return std::countr_zero(static_cast<uint8_t>(p_type->Input.From));
    });
    std::puts("A client may also send what is taken from clients with fewer rights. Limits are for clients.\n");
    std::printf("%-20s %5s  %-66s %8s %6s %12s  %s\n", "from", "key", "input", "per tick", "bytes", "pause, ticks",
                "runs");
    for (const TypeRecord* type : inputs) {
        const InputContract& contract = type->Input;
        // Limits of 0 or less are shown as "-".
        const auto limit = [](int p_limit) { return p_limit > 0 ? std::to_string(p_limit) : "-"; };
        std::printf("%-20s %5d  %-66s %8s %6s %12s  %s\n", NamesOf(contract.From).c_str(), type->Key,
                    std::string(type->Class).c_str(), limit(contract.PerTick).c_str(), limit(contract.Bytes).c_str(),
                    limit(contract.PauseTicks).c_str(), When(contract));
    }
    return 0;
}

/// A number is never used again, because stored worlds and older programs know it. When you remove the component with
/// the highest one, write the number here.
static size_t FirstFree(std::string_view p_list, size_t p_count) {
    static const std::map<std::string_view, size_t> LAST_REMOVED = {{"Game", 723}, {"World", 37}, {"Key", 397}};
    const auto removed = LAST_REMOVED.find(p_list);
    // With 723 as the last one removed, a count of 720 gives 724 and a count of 730 gives 730. A
    // list without a row above goes by its count alone.
    return removed == LAST_REMOVED.end() ? p_count : std::max(p_count, removed->second + 1);
}

static int PrintFreeNumbers() {
    // Contexts are looked up by name, so a row in LAST_REMOVED must be spelled like its context.
    for (const ContextTypes& types : AllTypes().AllContexts())
        std::printf("%s: %zu\n", std::string(types.Context()).c_str(), FirstFree(types.Context(), types.Count()));
    std::printf("Key: %zu\n", FirstFree("Key", AllTypes().KeyCount()));
    return 0;
}

int PrintCatalogue(Arguments p_arguments) {
    if (!p_arguments.empty() && p_arguments[0] == "--free") return PrintFreeNumbers();
    std::puts("context\tindex\tname\tclass\tkind\tunique\tdata_key\tsync");
    for (const ContextTypes& types : AllTypes().AllContexts()) {
        const ContextInfo info = types.Info();
        for (size_t number = 0; number < types.Count(); ++number) {
            const TypeRecord* type = types[static_cast<ComponentNumber>(number)];
            // A number may have no record; it is then printed as "listeners". Because hasKey is
            // false for it, the last two columns stay blank and never touch the null pointer.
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
