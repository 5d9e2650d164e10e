#include "presentation/meta/cards/Reveal.h"

#include <algorithm>

#include "core/base/JDebug.h"
#include "core/views/Listed.h"
#include "data/meta/CardsUI.h"
#include "engine/tweens/AnimationSequence.h"
#include "engine/ui/Image.h"
#include "presentation/meta/cards/BoosterView.h"
#include "presentation/meta/cards/CardWidget.h"
#include "presentation/ui/widgets/ScreenView.h"

namespace Drovix::Cards::UI {

using namespace Engine;

void Reveal::AddCards(Contexts& p_client, std::vector<CardInstance> p_cards) {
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
        const BoosterCard drawn{p_cards[i],
                                static_cast<int32_t>(std::ranges::count(p_cards, id, &CardInstance::TemplateId)),
                                !CardsUtility::Owns(p_client, id, p_cards)};
        Add("Card", [this, &p_client, card, drawn] {
            const auto& slot = Named<CardInterface>(Owner(), "Card/CardSlot");
            CardsUtility::Link(slot.Controls(), p_client, card);
            slot.SetCount(drawn.Quantity);
            slot.SetNew(drawn.IsNew);
            Named<Image>(Owner(), "Card/Rays")
                .SetColor(CardsUtility::ConfigOf(p_client, card->Get<Card>().Rarity).Color);
            auto& flip = *slot.Controls().Owner().Find<CardFlipView>();
            flip.SetFlipped(true);
            flip.FlipCard(0.3f, 0.15f);
        });
    }
}

void Reveal::AddBooster(Contexts& p_client, const std::string& p_boosterId, const std::vector<CardInstance>& p_cards) {
    Add("Booster", [this, p_boosterId] { Named<BoosterView>(Owner(), "Booster/BoosterPack").Setup(p_boosterId); });
    AddCards(p_client, p_cards);
}

void Reveal::Play(std::function<void()> p_onEnd) {
    if (m_things.empty()) return p_onEnd();
    m_running = StartRoutine(Run(std::move(p_onEnd)));
}

void Reveal::Reset() {
    m_running.Stop();
    for (const Thing& thing : std::exchange(m_things, {})) FindPart(Owner(), thing.Part)->SetActive(false);
}

void Reveal::OnDestroy() {
    Touches::OnFingerTap -= {this, &Reveal::Next};
    m_running.Stop();
}

static Routine Played(Object& p_object, const char* p_sequence) {
    const Ref<AnimationSequence> sequence = AnimationSequence::Of(p_object, p_sequence);
    if (sequence) sequence->Play();
    while (sequence && sequence->IsPlaying()) co_await NextFrame();
}

Routine Reveal::Run(std::function<void()> p_onEnd) {
    auto& hint = Named<CanvasGroup>(Owner(), "Continue");
    co_await Played(Owner(), "Entrance");
    for (const Thing& thing : m_things) {
        Object& part = *FindPart(Owner(), thing.Part);
        part.SetActive(true);
        thing.Setup();
        co_await Played(part, "Show");
        hint.SetAlpha(1);
        for (m_isTapped = false; !m_isTapped;) co_await NextFrame();
        hint.SetAlpha(0);
        co_await Played(part, "Hide");
        part.SetActive(false);
    }
    p_onEnd();
}

class CardsBoosterOverlayView final
    : public Drovix::UI::ScreenView<Views::ReactiveObjectView<UIEntity, CardsBoosterOverlay>> {
    void OnChanged(UIEntity&, const CardsBoosterOverlay& p_overlay) override {
        auto& reveal = Part<Reveal>(".");
        reveal.Reset();
        if (IsEmpty(p_overlay.BoosterId)) return;
        reveal.AddBooster(Role(), *p_overlay.BoosterId, p_overlay.CardInstances);
        reveal.Play([this] { Send<Inputs::CloseCardsBoosterOverlay>(); });
    }
    void OnUnlinked() override {
        if (Anchor().IsAlive()) Part<Reveal>(".").Reset();
    }
};

}

LISTED(Cards::UI::Reveal)
LISTED(Cards::UI::CardsBoosterOverlayView)
