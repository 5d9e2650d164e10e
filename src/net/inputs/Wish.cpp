#include "net/inputs/Wish.h"

#include <utility>

#include "data/replication/Snapshots.h"
#include "net/inputs/InputService.h"

namespace Drovix::Networking {

bool Wish::MustSend(Contexts& p_client, GameEntity& p_entity, bool p_isWanted, bool p_isSo) {
    constexpr uint32_t HALF_A_SECOND = 15;  // ticks
    const bool isOther = std::exchange(m_entity, EntityHandle(p_entity)) != EntityHandle(p_entity);
    const bool isNew = std::exchange(m_isWanted, p_isWanted) != p_isWanted;
    if (isOther || isNew) m_sentTick.reset();
    // An input of one tick runs in the next one.
    const bool isAnswered =
        m_sentTick && p_client.game.UniqueOrDefault<Snapshots::LastSnapshotAppliedTick>().Value > *m_sentTick;
    if (p_isSo == p_isWanted) {
        // The client predicts that at once. Only the answer says whether the server has had the input, too.
        if (isAnswered) m_sentTick.reset();
        return false;
    }
    const uint32_t now = p_client.State<InputService>().Tick();
    if (m_sentTick && (!isAnswered || now < *m_sentTick + HALF_A_SECOND)) return false;
    m_sentTick = now;
    return true;
}

}
