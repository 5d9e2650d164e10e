// What the views of combat share. They sit on the root of their object, and know its parts by their names.
#pragma once
#include "core/base/CoroutineRunner.h"
#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/life/TimeHelpers.h"
#include "core/views/Listed.h"
#include "data/body/Players.h"
#include "data/combat/Holdables.h"
#include "engine/Loop.h"
#include "engine/ui/Authored.h"
#include "gameplay/combat/CombatUtility.h"
#include "presentation/audio/AudioManager.h"

namespace Drovix::CombatViews {

using Audio::AudioManager;
using Engine::FindPart;
using Engine::Named;
using Engine::Object;
using Engine::Ref;
using Combat::CombatUtility::AreOfOneFaction;
using Holdables::HoldableUtil::GetHolder;
using Players::LocalPlayer;

/// A view that hears of these components, or of none.
template <class TEntity, class... T>
class ViewOf : public std::conditional_t<sizeof...(T) == 0, Views::ObjectView<TEntity>,
                                         Views::ReactiveObjectView<TEntity, T...>> {
protected:
    GameContext& Game() const { return this->Role().game; }
    uint32_t Now() const { return TimeHelpers::Now(this->Role()); }
    /// Null when there is none, and while the view is not linked.
    GameEntity* Player() const { return this->IsLinked() ? Game().template UniqueEntity<LocalPlayer>() : nullptr; }

    /// Unless the view is no longer linked by then. Without a delay, now.
    JCoroutine Later(float p_seconds, std::function<void()> p_action) {
        if (p_seconds == 0) {
            p_action();
            return {};
        }
        const auto ifLinked = [view = Ref<Views::AObjectView>(this), p_action] {
            if (view && view->IsLinked()) p_action();
        };
        return CoroutineRunner::Instance().Invoke(ifLinked, p_seconds);
    }
};

template <class TSettings, class... T>
using GameView = Engine::ComponentWith<TSettings, ViewOf<GameEntity, T...>>;
template <class TSettings, class... T>
using UIView = Engine::ComponentWith<TSettings, ViewOf<UIEntity, T...>>;

/// For a part that the content must have: throws, and names it.
inline Object& Part(Object& p_root, std::string_view p_name) {
    if (Object* part = FindPart(p_root, p_name)) return *part;
    throw std::runtime_error("\"" + p_root.Name() + "\" needs an object named \"" + std::string(p_name) + "\"");
}

inline void PlaySound(const AssetReference& p_sound, const Audio::SoundPlace& p_place = {}) {
    if (p_sound) AudioManager::Play(p_sound, p_place);
}

inline bool IsHeldByLocalPlayer(GameContext& p_game, const GameEntity& p_item) {
    const GameEntity* holder = GetHolder(p_game, p_item);
    return holder && holder->Is<LocalPlayer>();
}

/// Of the local player. Null for empty hands, and without one.
inline GameEntity* LocalItem(GameContext& p_game) {
    const GameEntity* player = p_game.UniqueEntity<LocalPlayer>();
    return player ? Holdables::HoldableUtil::GetHeldItem(p_game, *player) : nullptr;
}
inline GameEntity* LocalWeapon(GameContext& p_game) {
    const GameEntity* player = p_game.UniqueEntity<LocalPlayer>();
    return player ? Combat::WeaponUtil::GetCurrentWeapon(p_game, *player) : nullptr;
}

}
