// Feeds a fuzz target without libFuzzer, which g++ lacks:
//
//     build-address/transport_fuzz RUNS [SEED]    random inputs; the tests run a few
//     build-address/transport_fuzz FILE           one input, such as a crash that libFuzzer has kept
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <random>
#include <vector>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* p_data, size_t p_size);

/// Half of the bytes are small or extreme: such are the tags and lengths that lead past the first check.
static std::vector<uint8_t> RandomInput(std::mt19937& p_random) {
    std::vector<uint8_t> bytes(p_random() % (2u << p_random() % 11));
    for (uint8_t& byte : bytes) byte = static_cast<uint8_t>(p_random() % 2 ? p_random() : p_random() % 8 - 2);
    return bytes;
}

int main(int p_count, char** p_arguments) {
    if (std::ifstream file{p_count == 2 ? p_arguments[1] : "", std::ios::binary}) {
        const std::vector<uint8_t> bytes(std::istreambuf_iterator<char>(file), {});
        return LLVMFuzzerTestOneInput(bytes.data(), bytes.size());
    }
    const long runs = p_count > 1 ? std::atol(p_arguments[1]) : 0;
    if (runs <= 0) {
        std::fprintf(stderr, "usage: %s RUNS [SEED] | FILE\n", p_arguments[0]);
        return 2;
    }
    std::mt19937 random(p_count > 2 ? std::atoi(p_arguments[2]) : 1);
    for (long run = 0; run < runs; ++run) {
        const std::vector<uint8_t> bytes = RandomInput(random);
        LLVMFuzzerTestOneInput(bytes.data(), bytes.size());
    }
}
