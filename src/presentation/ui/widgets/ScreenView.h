// For views of a screen: what its buttons do, and what they ask the server for.
#pragma once
#include <functional>

#include "engine/ui/Label.h"
#include "net/inputs/InputService.h"
#include "presentation/ui/widgets/Buttons.h"
#include "presentation/ui/widgets/View.h"

namespace Drovix::UI {

template <class TView = ViewOf<UIEntity>>
class ScreenView : public TView {
protected:
    /// Call it once, at the start. Clicks count only while the view is linked. Throws when there is no such button.
    void OnClickOf(std::string_view p_button, std::function<void()> p_action) {
        PartOf<DrovButtonBase>(this->Owner(), p_button).OnClick.Always([this, p_action] {
            if (this->IsLinked()) p_action();
        });
    }
    template <class TInput>
    void SendOnClickOf(std::string_view p_button) {
        OnClickOf(p_button, [this] { Send<TInput>(); });
    }
    template <class TInput>
    void Send(TInput p_input = {}) const {
        CreateInput<TInput>(this->Role(), std::move(p_input));
    }

    /// A component of the local player. Null when there is no player, or when it doesn't have the component.
    template <class T>
    const T* OfLocalPlayer() const {
        const GameEntity* player = LocalPlayerOf(this->Role().game);
        return player ? player->TryGet<T>() : nullptr;
    }
};

}
