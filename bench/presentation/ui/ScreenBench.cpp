// Measures what a full screen, a shop, costs in each frame: processor time and draw calls.
#include <benchmark/benchmark.h>

#include "engine/ui/Label.h"
#include "engine/ui/UiBatches.h"
#include "engine/ui/controls/ScrollView.h"
#include "tests/TestScreen.h"

namespace Drovix::Engine {
namespace {

// Writes the screen as JSON: a menu with a gallery of 98 cards, "Card 0" to "Card 97". The comma
// goes before each card but the first, so the list has none at its end.
std::string Shop() {
    std::string cards;
    for (int i = 0; i < 98; ++i)
        cards += std::string(i > 0 ? "," : "") + R"({"Is": "Card", "icon": "IconBolt", "text": "Card )" +
                 std::to_string(i) + "\"}";
    return R"({"Is": "Menu", "text": "Shop", "width": 1240, "Children": [{"Is": "Gallery", "cell": [72, 72], "Children": [)" +
           cards + "]}]}";
}

void Frames(benchmark::State& p_state, void (*p_change)(TestScreen& p_screen, int p_frame)) {
    TestScreen screen(Shop());
    UiBatches batches;
    // Goes round for as long as FinishLoads returns true, so that this work is done before the
    // timed loop starts.
    do batches.UpdateScreen();
    while (Assets::FinishLoads());
    int frame = 0;
    for (auto _ : p_state) {
        p_change(screen, ++frame);
        RunFrame(1 / 30.0);
        benchmark::DoNotOptimize(batches.UpdateScreen());
    }
    p_state.counters["elements"] = static_cast<double>(screen.Root->FindAllBelow<RectTransform>().size());
    // Both this and the quads describe the batches as the last frame left them. A quad has four
    // vertices, so 400 vertices count as 100 quads.
    p_state.counters["draw calls"] = static_cast<double>(batches.Batches.size());
    p_state.counters["quads"] = static_cast<double>(batches.Vertices.size() / 4);
}
BENCHMARK_CAPTURE(Frames, ShopAtRest, [](TestScreen&, int) {})->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Frames, ShopWithATimer, [](TestScreen& p_screen, int p_frame) {
    p_screen.Get<Label>("Title").SetText(std::to_string(p_frame));
})->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Frames, ShopScrolling, [](TestScreen& p_screen, int p_frame) {
    // Moves by one in each frame and jumps back from 29 to 0.
    p_screen.Get<ScrollView>("Gallery").Content().SetAnchoredY(static_cast<float>(p_frame % 30));
})->Unit(benchmark::kMicrosecond);

}
}
