// Runs a system as it is written (DrovSystem.h). One runner serves all, fed by a small constant table for each: a
// runner as a template made a file of eight systems three times as large and twice as slow to compile.
#pragma once
#include <memory>
#include <optional>
#include <span>
#include <string_view>

#include "core/systems/DrovSystem.h"
#include "ecs/Systems.h"

namespace Drovix {

/// The functions of a type of systems; null for those that it lacks. The first parameter is the pointer that Create
/// returned.
struct SystemCalls {
    std::string_view Name;
    void* (*Create)(Contexts&) = nullptr;
    void (*Destroy)(void*) = nullptr;

    void (*Initialize)(void*) = nullptr;
    void (*Execute)(void*) = nullptr;
    void (*Cleanup)(void*) = nullptr;
    void (*TearDown)(void*) = nullptr;

    Group& (*Whom)(void*, Contexts&) = nullptr;
    std::optional<ETrigger> When;
    bool (*IsReady)(void*) = nullptr;
    void (*Update)(void*, Entity&) = nullptr;
    void (*UpdateAll)(void*, std::span<Entity* const>) = nullptr;
    void (*CleanEach)(void*, Entity&) = nullptr;
};

/// From this call on a reactive system hears of all changes, also of those that other systems make while they are
/// initialized.
std::unique_ptr<ISystem> MakeRunner(const SystemCalls& p_calls, Contexts& p_role);

}
