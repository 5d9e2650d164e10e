// How the parts of a sequence reach the client that plays it. Main thread only.
#pragma once
#include "core/systems/Contexts.h"
#include "engine/timeline/Timeline.h"

namespace Drovix::Cinematics {

/// That of the local player, or null.
GameEntity* PresentCinematic(GameContext& p_game);

/// The client that plays a sequence. Empty for one that no cinematic has loaded, and once the client has ended.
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
    Engine::Ref<Engine::Object> m_overlayView;  // ends with those two
};

}

namespace Drovix::Timeline {

/// A track that acts on the game. Without a watcher it does nothing.
template <class TClip>
class GameTrack : public Engine::Track<TClip> {
protected:
    virtual void Show() = 0;
    virtual void Release() {}  ///< the sequence is gone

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

/// For the blending of clips.
constexpr void AddShare(Color& p_sum, Color p_color, float p_weight) {
    p_sum = {p_sum.R + p_color.R * p_weight, p_sum.G + p_color.G * p_weight, p_sum.B + p_color.B * p_weight,
             p_sum.A + p_color.A * p_weight};
}

}
