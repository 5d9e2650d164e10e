/*
 * Keeps a pin with the phrase above a speaker for as long as the speaker has an ActiveCommunemote.
 * A change of that component creates or refills the pin and stores the tick at which the phrase
 * ends. Each update then derives the pin's opacity from the ticks that are left.
 */
#include "core/life/TimeHelpers.h"
#include "core/localization/LocalizedText.h"
#include "core/views/Listed.h"
#include "data/ui/Communication.h"
#include "data/world/Users.h"
#include "gameplay/social/Mutes.h"
#include "presentation/ui/pins/OwnPin.h"
#include "presentation/ui/widgets/View.h"

namespace Drovix::Communication {

struct SpeechBubbleSettings {
    AssetReference PinTemplate;
    Vector3 PinAnchor;
    Times::Duration FadeDuration{30};
};
FIELDS(SpeechBubbleSettings, PinTemplate, PinAnchor, FadeDuration)

/// Shows a phrase over a player's head.
class ActiveCommunemoteView final : public GameView<SpeechBubbleSettings, ActiveCommunemote> {
    void OnChanged(GameEntity& p_speaker, const ActiveCommunemote& p_phrase) override {
        if (const auto* user = p_speaker.TryGet<Users::UserRef>(); user && Audio::Voice::HasMuted(Role(), user->UserID))
            return m_pin.Destroy();
        // A pin that already exists is kept, so a second phrase only replaces its text and end
        // tick.
        if (!m_pin.Get()) m_pin.Follow(Role().uI, Get().PinTemplate, p_speaker, Get().PinAnchor);
        m_pin.Get()->Replace<Pins::PinText>(
            {Localization::LocalizedTextProvider::WithTerm(p_phrase.Communemote.Text).GetText()});
        m_endTick = p_phrase.EndTick;
    }
    void OnRemoved(GameEntity&, Removed<ActiveCommunemote>) override { m_pin.Destroy(); }

    void OnUpdate() override {
        UIEntity* pin = m_pin.Get();
        if (!pin) return;
        const Times::Duration left = Times::Duration::Between(TimeHelpers::Now(Role()), m_endTick);
        // With a FadeDuration of 30 ticks, 45 left give 1.5, clamped to 1, and 15 left give 0.5. A
        // duration of 0 counts as 1, which avoids a division by zero.
        const float opacity = Clamp(static_cast<float>(left.Ticks) / std::max(Get().FadeDuration.Ticks, 1), 0, 1);
        pin->ReplaceIfDifferent<Pins::PinOpacity>({opacity, opacity, opacity});
    }

    Pins::OwnPin m_pin{*this};
    uint32_t m_endTick = 0;
};

}

LISTED(Communication::ActiveCommunemoteView)
