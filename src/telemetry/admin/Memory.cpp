/*
 * Measures the memory of the process and of the entity pools, and turns the results into text. The
 * process figures come from the allocator and from the kernel, while the pool figures come from
 * walking the contexts of a role. Both walks count pooled components through the same lookup in
 * the type table, so they agree on what is pooled. The snapshot first builds a table of
 * tab-separated text, then wraps it in a ZIP archive that is put together by hand in memory.
 */
#include "telemetry/admin/Memory.h"

#include <malloc.h>
#include <unistd.h>
#include <zlib.h>

#include <fstream>

#include "core/base/Format.h"
#include "core/systems/Contexts.h"
#include "core/types/TypeTable.h"

namespace Drovix::Debugging {

// Large blocks that malloc maps on their own appear in neither uordblks nor arena, so hblkhd is
// added to both sums. statm counts in pages, hence the factor getpagesize(); if it can't be read,
// both page counts stay 0.
MemoryCounters MemoryCounters::Read() {
    const struct mallinfo2 heap = mallinfo2();
    int64_t reservedPages = 0, residentPages = 0;
    std::ifstream("/proc/self/statm") >> reservedPages >> residentPages;
    return {static_cast<int64_t>(heap.uordblks + heap.hblkhd), static_cast<int64_t>(heap.arena + heap.hblkhd),
            residentPages * getpagesize(), reservedPages * getpagesize()};
}

// Exactly 1024 still prints as bytes. 10240 becomes 10 and prints as "10.0 KB": from 9.995 on, two
// decimals would round up to "10.00", so one is used. The loop stops at T, the last unit.
std::string ShortSize(int64_t p_bytes) {
    if (p_bytes <= 1024) return std::to_string(p_bytes) + " bytes";
    double size = static_cast<double>(p_bytes) / 1024;
    const char* unit = "KMGT";
    for (; size > 1024 && unit[1]; ++unit) size /= 1024;
    return Format("%.*f %cB", size >= 9.995 ? 1 : 2, size, *unit);
}

// p_number must be below the context's ComponentPlaces(). A component without a type record counts
// as 0.
static size_t Pooled(const Context& p_context, ComponentNumber p_number) {
    const TypeRecord* type = AllTypes().Of(p_context.Info().Name)[p_number];
    return type ? type->Pool().Count() : 0;
}

std::string PoolStatistics(Contexts& p_role) {
    std::string json;
    for (const Context* context : p_role.allContexts()) {
        size_t pooled = 0;
        for (ComponentNumber number = 0; number < context->ComponentPlaces(); ++number)
            pooled += Pooled(*context, number);
        // The text is empty only before the first context, which therefore gets the opening brace;
        // each later one gets a comma.
        json += Format(
            "%s\n  \"%sContext\": {\n    \"RetainedEntities\": %zu,\n    \"ReusableEntities\": %zu,\n"
            "    \"PooledComponents\": %zu\n  }",
            json.empty() ? "{" : ",", context->ToText().c_str(), context->RetainedCount(), context->ReusableCount(),
            pooled);
    }
    return json + "\n}";
}

/// Makes a ZIP archive with one file, which is not compressed.
static std::string Zip(std::string_view p_name, std::string_view p_text) {
    // Writes the lowest byte first, as ZIP wants it: number(10, 2) gives the bytes 10 and 0. A
    // size larger than the value fills neighbouring fields with zeros.
    const auto number = [](uint64_t p_value, int p_size) {
        std::string bytes;
        for (int i = 0; i < p_size; ++i) bytes += static_cast<char>(p_value >> 8 * i);
        return bytes;
    };
    // 0x21 is 1 January 1980 in the DOS date format: month 1 shifted left by 5, plus day 1.
    constexpr int VERSION = 10, FIRST_DAY = 0x21;
    const uLong sum = crc32_z(0, reinterpret_cast<const Bytef*>(p_text.data()), p_text.size());
    // The local header and the directory share these fields. The 8 bytes of VERSION also cover
    // flags, method and time, all 0, and method 0 means stored. That is why both sizes are the
    // same.
    const std::string about = number(VERSION, 8) + number(FIRST_DAY, 2) + number(sum, 4) + number(p_text.size(), 4) +
                              number(p_text.size(), 4) + number(p_name.size(), 4);
    const std::string file = "PK\3\4" + about + std::string(p_name) + std::string(p_text);
    const std::string directory = "PK\1\2" + number(VERSION, 2) + about + std::string(14, 0) + std::string(p_name);
    return file + directory + "PK\5\6" + number(0, 4) + number(1, 2) + number(1, 2) + number(directory.size(), 4) +
           number(file.size(), 6);
}

std::string MemorySnapshotter::HeapSnapshot(Contexts& p_role) {
    std::string table = "context\twhat\tin use\tpooled\n";
    for (const Context* context : p_role.allContexts()) {
        const std::string name = context->ToText();
        table += Format("%s\tentities\t%zu\t%zu\n", name.c_str(), context->Count(), context->ReusableCount());
        // One counter for each component number, so an entity with components 2 and 5 raises
        // used[2] and used[5]. Components neither in use nor pooled get no row.
        std::vector<size_t> used(context->ComponentPlaces());
        for (const Entity* entity : context->Entities())
            for (const ComponentNumber number : entity->Numbers()) ++used[number];
        for (ComponentNumber number = 0; number < used.size(); ++number)
            if (const size_t pooled = Pooled(*context, number); used[number] + pooled > 0)
                table += Format("%s\t%s\t%zu\t%zu\n", name.c_str(),
                                std::string(context->Info().ComponentNames[number]).c_str(), used[number], pooled);
    }
    return Zip("counts.tsv", table);
}

}
