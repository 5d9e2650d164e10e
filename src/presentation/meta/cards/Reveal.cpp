/*
 * Plays a queue of things on the screen, and uses it to open a booster. When the overlay's
 * component changes, the view resets the reveal, queues the pack and then its cards, and starts a
 * routine. The routine shows each part, waits for a tap and hides it; at the end, a callback asks
 * to close the overlay. All cards share one part, so each queued thing holds a function that fills
 * the part when its turn comes. Reset must precede a new queue, because Play doesn't empty the old
 * one.
 */
#include "presentation/meta/cards/Reveal.h"

#include <algorithm>

#include "core/base/JDebug.h"
#include "core/views/Listed.h"
#include "data/body/Players.h"
#include "data/meta/CardsUI.h"
#include "data/world/Episodes.h"
#include "engine/tweens/AnimationSequence.h"
#include "engine/ui/Image.h"
#include "presentation/meta/cards/BoosterView.h"
#include "presentation/meta/cards/CardWidget.h"
#include "presentation/ui/widgets/ScreenView.h"

namespace Drovix::Cards::UI {

using namespace Engine;

bool MayReveal(GameContext& p_game) {
    const GameEntity* player = LocalPlayerOf(p_game);
    return !player || !player->Is<Episodes::InExploration>();
}

void Reveal::AddCards(Contexts& p_client, std::vector<CardInstance> p_cards) {
    // Sorting puts equal templates side by side, so comparing with the previous card is enough to
    // skip repeats: B, A, A adds A with 2 and B with 1.
    std::ranges::sort(p_cards, {}, &CardInstance::TemplateId);
    for (size_t i = 0; i < p_cards.size(); ++i) {
        const Text& id = p_cards[i].TemplateId;
        if (i > 0 && id == p_cards[i - 1].TemplateId) continue;
        // This shows the template's card: the owned card appears only after the server has read the collection again.
        CardsEntity* card = p_client.cards.Find<Indices::CardTemplate>(View(id));
        if (!card) {
            JDebug::LogError("Template " + id.value_or("") + " does not exist");
            continue;
        }
        // All drawn cards are left out of the search, so a template still counts as new if the
        // collection already contains them.
        const BoosterCard drawn{p_cards[i],
                                static_cast<int32_t>(std::ranges::count(p_cards, id, &CardInstance::TemplateId)),
                                !CardsUtility::Owns(p_client, id, p_cards)};
        Add("Card", [this, &p_client, card, drawn] {
            CardsUtility::Link(m_card->Controls(), p_client, card);
            m_card->SetCount(drawn.Quantity);
            m_card->SetNew(drawn.IsNew);
            m_rays->SetColor(CardsUtility::ConfigOf(p_client, card->Get<Card>().Rarity).Color);
            auto& flip = *m_card->Controls().Owner().Find<CardFlipView>();
            // The previous card has left the widget face up, so it is first set to its back. The
            // turn ends after 0.15 + 0.3 = 0.45 seconds.
            flip.SetFlipped(true);
            flip.FlipCard(0.3f, 0.15f);
        });
    }
}

void Reveal::AddBooster(Contexts& p_client, const std::string& p_boosterId, const std::vector<CardInstance>& p_cards) {
    Add("Booster", [this, p_boosterId] { m_booster->Setup(p_boosterId); });
    AddCards(p_client, p_cards);
}

void Reveal::Play(std::function<void()> p_onEnd) {
    if (m_things.empty()) return p_onEnd();
    m_running.Start(Run(std::move(p_onEnd)));
}

void Reveal::Reset() {
    // The routine stops first, because it iterates over m_things.
    m_running.Stop();
    for (const Thing& thing : std::exchange(m_things, {})) PartOf(Owner(), thing.Name).SetActive(false);
}

static Routine Played(Object& p_object, const char* p_sequence) {
    const Ref<AnimationSequence> sequence = AnimationSequence::Of(p_object, p_sequence);
    if (sequence) sequence->Play();
    while (sequence && sequence->IsPlaying()) co_await NextFrame();
}

Routine Reveal::Run(std::function<void()> p_onEnd) {
    co_await Played(Owner(), "Entrance");
    for (const Thing& thing : m_things) {
        Object& part = PartOf(Owner(), thing.Name);
        part.SetActive(true);
        thing.Setup();
        co_await Played(part, "Show");
        m_continue->SetAlpha(1);
        // The flag is cleared only now, so a tap during the sequence "Show" doesn't skip the
        // thing.
        for (m_isTapped = false; !m_isTapped;) co_await NextFrame();
        m_continue->SetAlpha(0);
        co_await Played(part, "Hide");
        part.SetActive(false);
    }
    p_onEnd();
}

class CardsBoosterOverlayView final : public Drovix::UI::ScreenView<ViewOf<UIEntity, CardsBoosterOverlay>> {
    void OnChanged(UIEntity&, const CardsBoosterOverlay& p_overlay) override {
        m_reveal->Reset();
        if (IsEmpty(p_overlay.BoosterId)) return;
        m_reveal->AddBooster(Role(), *p_overlay.BoosterId, p_overlay.CardInstances);
        m_reveal->Play([this] { Send<Inputs::CloseCardsBoosterOverlay>(); });
    }
    void OnUnlinked() override {
        // Reset looks for parts below the owner, so it needs a living element.
        if (Anchor().IsAlive()) m_reveal->Reset();
    }

    Part<Reveal> m_reveal{*this};
};

}

LISTED(Cards::UI::Reveal)
LISTED(Cards::UI::CardsBoosterOverlayView)
