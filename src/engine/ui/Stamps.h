// Elements that have not changed are not visited when a frame lays out the interface. Their stamp says so: it is 0 as
// soon as something has changed there or below. For the sources of engine/. Main thread only.
#pragma once

namespace Drovix::Engine {

class Object;
class RectTransform;

/// Called when something has changed that a layout reads.
void ReviseLayout(RectTransform& p_rect);
/// Called when that object gets or loses a child, or a child becomes active or inactive. Null does nothing.
void ForgetStamps(const Object* p_object);

}
