// Authored files of every kind, spoiled in a few places: whatever they say, a broken one is an error and no crash.
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <iterator>

#include "app/Program.h"
#include "core/assets/AssetContent.h"
#include "core/assets/ContentFile.h"
#include "engine/Loop.h"

using namespace Drovix;
using namespace Drovix::Assets;
namespace fs = std::filesystem;

/// The assets that are read as they stand.
static std::vector<CatalogueEntry> AuthoredAssets() {
    const Engine::RunningRoutine loading(InvokeHooksAndWait(PartsOfProgram().MainPreInit));
    while (loading.IsRunning()) Engine::RunFrame(0);
    std::vector<CatalogueEntry> assets;
    for (const auto& [key, entry] : AllCatalogues().All())
        if (!entry.IsBaked) assets.push_back(entry);
    return assets;
}

/// Mostly changes numbers, because code that reads a file tends to use them without a check.
static void Spoil(std::string& p_text, size_t p_at, uint8_t p_how) {
    constexpr std::string_view DIGITS = "-0123456789.", MARKS = "{}[]\",:0-e9.nt\\";
    constexpr const char* NUMBERS[] = {"-1", "0", "1e-30", "1e9", "4294967296", "-1e38", "65535", "0.5"};
    switch (p_how % 16) {
        case 0:
            p_text.insert(p_at, p_text.substr(p_at / 2, p_how));
            break;
        case 1:
            p_text.erase(p_at, p_how);
            break;
        case 2:
            p_text[p_at] = MARKS[p_how % MARKS.size()];
            break;
        default:
            const size_t begin = p_text.find_first_of(DIGITS, p_at);
            if (begin == std::string::npos) break;
            p_text.replace(begin, p_text.find_first_not_of(DIGITS, begin) - begin,
                           NUMBERS[p_how / 16 % std::size(NUMBERS)]);
    }
}

/// The first bytes choose the file. Each further pair says where it is spoiled and how.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* p_data, size_t p_size) {
    constexpr size_t MOST = 4;
    if (p_size < 5) return 0;
    static const std::vector<CatalogueEntry> assets = AuthoredAssets();
    CatalogueEntry entry = assets[(p_data[0] * 256 + p_data[1]) % assets.size()];
    std::string text = ReadContentFile(entry.File);
    for (size_t i = 2; i + 2 < p_size && i < 3 * MOST && !text.empty(); i += 3)
        Spoil(text, (p_data[i] * 256 + p_data[i + 1]) * text.size() / 65536, p_data[i + 2]);

    static const fs::path folder = fs::temp_directory_path();
    const fs::path file = folder / ("spoiled." + std::to_string(getpid()) + fs::path(entry.File).extension().string());
    std::ofstream(file) << text;
    entry.File = file;
    try {
        (void)ReadAsset(entry);
    } catch (const ContentError&) {
    }
    fs::remove(file);
    return 0;
}
