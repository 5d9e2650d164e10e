/*
 * Turns exceptions into log lines that say where they arose. Places form a chain on each thread,
 * and Place::Note stores that chain as text beside the exception while the places still live.
 * LogFailure later finds the text by the same exception, joins it with the message and counts the
 * result, so that repeats are logged ever more rarely.
 */
#include "engine/Failure.h"

#include <cxxabi.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <deque>
#include <memory>
#include <mutex>
#include <unordered_map>

#include "engine/Log.h"

namespace Drovix::Engine {
namespace {

// Holding the exception keeps it alive, so no later one can take its address and be mistaken for
// it.
struct Noted {
    std::exception_ptr Exception;
    std::string Where;
};

struct Failures {
    std::mutex Mutex;
    std::deque<Noted> Recent;  // guarded; some exceptions are caught later and never logged
    // LogFailure and ForgetFailures use it without the lock, so both belong on the main thread.
    std::unordered_map<std::string, uint64_t> Counts;
};

Failures& AllFailures() {
    static auto& failures = *new Failures;
    return failures;
}

std::string PlaceOf(const std::exception_ptr& p_exception, std::string_view p_otherwise) {
    Failures& all = AllFailures();
    const std::lock_guard lock(all.Mutex);
    const auto found = std::ranges::find(all.Recent, p_exception, &Noted::Exception);
    return found == all.Recent.end() ? std::string(p_otherwise) : found->Where;
}

// 100 leads to 10 and then to 1, while 20 ends at 2. Zero would recurse without end, so counts
// must start at 1.
bool IsPowerOfTen(uint64_t p_number) { return p_number == 1 || (p_number % 10 == 0 && IsPowerOfTen(p_number / 10)); }

}

void Place::Note(const std::exception_ptr& p_exception) {
    constexpr size_t KEPT = 64;
    std::string where;
    for (const Place* place = s_innermost; place; place = place->m_outer)
        if (!place->Name.empty()) where = std::string(place->Name) + (where.empty() ? "" : " > ") + where;
    if (where.empty()) return;
    Failures& all = AllFailures();
    const std::lock_guard lock(all.Mutex);
    if (std::ranges::find(all.Recent, p_exception, &Noted::Exception) != all.Recent.end()) return;
    // An exception pushed out here is logged with p_catcher instead.
    if (all.Recent.size() == KEPT) all.Recent.pop_front();
    all.Recent.push_back({p_exception, std::move(where)});
}

void LogFailure(std::string_view p_catcher, const std::exception_ptr& p_exception, const Object* p_context) {
    constexpr size_t MOST_TEXTS = 1000;  // there must be a limit, because texts that name an entity never repeat
    auto& counts = AllFailures().Counts;
    // All counts start again, so a text that was logged before is logged once more as new.
    if (counts.size() >= MOST_TEXTS) counts.clear();
    const std::string text = PlaceOf(p_exception, p_catcher) + ": " + TextOf(p_exception);
    const uint64_t count = ++counts[text];
    if (!IsPowerOfTen(count)) return;
    WriteLog(ELogLevel::Error, count == 1 ? text : text + " (" + std::to_string(count) + " times)", p_context);
}

void ForgetFailures() { AllFailures().Counts.clear(); }

std::string NameOfType(const std::type_info& p_type) {
    // The name comes from malloc, hence std::free; it is null when demangling fails.
    const std::unique_ptr<char, void (*)(void*)> name(abi::__cxa_demangle(p_type.name(), nullptr, nullptr, nullptr),
                                                      std::free);
    return name ? name.get() : p_type.name();
}

}
