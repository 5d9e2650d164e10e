#include "core/assets/AssetsExtensions.h"
#include "core/components/Components.h"
#include "core/life/TimeHelpers.h"
#include "core/localization/LocalizedText.h"
#include "core/views/Listed.h"
#include "data/ui/Communication.h"
#include "data/ui/Pins.h"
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
        if (!m_pinEntity) {
            m_pinEntity = EntityHandle(AddEntityTemplateInstance(Role().uI.CreateEntity(), Get().PinTemplate));
            m_pinEntity.Get()->Add<Pins::PinFollowGameEntity>({p_speaker.Get<Id>().Value, Get().PinAnchor});
        }
        m_pinEntity.Get()->Replace<Pins::PinText>(
            {Localization::LocalizedTextProvider::WithTerm(p_phrase.Communemote.Text).GetText()});
        m_endTick = p_phrase.EndTick;
    }
    void OnRemoved(GameEntity&, Removed<ActiveCommunemote>) override { DestroyPin(); }
    void OnUnlinked() override { DestroyPin(); }

    void OnUpdate() override {
        UIEntity* pin = m_pinEntity.Get();
        if (!pin) return;
        const Times::Duration left = Times::Duration::Between(TimeHelpers::Now(Role()), m_endTick);
        const float opacity = Clamp(static_cast<float>(left.Ticks) / std::max(Get().FadeDuration.Ticks, 1), 0, 1);
        if (!pin->Has<Pins::PinOpacity>() || pin->Get<Pins::PinOpacity>().Max != opacity)
            pin->Replace<Pins::PinOpacity>({opacity, opacity, opacity});
    }

    void DestroyPin() {
        if (m_pinEntity) m_pinEntity.Get()->Set<Destroyed>(true);
        m_pinEntity = {};
    }

    EntityHandle<UIEntity> m_pinEntity;
    uint32_t m_endTick = 0;
};

}

LISTED(Communication::ActiveCommunemoteView)
