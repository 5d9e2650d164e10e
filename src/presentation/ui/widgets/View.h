// The base of views of the presentation. A view hears of the components that it lists, and finds its parts once:
//
//     class HealthBar final : public GameView<HealthBarSettings, CurrentHealth> {
//         void OnChanged(GameEntity&, const CurrentHealth& p_health) override {
//             m_fill->SetFillAmount(p_health.Value);
//         }
//         Part<Image> m_fill{*this, "Fill"};
//     };
//
// A view without settings derives from ViewOf<GameEntity, CurrentHealth>. engine/Part.h tells all about parts.
#pragma once
#include "core/life/TimeHelpers.h"
#include "core/views/ObjectView.h"
#include "data/body/Players.h"
#include "engine/Part.h"
#include "engine/Routine.h"

namespace Drovix {

template <class TEntity, class... T>
class ViewOf : public std::conditional_t<sizeof...(T) == 0, Views::ObjectView<TEntity>,
                                         Views::ReactiveObjectView<TEntity, T...>> {
protected:
    GameContext& Game() const { return this->Role().game; }
    uint32_t Now() const { return TimeHelpers::Now(this->Role()); }
    /// True in the first call of a tick, for work that follows only the state of the game.
    bool IsNewTick() { return std::exchange(m_tick, Now()) != Now(); }
    /// Null when there is none, and while the view is not linked.
    GameEntity* Player() const { return this->IsLinked() ? LocalPlayerOf(Game()) : nullptr; }

    /// Calls the action after that time, unless the link has ended by then. Without a delay it calls it at once.
    void Later(float p_seconds, std::function<void()> p_action) {
        if (p_seconds == 0) return p_action();
        this->WhileLinked(Engine::CallAfter(p_seconds, std::move(p_action)));
    }

private:
    uint32_t m_tick = 0;  // of the last call of IsNewTick
};

template <class TSettings, class... T>
using GameView = Engine::ComponentWith<TSettings, ViewOf<GameEntity, T...>>;
template <class TSettings, class... T>
using UIView = Engine::ComponentWith<TSettings, ViewOf<UIEntity, T...>>;

}
