// Ticks move objects thirty times a second, and a monitor shows up to 240 pictures. So an object is drawn on its way
// from its pose before the last tick to its pose after it. During a tick, every object has its true pose. Main thread
// only.
//
//     ShownPoses::BeginTick();             // all objects are where the last tick has left them
//     ShownPoses::WillMove(object);        // the tick changes the object's local pose, and says so before
//     ShownPoses::EndTick();
//     ShownPoses::Show(0.25f);             // for each picture
#pragma once
#include "engine/Math.h"

namespace Drovix::Engine {

class Object;

namespace ShownPoses {

/// False while there is one picture for each tick, which shows the true poses.
inline bool AreBetweenTicks = false;

void BeginTick();
void WillMove(Object& p_object);
void EndTick();
/// With 0 the objects are shown where they were before the last tick, with 1 where they are now.
void Show(float p_share);

/// Shows an object with another local rotation. Until the next tick, only these calls turn it.
void Turn(Object& p_object, Quaternion p_rotation);

}

}
