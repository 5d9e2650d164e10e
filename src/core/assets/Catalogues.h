// The assets of the content, by key. A catalogue is a folder with a list of its assets, catalog_<folder>.json:
//
//     {"Crate": {"Type": "EntityTemplate", "File": "Crate.json"}}
#pragma once
#include <filesystem>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "core/assets/ContentError.h"
#include "engine/Fields.h"
#include "engine/Routine.h"

namespace Drovix::Assets {

/// Says where an asset is and what it is.
struct CatalogueEntry {
    std::string Type;  ///< a row of s_types in AssetContent.cpp, or the described type of which it is a value
    std::string File;  ///< in the folder of its catalogue
    std::vector<std::string> Dependencies;  ///< keys of the assets that are loaded with it
    bool IsBaked = false;                   ///< the build makes it: its file lies in baked/ beside the program
};
FIELDS(CatalogueEntry, Type, File, Dependencies, IsBaked)

/// The names of the catalogues, in the order in which they are loaded.
struct ContentCatalogsList {
    std::vector<std::string> Catalogs;
};
FIELDS(ContentCatalogsList, Catalogs)

/// Filled at start-up. It never changes after that, so any thread may read it.
class Catalogues {
public:
    /// Adds the catalogue of that name in p_folder. When it throws a ContentError, it has added nothing. A key that is
    /// known already keeps its asset; CheckCatalogues reports it.
    void Add(const std::filesystem::path& p_folder, const std::string& p_name);
    void Remove(const std::string& p_key) { m_entries.erase(p_key); }

    /// The key may name a part: "Atlas[Sword]". Null when no catalogue has it.
    const CatalogueEntry* Find(std::string_view p_key) const;
    /// The part that a key names, such as "Sword"; empty when it names none.
    static std::string_view PartOf(std::string_view p_key);

    using Entries = std::map<std::string, CatalogueEntry, std::less<>>;
    const Entries& All() const { return m_entries; }  ///< here each File includes its folder
    const std::vector<std::string>& Doubles() const { return m_doubles; }

private:
    Entries m_entries;
    std::vector<std::string> m_doubles;
};

/// The catalogues of the program.
Catalogues& AllCatalogues();

/// The entries that name a missing file or asset, and those that are there twice; one line each.
std::vector<std::string> CheckCatalogues(const Catalogues& p_catalogues);

class ContentCatalogsInitializer {
public:
    /// Runs at the start of the program, before anything else is loaded.
    static Engine::Routine _LoadCatalogs();

    struct Result {
        size_t Loaded = 0;
        std::string Error;  ///< empty when all is well
    };
    /// Loads the catalogues of a content folder, up to the first that is broken.
    static Result Load(const std::filesystem::path& p_folder, Catalogues& p_catalogues);
    /// Loads two more things that every part of the program needs: the names of the physics layers, and the texts.
    static void LoadNames(const std::filesystem::path& p_folder);
};

}
