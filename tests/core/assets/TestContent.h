// Authored files that a test writes, known to the program as a catalogue.
#pragma once
#include <filesystem>
#include <fstream>
#include <map>
#include <string>

#include "core/assets/AssetLoad.h"
#include "core/assets/Catalogues.h"
#include "core/types/Json.h"
#include "engine/Provided.h"
#include "tests/TestMatch.h"
#include "tests/support/TestFolder.h"

namespace Drovix::Assets {

class TestContent {
public:
    struct File {
        std::string Type;
        std::string Text;
        std::vector<std::string> Dependencies = {};
    };

    /// The files by their keys. They are added to the game's content, and replace what it has under the same key.
    explicit TestContent(const std::map<std::string, File>& p_files) {
        std::string catalogue = "{";
        for (const auto& [key, file] : p_files) {
            AllCatalogues().Remove(key);
            Write(Folder / "test" / (key + ".json"), file.Text);
            catalogue += (catalogue == "{" ? "" : ",\n") + ToJson(key) + ": " +
                         ToJson(CatalogueEntry{file.Type, key + ".json", file.Dependencies});
        }
        Write(Folder / "test" / "catalog_test.json", catalogue + "}");
        AllCatalogues().Add(Folder, "test");
    }

    static void Write(const std::filesystem::path& p_file, const std::string& p_text) {
        std::filesystem::create_directories(p_file.parent_path());
        std::ofstream(p_file) << p_text;
    }

    const TestFolder Folder;

private:
    /// The workers read the catalogues, perhaps still for an earlier test.
    static void Use(const Catalogues& p_catalogues) {
        FinishLoads();
        AllCatalogues() = p_catalogues;
    }
    const Replaced m_catalogues{Use, (TestMatch::ConfigsOfGame(), AllCatalogues()), AllCatalogues()};
};

}
