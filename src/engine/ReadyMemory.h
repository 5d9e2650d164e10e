#pragma once
#include <cstddef>
#include <memory>
#include <vector>

#include "engine/Detached.h"

namespace Drovix::Engine {

/// Call it before a picture in which much is created. The system provides new memory page by page, when the program
/// first writes to it, and some machines need 20 µs for each page. Here another thread waits for that, and the caller
/// then finds the memory among what is free. It takes nothing new while enough is free. Main thread only.
inline void ReadyMemory(size_t p_bytes) {
    constexpr size_t BLOCK = 64 << 10, PAGE = 4 << 10;
    std::vector<std::unique_ptr<volatile char[]>> blocks(p_bytes / BLOCK);
    for (auto& block : blocks) block.reset(new volatile char[BLOCK]);
    StartDetached([blocks = std::move(blocks)]() mutable {
        for (auto& block : blocks) {
            for (size_t i = 0; i < BLOCK; i += PAGE) block[i] = 0;
            block.reset();
        }
    });
}

}
