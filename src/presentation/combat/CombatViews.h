// Functions that the views of combat share.
#pragma once
#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/views/Listed.h"
#include "data/combat/Holdables.h"
#include "engine/Loop.h"
#include "engine/Routine.h"
#include "engine/ui/Authored.h"
#include "gameplay/combat/CombatUtility.h"
#include "presentation/audio/AudioManager.h"
#include "presentation/ui/widgets/View.h"

namespace Drovix::CombatViews {

using Audio::AudioManager;
using Combat::CombatUtility::AreOfOneFaction;
using Engine::Object;
using Engine::Ref;
using Holdables::HoldableUtil::GetHolder;
using Players::LocalPlayer;

// An empty reference plays nothing, so a view may leave a sound unset. The caller gets no handle:
// a sound that must be paused or ended early is started through AudioManager::Play and kept
// instead.
inline void PlaySound(const AssetReference& p_sound, const Audio::SoundPlace& p_place = {}) {
    if (p_sound) AudioManager::Play(p_sound, p_place);
}

// False when nobody holds the item, so a view needn't look for a holder first.
inline bool IsHeldByLocalPlayer(GameContext& p_game, const GameEntity& p_item) {
    const GameEntity* holder = GetHolder(p_game, p_item);
    return holder && holder->Is<LocalPlayer>();
}

/// The item in the local player's hands. Null when they are empty, and without a local player.
inline GameEntity* LocalItem(GameContext& p_game) {
    const GameEntity* player = LocalPlayerOf(p_game);
    return player ? Holdables::HoldableUtil::GetHeldItem(p_game, *player) : nullptr;
}
// Null without a local player. The choice is GetCurrentWeapon's, not GetHeldItem's, so don't rely
// on LocalItem giving the same entity.
inline GameEntity* LocalWeapon(GameContext& p_game) {
    const GameEntity* player = LocalPlayerOf(p_game);
    return player ? Combat::WeaponUtil::GetCurrentWeapon(p_game, *player) : nullptr;
}

}
