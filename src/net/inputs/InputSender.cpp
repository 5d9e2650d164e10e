/*
 * Inputs wait in m_queued, under the lock, until Update or SendUnticked moves them out and sends
 * them without the lock, so threads that queue don't wait for the sending. Those with sends left
 * stay in m_sending for later updates. Reliable inputs without a receiver go to m_kept, from which
 * SendKept returns them to the queue. An input gets its id when it is queued and its bytes at the
 * first send, so repetitions are identical and the receiver can recognise them by the id.
 */
#include "net/inputs/InputSender.h"

#include "core/base/Format.h"
#include "core/base/JDebug.h"
#include "core/threads/SafeExceptionHandler.h"
#include "data/net/ClientIds.h"
#include "data/net/Commands.h"
#include "data/net/Connections.h"
#include "ecs/ComponentRow.h"
#include "net/inputs/InputCodec.h"
#include "net/inputs/InputIds.h"

namespace Drovix::Networking {

namespace {

PacketInfos NewHeader(uint16_t p_key, uint16_t p_to, uint32_t p_tick) {
    return {.Id = NewInputId(), .Tick = p_tick, .TargetId = p_to, .DataKey = p_key};
}

/// False when none of its fields has that type, or when the field is taken.
bool TryFill(PlayerMovements& p_batch, const AnyComponent& p_input) {
    bool isFilled = false;
    // T is deduced from each optional field, so a new field in PlayerMovements takes part without
    // a change here.
    ForEachField(p_batch, [&]<class T>(const char*, std::optional<T>& p_field) {
        if (p_field || !p_input.Is<T>()) return;
        p_field = p_input.As<T>();
        isFilled = true;
    });
    return isFilled;
}

}

void InputSender::SendWithoutTick(uint16_t p_key, AnyComponent p_data, uint16_t p_to, int p_times) {
    const std::lock_guard lock(m_lock);
    // SendUnticked later picks these inputs out by the special tick in their header.
    m_queued.push_back(
        {NewHeader(p_key, p_to, PacketInfos::HANDLE_AT_RECEPTION_TICK_VALUE), std::move(p_data), {}, p_times});
}

void InputSender::SendRepeatedly(uint16_t p_key, AnyComponent p_data, uint16_t p_to, uint32_t p_tick, int p_times) {
    const std::lock_guard lock(m_lock);
    PlayerMovements movements;
    // Filling an empty batch shows whether the type can be batched at all. If not, the input gets
    // a datagram of its own.
    if (!TryFill(movements, p_data)) {
        m_queued.push_back({NewHeader(p_key, p_to, p_tick), std::move(p_data), {}, p_times});
        return;
    }
    // Only batches that are still queued can take more, since those in m_sending may already have
    // their bytes. Two different movements for tick 50 share one batch; a second one of the same
    // type finds its field taken and starts another.
    for (Outgoing& queued : m_queued)
        if (queued.Header.Tick == p_tick && TryBatch(queued, p_data)) return;
    m_queued.push_back({NewHeader(DATA_KEY<PlayerMovements>, p_to, p_tick), MakeComponent(movements), {}, p_times});
}

bool InputSender::TryBatch(Outgoing& p_batch, const AnyComponent& p_movement) {
    if (!p_batch.Data.Is<PlayerMovements>()) return false;
    // Works on a copy, so a movement that doesn't fit leaves the batch as it was.
    PlayerMovements movements = p_batch.Data.As<PlayerMovements>();
    if (!TryFill(movements, p_movement)) return false;
    p_batch.Data = MakeComponent(movements);
    return true;
}

void InputSender::Forward(uint16_t p_from, uint16_t p_to, uint16_t p_key, Packet p_packet) {
    const std::lock_guard lock(m_lock);
    // The packet is already encoded, so Send uses this header only for the route and, by the key,
    // for the choice of the mode.
    m_queued.push_back({{.SourceId = p_from, .TargetId = p_to, .DataKey = p_key}, {}, std::move(p_packet)});
}

void InputSender::Update() {
    {
        const std::lock_guard lock(m_lock);
        // New inputs go in front of those being repeated, but keep their order among themselves.
        // An input queued with three times is sent in this update and the next two.
        m_sending.insert(m_sending.begin(), std::move_iterator(m_queued.begin()), std::move_iterator(m_queued.end()));
        m_queued.clear();
    }
    SendAll(m_sending);
    std::erase_if(m_sending, [](const Outgoing& p_input) { return p_input.TimesLeft <= 0; });
}

void InputSender::SendUnticked() {
    {
        const std::lock_guard lock(m_lock);
        // An entry that has been moved out must still have a readable header, because erase_if
        // finds it by that.
        for (Outgoing& input : m_queued)
            if (input.Header.HandleAtReception()) m_unticked.push_back(std::move(input));
        std::erase_if(m_queued, [](const Outgoing& p_input) { return p_input.Header.HandleAtReception(); });
    }
    SendAll(m_unticked);
    // The remaining repetitions are left to Update.
    for (Outgoing& input : m_unticked)
        if (input.TimesLeft > 0) m_sending.push_back(std::move(input));
    m_unticked.clear();
}

void InputSender::SendKept() {
    if (m_isServerSilent) return;
    const std::lock_guard lock(m_lock);
    // In front, so that they go out before inputs that were made later.
    m_queued.insert(m_queued.begin(), std::move_iterator(m_kept.begin()), std::move_iterator(m_kept.end()));
    m_kept.clear();
}

void InputSender::Keep(const Outgoing& p_input) {
    constexpr size_t MOST = 64;  // more than anybody taps before a server answers again
    const bool hadServer = m_isClient && m_peers.HasKnownClient(SERVER_ID);
    // Bytes stays empty in the copy, so the next send encodes it again with the seal of that time,
    // under the same id. Once 64 are waiting, further ones are dropped and the older ones stay.
    if (hadServer && m_kept.size() < MOST) m_kept.push_back({p_input.Header, p_input.Data});
}

void InputSender::SendAll(std::vector<Outgoing>& p_inputs) {
    for (Outgoing& input : p_inputs) {
        // Counted before the attempt, so an input whose send throws also runs out. The catch lets
        // the inputs after it go out.
        --input.TimesLeft;
        try {
            Send(input);
        } catch (...) {
            SafeExceptionHandler::Add(std::current_exception());
        }
    }
}

void InputSender::Send(Outgoing& p_input) {
    const PacketInfos& header = p_input.Header;
    if (!p_input.Bytes) p_input.Bytes = InputPacket(header, p_input.Data, m_peers.OwnSeal());
    const PacketMode mode = ContractOf(header.DataKey).MustArrive ? PacketMode::Reliable : PacketMode::Unreliable;
    // The transport repeats a reliable packet itself, so further sends from here would only be
    // duplicates.
    if (mode == PacketMode::Reliable) p_input.TimesLeft = 0;
    if (header.IsMulticast()) {
        // A reliable input to a silent server looks up no peers. The receivers then stay empty,
        // and it ends in Keep like one without a connection. Unreliable inputs are sent even so.
        const bool mustWait = m_isServerSilent && mode == PacketMode::Reliable;
        if (!mustWait) m_peers.GetPeersForMulticast(header.SourceId, m_receivers);
        for (const std::shared_ptr<Peer>& peer : m_receivers) peer->Send(mode, *p_input.Bytes);
        if (m_receivers.empty() && mode == PacketMode::Reliable) Keep(p_input);
        m_receivers.clear();
    } else if (const std::shared_ptr<Peer> peer = m_peers.TryResolveClient(header.TargetId)) {
        peer->Send(mode, *p_input.Bytes);
    } else if (header.SourceId == PacketInfos::SOURCE_DIRECT && !m_peers.HasKnownClient(header.TargetId)) {
        // Only our own inputs are an error here. A server may still send to a relay's client that has left, until it
        // hears of that.
        JDebug::LogError(Format("Network client resolver failed (Target ClientId=%d)", header.TargetId));
    }
}

void InputSender::ForgetKept() {
    const std::lock_guard lock(m_lock);
    m_kept.clear();
}

// m_unticked needs no clearing, because SendUnticked empties it before it returns.
void InputSender::Clear() {
    const std::lock_guard lock(m_lock);
    m_queued.clear();
    m_sending.clear();
    m_kept.clear();
}

}
