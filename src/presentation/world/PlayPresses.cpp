#include "presentation/world/PlayPresses.h"

#include "core/localization/TermTable.h"
#include "data/body/Players.h"
#include "data/meta/Cards.h"
#include "data/meta/CardsConfig.h"
#include "data/meta/CardsUI.h"
#include "data/world/Spawning.h"
#include "engine/Loop.h"
#include "gameplay/common/NotificationsUtil.h"
#include "net/inputs/InputService.h"

namespace Drovix::Episodes {

/// When the deck isn't complete, this also shows the player the reason.
static bool HasWholeDeck(Contexts& p_client, const GameEntity& p_player) {
    const GameEntity* companion = p_client.game.Find<Indices::CardsDeck>(p_player.Get<Id>().Value);
    const size_t cards = companion ? companion->Get<Cards::CardsDeck>().Cards.size() : 0;
    if (cards == p_client.config.Unique<Cards::CardsConfigComponent>().DeckSize) return true;
    // The deck is empty while the server reads or fills it. Its menu would not help then.
    if (cards == 0)
        NotificationsUtil::CreateNotification(p_client.uI, Localization::TermTable::Translate({"Cards.Coming"}));
    else
        CreateInput<Cards::UI::Inputs::OpenCardsCollectionMenu>(p_client);
    return false;
}

void PlayPresses::Press(Contexts& p_client, bool p_isPlay, double p_since) {
    const GameEntity* player = LocalPlayerOf(p_client.game);
    if (!player || IsEcho() || HasFriendJustPressed(p_since) || IsOnItsWay(p_since)) return;
    // A player may always leave the waiting line, even if its deck is no longer complete.
    if (p_isPlay && !HasWholeDeck(p_client, *player)) return;
    m_pressedAt = Engine::GameTime();
    CreateInput<Spawning::Inputs::ToggleWantToPlay>(p_client);
}

bool PlayPresses::IsEcho() const {
    constexpr double HASTE = 0.5;  // seconds
    return Engine::GameTime() < m_pressedAt + HASTE;
}

bool PlayPresses::IsOnItsWay(double p_since) const {
    constexpr double PATIENCE = 3;  // seconds
    return p_since < m_pressedAt && Engine::GameTime() < m_pressedAt + PATIENCE;
}

bool PlayPresses::HasFriendJustPressed(double p_since) const {
    constexpr double TO_NOTICE = 1, TO_ARRIVE = 2;  // seconds
    return Engine::GameTime() < p_since + TO_NOTICE && p_since > m_pressedAt + TO_ARRIVE;
}

}
