// Connects the parts of a sequence with the client that plays it. Main thread only.
#pragma once
#include "core/systems/Contexts.h"
#include "engine/timeline/Timeline.h"

namespace Drovix::Cinematics {

/// The cinematic that the local player watches, or null.
GameEntity* PresentCinematic(GameContext& p_game);

/// The client that plays a sequence. Empty when no cinematic has loaded the sequence, and after the client has ended.
class Watcher {
public:
    Watcher() = default;
    explicit Watcher(const Engine::Object& p_partOfSequence);

    explicit operator bool() const { return static_cast<bool>(m_overlayView); }
    Contexts& Client() const { return *m_client; }
    UIEntity& Overlay() const { return *m_overlay; }

private:
    Contexts* m_client = nullptr;
    UIEntity* m_overlay = nullptr;
    Engine::Ref<Engine::Object> m_overlayView;  // ends with the sequence and the client
};

}

namespace Drovix::Timeline {

/// A track that changes the game. Without a watcher it does nothing.
template <class TClip>
class GameTrack : public Engine::Track<TClip> {
protected:
    virtual void Show() = 0;
    virtual void Release() {}  ///< called when the sequence has ended

    bool IsWatched() const { return static_cast<bool>(m_watcher); }
    Contexts& Client() const { return m_watcher.Client(); }
    UIEntity& Overlay() const { return m_watcher.Overlay(); }

private:
    void OnGraphStart() final { m_watcher = Cinematics::Watcher(this->Owner()); }
    void Mix() final {
        if (m_watcher) Show();
    }
    void OnGraphDestroy() final {
        if (m_watcher) Release();
    }

    Cinematics::Watcher m_watcher;
};

/// These functions blend the values of clips.
constexpr void AddShare(Color& p_sum, Color p_color, float p_weight) {
    p_sum = {p_sum.R + p_color.R * p_weight, p_sum.G + p_color.G * p_weight, p_sum.B + p_color.B * p_weight,
             p_sum.A + p_color.A * p_weight};
}

}
