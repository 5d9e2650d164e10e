/*
 * Answers what several screens ask about the local player: its team, whether it wants to play, its
 * pass and its faction. The answers are looked up anew at each call and nothing is kept, so a view
 * that asks in each frame notices by itself when data arrives. PressPlay only creates an input,
 * and WantsToPlay changes when the game's data does. PassDisplay and ShowFaction write into the
 * parts of a screen.
 */
#include "presentation/world/Standing.h"

#include "core/assets/AssetLoad.h"
#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/localization/TermTable.h"
#include "data/backend/RecordCache.h"
#include "data/body/Players.h"
#include "data/meta/Cards.h"
#include "data/meta/CardsConfig.h"
#include "data/meta/CardsUI.h"
#include "data/meta/Progression.h"
#include "data/world/Episodes.h"
#include "data/world/Factions.h"
#include "data/world/Spawning.h"
#include "data/world/Teams.h"
#include "data/world/TimedSessions.h"
#include "data/world/Users.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "gameplay/world/teams/TeamsUtil.h"
#include "net/inputs/InputService.h"
#include "presentation/ui/widgets/ProgressBars.h"

namespace Drovix::Standing {

using Players::LocalPlayer;

GameEntity* Team(Contexts& p_client) {
    const GameEntity* player = LocalPlayerOf(p_client.game);
    return player ? Teams::TeamOf(p_client.game, *player) : nullptr;
}

bool WantsToPlay(Contexts& p_client) {
    const GameEntity *player = LocalPlayerOf(p_client.game), *team = Team(p_client);
    return (team && team->Has<Episodes::InWaitingLine>()) || (player && player->Is<Episodes::InExploration>());
}

void PressPlay(Contexts& p_client) {
    const GameEntity* player = LocalPlayerOf(p_client.game);
    const GameEntity* companion = player ? p_client.game.Find<Indices::CardsDeck>(player->Get<Id>().Value) : nullptr;
    // Until the deck is known, a press does nothing, since it can't be told whether the deck is
    // whole.
    if (!companion) return;
    const size_t cards = companion->Get<Cards::CardsDeck>().Cards.size();
    // WantsToPlay comes first, so that a team can leave the line even when the deck is no longer
    // whole.
    if (WantsToPlay(p_client) || cards == p_client.config.Unique<Cards::CardsConfigComponent>().DeckSize)
        CreateInput<Episodes::Spawning::Inputs::ToggleWantToPlay>(p_client);
    else
        CreateInput<Cards::UI::Inputs::OpenCardsCollectionMenu>(p_client);
}

bool IsWorldOpen(Contexts& p_client) {
    using namespace TimedSessions;
    const auto* session = p_client.game.TryUnique<TimedSession>();
    return !session || session->State == ETimedSessionState::Open;
}

float PassLevel::Share() const {
    // Two levels with the same experience would otherwise lead to a division by zero.
    if (!NextXp || *NextXp == LevelXp) return 1;
    // If this level needed 100 and the next one needs 300, then 150 points give 50 / 200 = 0.25.
    // Points outside of the level are held at 0 or 1.
    return Clamp(static_cast<float>(Points - LevelXp) / static_cast<float>(*NextXp - LevelXp), 0, 1);
}

std::optional<PassLevel> Pass(Contexts& p_client) {
    using DB::Progression::AdventurePassStepsList;
    const GameEntity* player = LocalPlayerOf(p_client.game);
    const auto* pass = p_client.dB.TryUnique<AdventurePassStepsList>();
    if (!player || !player->Has<Users::UserRef>() || !pass) return {};
    const GameEntity* holder = p_client.game.Find<Indices::UserProgression>(View(player->Get<Users::UserRef>().UserID));
    if (!holder) return {};

    const auto xpOf = [&](int32_t p_level) -> std::optional<int32_t> {
        for (const auto& step : pass->Steps)
            if (step.Level == p_level) return step.Xp;
        return {};
    };
    // The names are bound by position. PassLevel has another order, with the points after both
    // levels, and as all of these are numbers, a mix-up could go unnoticed.
    const auto& [user, points, level, claimed] = holder->Get<Progression::UserProgression>();
    // A level without a step of its own begins at 0. When no step follows, NextXp stays empty,
    // which marks the last level.
    return PassLevel{level, claimed, points, xpOf(level).value_or(0), xpOf(level + 1)};
}

void PassDisplay::Show(const PassLevel& p_pass) const {
    if (m_level) m_level->SetText(std::to_string(p_pass.Level));
    if (m_nextLevel) m_nextLevel->SetText(std::to_string(p_pass.NextLevel()));
    if (!m_bar) return;
    // The bar begins at each level, and so does its caption. A finished pass has only its sum.
    const int32_t before = p_pass.NextXp ? p_pass.LevelXp : 0;
    // With a level from 100 to 300 and 150 points, the caption gets 50 and 200. With a finished
    // pass and 900 points, it gets 900 and 900.
    m_bar->SetProgress(p_pass.Share(), p_pass.Points - before, p_pass.NextXp.value_or(p_pass.Points) - before);
}

void ShowFaction(Contexts& p_client, Engine::Object& p_screen, Assets::AssetSlot& p_logo) {
    using namespace Factions;
    auto& group = PartOf<Engine::CanvasGroup>(p_screen, "Faction");
    // Invisible first, so that each early return below leaves no half-filled group on the screen.
    group.SetAlpha(0);
    const GameEntity* player = LocalPlayerOf(p_client.game);
    if (!player) return JDebug::LogError("Local player Not Found");
    if (!player->Has<FactionRef>()) return JDebug::LogError("Local Player has no faction ref component");
    const uint32_t id = player->Get<FactionRef>().FactionId;
    const GameEntity* entity = p_client.game.Find<Indices::Id>(id);
    if (!entity || !entity->Has<Faction>())
        return JDebug::LogError("Cannot find faction with id " + std::to_string(id) + " (or entity is null)");

    const Faction& faction = entity->Get<Faction>();
    PartOf<Engine::Label>(group.Owner(), "FactionName")
        .SetText(Localization::TermTable::Translate(faction.DisplayName));
    PartOf<Engine::Image>(group.Owner(), "FactionLogo").SetSprite(faction.Logo);
    // The callback refers to the group and may run later, so the screen must still exist when the
    // logo arrives. A logo that fails to load keeps the whole group invisible.
    p_logo.Want(faction.Logo, [&group](Assets::AssetLoad& p_sprite) { group.SetAlpha(p_sprite.HasFailed() ? 0 : 1); });
}

}
