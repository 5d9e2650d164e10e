/*
 * Counts the heap requests of a thread in each tick and, given a file, records who made them. The
 * functions at the end replace malloc and its relatives, except in sanitizer builds; they call
 * Note and then pass the request on to glibc. BeginTick and EndTick frame a tick and must run on
 * the thread to be measured, as the counter and the pointer to the list are thread_local. EndTick
 * appends the raw requests to the file, and ListAllocations later makes a report of it, with
 * addr2line to name the places.
 */
#include "tools/crowd/Allocations.h"

#include <execinfo.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <fstream>
#include <map>

#include "core/base/Format.h"

// Only the addresses of these two linker symbols matter: they bound the program's own code.
extern "C" const char __executable_start, etext;

namespace Drovix::Crowd {

static thread_local uint32_t s_allocations = 0;
static thread_local std::vector<AllocationCounter::Request>* s_requests = nullptr;

[[maybe_unused]] static void Note() {
    ++s_allocations;
    if (!s_requests) return;
    // The code below allocates too, and must not record itself.
    std::vector<AllocationCounter::Request>* const requests = std::exchange(s_requests, nullptr);
    constexpr int OWN = 2;
    AllocationCounter::Request& request = requests->emplace_back();
    std::array<void*, OWN + std::tuple_size_v<decltype(request.Callers)>> callers;
    const int count = backtrace(callers.data(), callers.size());
    // Leaves out the frames of Note and its caller, and places outside of this program. Offsets
    // from the start hold wherever the program is loaded. They are above 0, because the readers
    // take 0 for an unused slot.
    for (int i = OWN, own = 0; i < count; ++i)
        if (const auto* place = static_cast<const char*>(callers[i]); place > &__executable_start && place < &etext)
            request.Callers[own++] = static_cast<uint32_t>(place - &__executable_start);
    s_requests = requests;
}

AllocationCounter::AllocationCounter(const char* p_file) : m_file(p_file ? p_file : "") {}
// The list goes away with this object, so Note must not write to it any longer.
AllocationCounter::~AllocationCounter() { s_requests = nullptr; }

void AllocationCounter::BeginTick() {
    s_allocations = 0;
    if (!m_file.empty()) s_requests = &m_requests;
}

int32_t AllocationCounter::EndTick(uint32_t p_tick) {
    // The count is read and the recording stopped before the file is opened, since the stream may
    // allocate too.
    const auto allocations = static_cast<int32_t>(s_allocations);
    s_requests = nullptr;
    for (Request& request : m_requests) request.Tick = p_tick;
    if (!m_requests.empty())
        std::ofstream(m_file, std::ios::binary | std::ios::app)
            .write(reinterpret_cast<const char*>(m_requests.data()),
                   static_cast<std::streamsize>(m_requests.size() * sizeof(Request)));
    m_requests.clear();
    return allocations;
}

/// The game's functions at each place of this program: several where the compiler has put one into another.
using Places = std::map<uint32_t, std::vector<std::string>>;

static Places NamePlaces(const std::vector<AllocationCounter::Request>& p_requests,
                         const std::filesystem::path& p_file) {
    Places places;
    for (const AllocationCounter::Request& request : p_requests)
        for (const uint32_t place : request.Callers)
            if (place != 0) places.try_emplace(place);
    std::ofstream file(p_file);
    // A return address stands behind the call. The byte before it belongs to the call.
    for (const auto& [place, functions] : places) file << Format("%x\n", place - 1);
    // The lines have to be on their way out of the buffer before addr2line reads the file.
    file.close();
    const std::string command =
        "addr2line -Cfia -e " + std::filesystem::read_symlink("/proc/self/exe").string() + " < " + p_file.string();
    FILE* const answer = popen(command.c_str(), "r");
    if (!answer) throw std::runtime_error("addr2line doesn't run");
    // A line with the place, then two for each function: its name, and where it stands.
    auto place = places.begin();
    std::string name;
    // Because of -a, each address comes before its functions; adding 1 leads back to the entry
    // that was written less 1. While name is empty, the next line is a function's name, else it is
    // that function's location.
    for (char line[4096]; place != places.end() && std::fgets(line, sizeof line, answer);) {
        const std::string_view text(line, std::strcspn(line, "\n"));
        if (text.starts_with("0x")) {
            place = places.find(static_cast<uint32_t>(std::stoul(std::string(text), nullptr, 16)) + 1);
            name.clear();
        } else if (name.empty()) {
            name = text;
        } else {
            // Shortens "/x/src/a.cpp:12 (discriminator 3)" to "src/a.cpp:12". Functions without
            // src/ in their path are dropped.
            if (const size_t own = text.rfind("src/"); own != std::string_view::npos)
                place->second.push_back(std::string(text.substr(own, text.find(' ', own) - own)) + "  " +
                                        name.substr(0, 100));
            name.clear();
        }
    }
    pclose(answer);
    return places;
}

/// The newest callers that belong to the game, without the functions that run every system or event.
static std::string CallersOf(const AllocationCounter::Request& p_request, const Places& p_places) {
    constexpr int SHOWN = 6;
    constexpr std::string_view RUNNERS[] = {"src/core/loop/",    "src/core/systems/",  "src/ecs/Systems",
                                            "src/engine/Loop",   "src/engine/JAction", "src/engine/ObjectTable",
                                            "src/engine/Routine"};
    std::string text;
    int shown = 0;
    for (const uint32_t place : p_request.Callers) {
        if (place == 0) break;
        // The entry exists, because the places were gathered from the same requests.
        for (const std::string& function : p_places.at(place)) {
            const auto runs = [&](std::string_view p_runner) { return function.starts_with(p_runner); };
            if (std::ranges::any_of(RUNNERS, runs)) continue;
            text += "        " + function + "\n";
            if (++shown == SHOWN) return text;
        }
    }
    return text;
}

std::string ListAllocations(const std::filesystem::path& p_file, uintmax_t p_from) {
    // p_from is a byte offset at which a request begins. It must not lie past the end, or the
    // unsigned difference would wrap.
    std::vector<AllocationCounter::Request> requests((std::filesystem::file_size(p_file) - p_from) /
                                                     sizeof(AllocationCounter::Request));
    std::ifstream file(p_file, std::ios::binary);
    file.seekg(static_cast<std::streamoff>(p_from));
    file.read(reinterpret_cast<char*>(requests.data()),
              static_cast<std::streamsize>(requests.size() * sizeof(requests[0])));
    if (requests.empty()) return "No allocations\n";
    const Places places = NamePlaces(requests, p_file.string() + ".places");

    struct Origin {
        int Count = 0, Ticks = 0;
        uint32_t LastTick = 0;
    };
    std::map<std::string, Origin> origins;
    for (const AllocationCounter::Request& request : requests) {
        Origin& origin = origins[CallersOf(request, places)];
        ++origin.Count;
        // Requests of one tick stand together in the file, so a changed number means another tick.
        // Requests in the ticks 5, 5 and 6 give a Count of 3 and Ticks of 2.
        origin.Ticks += std::exchange(origin.LastTick, request.Tick) != request.Tick;
    }
    std::vector<std::pair<std::string, Origin>> sorted(origins.begin(), origins.end());
    // By ticks and not by count, so that a steady caller ranks above a single burst.
    std::ranges::sort(sorted, std::greater(), [](const auto& p_origin) { return p_origin.second.Ticks; });
    std::string text = "Ticks that allocated, how often, and who asked:\n";
    for (const auto& [callers, origin] : sorted) text += Format("%6d %6d\n", origin.Ticks, origin.Count) + callers;
    return text;
}

}

#if !defined(__SANITIZE_ADDRESS__) && \
    !defined(__SANITIZE_THREAD__)  // these have a heap of their own, which isn't counted

extern "C" {
// These lead straight into glibc's heap. Calling malloc from its own replacement would never end.
// As the memory still comes from that heap, free needs no replacement.
void* __libc_malloc(size_t p_size);
void* __libc_calloc(size_t p_count, size_t p_size);
void* __libc_realloc(void* p_memory, size_t p_size);
void* __libc_memalign(size_t p_alignment, size_t p_size);

void* malloc(size_t p_size) {
    Drovix::Crowd::Note();
    return __libc_malloc(p_size);
}
void* calloc(size_t p_count, size_t p_size) {
    Drovix::Crowd::Note();
    return __libc_calloc(p_count, p_size);
}
// Counts as one request even if the block stays where it is.
void* realloc(void* p_memory, size_t p_size) {
    Drovix::Crowd::Note();
    return __libc_realloc(p_memory, p_size);
}
void* memalign(size_t p_alignment, size_t p_size) {
    Drovix::Crowd::Note();
    return __libc_memalign(p_alignment, p_size);
}
// Leaves the counting to memalign, or the request would count twice.
void* aligned_alloc(size_t p_alignment, size_t p_size) { return memalign(p_alignment, p_size); }
// Gives the error as its result, as POSIX has it, and not through errno.
int posix_memalign(void** p_memory, size_t p_alignment, size_t p_size) {
    *p_memory = memalign(p_alignment, p_size);
    return *p_memory ? 0 : ENOMEM;
}
}

#endif
