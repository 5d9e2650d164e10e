/*
 * Reads a content folder as a whole and gathers its problems as lines of text, so that one broken
 * asset doesn't hide the others. CheckContent first loads the catalogues, layer names and texts,
 * because the checks of references and terms look things up in them. A Checker then reads each
 * catalogued asset and walks through its values by their type descriptions. On the way it keeps
 * the values and objects that the checks of the parts and of the configuration collection need
 * afterwards. The last checks go the other way, from the files on disk to the catalogues and
 * translations.
 */
#include "core/assets/ContentCheck.h"

#include <algorithm>
#include <set>

#include "core/assets/AssetContent.h"
#include "core/assets/ComponentNumbers.h"
#include "core/assets/Config.h"
#include "core/assets/ContentFile.h"
#include "core/assets/PartCheck.h"
#include "core/assets/SceneComponents.h"
#include "core/base/Csv.h"
#include "core/localization/TermTable.h"
#include "core/types/TypeTable.h"
#include "engine/animation/Controller.h"
#include "engine/render/Art.h"
#include "engine/render/Material.h"

namespace Drovix::Assets {
namespace {

// Checks one asset after another and collects results over all of them. It holds only references
// to the folder and the catalogues, so both must outlive it.
class Checker {
public:
    Checker(const std::filesystem::path& p_folder, const Catalogues& p_catalogues)
        : m_folder(p_folder), m_catalogues(p_catalogues) {}

    void Check(const std::string& p_key, const CatalogueEntry& p_entry) {
        if (!std::filesystem::exists(p_entry.File)) return;  // another check reports it
        try {
            // Set before anything is checked, because Report puts it in front of each problem.
            m_file = p_entry.File;
            const AssetContent content = ReadAsset(p_entry, m_catalogues);
            if (const auto* value = std::get_if<AnyComponent>(&content)) {
                CheckValue(*AllTypes().TypeOf(*value), *value);
                if (value->Is<Engine::MaterialSettings>()) CheckShader(value->As<Engine::MaterialSettings>().Shader);
                Values.emplace(p_key, *value);
            } else if (const auto* entity = std::get_if<EntityTemplateContent>(&content)) {
                CheckTemplate(*entity);
            } else if (const auto* object = std::get_if<ObjectContent>(&content)) {
                CheckObject(*object);
                // A single object is kept as a file with one root, in the same form as a scene
                // with all its roots, so CheckParts can treat both alike.
                Objects[p_key] = {p_entry.File, {*object}};
            } else if (const auto* scene = std::get_if<SceneContent>(&content)) {
                for (const ObjectContent& root : scene->Roots) CheckObject(root);
                Objects[p_key] = {p_entry.File, scene->Roots};
            }
        } catch (const ContentError& error) {
            // Ends the check of this asset only; problems found in it before stay in the list. The
            // message goes in as it is, since a ContentError names its file itself.
            Problems.push_back(error.what());
        }
    }

    std::vector<std::string> Problems;
    // The assets that are a single described value, by key. CheckCollection looks up the
    // configurations here instead of reading them again.
    std::map<std::string, AnyComponent> Values;
    std::map<std::string, ObjectFile> Objects;
    // These views point to the names in the type records, not into the content, so they may be
    // handed out after the Checker is gone.
    std::set<std::string_view> UsedComponents;

private:
    void CheckTemplate(const EntityTemplateContent& p_template) {
        std::set<std::string_view> names;
        for (const AnyComponent& component : p_template.Components) {
            const TypeRecord& type = *AllTypes().TypeOf(component);
            names.insert(type.Name);
            CheckValue(type, component);
        }
        if (names.empty()) Report("EntityTemplate", "has no component");
        if (names.contains("UIElement") && !names.contains("ClientViewPrefab"))
            Report("UIElement", "has no ClientViewPrefab, so there is nothing to see");
    }

    // Goes down through all children. The values to check are described by the settings type of
    // each component, not by the component type itself.
    void CheckObject(const ObjectContent& p_object) {
        for (const auto& [type, settings] : p_object.Components) {
            UsedComponents.insert(type->Name);
            CheckValue(*SettingsOf(*type), settings);
        }
        for (const ObjectContent& child : p_object.Children) CheckObject(child);
    }

    // The type's name begins the place, and Visit adds a point and a name for each member:
    // Templates in a CreateEntities becomes "CreateEntities.Templates". KindsOf compares such
    // places, so their form matters beyond the messages.
    void CheckValue(const TypeRecord& p_type, const AnyComponent& p_value) {
        Visit(p_type.Info, p_type.ValueOf(p_value), std::string(p_type.Name));
    }

    /// Looks for references to assets and for terms, however deep they are.
    void Visit(const TypeInfo& p_type, const void* p_value, const std::string& p_place) {
        // Stands before the test for a struct, so that a text is checked as one term and not
        // member by member.
        if (&p_type == &InfoOf<LocalizedString>())
            return CheckTerm(*static_cast<const LocalizedString*>(p_value), p_place);
        if (p_type.Kind == TypeInfo::EKind::Struct) {
            for (const TypeMembers::Field& field : p_type.Members().Fields)
                Visit(*field.Type, static_cast<const char*>(p_value) + field.Offset,
                      p_place + "." + std::string(field.Name));
        } else if (p_type.Element) {
            // The callback gets its surroundings through a single untyped pointer, so they are
            // bundled here. The bundle lives only as long as this call of Visit.
            struct Walk {
                Checker& Self;
                const TypeInfo& Type;
                const std::string& Place;
            } walk{*this, p_type, p_place};
            // The element of a reference is its key, so where KindsOf knows the type, the element
            // is read as a string. Other elements are visited under the same place without an
            // index: a problem in the third entry of a list names the list, not the entry.
            p_type.Visit(p_value, {&walk, [](void* p_walk, const void*, const void* p_element) {
                                       const auto& [self, type, place] = *static_cast<Walk*>(p_walk);
                                       if (const char* kinds = KindsOf(type, place))
                                           self.CheckReference(*static_cast<const std::string*>(p_element), kinds,
                                                               place);
                                       else
                                           self.Visit(*type.Element, p_element, place);
                                   }});
        }
    }

    /// The kinds of assets that a reference of that type may name; empty when it may name any. Null when the type is no
    /// reference.
    static const char* KindsOf(const TypeInfo& p_type, std::string_view p_place) {
        // On the wire these are references to any asset, so their type doesn't tell.
        if (p_place.ends_with("ViewScene.SceneRef")) return "Scene Landscape";
        // Must stand before the general line for AssetReference, which would accept any asset
        // here.
        if (&p_type == &InfoOf<AssetReference>() && p_place == "CreateEntities.Templates") return "EntityTemplate";
        // Empty and not null: with null, Visit would walk the key as a plain value and never look
        // it up in the catalogues.
        if (&p_type == &InfoOf<AssetReference>()) return "";
        if (&p_type == &InfoOf<ObjectReference>()) return "EntityTemplate Object Landscape Screen";
        if (&p_type == &InfoOf<SpriteReference>()) return "Sprite";
        if (&p_type == &InfoOf<PictureReference>()) return "Picture";
        if (&p_type == &InfoOf<ModelReference>()) return "Model";
        if (&p_type == &InfoOf<AnimationReference>()) return "Animation";
        if (&p_type == &InfoOf<MaterialReference>()) return "Material";
        return nullptr;
    }

    // A type fits when its name occurs in p_kinds. For the kinds "Sprite", an asset of type
    // Picture gives a problem; for empty kinds it is enough that a catalogue has the key. A
    // landscape is set apart first, because its own type doesn't tell what the named piece is.
    void CheckReference(const std::string& p_key, std::string_view p_kinds, const std::string& p_place) {
        const CatalogueEntry* found = m_catalogues.Find(p_key);
        if (!found)
            Report(p_place, "no catalogue has \"" + p_key + "\"");
        else if (found->Type == "Landscape")
            CheckPiece(*found, p_key, p_kinds, p_place);
        else if (!p_kinds.empty() && p_kinds.find(found->Type) == p_kinds.npos)
            Report(p_place, "\"" + p_key + "\" is of type " + found->Type + ", must be " + std::string(p_kinds));
    }

    /// The part in the key says whether the piece is a scene or an object.
    void CheckPiece(const CatalogueEntry& p_landscape, const std::string& p_key, std::string_view p_kinds,
                    const std::string& p_place) {
        // Reads just the piece in the brackets: "Valley[Gate]" asks for "Gate". If that is an
        // object, it fits an ObjectReference, whose kinds include Object, but not
        // ViewScene.SceneRef with "Scene Landscape".
        const AssetContent piece = ReadAsset(p_landscape, m_catalogues, Catalogues::PartOf(p_key));
        const std::string kind = std::holds_alternative<SceneContent>(piece) ? "Scene" : "Object";
        if (!p_kinds.empty() && p_kinds.find(kind) == p_kinds.npos)
            Report(p_place, "\"" + p_key + "\" is of type " + kind + ", must be " + std::string(p_kinds));
    }

    // The name comes without folder and ending: Water stands for shaders/Water.glsl. Only the
    // existence of the file is checked, not its text.
    void CheckShader(const std::string& p_name) {
        if (!std::filesystem::exists(m_folder / "shaders" / (p_name + ".glsl")))
            Report("MaterialSettings.Shader", "there is no shaders/" + p_name + ".glsl");
    }

    void CheckTerm(const LocalizedString& p_text, const std::string& p_place) {
        // A broken table is reported once, and not again for each term of the game.
        if (Localization::TermTable::Languages().empty()) return;
        // Getting the term itself back is taken as the sign that no table has it. The test for an
        // empty term must come first, because the term is dereferenced after it.
        if (!IsEmpty(p_text.Term) && Localization::TermTable::Translate(p_text) == *p_text.Term)
            Report(p_place, "no table of texts has \"" + *p_text.Term + "\"");
    }

    void Report(const std::string& p_place, const std::string& p_problem) {
        Problems.push_back(m_file + ": " + p_place + ": " + p_problem);
    }

    const std::filesystem::path& m_folder;
    const Catalogues& m_catalogues;
    // The asset that Check is working on. It stays the same while CheckPiece reads a landscape, so
    // a wrong reference is reported for the file that contains it.
    std::string m_file;
};

// Finds asset files that no catalogue names, which would otherwise lie unused without notice.
void CheckFiles(const std::filesystem::path& p_folder, const Catalogues& p_catalogues,
                std::vector<std::string>& p_problems) {
    std::set<std::filesystem::path> known;
    // Paths are compared by their parts, without asking the disk. They match because the entries
    // include their folder and both sides begin with the same p_folder.
    for (const auto& [key, entry] : p_catalogues.All()) known.insert(entry.File);
    std::error_code isMissing;  // which another check reports
    // With an error code, a missing folder gives the end iterator, so the loop doesn't run and
    // nothing is thrown.
    std::filesystem::recursive_directory_iterator files(p_folder, isMissing), end;
    for (; files != end; ++files) {
        const std::filesystem::path& file = files->path();
        // The services read their folder themselves.
        if (file == p_folder / "services") files.disable_recursion_pending();
        // Depth 0 is the content folder itself, where no assets are expected. So Notes.json there
        // is passed over, while Props/Crate.json has depth 1 and must be known. The lists of the
        // catalogues are no assets either.
        const bool isAsset =
            files.depth() > 0 && file.extension() == ".json" && !file.filename().string().starts_with("catalog_");
        if (isAsset && !known.contains(file)) p_problems.push_back(file.string() + ": no catalogue has this file");
    }
}

/// Without a translation, players read the text of the first language, which nobody else notices.
void CheckTranslations(const std::filesystem::path& p_texts, std::vector<std::string>& p_problems) {
    std::error_code isMissing;  // which another check reports
    for (const auto& table : std::filesystem::directory_iterator(p_texts, isMissing)) {
        if (table.path().extension() != ".csv") continue;
        // The first row has the headings. Column 0 is the term, column 1 the first language, and
        // the others are translations. A row "Yes", "Yes", "" gives one problem with the heading
        // of column 2. If column 1 is empty too, nothing is reported, and cells beyond the end of
        // a row or of the headings are ignored.
        const std::vector<CsvRow> rows = ParseCsv(ReadContentFile(table.path()), ECsvQuotes::WhereNeeded, true);
        for (const CsvRow& row : rows)
            for (size_t i = 2; i < row.size() && i < rows[0].size(); ++i)
                if (row[i].empty() && !row[1].empty())
                    p_problems.push_back(table.path().string() + ": \"" + row[0] + "\" has no text in " + rows[0][i]);
    }
}

// Repeats on the values already read what the start of the program demands of the configurations,
// but lists the problems instead of stopping at the first.
void CheckCollection(const std::map<std::string, AnyComponent>& p_values, std::vector<std::string>& p_problems) {
    const auto found = p_values.find(Configs::RuntimeConfigCollection::CONFIG_COLLECTION_ADDRESS);
    if (found == p_values.end() || !found->second.Is<Configs::ConfigCollection>()) {
        p_problems.push_back("There is no configuration collection");
        // Without the list, CheckConfigs would report every configuration as missing.
        return;
    }
    std::vector<AnyComponent> configs;
    for (const AssetReference& reference : found->second.As<Configs::ConfigCollection>().Configs) {
        const std::string key = reference.RuntimeKey().value_or("");
        const auto value = p_values.find(key);
        // The same condition under which the program accepts a configuration when it loads.
        if (value != p_values.end() && NumberIn("Config", value->second) != NO_NUMBER)
            configs.push_back(value->second);
        else
            p_problems.push_back(found->first + ": \"" + key + "\" is no configuration that can be loaded");
    }
    // Only usable values are counted. A listed configuration that can't be read may thus give two
    // lines: one for its key above, and one for its component, which has no configuration.
    for (std::string& problem : Configs::CheckConfigs(configs)) p_problems.push_back(std::move(problem));
}

}

std::vector<std::string> CheckContent(const std::filesystem::path& p_folder, std::set<std::string_view>* p_used) {
    std::vector<std::string> problems;
    Catalogues catalogues;
    // Loading stops at the first broken catalogue, but the assets of those before it are still
    // checked below.
    if (auto result = ContentCatalogsInitializer::Load(p_folder, catalogues); !result.Error.empty())
        problems.push_back(std::move(result.Error));
    // Must come before the Checker runs, which needs the texts for its terms. A failure becomes a
    // line like any other, and the remaining checks go on.
    try {
        ContentCatalogsInitializer::LoadNames(p_folder);
    } catch (const std::exception& error) {
        problems.push_back(error.what());
    }
    std::ranges::move(CheckCatalogues(catalogues), std::back_inserter(problems));
    Checker checker(p_folder, catalogues);
    // The entries are sorted by key, so the problems come in the same order on each run.
    for (const auto& [key, entry] : catalogues.All()) checker.Check(key, entry);
    std::ranges::move(checker.Problems, std::back_inserter(problems));
    // Needs the objects of all assets, so it can't be done while they are still being read.
    std::ranges::move(CheckParts(checker.Objects), std::back_inserter(problems));
    CheckCollection(checker.Values, problems);
    CheckFiles(p_folder, catalogues, problems);
    CheckTranslations(p_folder / "texts", problems);
    if (p_used) *p_used = std::move(checker.UsedComponents);
    return problems;
}

}
