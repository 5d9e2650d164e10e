// For views whose object is a whole screen: its parts by name. Each throws when the content lacks the part.
#pragma once
#include <functional>

#include "core/views/ObjectView.h"
#include "data/body/Players.h"
#include "engine/ui/Label.h"
#include "net/inputs/InputService.h"
#include "presentation/ui/widgets/Buttons.h"

namespace Drovix::UI {

template <class TView = Views::ObjectView<UIEntity>>
class ScreenView : public TView {
protected:
    template <class T>
    T& Part(std::string_view p_name) const {
        return Engine::Named<T>(this->Owner(), p_name);
    }
    Engine::Object& Part(std::string_view p_name) const { return Part<Engine::RectTransform>(p_name).Owner(); }
    DrovButtonBase& Button(std::string_view p_name) const { return Part<DrovButtonBase>(p_name); }
    Engine::CanvasGroup& Group(std::string_view p_name) const { return Part<Engine::CanvasGroup>(p_name); }
    Engine::Label& Label(std::string_view p_name) const { return Part<Engine::Label>(p_name); }

    /// Call it once, at the start. Clicks count while the view is linked.
    void OnClickOf(std::string_view p_button, std::function<void()> p_action) {
        Button(p_button).OnClick += [this, p_action] {
            if (this->IsLinked()) p_action();
        };
    }
    template <class TInput>
    void SendOnClickOf(std::string_view p_button) {
        OnClickOf(p_button, [this] { Send<TInput>(); });
    }
    template <class TInput>
    void Send(TInput p_input = {}) const {
        this->Role().Inputs->template Create<TInput>(std::move(p_input));
    }

    /// Null without a local player, and when that has no such component.
    template <class T>
    const T* OfLocalPlayer() const {
        const GameEntity* player = this->Role().game.template UniqueEntity<Players::LocalPlayer>();
        return player && player->Has<T>() ? &player->Get<T>() : nullptr;
    }
};

}
