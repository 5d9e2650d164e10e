// Components for the object of a collider. They make a thing in the world react to fingers.
#pragma once
#include "presentation/touch/TouchReceivers.h"

namespace Drovix::UI {

struct FingerReceiverSettings {
    bool FireOnlyFirst = true;  ///< only when nothing is in front of it
};
FIELDS(FingerReceiverSettings, FireOnlyFirst)

/// Takes the finger only while the event has listeners.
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
