// The overlay that shows the reward of a claim.
#include "presentation/meta/progression/Rewards.h"

#include "backend/records/ShopUtility.h"
#include "core/base/JDebug.h"
#include "core/localization/NumberText.h"
#include "core/localization/TermTable.h"
#include "core/systems/Scheduled.h"
#include "core/views/Listed.h"
#include "data/avatars/Items.h"
#include "data/meta/Progression.h"
#include "data/ui/Overlays.h"
#include "presentation/meta/cards/Reveal.h"
#include "presentation/ui/elements/Opening.h"
#include "presentation/ui/elements/UISpawner.h"
#include "presentation/ui/widgets/ScreenView.h"

namespace Drovix::Progression::UI {

using namespace Inputs;
using Cards::UI::Reveal;
using Drovix::UI::OverlayConfigComponent;
using Drovix::UI::SetDisplayed;

// Carries a reward from the command to the screen and back. ShowRewardHandler puts it into the
// GettingRewardOverlay component, whose change makes GettingRewardOverlayView reveal its contents
// one by one. At the end, the view sends CloseGettingRewardOverlay, and the handler for it empties
// the component again. An overlay whose case is None counts as free, and only a free one takes a
// new reward. ShowOutfit fills the outfit part by the item's id.
void ShowOutfit(Engine::Object& p_reward, const std::string& p_itemId) {
    const auto item = Avatars::Item::Named(p_itemId);
    // An unknown id is logged, and the part keeps the icon and text it had.
    if (!item) return JDebug::LogError("Cannot load asset with id '" + p_itemId + "'");
    if (item->Asset.IconRef) PartOf<Engine::Image>(p_reward, "Outfit/Icon").SetSprite(item->Asset.IconRef);
    PartOf<Engine::Label>(p_reward, "Outfit/Text").SetText(Localization::TermTable::Translate(item->Asset.DisplayName));
}

struct GettingRewardOverlaySpawner final : Drovix::UI::UISpawner<&OverlayConfigComponent::GettingReward> {};

/// If another reward is already on the screen, or a match runs, the new one isn't shown. The user gets it in any case.
struct ShowRewardHandler : CommandHandler<ShowReward> {
    // Handle dereferences the overlay's entity without a check and relies on this condition.
    bool IsReady() override { return UI().HasUnique<GettingRewardOverlay>(); }
    void Handle(const ShowReward& p_show, const Command&) override {
        // Comes before the early returns: the user owns the new outfit even if the overlay doesn't
        // show it.
        if (p_show.Reward.AvatarAsset) Shop::ShopUtility::ReadOwnedItems(Role());
        UIEntity& overlay = *UI().UniqueEntity<GettingRewardOverlay>();
        if (overlay.Get<GettingRewardOverlay>().Reward.Case != ERewardCase::None) return;
        if (!Cards::UI::MayReveal(Game())) return;
        overlay.Replace<GettingRewardOverlay>({p_show.Reward});
        SetDisplayed(overlay, p_show.Reward.Case != ERewardCase::None);
    }
};

struct CloseGettingRewardOverlayHandler : CommandHandler<CloseGettingRewardOverlay> {
    bool IsReady() override { return UI().HasUnique<GettingRewardOverlay>(); }
    void Handle(const CloseGettingRewardOverlay&, const Command&) override {
        UIEntity& overlay = *UI().UniqueEntity<GettingRewardOverlay>();
        // Sets the case back to None. Without this, ShowRewardHandler would turn down each later
        // reward.
        overlay.Replace<GettingRewardOverlay>({});
        SetDisplayed(overlay, false);
        // Replacing the component makes an open pass menu forget its pending claim and redraw its
        // row.
        if (UIEntity* menu = UI().UniqueEntity<AdventurePassMenu>()) menu->Replace<AdventurePassMenu>({true});
    }
};

class GettingRewardOverlayView final : public Drovix::UI::ScreenView<ViewOf<UIEntity, GettingRewardOverlay>> {
    void OnChanged(UIEntity&, const GettingRewardOverlay& p_overlay) override {
        // Clears the previous reveal first, also when the overlay has just been emptied.
        m_reveal->Reset();
        const auto& [rewardCase, outfit, booster, card, money] = p_overlay.Reward;
        if (rewardCase == ERewardCase::None) return;
        // The callbacks hold copies of the amount and the id, because they may run when the
        // component has already been replaced.
        if (money)
            m_reveal->Add("Money",
                          [this, amount = money->Amount] { m_moneyText->SetText(Localization::NumberText(amount)); });
        if (outfit)
            m_reveal->Add("Outfit", [this, id = outfit->AvatarAssetId] { ShowOutfit(Owner(), id.value_or("")); });
        if (card) m_reveal->AddCards(Role(), {{card->CardInstanceId, card->CardTemplateId}});
        if (booster) m_reveal->AddBooster(Role(), booster->BoosterId.value_or(""), booster->Cards);
        m_reveal->Play([this] { Send<CloseGettingRewardOverlay>(); });
    }
    void OnUnlinked() override {
        // The objects may already be gone when the view is unlinked, and then there is nothing to
        // reset.
        if (Anchor().IsAlive()) m_reveal->Reset();
    }

    Part<Reveal> m_reveal{*this};
    Part<Engine::Label> m_moneyText{*this, "Money/Text"};
};

}

SCHEDULED(Progression::UI::GettingRewardOverlaySpawner)
SCHEDULED(Progression::UI::ShowRewardHandler)
SCHEDULED(Progression::UI::CloseGettingRewardOverlayHandler)
LISTED(Progression::UI::GettingRewardOverlayView)
