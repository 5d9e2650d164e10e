#pragma once
#include <cstddef>

/// Pairs of branches that have followed each other since the start. Always 0 without -DFUZZ=ON.
extern size_t g_fuzzWays;
