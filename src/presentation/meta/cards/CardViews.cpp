// Views that show a card on its widget. Each finds its parts by name. Small cards don't have all of these views.
#include <algorithm>

#include "core/components/AssetComponents.h"
#include "core/components/Components.h"
#include "core/localization/LocalizedText.h"
#include "core/localization/TermTable.h"
#include "core/views/Listed.h"
#include "data/body/Players.h"
#include "data/meta/CardsUI.h"
#include "data/world/Users.h"
#include "engine/Loop.h"
#include "engine/render/Material.h"
#include "engine/tweens/Tweens.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "gameplay/meta/cards/EffectHelpers.h"
#include "presentation/meta/cards/CardWidget.h"
#include "presentation/ui/widgets/View.h"

namespace Drovix::Cards::UI {

using Engine::Image;
using Localization::TermTable::Translate;
using Templates::EntityTemplateInstanceSetup;

// Gives an empty text when there is no local player, or when it has no user.
static std::string LocalUserOf(Contexts& p_client) {
    const GameEntity* player = LocalPlayerOf(p_client.game);
    return player ? player->GetOrDefault<Users::UserRef>().UserID.value_or("") : "";
}

// Passing null unlinks the views, which is how a row of cards clears the places it doesn't use.
void CardsUtility::Link(const Engine::Component& p_widget, Contexts& p_client, CardsEntity* p_card) {
    for (auto* view : p_widget.Owner().FindAll<Views::ObjectView<CardsEntity>>()) {
        if (p_card)
            view->Link(p_client, p_card);
        else
            view->Unlink();
    }
}

// A rarity that isn't configured gives a default config, so callers need no check.
CardRarityConfig CardsUtility::ConfigOf(Contexts& p_client, ECardRarity p_rarity) {
    const auto& rarities = p_client.config.Unique<CardsConfigComponent>().Rarities;
    const auto found = std::ranges::find(rarities, p_rarity, &CardRarityConfig::Rarity);
    return found == rarities.end() ? CardRarityConfig() : *found;
}

// p_besides names instances that don't count. With the instances 1 and 2 of a template and 2 in
// p_besides, the result is true. With only 2, it is false.
bool CardsUtility::Owns(Contexts& p_client, const Text& p_templateId, std::span<const CardInstance> p_besides) {
    for (const CardsEntity& card : p_client.cards.Find<Indices::CardOwnerUserId>(LocalUserOf(p_client)))
        if (card.Get<Card>().TemplateId == p_templateId &&
            !std::ranges::count(p_besides, card.Get<CardOwner>().InstanceId, &CardInstance::InstanceId))
            return true;
    return false;
}

class CardView final : public ViewOf<CardsEntity, Card> {
    void OnChanged(CardsEntity&, const Card& p_card) override {
        // A result equal to the term means that there is no translation, and the name is then
        // shown without the prefix.
        const std::string term = TermOf("Cards/NAME/", View(p_card.Name)), name = Translate({term});
        m_cardName->SetText(name == term ? TermOf("", View(p_card.Name)) : name);
        m_glow->SetColor(CardsUtility::ConfigOf(Role(), p_card.Rarity).Color);
        for (const CardCategoryConfig& category : Role().config.Unique<CardsConfigComponent>().Categories) {
            // Only m_category is tested, so a card that has "Category" must have the icon below it
            // too.
            if (!m_category || category.Category != p_card.Category) continue;
            m_category->SetColor(category.IconBackgroundColor);
            m_categoryIcon->SetSprite(category.IconRef);
        }
    }

    Part<Engine::Label> m_cardName{*this, "CardName"};
    Part<Image> m_glow{*this, "Glow"};
    OptionalPart<Image> m_category{*this, "Category"}, m_categoryIcon{*this, "Category/Icon"};
};

class CardBorderView final : public ViewOf<CardsEntity, Card> {
    void OnChanged(CardsEntity&, const Card& p_card) override {
        m_border->SetSprite(CardsUtility::ConfigOf(Role(), p_card.Rarity).BorderSprite);
    }

    Part<Image> m_border{*this, "Border"};
};

struct CardArtSettings {
    bool UseDetailedVisuals = false;  ///< the card glows, glitters and swings, but needs a draw call of its own
    Vector3 AnimationAngle{5, 10, 0};
    Times::Duration AnimationDuration{120};
};
FIELDS(CardArtSettings, UseDetailedVisuals, AnimationAngle, AnimationDuration)

class CardArtView final : public Engine::ComponentWith<CardArtSettings, ViewOf<CardsEntity, CardArt>> {
    // Starts with Clean, because the view may get another art while the old swing and material are
    // still in use.
    void OnChanged(CardsEntity& p_card, const CardArt& p_art) override {
        Clean();
        m_art->SetSprite(p_art.LightCardSpriteRef);
        m_glow->SetEnabled(Get().UseDetailedVisuals);
        if (!Get().UseDetailedVisuals || !p_art.DetailedCardMaterialRef) return;
        // The card needs a copy, because its keywords and its time are set here and would
        // otherwise change every user of the named material.
        m_material = Engine::Material::Named(*p_art.DetailedCardMaterialRef.RuntimeKey())->Copy();
        m_material->Keywords = {TermOf("_RARITY_", NameOf(p_card.Get<Card>().Rarity))};
        m_art->SetMaterial(m_material);
        const auto [x, y, z] = Get().AnimationAngle;
        // With the angle 5, 10, 0 the card leans by 5 all the time and swings between -10 and 10
        // about its second axis, there and back without end.
        m_swing =
            Engine::TweenLocalRotation(*m_pivot, Quaternion::FromEuler({x, y, z}), Get().AnimationDuration.Seconds())
                .From(Quaternion::FromEuler({x, -y, -z}))
                .Ease(Engine::EEase::InOutSine)
                .Loops(Engine::Tween::FOREVER, Engine::ELoop::Yoyo);
    }
    void OnRemoved(CardsEntity&, Removed<CardArt>) override { Clean(); }
    void OnUnlinked() override {
        // While the object is being destroyed, its parts may be gone, so Clean must not touch
        // them.
        if (Anchor().IsAlive()) Clean();
    }
    void OnUpdate() override {
        // A float gets coarser as it grows. Starting again every 1000 seconds keeps the steps fine
        // in a long session.
        if (m_material) m_material->SetFloat("_Time", static_cast<float>(std::fmod(Engine::GameTime(), 1000)));
    }

    void Clean() {
        m_swing.Kill();
        m_material.reset();
        m_art->SetMaterial(nullptr);
        m_art->SetSprite({});
    }

    Part<Image> m_glow{*this, "Glow"};
    Part<Image> m_art{*this, "Art"};
    Part<Engine::Object> m_pivot{*this, "Swing"};
    std::shared_ptr<Engine::Material> m_material;
    Engine::RunningTween m_swing;
};

// Shows just the plain sprite, without the material and the swing of CardArtView.
class CardEquippedHUDElement final : public ViewOf<CardsEntity, CardArt> {
    void OnChanged(CardsEntity&, const CardArt& p_art) override { Show(p_art.LightCardSpriteRef); }
    void OnRemoved(CardsEntity&, Removed<CardArt>) override { Show({}); }
    void Show(const SpriteReference& p_art) const { m_art->SetSprite(p_art); }

    Part<Image> m_art{*this, "Art"};
};

namespace {

using Effects = std::vector<const CardsEntity*>;

// A card can have two sets of effects: those marked as CardUpgradeEffect count when it is an
// upgrade, the others when it is the base. p_ofUpgrade picks the set.
void AddEffects(Effects& p_list, CardsContext& p_cards, const CardsEntity& p_card, bool p_ofUpgrade) {
    for (const CardsEntity& effect : p_cards.Find<Indices::CardEffect>(p_card.Get<Id>().Value))
        if (effect.Is<CardUpgradeEffect>() == p_ofUpgrade) p_list.push_back(&effect);
}

/// A text such as "When hurt, for 3s"
std::string HeadingOf(const CardsEntity* p_effect) {
    const EffectConditionHelper* helper = EffectConditionHelpers::GetHelper(*p_effect);
    const std::string condition = helper ? helper->GetConditionText(*p_effect) : "";
    if (condition.empty() || !p_effect->Has<CardEffectDuration>()) return condition;
    return Localization::LocalizedTextProvider::WithTerm({"Cards.Lasting"})
        .WithLocalVariable("CONDITION", condition)
        .WithLocalVariable("SECONDS",
                           std::to_string(std::lround(p_effect->Get<CardEffectDuration>().Duration.Seconds())))
        .GetText();
}

/// Takes the effects with that heading out of the list, and returns them.
Effects Take(Effects& p_effects, const std::string& p_heading) {
    Effects taken;
    // The predicate also collects: for a match, the comma expression stores the effect and gives
    // true, so it is erased. The order of the list is kept.
    std::erase_if(p_effects, [&](const CardsEntity* p_effect) {
        return HeadingOf(p_effect) == p_heading && (taken.push_back(p_effect), true);
    });
    return taken;
}

/// Writes a line for each kind of effect, below the condition under which it works.
std::string Describe(Effects p_current, Effects p_future) {
    // Effects that always work have no heading. Below the heading of others, they would seem to need that condition.
    std::ranges::sort(p_future, {}, [](const CardsEntity* p_effect) {
        // false sorts before true, so effects without a heading come first. The id makes the order
        // the same each time.
        return std::pair(!HeadingOf(p_effect).empty(), p_effect->Get<Id>().Value);
    });
    std::string text;
    // Each round takes out at least the front effect, whose heading it uses, so the loop ends.
    while (!p_future.empty()) {
        const std::string heading = HeadingOf(p_future.front());
        if (!heading.empty()) text += "<color=yellow>" + heading + "</color>\n";
        const Effects current = Take(p_current, heading), future = Take(p_future, heading);
        std::vector<const EffectHelper*> told;
        for (const CardsEntity* effect : future) {
            const EffectHelper* helper = EffectHelpers::GetHelper(*effect);
            // A helper gets all effects below the heading at once, so it must write its line only
            // once.
            if (!helper || std::ranges::count(told, helper)) continue;
            told.push_back(helper);
            text += helper->GetEffectText(current, future) + "\n";
        }
    }
    // For an empty text the search gives npos, and npos + 1 is 0, so the result is empty too.
    return text.substr(0, text.find_last_not_of(" \n") + 1);
}

}

// Without a link the flag is only stored, and counts at the next Show.
void CardEffectsView::ForceShowUpgrade(bool p_isForced) {
    m_forceShowUpgrade = p_isForced;
    if (IsLinked()) Show();
}

// Effects may arrive after the card, so Show is tried in each frame until all are there.
void CardEffectsView::OnUpdate() {
    if (IsLinked() && !m_isComplete) Show();
}

void CardEffectsView::Show() {
    CardsContext& cards = Role().cards;
    const CardsEntity& card = Entity();
    const bool asUpgrade = card.Is<CardUpgrade>() || m_forceShowUpgrade;
    Effects current, future;
    for (const CardsEntity& other : cards.Find<Indices::CardEquipped>(LocalUserOf(Role()))) {
        // A card that is already equipped finds itself here, and would be counted twice.
        if (&other == &card || other.Get<Card>().Name != card.Get<Card>().Name) continue;
        // With a base equipped and a new card that is to replace it, current has the base effects
        // of the equipped card, and future has its upgrade effects and the base effects of the new
        // one.
        AddEffects(current, cards, other, other.Is<CardUpgrade>());
        // If the new card becomes the base, the old base becomes an upgrade.
        AddEffects(future, cards, other, !asUpgrade || other.Is<CardUpgrade>());
    }
    AddEffects(future, cards, card, asUpgrade);

    size_t loaded = 0;
    for (const CardsEntity& effect : cards.Find<Indices::CardEffect>(card.Get<Id>().Value))
        loaded += effect.Is<EntityTemplateInstanceSetup>();
    // An incomplete list would give a wrong text, so the label stays empty until the number of
    // finished effects matches the number of templates.
    m_isComplete = card.Has<CardEffects>() && loaded == card.Get<CardEffects>().EffectTemplates.size();
    m_effects->SetText(m_isComplete ? Describe(current, future) : "");
}

}

LISTED(Cards::UI::CardView)
LISTED(Cards::UI::CardBorderView)
LISTED(Cards::UI::CardArtView)
LISTED(Cards::UI::CardEquippedHUDElement)
LISTED(Cards::UI::CardEffectsView)
