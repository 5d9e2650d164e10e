/*
 * Maps the keys of assets to their files and checks the map before it is used. _LoadCatalogs reads
 * the list of catalogues, adds each to the one map that the program shares, raises what
 * CheckCatalogues finds, and then loads the layer names and the texts. It must end before assets
 * are requested, because AssetLoader and its workers read the shared map without a lock.
 */
#include "core/assets/Catalogues.h"

#include <algorithm>

#include "core/assets/AssetContent.h"
#include "core/assets/ContentFile.h"
#include "core/base/ContentFolder.h"
#include "core/base/Format.h"
#include "core/base/JDebug.h"
#include "core/localization/TermTable.h"
#include "engine/Clock.h"
#include "engine/Layers.h"

namespace Drovix::Assets {

// Turns each file name into a full path, under BakedFolder for baked entries and in the
// catalogue's own folder otherwise. A catalogue "ui" is read from ui/catalog_ui.json.
void Catalogues::Add(const std::filesystem::path& p_folder, const std::string& p_name) {
    const std::filesystem::path folder = p_folder / p_name;
    auto entries = ReadContentFile<std::map<std::string, CatalogueEntry>>(folder / ("catalog_" + p_name + ".json"));
    for (auto& [key, entry] : entries) {
        entry.File = ((entry.IsBaked ? BakedFolder() : folder) / entry.File).string();
        // The first entry for a key wins. The second is only noted here, and CheckCatalogues
        // reports it.
        if (!m_entries.emplace(key, std::move(entry)).second) m_doubles.push_back(key);
    }
}

const CatalogueEntry* Catalogues::Find(std::string_view p_key) const {
    // Catalogues know nothing of parts: "Tree[Leaf]" finds "Tree". Without a bracket npos leaves
    // the key whole.
    const auto found = m_entries.find(p_key.substr(0, p_key.find('[')));
    return found == m_entries.end() ? nullptr : &found->second;
}

// "Tree[Leaf]" has 10 signs and its bracket at 4, so 10 - 4 - 2 = 4 signs from index 5 on give
// "Leaf". A key that does not end in a bracket has no part. The result points into p_key and must
// not outlive it.
std::string_view Catalogues::PartOf(std::string_view p_key) {
    const size_t open = p_key.find('[');
    return open == p_key.npos || !p_key.ends_with(']') ? "" : p_key.substr(open + 1, p_key.size() - open - 2);
}

Catalogues& AllCatalogues() {
    // Never destroyed, so a worker that still reads while the program exits finds it intact.
    static auto& catalogues = *new Catalogues;
    return catalogues;
}

// Follows the dependencies level by level. Only a loop through p_entry itself counts; one further
// down is reported for its own members. Each entry is reached once, so such a loop ends the walk
// too.
static bool DependsOnItself(const CatalogueEntry& p_entry, const Catalogues& p_catalogues) {
    std::vector<const CatalogueEntry*> reached{&p_entry};
    // Goes by index because push_back may move the list.
    for (size_t i = 0; i < reached.size(); ++i) {
        for (const std::string& key : reached[i]->Dependencies) {
            const CatalogueEntry* next = p_catalogues.Find(key);
            if (next == &p_entry) return true;
            if (next && std::ranges::count(reached, next) == 0) reached.push_back(next);
        }
    }
    return false;
}

std::vector<std::string> CheckCatalogues(const Catalogues& p_catalogues) {
    std::vector<std::string> problems;
    for (const std::string& key : p_catalogues.Doubles()) problems.push_back("\"" + key + "\" is in two catalogues");
    std::map<std::string_view, std::string_view> keyOfFile;
    for (const auto& [key, entry] : p_catalogues.All()) {
        const std::string asset = "\"" + key + "\" (" + entry.File + ")";
        if (!IsAssetType(entry.Type)) problems.push_back(asset + ": nothing is of type \"" + entry.Type + "\"");
        if (!std::filesystem::is_regular_file(entry.File)) problems.push_back(asset + ": the file is missing");
        for (const std::string& dependency : entry.Dependencies)
            if (!p_catalogues.Find(dependency))
                problems.push_back(asset + ": depends on \"" + dependency + "\", which no catalogue has");
        if (DependsOnItself(entry, p_catalogues)) problems.push_back(asset + ": depends on itself");
        // emplace keeps the key that came first, so each later key with that file is reported
        // against it.
        const auto [other, isNew] = keyOfFile.emplace(entry.File, key);
        if (!isNew) problems.push_back(asset + ": \"" + std::string(other->second) + "\" has the same file");
    }
    return problems;
}

ContentCatalogsInitializer::Result ContentCatalogsInitializer::Load(const std::filesystem::path& p_folder,
                                                                    Catalogues& p_catalogues) {
    const std::filesystem::path list = p_folder / CONTENT_CATALOGS_LIST;
    ContentCatalogsList names;
    try {
        names = ReadContentFile<ContentCatalogsList>(list);
    } catch (const ContentError& error) {
        const char* problem = error.what() + list.native().size() + 2;  // the message begins with the path
        return {0, Format("Failed to get catalogs list (Path: %s, Result: %s)", list.c_str(), problem)};
    }
    Result result;
    for (const std::string& name : names.Catalogs) {
        try {
            p_catalogues.Add(p_folder, name);
        } catch (const ContentError& error) {
            result.Error = std::string("Failed to add additional catalog data: ") + error.what();
            // Catalogues added before the broken one stay in p_catalogues, and Loaded counts just
            // those.
            break;
        }
        ++result.Loaded;
    }
    return result;
}

void ContentCatalogsInitializer::LoadNames(const std::filesystem::path& p_folder) {
    const std::filesystem::path file = p_folder / "layers.json";
    auto layers = ReadContentFile<std::vector<std::string>>(file);
    if (layers.size() > 32) RaiseIn(file, Format("has %zu layers, a mask holds 32", layers.size()));
    Engine::SetLayerNames(std::move(layers));
    Localization::TermTable::Load(p_folder / "texts");
}

Engine::Routine ContentCatalogsInitializer::_LoadCatalogs() {
    const std::filesystem::path folder = ContentFolder();
    const auto [loaded, error] = Load(folder, AllCatalogues());
    if (!error.empty()) throw ContentError(error);
    RaiseAny(CheckCatalogues(AllCatalogues()));
    JDebug::Log(Format("[%.1f] %zu catalogs loaded", Engine::SecondsSinceStart(), loaded));
    // Needed before the first object is read, because ReadTree refuses a layer that LayerNamed
    // does not find.
    LoadNames(folder);
    co_return;
}

}
