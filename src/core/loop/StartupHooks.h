// How features take part in start-up and shutdown: rows of functions, which run in the order in which they stand. Their
// tables are in app/, which knows all features.
#pragma once
#include <span>
#include <string>

#include "core/base/JDebug.h"
#include "engine/Routine.h"

namespace Drovix {

class GameRoles;

template <class TFunction>
struct HookRow {
    const char* Name;
    TFunction* Function;
};

using StartupHook = HookRow<void(const GameRoles&)>;
using StartupRoutine = HookRow<Engine::Routine()>;  ///< may take several frames

/// When a hook throws, the hooks after it don't run. The log names the hook that failed.
inline void InvokeHooks(std::span<const StartupHook> p_hooks, const GameRoles& p_roles) {
    for (const StartupHook& hook : p_hooks) {
        try {
            hook.Function(p_roles);
        } catch (...) {
            JDebug::LogError(std::string(hook.Name) + " failed");
            throw;
        }
    }
}

/// The same for routines: each one starts when the one before it has ended.
inline Engine::Routine InvokeHooksAndWait(std::span<const StartupRoutine> p_hooks) {
    for (const StartupRoutine& hook : p_hooks) {
        try {
            co_await hook.Function();
        } catch (...) {
            JDebug::LogError(std::string(hook.Name) + " failed");
            throw;
        }
    }
}

}
