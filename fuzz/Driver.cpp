// Feeds a fuzz target without libFuzzer, which g++ lacks:
//
//     build-address/transport_fuzz RUNS [SEED]    random inputs; the tests run a few
//     build-address/transport_fuzz FILE           one input, such as a crash that libFuzzer has kept
//
// Configured with -DFUZZ=ON it sees which inputs find new ways through the code, and changes those.
#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <random>
#include <vector>

#include "fuzz/Ways.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* p_data, size_t p_size);

using Input = std::vector<uint8_t>;

/// Half of the bytes are small or extreme: such are the tags and lengths that lead past the first check.
static Input RandomInput(std::mt19937& p_random) {
    Input bytes(p_random() % (2u << p_random() % 11));
    for (uint8_t& byte : bytes) byte = static_cast<uint8_t>(p_random() % 2 ? p_random() : p_random() % 8 - 2);
    return bytes;
}

/// The input with a few bytes changed, taken out or put in.
static Input Changed(Input p_bytes, std::mt19937& p_random) {
    for (size_t change = 0; change <= p_random() % 4; ++change) {
        const auto at = p_bytes.begin() + p_random() % (p_bytes.size() + 1);
        const size_t count = std::min<size_t>(p_random() % 8, p_bytes.end() - at);
        const Input news = RandomInput(p_random);
        if (p_random() % 2) p_bytes.insert(p_bytes.erase(at, at + count), news.begin(), news.begin() + news.size() % 9);
        else std::copy_n(news.begin(), std::min(count, news.size()), at);
    }
    return p_bytes;
}

int main(int p_count, char** p_arguments) {
    if (std::ifstream file{p_count == 2 ? p_arguments[1] : "", std::ios::binary}) {
        const Input bytes(std::istreambuf_iterator<char>(file), {});
        return LLVMFuzzerTestOneInput(bytes.data(), bytes.size());
    }
    const long runs = p_count > 1 ? std::atol(p_arguments[1]) : 0;
    if (runs <= 0) {
        std::fprintf(stderr, "usage: %s RUNS [SEED] | FILE\n", p_arguments[0]);
        return 2;
    }
    std::mt19937 random(p_count > 2 ? std::atoi(p_arguments[2]) : 1);
    std::vector<Input> pathfinders;
    for (long run = 0; run < runs; ++run) {
        const bool isNew = pathfinders.empty() || random() % 8 == 0;
        Input input = isNew ? RandomInput(random) : Changed(pathfinders[random() % pathfinders.size()], random);
        const size_t before = g_fuzzWays;
        LLVMFuzzerTestOneInput(input.data(), input.size());
        if (g_fuzzWays > before) pathfinders.push_back(std::move(input));
    }
    if (g_fuzzWays > 0) std::printf("%zu ways through the code, found by %zu inputs\n", g_fuzzWays, pathfinders.size());
}
