#pragma once
#include "core/views/ObjectView.h"
#include "engine/tweens/Tween.h"

namespace Drovix::UI {

/// A view's member: the tween that it has started, and that is killed at the end of the link. So its calls may use the
/// entity.
///
///     LinkedTween m_fading{*this};
class LinkedTween final : public Engine::Tween, Views::ALinkedMember {
public:
    explicit LinkedTween(Views::AObjectView& p_view) : ALinkedMember(p_view) {}
    using Tween::operator=;

private:
    void EndWithLink() override { Kill(); }
};

}
