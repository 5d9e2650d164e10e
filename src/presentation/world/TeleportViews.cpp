// The teleport back to the base: the player's button, and the effect that all players see before the teleport.
#include "core/views/SimplePool.h"
#include "data/combat/Health.h"
#include "data/world/Spawning.h"
#include "presentation/audio/KeptSound.h"
#include "presentation/combat/Controls.h"
#include "presentation/combat/Effects.h"
#include "presentation/ui/widgets/ProgressBars.h"

namespace Drovix::Episodes::Spawning {

using namespace CombatViews;

/// Uses the toggle "Teleport", and the group "Teleporting" with the bar "TeleportProgress".
class TeleportToSpawnView final : public ViewOf<GameEntity, TeleportingToSpawn> {
    void OnAwake() override { Listen(m_teleportButton->OnClick, this, &TeleportToSpawnView::Ask); }
    // Only sends the request. The toggle and the bar follow when the component arrives.
    void Ask() { CreateInput<Spawning::Inputs::TeleportToSpawn>(Role()); }

    void OnChanged(GameEntity&, const TeleportingToSpawn& p_teleport) override {
        // The component's Tick is the end of the teleport, so the bar takes its start from here.
        // Each change starts the bar at zero again.
        m_startTick = Now();
        m_teleport->UpdateState(p_teleport.UserInitiated);
    }
    void OnRemoved(GameEntity&, Removed<TeleportingToSpawn>) override {
        m_teleport->UpdateState(false);
        m_teleporting->Hide();
    }

    void OnUpdate() override {
        if (!IsLinked()) return;
        // The button depends only on the knockout, so it is updated before the return for players
        // without a teleport.
        if (Entity().Has<Combat::Damages::KnockedOut>())
            m_teleportButton->HideCanvasGroup();
        else
            m_teleportButton->ShowCanvasGroup();
        const auto* teleport = Entity().TryGet<TeleportingToSpawn>();
        if (!teleport) return;
        // A teleport that the player didn't ask for shows neither the group nor a pressed toggle.
        m_teleporting->Display(teleport->UserInitiated);
        const float length = Times::Duration::Between(m_startTick, teleport->Tick).Seconds();
        const float passed = Times::Duration::Between(m_startTick, Now()).Seconds();
        // With a start at tick 100 and the end at tick 400, tick 250 gives 0.5. A length of zero
        // shows a full bar instead of dividing by zero.
        m_teleportProgress->SetProgress(length > 0 ? Clamp(passed / length, 0, 1) : 1);
    }

    Part<DrovButtonToggle> m_teleport{*this, "Teleport"};
    Part<Drovix::UI::ProgressBar> m_teleportProgress{*this, "TeleportProgress"};
    Part<DrovButtonBase> m_teleportButton{*this, "Teleport"};
    Part<CanvasGroup> m_teleporting{*this, "Teleporting"};
    uint32_t m_startTick = 0;
};

struct TeleportingSettings {
    ObjectReference VfxAsset;
    AssetReference SfxAsset;
};
FIELDS(TeleportingSettings, VfxAsset, SfxAsset)

class TeleportingToSpawnView final : public GameView<TeleportingSettings, TeleportingToSpawn> {
    void Initialize() override { Effects::Preload(Get().VfxAsset.RuntimeKey()); }

    void OnChanged(GameEntity&, const TeleportingToSpawn&) override {
        // The component may change while the effect runs. Effect and sound are each started only
        // if absent, so a change doesn't double them.
        if (!m_vfxObject) m_vfxObject = Effects::Spawn(Get().VfxAsset, Owner().WorldPosition());
        if (m_sfxObject || !Get().SfxAsset) return;
        m_sfxObject = AudioManager::Instantiate(Get().SfxAsset, Owner().WorldPosition());
        // The sound loops until OnRemoved ends it, so it needn't be as long as the teleport.
        m_sfxObject->SetLoop(true);
        m_sfxObject->Play();
    }
    void OnRemoved(GameEntity&, Removed<TeleportingToSpawn>) override {
        m_vfxObject.End();
        m_sfxObject.End();
    }

    void OnLateUpdate() override {
        // Spawn got only the position at the start, so the effect must be moved after its owner.
        if (m_vfxObject) m_vfxObject->SetWorldPosition(Owner().WorldPosition());
    }

    Views::UntilUnlinked<SimplePool::KeptObject> m_vfxObject{*this};
    Views::UntilUnlinked<Audio::KeptSound> m_sfxObject{*this};
};

}

LISTED(Episodes::Spawning::TeleportToSpawnView)
LISTED(Episodes::Spawning::TeleportingToSpawnView)
