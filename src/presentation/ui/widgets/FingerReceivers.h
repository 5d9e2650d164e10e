// Beside a collider: things in the world that a finger can touch.
#pragma once
#include "presentation/touch/TouchReceivers.h"

namespace Drovix::UI {

struct FingerReceiverSettings {
    bool FireOnlyFirst = true;  ///< not through what stands in front of it
};
FIELDS(FingerReceiverSettings, FireOnlyFirst)

/// Takes the finger only while somebody listens.
class FingerDownReceiver final : public Engine::ComponentWith<FingerReceiverSettings>, public Controls::ITouchDown {
public:
    JAction<Engine::Finger&> OnFingerDown;
    bool FingerDown(const Controls::WorldTouch& p_touch) override;
};

class FingerTapReceiver final : public Engine::ComponentWith<FingerReceiverSettings>, public Controls::ITouchTap {
public:
    JAction<> FingerTapEvent;
    bool FingerTap(const Controls::WorldTouch& p_touch) override;
};

}
