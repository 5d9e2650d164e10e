// Time to write components into a snapshot and to read them from one, beside that of copying the same number of bytes:
// `ratio` is measured in the same run. `allocations` counts the allocations of one round.
#include <benchmark/benchmark.h>

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <new>

#include "app/Types.h"
#include "bench/Allocations.h"
#include "core/types/TypeTable.h"
#include "data/body/Transforms.h"
#include "data/world/Users.h"

namespace Drovix {
namespace {

/// The part of a snapshot for some entities: keys and bodies.
struct Message {
    // Types[i] describes Components[i]. Both Adds keep the two lists equally long.
    std::vector<const TypeRecord*> Types;
    std::vector<AnyComponent> Components;
    // Holds the bytes of the last Write, which Read takes as its input.
    MessagePackWriter Writer;

    template <class T>
    void Add(T p_value) {
        Add(TypesOfProgram().Of<T>(), MakeComponent<T>(std::move(p_value)));
    }
    void Add(const TypeRecord& p_type, AnyComponent p_component) {
        Types.push_back(&p_type);
        Components.push_back(std::move(p_component));
    }
    void Write() {
        // Starts over, so that each round writes the same bytes instead of appending to those of
        // the last.
        Writer.Clear();
        for (size_t i = 0; i < Types.size(); ++i) Types[i]->Write<EForm::Snapshot>(Writer, Components[i]);
        benchmark::DoNotOptimize(Writer.Bytes().data());
    }
    void Read() {
        MessagePackReader reader(Writer.Bytes());
        // Must go through the types in the order in which Write did, because the list of types
        // says what comes next in the bytes.
        for (const TypeRecord* type : Types) benchmark::DoNotOptimize(type->Read<EForm::Snapshot>(reader));
        // A read that fails or leaves bytes over would give a meaningless time, so the program
        // stops.
        if (reader.Failed() || !reader.IsAtEnd()) std::abort();
    }
    // Each component is compared with itself, so no difference can end a comparison early.
    void Compare() {
        for (size_t i = 0; i < Types.size(); ++i)
            benchmark::DoNotOptimize(Types[i]->Equal(Components[i], Components[i]));
    }
};

void Position(Message& p_message) { p_message.Add(Transforms::Position{{1.5f, 0, -3}}); }
void Rotation(Message& p_message) { p_message.Add(Transforms::Rotation{Quaternion::FromEuler({0, 90, 0})}); }
// Mostly strings, in contrast to the few numbers of a position or rotation.
void Login(Message& p_message) {
    p_message.Add(Users::Login{.UserID = "0f8fad5b-d9cb-469f-a165-70867728950e",
                               .AppVersion = "1.24.0",
                               .OS = "Android",
                               .OSVersion = "13",
                               .DeviceModel = "Pixel 6a",
                               .DeviceType = "Handheld",
                               .Language = "en",
                               .DeviceId = "7c9e6679-7425-40de-944b-e07fc1f90ae7",
                               .TrackingEnabled = true,
                               .AdvertisingId = {}});
}
// Takes public components of the game in the order of their list, skipping numbers without a type
// and types that don't travel. It stops adding at 100, and there are fewer if the game has fewer.
void HundredMixed(Message& p_message) {
    const ContextTypes& game = TypesOfProgram().Of("Game");
    for (const ComponentNumber number : game.PublicComps)
        if (p_message.Types.size() < 100 && game[number] && game[number]->Travels())
            p_message.Add(*game[number], game[number]->New());
}

// Returns the time of one round: the mean over 2000 rounds, from the best of 20 repeats.
// Interruptions only make a repeat slower, so the smallest mean is the least disturbed.
double Nanoseconds(auto&& p_work) {
    constexpr int ROUNDS = 2000;
    double best = 1e9;
    for (int repeat = 0; repeat < 20; ++repeat) {
        const auto start = std::chrono::steady_clock::now();
        for (int round = 0; round < ROUNDS; ++round) p_work();
        const std::chrono::duration<double, std::nano> taken = std::chrono::steady_clock::now() - start;
        best = std::min(best, taken.count() / ROUNDS);
    }
    return best;
}

void Measure(benchmark::State& p_state, void (*p_make)(Message&), void (Message::*p_work)()) {
    Message message;
    p_make(message);
    // Read needs these bytes, and `bytes` and `ratio` need their number even when p_work is
    // Compare. The round after it takes what is allocated only once, so that this doesn't show in
    // `allocations`.
    message.Write();
    (message.*p_work)();
    const size_t before = s_allocations;
    (message.*p_work)();
    p_state.counters["allocations"] = static_cast<double>(s_allocations - before);

    for (auto _ : p_state) (message.*p_work)();
    // The copy is measured on buffers of its own, apart from the writer that p_work may clear and
    // fill.
    const std::vector<uint8_t> bytes(message.Writer.Bytes().begin(), message.Writer.Bytes().end());
    std::vector<uint8_t> copy(bytes.size());
    const double copying = Nanoseconds([&] {
        std::memcpy(copy.data(), bytes.data(), bytes.size());
        benchmark::DoNotOptimize(copy.data());
        // Makes the compiler assume that memory is read and changed here, so it can't drop the
        // repeated copies.
        benchmark::ClobberMemory();
    });
    p_state.counters["bytes"] = static_cast<double>(bytes.size());
    // Measured again in the same way as the copy, instead of using the time of the loop above. 30
    // ns against 10 ns give a ratio of 3.
    p_state.counters["ratio"] = Nanoseconds([&] { (message.*p_work)(); }) / copying;
}

BENCHMARK_CAPTURE(Measure, WritePosition, Position, &Message::Write);
BENCHMARK_CAPTURE(Measure, ReadPosition, Position, &Message::Read);
BENCHMARK_CAPTURE(Measure, WriteRotation, Rotation, &Message::Write);
BENCHMARK_CAPTURE(Measure, ReadRotation, Rotation, &Message::Read);
BENCHMARK_CAPTURE(Measure, WriteLogin, Login, &Message::Write);
BENCHMARK_CAPTURE(Measure, ReadLogin, Login, &Message::Read);
BENCHMARK_CAPTURE(Measure, WriteHundredMixed, HundredMixed, &Message::Write);
BENCHMARK_CAPTURE(Measure, ReadHundredMixed, HundredMixed, &Message::Read);
BENCHMARK_CAPTURE(Measure, CompareHundredMixed, HundredMixed, &Message::Compare);

}
}
