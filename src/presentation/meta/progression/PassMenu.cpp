// Shows the steps of the adventure pass in a row. The player can claim the next step after reaching it.
#include <algorithm>

#include "core/localization/NumberText.h"
#include "core/localization/TermTable.h"
#include "core/systems/Scheduled.h"
#include "core/views/Listed.h"
#include "data/avatars/Items.h"
#include "data/backend/RecordCache.h"
#include "data/meta/Progression.h"
#include "data/world/Users.h"
#include "engine/Loop.h"
#include "engine/ui/controls/KeyBinding.h"
#include "engine/ui/controls/ScrollView.h"
#include "gameplay/avatars/AvatarModel.h"
#include "gameplay/common/NotificationsUtil.h"
#include "presentation/avatars/AvatarPreview.h"
#include "presentation/avatars/custo/ItemGrid.h"
#include "presentation/meta/cards/BoosterView.h"
#include "presentation/meta/progression/Rewards.h"
#include "presentation/ui/elements/Opening.h"
#include "presentation/ui/widgets/ProgressBars.h"
#include "presentation/ui/widgets/ScreenView.h"
#include "presentation/world/Standing.h"

namespace Drovix::Progression::UI {

using Backend::ProgressionAPI::V3::AdventurePassStep;
using Drovix::UI::DrovButtonBase;
using Engine::CanvasGroup;
using Engine::EKey;
using Engine::KeyBindingSettings;

struct OpenAdventurePassMenuHandler : CommandHandler<Inputs::OpenAdventurePassMenu> {
    void Handle(const Progression::Inputs::OpenAdventurePassMenu&, const Command&) override {
        if (UI().HasUnique<AdventurePassMenu>()) return;
        AddEntityTemplateInstance(UI().CreateEntity(), Config().Unique<Drovix::UI::MenuConfigComponent>().AdventurePass)
            .Add<AdventurePassMenu>({});
    }
};

/// Fills the piece "Reward" below p_holder. It doesn't say which card a reward has, so that it is a surprise.
static void DrawReward(Engine::Object& p_holder, const AdventurePassStep& p_step) {
    const auto& [card, money, booster, outfit] = p_step.Reward.value_or(Backend::ProgressionAPI::V3::Reward());
    Engine::Object& reward = *FindPart(p_holder, "Reward");
    for (const auto& [part, isShown] : {std::pair{"Card", card.has_value()},
                                        {"Money", money.has_value()},
                                        {"Booster", booster.has_value()},
                                        {"Outfit", outfit.has_value()}})
        FindPart(reward, part)->SetActive(isShown);
    if (money) PartOf<Engine::Label>(reward, "Money/Text").SetText(Localization::NumberText(money->Amount));
    if (booster) PartOf<Cards::UI::BoosterView>(reward, "BoosterPack").Setup(booster->BoosterId);
    if (outfit) ShowOutfit(reward, outfit->AvatarAssetId);
    PartOf<Engine::Label>(p_holder, "StepLevel").SetText(std::to_string(p_step.Level));
}

class AdventurePassMenuView final : public Drovix::UI::ScreenView<ViewOf<UIEntity, AdventurePassMenu>> {
    static constexpr int QUEUE_OFFSET = 3;  // so many steps before the next one stay visible
    static constexpr double CLAIM_PATIENCE_SECONDS = 5;

    void OnStart() override {
        SendOnClickOf<Users::UI::Inputs::BackToPreviousMenu>("Back");
        OnClickOf("LastReward", [this] { m_queue->SetNormalizedPosition({1, 0}); });
        m_queue->OnValueChanged.Always([this](Vector2 p_place) { m_lastRewardGroup->Display(p_place.X < 0.999f); });
    }

    void Initialize() override { Preview({}); }
    void OnChanged(UIEntity&, const AdventurePassMenu&) override {
        m_shown.reset();
        m_answerDue.reset();
    }

    /// This looks in each frame, because the progress and the player's clothes may arrive after the menu has opened, or
    /// after the reward. But after a claim, the row stays as it is until the player has closed the reward. Otherwise a
    /// second tap would meet the next step.
    void OnUpdate() override {
        const auto pass = IsLinked() ? Standing::Pass(Role()) : std::nullopt;
        // The first menu after the start gets its size a moment later. Until then, the row would scroll too far.
        if (!pass || Engine::Ensure<Engine::RectTransform>(Owner()).Size().X == 0) return;
        if (m_answerDue && Engine::GameTime() < *m_answerDue) return;
        const auto user = Avatars::Custo::UI::LocalEntitlement(Role());
        const std::tuple current(pass->Points, pass->ClaimedLevel, user ? user->Owned.size() : 0);
        const bool isNew = std::exchange(m_shown, current) != current;
        if (std::exchange(m_answerDue, {}) && !isNew)
            NotificationsUtil::CreateNotification(Role().uI, Localization::TermTable::Translate({"Pass.Away"}),
                                                  Drovix::UI::Notifications::ENotificationType::Centered);
        if (!isNew) return;
        m_pass.Show(*pass);
        SetRewards(Role().dB.Unique<DB::Progression::AdventurePassStepsList>().Steps, *pass);
    }

    /// The services pay the price of clothes that the player already has.
    void ShowPricesOfOwned(std::vector<AdventurePassStep>& p_steps, int32_t p_claimedLevel) const {
        const auto user = Avatars::Custo::UI::LocalEntitlement(Role());
        if (!user) return;
        for (AdventurePassStep& step : p_steps) {
            if (step.Level <= p_claimedLevel || !step.Reward || !step.Reward->AvatarAsset) continue;
            const std::string& id = step.Reward->AvatarAsset->AvatarAssetId;
            const auto item = std::ranges::find(user->Catalogue, id, &Backend::AvatarAPI::Asset::Id);
            if (item == user->Catalogue.end() || !user->Owned.Contains(id)) continue;
            step.Reward = {.Money = Backend::ProgressionAPI::V3::MoneyReward{static_cast<int32_t>(item->Cost)}};
        }
    }

    void SetRewards(std::vector<AdventurePassStep> p_steps, const Standing::PassLevel& p_pass) {
        ShowPricesOfOwned(p_steps, p_pass.ClaimedLevel);
        for (Engine::Object* item : std::exchange(m_items, {})) item->DestroyNow();
        if (p_steps.empty()) return;
        const auto next = std::ranges::upper_bound(p_steps, p_pass.ClaimedLevel, {}, &AdventurePassStep::Level);
        for (auto step = p_steps.begin(); step != p_steps.end(); ++step)
            AddItem(*step, p_pass, step == next && p_pass.Points >= step->Xp);
        DrawReward(*m_lastReward, p_steps.back());

        // The bar ends in the middle of the step that the player has reached.
        const auto count = static_cast<float>(p_steps.size());
        m_way->SetProgress((p_pass.Level + p_pass.Share() - 0.5f) / count);
        const size_t upcoming = std::min<size_t>(next - p_steps.begin(), p_steps.size() - 1);
        FocusStep(*m_items[upcoming], p_steps[upcoming]);
        Engine::RebuildLayout(m_queue->Content());
        const float span = std::max(count - 2 * QUEUE_OFFSET, 1.f);
        m_queue->SetNormalizedPosition({Clamp((p_steps[upcoming].Level - QUEUE_OFFSET) / span, 0, 1), 0});
    }

    void AddItem(const AdventurePassStep& p_step, const Standing::PassLevel& p_pass, bool p_isClaimable) {
        Engine::Object& item =
            *m_items.emplace_back(&m_step->Clone(m_step->Parent(), "Step" + std::to_string(p_step.Level)));
        item.SetActive(true);
        DrawReward(item, p_step);
        const bool isClaimed = p_step.Level <= p_pass.ClaimedLevel;
        for (const auto& [part, isShown] :
             {std::pair{"Claim", p_isClaimable}, {"Claimed", isClaimed}, {"Reached", p_step.Level <= p_pass.Level}})
            FindPart(item, part)->SetActive(isShown);
        if (!p_isClaimable) PartOf<Engine::KeyBinding>(item, "Tile").Put(&KeyBindingSettings::Key, EKey::None);
        auto& button = PartOf<DrovButtonBase>(item, "Tile");
        button.SetInteractable(!isClaimed);
        button.OnClick.Always([this, &item, p_step, p_isClaimable] {
            if (!IsLinked()) return;
            FocusStep(item, p_step);
            if (p_isClaimable) Claim();
        });
    }

    /// Ignores a second tap, which would also claim the next step, and nobody would see that reward.
    void Claim() {
        if (m_answerDue) return;
        m_answerDue = Engine::GameTime() + CLAIM_PATIENCE_SECONDS;
        Send<Inputs::ClaimReward>();
    }

    void FocusStep(const Engine::Object& p_item, const AdventurePassStep& p_step) const {
        for (Engine::Object* item : m_items) PartOf<CanvasGroup>(*item, "Focused").SetAlpha(item == &p_item ? 1 : 0);
        DrawReward(*m_rewardFocus, p_step);
        if (p_step.Reward && p_step.Reward->AvatarAsset)
            Preview(Avatars::Item::Named(p_step.Reward->AvatarAsset->AvatarAssetId));
    }

    void Preview(const std::shared_ptr<const Avatars::Item>& p_worn) const {
        const auto* holder = OfLocalPlayer<Avatars::AvatarHolder>();
        Avatars::Avatar avatar = holder ? holder->Avatar : Avatars::Avatar();
        if (p_worn) AddOrReplace(avatar, p_worn);
        m_preview->Show(Role(), std::move(avatar));
    }

    Standing::PassDisplay m_pass{*this};
    Part<Drovix::UI::ProgressBar> m_way{*this, "Way"};
    Part<Avatars::AvatarPreview> m_preview{*this, "Preview"};
    Part<Engine::ScrollView> m_queue{*this, "Queue"};
    Part<Engine::Object> m_lastReward{*this, "LastReward"};
    Part<Engine::Object> m_step{*this, "Step"};
    Part<Engine::Object> m_rewardFocus{*this, "RewardFocus"};
    Part<CanvasGroup> m_lastRewardGroup{*this, "LastReward"};
    std::optional<std::tuple<int32_t, int32_t, size_t>> m_shown;  // points, claimed step, number of owned clothes
    std::vector<Engine::Object*> m_items;
    std::optional<double> m_answerDue;  // after a claim, until its reward has been closed or this time has come
};

}

SCHEDULED(Progression::UI::OpenAdventurePassMenuHandler)
LISTED(Progression::UI::AdventurePassMenuView)
