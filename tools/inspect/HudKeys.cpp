/*
 * Goes through the entity templates of a content folder and follows those with a screen outside
 * the menus down to their buttons. Each button bound to W, A, S or D adds a line to Problems. All
 * the work happens in the constructor of HudKeys, which loads the catalogues first because every
 * later step looks things up in them; CheckHudKeys then takes the finished list.
 */
#include "tools/inspect/HudKeys.h"

#include "core/assets/AssetContent.h"
#include "core/assets/Catalogues.h"
#include "core/assets/ContentError.h"
#include "core/components/ViewComponents.h"
#include "data/ui/Elements.h"
#include "engine/ui/controls/KeyBinding.h"

namespace Drovix::Inspect {
namespace {

bool IsWalkingKey(Engine::EKey p_key) {
    using enum Engine::EKey;
    return p_key == W || p_key == A || p_key == S || p_key == D;
}

class HudKeys {
public:
    explicit HudKeys(const std::filesystem::path& p_folder) {
        Assets::ContentCatalogsInitializer::Load(p_folder, m_catalogues);
        for (const auto& [key, entry] : m_catalogues.All())
            if (entry.Type == "EntityTemplate") CheckTemplate(entry);
    }

    std::vector<std::string> Problems;

private:
    // A template counts only when it has both components: one tells the group, the other names the
    // screen.
    void CheckTemplate(const Assets::CatalogueEntry& p_entry) {
        const auto content = Read<Assets::EntityTemplateContent>(p_entry);
        if (!content) return;
        const UI::UIElement* element = Find<UI::UIElement>(*content);
        const auto* view = Find<Views::ClientViewPrefab>(*content);
        // In a menu, nobody walks.
        if (!element || !view || element->UIGroup == UI::EUIGroup::Menus) return;
        CheckScreen(view->ViewRef.RuntimeKey().value_or(""));
    }

    // Called for screens and for the templates inside them, so a line names the file in which the
    // button stands. A template used by two screens is reported twice. Keys that no catalogue has
    // are passed over.
    void CheckScreen(const std::string& p_key) {
        const Assets::CatalogueEntry* entry = m_catalogues.Find(p_key);
        if (!entry) return;
        if (const auto screen = Read<Assets::ObjectContent>(*entry)) CheckObject(*screen, entry->File);
    }

    // Looks at the object's own bindings first, then at its template, then at its children.
    void CheckObject(const Assets::ObjectContent& p_object, const std::string& p_file) {
        for (const auto& [type, settings] : p_object.Components)
            if (settings.Is<Engine::KeyBindingSettings>())
                CheckKey(settings.As<Engine::KeyBindingSettings>().Key, p_object, p_file);
        if (p_object.Values.Template) CheckScreen(*p_object.Values.Template);
        for (const Assets::ObjectContent& child : p_object.Children) CheckObject(child, p_file);
    }

    void CheckKey(Engine::EKey p_key, const Assets::ObjectContent& p_button, const std::string& p_file) {
        if (IsWalkingKey(p_key))
            Problems.push_back(p_file + ": " + p_button.Values.Name.value_or("a button") + ": the key " +
                               std::string(NameOf(p_key)) + " walks, so the button needs another one");
    }

    /// Returns nothing for other content, and for a broken file, which another check reports.
    template <class T>
    std::optional<T> Read(const Assets::CatalogueEntry& p_entry) const try {
        Assets::AssetContent content = Assets::ReadAsset(p_entry, m_catalogues);
        // Null when the asset holds another type of content, so callers get nothing.
        T* found = std::get_if<T>(&content);
        return found ? std::optional(std::move(*found)) : std::nullopt;
    } catch (const Assets::ContentError&) {
        return std::nullopt;
    }

    // The result points into the template, and is valid only as long as the caller keeps that.
    template <class T>
    static const T* Find(const Assets::EntityTemplateContent& p_template) {
        for (const AnyComponent& component : p_template.Components)
            if (component.Is<T>()) return &component.As<T>();
        return nullptr;
    }

    Assets::Catalogues m_catalogues;
};

}

std::vector<std::string> CheckHudKeys(const std::filesystem::path& p_folder) {
    // The temporary object lives until the end of this statement, so its list can be moved out.
    return std::move(HudKeys(p_folder).Problems);
}

}
