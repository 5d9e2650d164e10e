// A card on the screen: the piece "CardWidget", whose root has these components. Main thread only.
//
//     CardsUtility::Link(*m_card, Role(), card);
#pragma once
#include "core/math/Ranges.h"
#include "core/math/Times.h"
#include "data/meta/CardsConfig.h"
#include "engine/Routine.h"
#include "engine/input/Touches.h"
#include "engine/tweens/Tween.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "presentation/ui/widgets/View.h"

namespace Drovix::Cards::UI {

struct CardPhysicsAxisInfo {
    float ForceMultiplier = 0.5f;  ///< degrees for each pixel that the finger moves
    float MinDegrees = -28, MaxDegrees = 28;
    float RestSeconds = 1.5f;
};
FIELDS(CardPhysicsAxisInfo, ForceMultiplier, MinDegrees, MaxDegrees, RestSeconds)

struct CardPhysicsInfo {
    CardPhysicsAxisInfo PitchInfo, RollInfo;
    FloatRange ZRotation{-10, 10};  ///< at the left and at the right edge of the screen
    bool IsInteractable = true;
};
FIELDS(CardPhysicsInfo, PitchInfo, RollInfo, ZRotation, IsInteractable)

/// Moves a card with the finger that has touched it. The card tilts with the finger's speed, and later returns to the
/// middle of its parent.
class CardControls final : public Engine::Authored<CardPhysicsInfo> {
public:
    JAction<> OnHold, OnRelease;
    JAction<> OnTap;  ///< also when it is not interactable

    bool IsHeld() const { return m_finger != nullptr; }
    /// With false, the card stays where it is, and OnRelease is not called.
    void SetInteractable(bool p_is);

private:
    struct Tilt {
        float Degrees = 0, Speed = 0;
        void Step(float p_way, const CardPhysicsAxisInfo& p_info, float p_seconds);
    };
    void OnEnable() override;
    void OnDisable() override;
    void OnUpdate() override;
    void FingerDown(Engine::Finger& p_finger);
    void FingerTap(Engine::Finger& p_finger);
    void StopFollowing();

    JSubscription m_touches, m_taps;
    std::shared_ptr<Engine::Finger> m_finger;
    Vector2 m_grip;     // from the finger to the card
    float m_scale = 1;  // of the canvas, while the card is held
    Tilt m_pitch, m_roll;
    Engine::RunningTween m_return;
};

/// Shows the card's effects. If cards with the same name are equipped, it shows their present effects, and their
/// effects together with this card.
class CardEffectsView final : public ViewOf<CardsEntity, CardUpgrade> {
public:
    void ForceShowUpgrade(bool p_isForced);

private:
    void OnChanged(CardsEntity&, const CardUpgrade&) override { Show(); }
    void OnRemoved(CardsEntity&, Removed<CardUpgrade>) override { Show(); }
    void OnUpdate() override;
    void Show();

    Part<Engine::Label> m_effects{*this, "Effects"};
    bool m_forceShowUpgrade = false;
    bool m_isComplete = true;  // false while effects are loading
};

class CardFlipView final : public Engine::Component {
public:
    bool IsFlipped() const;  ///< the card shows its back
    void SetFlipped(bool p_is) const;
    /// If the card is still turning, that movement ends first.
    void FlipCard(float p_seconds, float p_delay = 0);

private:
    Part<Engine::CanvasGroup> m_reverse{*this, "Reverse"};
    Part<Engine::CanvasGroup> m_front{*this, "Front"};
    Part<Engine::Object> m_sheet{*this, "Sheet"};
    Engine::RunningTween m_flip;
};

/// A place for a card in a menu: the piece "CardSlot", a card with its badges.
class CardInterface final : public Engine::Component {
public:
    /// Makes a copy of this inactive element. The copy becomes the last of its siblings.
    CardInterface& Add() const;
    CardControls& Controls() const { return *m_card; }
    void SetNew(bool p_is) const;
    void SetCount(int32_t p_count) const;  ///< visible when the number is 2 or more

private:
    Part<CardControls> m_card{*this, "CardWidget"};
    Part<Engine::CanvasGroup> m_new{*this, "New"};
    Part<Engine::CanvasGroup> m_count{*this, "Count"};
    Part<Engine::Label> m_countText{*this, "Count/Text"};
};

namespace CardsUtility {
/// With null, no card is shown.
void Link(const Engine::Component& p_widget, Contexts& p_client, CardsEntity* p_card);
/// The first entry for that rarity, or an empty one.
CardRarityConfig ConfigOf(Contexts& p_client, ECardRarity p_rarity);
/// True when the user owns another card of that template, besides these.
bool Owns(Contexts& p_client, const Text& p_templateId, std::span<const CardInstance> p_besides = {});
}

/// The card that the player has chosen last. Until the server has answered, it still offers the same cards.
struct CardChoice {
    static constexpr double PATIENCE = 5;  // seconds
    double AwaitedUntil = 0;
};

}
