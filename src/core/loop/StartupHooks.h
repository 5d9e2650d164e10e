// How features take part in start-up and shutdown: rows of functions. The tables stand where everybody is known.
#pragma once
#include <algorithm>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "core/base/JDebug.h"
#include "engine/Routine.h"

namespace Drovix {

/// Hooks run by ascending order, equal ones in the order of their table.
template <class TResult>
struct HookRow {
    int32_t Order;
    const char* Name;
    TResult (*Function)();
};

using StartupHook = HookRow<void>;
using StartupRoutine = HookRow<Engine::Routine>;  ///< may take several frames

template <class TRow>
std::vector<TRow> InRunOrder(std::span<const TRow> p_hooks) {
    std::vector<TRow> hooks(p_hooks.begin(), p_hooks.end());
    std::ranges::stable_sort(hooks, {}, &TRow::Order);
    return hooks;
}

/// An exception ends it: the hooks after the one that failed do not run. The log names that one.
inline void InvokeHooks(std::span<const StartupHook> p_hooks) {
    for (const StartupHook& hook : InRunOrder(p_hooks)) {
        try {
            hook.Function();
        } catch (...) {
            JDebug::LogError(std::string(hook.Name) + " failed");
            throw;
        }
    }
}

/// The same for routines: each one starts when the one before it has ended.
inline Engine::Routine InvokeHooksAndWait(std::span<const StartupRoutine> p_hooks) {
    for (const StartupRoutine& hook : InRunOrder(p_hooks)) {
        try {
            co_await hook.Function();
        } catch (...) {
            JDebug::LogError(std::string(hook.Name) + " failed");
            throw;
        }
    }
}

}
