// A card on the screen: the piece "CardWidget", whose root has these components. Main thread only.
//
//     CardsUtility::Link(Part<CardControls>("Card"), Role(), card);
#pragma once
#include "core/math/Ranges.h"
#include "core/math/Times.h"
#include "core/views/ObjectView.h"
#include "data/meta/CardsConfig.h"
#include "engine/Routine.h"
#include "engine/input/Touches.h"
#include "engine/tweens/Tween.h"
#include "engine/ui/Authored.h"

namespace Drovix::Cards::UI {

struct CardPhysicsAxisInfo {
    float ForceMultiplier = 0.5f;  ///< degrees for a pixel that the finger moves
    float MinDegrees = -28, MaxDegrees = 28;
    float RestSeconds = 1.5f;
};
FIELDS(CardPhysicsAxisInfo, ForceMultiplier, MinDegrees, MaxDegrees, RestSeconds)

struct CardPhysicsInfo {
    CardPhysicsAxisInfo PitchInfo, RollInfo;
    FloatRange ZRotation{-10, 10};  ///< from the left edge of the screen to the right one
    bool IsInteractable = true;
};
FIELDS(CardPhysicsInfo, PitchInfo, RollInfo, ZRotation, IsInteractable)

/// Follows the finger that went down on it, tilts with that one's speed, and glides back to the middle of its parent.
class CardControls final : public Engine::Authored<CardPhysicsInfo> {
public:
    JAction<> OnHold, OnRelease;
    JAction<> OnTap;  ///< also when it is not interactable

    bool IsHeld() const { return m_finger != nullptr; }
    /// False drops it where it is, without OnRelease.
    void SetInteractable(bool p_is);

private:
    struct Tilt {
        float Degrees = 0, Speed = 0;
        void Step(float p_pixels, const CardPhysicsAxisInfo& p_info, float p_seconds);
    };
    void OnEnable() override;
    void OnDisable() override;
    void OnUpdate() override;
    void FingerDown(Engine::Finger& p_finger);
    void FingerTap(Engine::Finger& p_finger);
    void StopFollowing();

    std::shared_ptr<Engine::Finger> m_finger;
    Vector2 m_grip;  // from the finger to the card
    Tilt m_pitch, m_roll;
    Engine::Tween m_return;
};

/// What the card does; with cards of its name equipped, what they do now and would do together with it.
class CardEffectsView final : public Views::ReactiveObjectView<CardsEntity, CardUpgrade> {
public:
    void ForceShowUpgrade(bool p_isForced);

private:
    void OnChanged(CardsEntity&, const CardUpgrade&) override { Show(); }
    void OnRemoved(CardsEntity&, Removed<CardUpgrade>) override { Show(); }
    void OnUpdate() override;
    void Show();

    bool m_forceShowUpgrade = false;
    bool m_isComplete = true;  // false while effects are loading
};

class CardFlipView final : public Engine::Component {
public:
    bool IsFlipped() const;  ///< it shows its back
    void SetFlipped(bool p_is) const;
    /// One that is under way ends first.
    void FlipCard(float p_seconds, float p_delay = 0);

private:
    Engine::Tween m_flip;
};

/// A place in a menu: the piece "CardSlot", which is a card with its badges.
class CardInterface final : public Engine::Component {
public:
    /// A copy of this inactive one, last among its siblings.
    CardInterface& Add() const;
    CardControls& Controls() const;
    void SetNew(bool p_is) const;
    void SetCount(int32_t p_count) const;  ///< shown from 2 on
};

namespace CardsUtility {
/// Null shows none.
void Link(const Engine::Component& p_widget, Contexts& p_client, CardsEntity* p_card);
/// The first entry of that rarity; an empty one without any.
CardRarityConfig ConfigOf(Contexts& p_client, ECardRarity p_rarity);
/// Whether the user owns a card of that template other than these.
bool Owns(Contexts& p_client, const Text& p_templateId, std::span<const CardInstance> p_besides = {});
}

}
