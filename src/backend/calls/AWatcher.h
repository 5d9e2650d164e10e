#pragma once
#include "backend/calls/Backoff.h"
#include "backend/calls/Call.h"
#include "core/systems/DrovSystem.h"
#include "engine/Loop.h"

namespace Drovix::DB {

/// A system that keeps one stream of the backend open, and opens it again whenever it ends: at once, and then after
/// longer and longer pauses until a message arrives. Messages are handed over in this system's turn of a tick, in their
/// order.
///
/// If the stream reports only changes, `Get` asks for the state that they change. It does so after the stream is open,
/// and hands the state over before the stream's first message, so no change is lost between the two.
template <class TItem, class TState = std::monostate>
class AWatcher : public DrovSystem {
public:
    void Execute() {
        if (!IsReady()) return;
        if (m_stream) Follow();
        if (m_stream || Engine::GameTime() < m_opensAt) return;
        m_stream.emplace(Watch());
        m_opensAt = Engine::GameTime();
    }

protected:
    ~AWatcher() = default;

    /// False while no stream can be opened. The least to check is that the role can call the backend.
    virtual bool IsReady() = 0;
    virtual Stream<TItem> Watch() = 0;
    virtual void DataReceived(const TItem& p_item) = 0;

    virtual AsyncOperation<TState> Get() {
        const AsyncOperation<TState> nothing;
        nothing.Complete();
        return nothing;
    }
    virtual void StateReceived(const TState&) {}
    /// Called when the stream or `Get` has failed, but not when a stream just ends. When it fails again for the same
    /// reason before a message arrives, this isn't called again.
    virtual void OnFailed(const std::string& p_error) {
        JDebug::LogWarning("Nothing comes from the services: " + p_error);
    }

private:
    void Follow() {
        const std::optional<Status> end = m_stream->End();
        if (end && end->Code != EStatus::OK && !m_hasState) return Close(end->ToText());
        if (!m_hasState && !CatchUp()) return;
        while (const std::optional<TItem> item = m_stream->Take()) {
            m_backoff.Reset();
            m_toldFailure.clear();
            DataReceived(*item);
        }
        if (end) Close(end->Code == EStatus::OK ? "" : end->ToText());
    }

    /// True once the state has been handed over.
    bool CatchUp() {
        // Some backends confirm a stream only when they send its first message, so don't wait longer than this.
        constexpr double PATIENCE = 2;
        if (!m_state && (m_stream->IsAccepted() || Engine::GameTime() > m_opensAt + PATIENCE)) m_state = Get();
        if (!m_state || !m_state->IsDone()) return false;
        const AsyncOperation<TState> state = *std::exchange(m_state, {});
        if (state.HasFailed()) {
            Close(state.ErrorMessage());
            return false;
        }
        m_hasState = true;
        StateReceived(state.Result());
        return true;
    }

    void Close(const std::string& p_error) {
        // A stream that has stayed open for long is as good as a message, even if it was silent.
        if (m_hasState && Engine::GameTime() > m_opensAt + 2 * Backoff::LONGEST) m_backoff.Reset();
        m_opensAt = Engine::GameTime() + m_backoff.Next();
        m_stream.reset();
        m_state.reset();
        m_hasState = false;
        if (!p_error.empty() && std::exchange(m_toldFailure, p_error) != p_error) OnFailed(p_error);
    }

    std::optional<Stream<TItem>> m_stream;
    std::optional<AsyncOperation<TState>> m_state;
    bool m_hasState = false;
    double m_opensAt = 0;  ///< the next stream opens then, or the present one was opened then
    Backoff m_backoff;
    std::string m_toldFailure;
};

}
