// The colours and shapes that players can choose, and the wardrobe, which turns choices into edits.
#include <map>

#include "core/views/Listed.h"
#include "engine/ui/Label.h"
#include "engine/ui/controls/Slider.h"
#include "presentation/avatars/AvatarView.h"
#include "presentation/avatars/custo/ItemGrid.h"

namespace Drovix::Avatars::Custo::UI {

using namespace Inputs;

/// Null until the player's own avatar is shown.
static const Avatar* ShownAvatar(Contexts& p_client) {
    // The pointer leads into the avatar of the renderer. Ask again for each use instead of keeping
    // it, as the view or its renderer can be missing at another time.
    const AvatarView* view = AvatarView::TryGetLocalAvatarView(p_client.game);
    return view && view->Renderer() ? &view->Renderer()->CompleteAvatar() : nullptr;
}

struct ColorGridItem final : AGridItem {
    Part<Engine::Image> Swatch{*this, "Swatch"};
};

/// The colours of a palette, as copies of one tile.
class AColorMenuView : public ACustoCategoryView {
public:
    JAction<EBodyPart, int32_t> OnSelectColor;

    // An index without a tile, such as -1, clears the whole selection. Tiles that were already
    // selected don't wobble again.
    void Mark(int32_t p_index) const {
        for (int32_t i = 0; ColorGridItem * tile : m_instances) tile->ToggleSelect(i++ == p_index);
    }

protected:
    void ShowPalette(const std::string& p_pattern, const ColorPalette& p_palette) {
        // Tiles are added but never removed. With 5 tiles, a palette of 8 adds the numbers 5 to 7,
        // and a later palette of 3 hides 3 to 7. A view must always pass the same pattern, because
        // the tiles don't remember which one they came from.
        for (auto index = static_cast<int32_t>(m_instances.size()); index < std::ssize(p_palette.Colors); ++index) {
            Engine::Object& tile =
                CopyOf(PartOf<ColorGridItem>(Owner(), p_pattern).Owner(), p_pattern + std::to_string(index));
            m_instances.push_back(tile.Find<ColorGridItem>());
            OnClickOf(tile, [this, index] {
                // The category is read at the click, not when the tile is made, because the same
                // tile serves the palettes of many items.
                Mark(index);
                OnSelectColor.Invoke(Entity().Get<CustoCategory>().Category, index);
            });
        }
        for (size_t i = 0; i < m_instances.size(); ++i) {
            m_instances[i]->ToggleVisible(i < p_palette.Count());
            m_instances[i]->Swatch->SetColor(p_palette[i]);
        }
    }

private:
    std::vector<ColorGridItem*> m_instances;
};

/// Shows the colours of the item that was chosen last.
class CustoColorPaletteView final : public AColorMenuView {
    // An item without a palette counts as one with no colours, so the tiles of the item before it
    // are hidden.
    void Initialize() override {
        WhileLinked(Beside<AvatarCustoItemGrid>().OnItemSelect.Subscribe(
            [this](BuyableGridItem* p_tile) { ShowPalette("Color", p_tile->Item->Palette.value_or(ColorPalette())); }));
    }
    void OnChanged(UIEntity&, const CustoCategory&) override {
        // Hides the colours of the last category. The tiles stay in the list for the next item.
        ShowPalette("Color", {});
        m_itemName->SetText("");
    }

    Part<Engine::Label> m_itemName{*this, "ItemName"};
};

// The skin colours come from the default avatar, not from an item. In other categories the palette
// is empty, so no tile can be clicked and OnSelectColor always reports Skin.
class AvatarSkinColorMenuView final : public AColorMenuView {
    void OnChanged(UIEntity&, const CustoCategory& p_category) override {
        const bool isShown = p_category.Category == EBodyPart::Skin;
        m_skins->Display(isShown);
        ShowPalette("SkinColor", isShown ? DefaultAvatar(Role()).ColorPalette : ColorPalette());
    }

    Part<Engine::CanvasGroup> m_skins{*this, "Skins"};
};

struct DeformationSliderSettings {
    std::string DeformationID;
    // Mirrors the value in both directions. A slider at 0.3 sends 0.7, and a stored 0.7 puts the
    // slider back to 0.3.
    bool Inverse = false;
};
FIELDS(DeformationSliderSettings, DeformationID, Inverse)

/// For the object of a slider from 0 to 1.
struct AvatarDeformationSlider final : Engine::ComponentWith<DeformationSliderSettings> {
    Engine::Slider& Control() const { return *m_control; }
    /// Converts the slider's value to the deformation's value, and back.
    float Convert(float p_value) const { return Get().Inverse ? 1 - p_value : p_value; }

    Part<Engine::Slider> m_control{*this};
};

class AvatarDeformationMenuView final : public ACustoCategoryView {
    void Initialize() override {
        for (const AvatarDeformationSlider* slider : Sliders()) {
            // A slider without an ID changes no deformation, so it gets no subscription.
            if (slider->Get().DeformationID.empty()) continue;
            WhileLinked(slider->Control().OnValueChanged.Subscribe([this, slider](float p_value) {
                Send<SetAvatarDeformation>({{slider->Get().DeformationID, slider->Convert(p_value)}});
            }));
        }
    }

    void OnChanged(UIEntity&, const CustoCategory& p_category) override {
        m_shapes->Display(p_category.Category == EBodyPart::Deformation);
        const Avatar* avatar = ShownAvatar(Role());
        // Until the avatar is shown, the sliders stay where they are. They are read again at the
        // next change of category.
        if (!avatar) return;
        // The values are set without notifying. Otherwise opening a category would send
        // SetAvatarDeformation for changes that the player didn't make. A slider whose ID the
        // avatar doesn't have keeps its position.
        for (const AvatarDeformationSlider* slider : Sliders())
            for (const auto& [key, value] : avatar->Deformations)
                if (key == slider->Get().DeformationID) slider->Control().SetValueWithoutNotify(slider->Convert(value));
    }

    Engine::PooledVector<AvatarDeformationSlider*> Sliders() const {
        return Owner().FindAllBelow<AvatarDeformationSlider>();
    }

    Part<Engine::CanvasGroup> m_shapes{*this, "Shapes"};
};

/// Remembers for each category the item and the colour that were chosen last. This view must come after the grid and
/// the palettes, so that they already show a new category when it chooses there.
class AvatarCustoItemWardrobe final : public ACustoCategoryView {
    void Initialize() override {
        WhileLinked(
            Beside<AvatarCustoItemGrid>().OnItemSelect.Subscribe(this, &AvatarCustoItemWardrobe::OnUpdateAvatar));
        WhileLinked(
            Beside<CustoColorPaletteView>().OnSelectColor.Subscribe(this, &AvatarCustoItemWardrobe::OnSelectColor));
        // Both palettes use the same handler, because the category that comes with the index tells
        // them apart.
        WhileLinked(
            Beside<AvatarSkinColorMenuView>().OnSelectColor.Subscribe(this, &AvatarCustoItemWardrobe::OnSelectColor));
        // The maps are filled only when this routine gets past its wait. Until then OnChanged
        // finds nothing to choose.
        Run(Remember());
    }

    /// The items of the default avatar are included. Otherwise a new player would see nothing chosen, and no colours.
    Engine::Routine Remember() {
        while (!ShownAvatar(Role()) || !Beside<AvatarCustoItemGrid>().IsBuilt()) co_await Engine::NextFrame();
        // The loop has just checked this pointer, and nothing waits between the check and the last
        // use of the avatar. A wait in between would need a new check.
        const Avatar& avatar = *ShownAvatar(Role());
        for (const auto& [item, color] : avatar.Items) {
            m_equippedItems[item->BodyPart()] = item;
            m_colorIndex[item->BodyPart()] = color;
        }
        // The skin has a colour but no item, so it is only in this map and the grid has nothing to
        // select for it.
        m_colorIndex[EBodyPart::Skin] = avatar.SkinColorInColorpalette;
        // A category may have arrived while the maps were still empty. Its choice is made up for
        // here.
        if (Entity().Has<CustoCategory>()) OnChanged(Entity(), Entity().Get<CustoCategory>());
    }

    void OnChanged(UIEntity&, const CustoCategory& p_category) override {
        // Uses find, because the index operator would add an empty pointer for an unknown
        // category, and that can't be dereferenced.
        if (const auto worn = m_equippedItems.find(p_category.Category); worn != m_equippedItems.end())
            Beside<AvatarCustoItemGrid>().ForceSelect(*worn->second);
        // Without the check, the index operator would add a 0 and mark the first colour before the
        // avatar has been read.
        if (p_category.Category == EBodyPart::Skin && m_colorIndex.contains(EBodyPart::Skin))
            Beside<AvatarSkinColorMenuView>().Mark(m_colorIndex[EBodyPart::Skin]);
    }

    void OnSelectColor(EBodyPart p_category, int32_t p_index) {
        m_colorIndex[p_category] = p_index;
        Send<SetAvatarColor>({p_category, p_index});
    }

    void OnUpdateAvatar(BuyableGridItem* p_tile) {
        const Item& item = *p_tile->Item;
        // A body part without a choice so far gets the index 0 here.
        const int32_t chosen = m_colorIndex[item.BodyPart()];
        // Keeps the chosen colour if the palette of the new item has it. With 4 chosen, a palette
        // of 6 keeps 4 and a palette of 3 falls back to 0. A negative index becomes huge in the
        // cast and also gives 0. The map still holds 4, so the next item with enough colours gets
        // it back.
        const int32_t color = item.Palette && static_cast<size_t>(chosen) < item.Palette->Count() ? chosen : 0;
        m_equippedItems[item.BodyPart()] = p_tile->Item;
        p_tile->SetNew(false);
        // The palette must already show this item's colours, which it does in its own handler of
        // OnItemSelect. That is why the order of the views matters here.
        Beside<CustoColorPaletteView>().Mark(color);
        Send<SetAvatarItem>({{p_tile->Item, color}});
    }

    std::map<EBodyPart, int32_t> m_colorIndex;
    // Shares ownership, so a remembered item stays valid even if its tile is gone.
    std::map<EBodyPart, std::shared_ptr<const Item>> m_equippedItems;
};

}

LISTED(Avatars::Custo::UI::ColorGridItem)
LISTED(Avatars::Custo::UI::CustoColorPaletteView)
LISTED(Avatars::Custo::UI::AvatarSkinColorMenuView)
LISTED(Avatars::Custo::UI::AvatarDeformationSlider)
LISTED(Avatars::Custo::UI::AvatarDeformationMenuView)
LISTED(Avatars::Custo::UI::AvatarCustoItemWardrobe)
