// The categories of the customization menu, on pages.
#include <algorithm>

#include "core/views/Listed.h"
#include "data/avatars/Items.h"
#include "presentation/avatars/custo/MenuView.h"
#include "presentation/avatars/custo/NewItems.h"

namespace Drovix::Avatars::Custo::UI {

using Drovix::UI::DrovButtonToggle;
using Engine::CanvasGroup;

// Lays the category buttons out on pages that slide sideways. A click sends SelectCustoCategory,
// and the lit button and the marks for new items are updated in OnChanged, when a CustoCategory
// arrives. The pages view keeps the index of the chosen page: title and iterator buttons move the
// pages at once and send the first category of the page, while a category that lies on another
// page moves the pages without sending anything.
struct CustoCategoryButton final : Engine::ComponentWith<CustoCategory> {
    Part<DrovButtonToggle> Toggle{*this};
    Part<CanvasGroup> New{*this, "New"};
};

class CustoCategoryButtonsView final : public ACustoCategoryView {
    void Initialize() override {
        // The action keeps a plain pointer to the button, so the button must live until the view
        // is unlinked and the subscription ends.
        for (const CustoCategoryButton* button : Owner().FindAllBelow<CustoCategoryButton>())
            OnClickOf(button->Owner(), [this, button] { Send<SelectCustoCategory>({button->Get().Category}); });
    }

    void OnChanged(UIEntity&, const CustoCategory& p_category) override {
        for (const CustoCategoryButton* button : Owner().FindAllBelow<CustoCategoryButton>()) {
            button->Toggle->UpdateState(button->Get().Category == p_category.Category);
            button->New->SetAlpha(HasNewItem(button->Get().Category) ? 1 : 0);
        }
    }

    bool HasNewItem(EBodyPart p_category) const {
        // Without a local user, or when the unlocked items belong to another user, the set is
        // empty and no button gets a mark. The set is a temporary copy that lives until any_of
        // returns.
        return std::ranges::any_of(NewItems(Role()),
                                   [&](const auto& p_item) { return p_item->BodyPart() == p_category; });
    }
};

struct CategoryPageSettings {
    PartName TitleButton;  ///< the toggle button that opens the page
};
FIELDS(CategoryPageSettings, TitleButton)

/// A page of the menu. Its category buttons are below its object.
class CustoCategoryPage final : public Engine::ComponentWith<CategoryPageSettings> {
public:
    DrovButtonToggle& TitleButton() const { return *m_titleButton; }

    EBodyPart FirstCategory() const {
        // A page without category buttons answers None, and SelectPage sends that as it is.
        const auto* first = Owner().FindBelow<CustoCategoryButton>();
        return first ? first->Get().Category : EBodyPart::None;
    }

    bool Has(EBodyPart p_category) const {
        return std::ranges::any_of(Owner().FindAllBelow<CustoCategoryButton>(),
                                   [&](const auto* p_button) { return p_button->Get().Category == p_category; });
    }

    /// Moves the page to its place: p_distance pages to the right of the chosen one.
    void MoveTo(int32_t p_distance) {
        // Only the page at distance 0 takes input. The others lose it before the tweens start, so
        // a page that is still fading out can't be touched.
        const bool isChosen = p_distance == 0;
        m_group->SetInteractable(isChosen);
        m_group->SetBlocksTouches(isChosen);
        TitleButton().UpdateState(isChosen);
        // Example: page 2 is chosen and the pages are 800 wide. Page 0 has the distance -2 and
        // goes to -1600, and page 3 goes to 800. Each page uses its own width, so they only sit
        // side by side if the widths are equal.
        const float x = m_rect->Size().X * static_cast<float>(p_distance);
        m_slide = TweenAnchoredPosition(*m_rect, Engine::EAxis::X, x, 0.5f).Ease(Engine::EEase::OutExpo);
        m_fade = TweenAlpha(*m_group, isChosen ? 1 : 0, 0.15f);
    }

private:
    Linked<DrovButtonToggle> m_titleButton{*this, &Settings::TitleButton};
    Part<CanvasGroup> m_group{*this};
    Part<Engine::RectTransform> m_rect{*this};
    Engine::RunningTween m_slide, m_fade;
};

struct PageIteratorSettings {
    bool Inverse = false;
};
FIELDS(PageIteratorSettings, Inverse)

/// For a button that opens the next or the previous page.
struct PageIteratorButton final : Engine::ComponentWith<PageIteratorSettings> {};

class CustoMenuPagesView final : public ACustoCategoryView {
    void Initialize() override {
        // The position in this list is the page number, from left to right. The list is filled
        // here only, so the page numbers that the actions below capture stay valid.
        m_instances = Owner().FindAllBelow<CustoCategoryPage>();
        for (int32_t index = 0; const CustoCategoryPage* page : m_instances) {
            OnClickOf(page->TitleButton().Owner(), [this, index] {
                // A click on the title of the open page does nothing. Otherwise it would throw the
                // player back to the first category of that page.
                if (index != m_currentPage) SelectPage(index);
            });
            ++index;
        }
        // SelectPage clamps the result, so the pages don't wrap around. On the last of three
        // pages, "next" asks for 3 and gets 2 again.
        for (const PageIteratorButton* button : Owner().FindAllBelow<PageIteratorButton>())
            OnClickOf(button->Owner(),
                      [this, button] { SelectPage(m_currentPage + (button->Get().Inverse ? -1 : 1)); });
        SelectPage(0);
    }

    /// Another view can choose a category that is on another page.
    void OnChanged(UIEntity&, const CustoCategory& p_category) override {
        const auto page =
            std::ranges::find_if(m_instances, [&](const auto* p_page) { return p_page->Has(p_category.Category); });
        // If no page has the category, the index equals the number of pages. The check for the end
        // below keeps it from being used.
        const auto index = static_cast<int32_t>(page - m_instances.begin());
        // This must not be SelectPage, which would send the first category of the page and so
        // replace the choice that has just arrived.
        if (page != m_instances.end() && index != m_currentPage) ShowPage(index);
    }

    void SelectPage(int32_t p_index) {
        // Without pages the upper limit of the clamp would be -1, below the lower one, which
        // std::clamp doesn't allow.
        if (m_instances.empty()) return;
        ShowPage(std::clamp(p_index, 0, static_cast<int32_t>(m_instances.size()) - 1));
        Send<SelectCustoCategory>({m_instances[m_currentPage]->FirstCategory()});
    }

    void ShowPage(int32_t p_index) {
        m_currentPage = p_index;
        for (int32_t index = 0; CustoCategoryPage * page : m_instances) page->MoveTo(index++ - m_currentPage);
    }

    Engine::PooledVector<CustoCategoryPage*> m_instances;
    int32_t m_currentPage = 0;
};

}

LISTED(Avatars::Custo::UI::CustoCategoryButton)
LISTED(Avatars::Custo::UI::CustoCategoryButtonsView)
LISTED(Avatars::Custo::UI::CustoCategoryPage)
LISTED(Avatars::Custo::UI::PageIteratorButton)
LISTED(Avatars::Custo::UI::CustoMenuPagesView)
