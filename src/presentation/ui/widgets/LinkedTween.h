#pragma once
#include "core/views/ObjectView.h"
#include "engine/tweens/Tween.h"

namespace Drovix::UI {

/// A view's member: the tween that it has started, and that ends with the link. So its calls may use the entity.
///
///     LinkedTween m_fading{*this};
using LinkedTween = Drovix::Views::UntilUnlinked<Engine::RunningTween>;

}
