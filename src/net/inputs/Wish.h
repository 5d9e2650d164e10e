// The player wants something that the server decides, and the entity doesn't say so yet.
#pragma once
#include <cstdint>
#include <optional>

#include "core/systems/Contexts.h"
#include "ecs/Entity.h"

namespace Drovix::Networking {

/// An input can be lost or come too late, and nobody tells its sender. So keep a Wish where such an input is made, and
/// ask it in each tick or picture. It says when to send the input, and when to send it again:
///
///     if (m_wish.MustSend(Role(), Entity(), m_isHeld, IsBlocking(&Entity())))
///         CreateInput<Input::Blocking>(Role(), {m_isHeld});
///
/// It fits each input whose effect is seen on the entity, also one that only toggles. Main thread only.
class Wish {
public:
    /// Compares what the player wants with what the entity says. While they differ, it is true at once for a new wish
    /// and for another entity. After that, it is true at most twice a second, and only when a snapshot that is newer
    /// than the last input still says otherwise: a second toggle on its way would undo the first.
    [[nodiscard]] bool MustSend(Contexts& p_client, GameEntity& p_entity, bool p_isWanted, bool p_isSo);

private:
    EntityHandle<GameEntity> m_entity;
    bool m_isWanted = false;
    std::optional<uint32_t> m_sentTick;  // none while entity and player agree
};

}
