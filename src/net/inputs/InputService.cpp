#include "net/inputs/InputService.h"

#include <algorithm>

#include "data/audio/Voice.h"
#include "data/net/ClientIds.h"
#include "data/net/Clocks.h"
#include "data/net/Commands.h"
#include "data/replication/Snapshots.h"
#include "data/world/Users.h"
#include "net/commands/InputCommandInjector.h"
#include "net/inputs/InputCodec.h"

namespace Drovix::Networking {

namespace {

/// These inputs are needed before the clocks agree, or they go to a relay, which has no clock of the game.
bool IsAlwaysHandledAtReception(uint16_t p_key) {
    constexpr uint16_t KEYS[] = {DATA_KEY<Users::Login>,
                                 DATA_KEY<Users::LoginSignature>,
                                 DATA_KEY<MyClientIdReceived>,
                                 DATA_KEY<RelayClientIdAllocate>,
                                 DATA_KEY<RelayClientIdRange>,
                                 DATA_KEY<Snapshots::SnapshotReceived>,
                                 DATA_KEY<Time::PingRequest>,
                                 DATA_KEY<Time::PingResponse>,
                                 DATA_KEY<Audio::Voice::Inputs::VoiceTokenRequest>};
    return std::ranges::find(KEYS, p_key) != std::end(KEYS);
}

template <class T>
void FilePart(Frames& p_frames, uint32_t p_tick, const std::optional<T>& p_part, uint16_t p_source) {
    if (p_part) p_frames.Add(p_tick, {MakeComponent<T>(*p_part), NUMBER<In::Commands, T>, p_source});
}

}

InputService::InputService(InputServiceSettings p_settings, NetworkPeerResolver& p_peers,
                           InputCommandInjector& p_injector)
    : m_settings(p_settings), m_injector(p_injector), m_sender(p_peers) {}

void InputService::Register(ComponentNumber p_number, uint16_t p_key, const AnyComponent& p_data,
                            std::span<const uint16_t> p_to) {
    const std::lock_guard lock(m_lock);
    const uint32_t tick = m_tick;
    for (const uint16_t to : p_to) {
        if (p_key == NO_DATA_KEY) {
            m_frames.Add(tick, {p_data, p_number, std::nullopt});
        } else if (IsAlwaysHandledAtReception(p_key) || SendInputWithReceptionTickByDefault || tick == 0) {
            m_sender.SendOnce(p_key, p_data, to);
        } else {
            m_frames.Add(tick, {p_data, p_number, FAKE_LOCAL_ID});
            // An input that a replay makes for a tick long ago has already been sent often enough.
            const int64_t age = std::max<int64_t>(int64_t{m_present} - tick, 0);
            if (age < m_settings.PacketDuplication)
                m_sender.SendRepeatedly(p_key, p_data, to, tick, static_cast<int>(m_settings.PacketDuplication - age));
        }
    }
}

std::optional<uint32_t> InputService::TickToFile(const PacketInfos& p_header, uint64_t p_uniqueId) const {
    const int64_t ahead = p_header.HandleAtReception() ? 0 : int64_t{p_header.Tick} - m_present;
    if (ahead < -m_settings.Historic || ahead > MAX_TICKS_AHEAD || m_frames.HasReceived(p_uniqueId))
        return std::nullopt;
    return static_cast<uint32_t>(m_present + ahead);
}

void InputService::ReceiveInput(InputOrigin p_origin, const PacketInfos& p_header, std::span<const uint8_t> p_body) {
    CheckSender(p_origin, p_header.DataKey, p_body.size());
    const uint64_t uniqueId = uint64_t{p_header.Id} << 32 | p_origin.ClientId;
    std::unique_lock lock(m_lock);
    if (!TickToFile(p_header, uniqueId)) return;
    // The tick must not wait for a large body.
    lock.unlock();
    AnyComponent data = DecodeInput(p_header.DataKey, p_body);
    if (!data) return;
    lock.lock();
    const std::optional<uint32_t> tick = TickToFile(p_header, uniqueId);
    if (!tick) return;

    m_frames.MarkReceived(*tick, uniqueId);
    if (data.Is<PlayerMovements>()) {
        FilePart(m_frames, *tick, data.As<PlayerMovements>().Swipe, p_origin.ClientId);
        FilePart(m_frames, *tick, data.As<PlayerMovements>().JoystickPosition, p_origin.ClientId);
    } else {
        m_frames.Add(*tick, {std::move(data), CommandNumberOf(p_header.DataKey), p_origin.ClientId});
    }
}

void InputService::Forward(uint16_t p_from, uint16_t p_to, const PacketInfos& p_header,
                           std::span<const uint8_t> p_body) {
    m_sender.Forward(p_from, p_to, InputPacket(p_header, p_body));
}

void InputService::SetPresent(uint32_t p_tick) {
    m_present = p_tick;
    // The last tick must always stay, because its inputs become commands in this tick.
    m_frames.KeepOnly(p_tick - std::min<uint32_t>(p_tick, std::max<uint16_t>(m_settings.Historic, 1)),
                      uint64_t{p_tick} + MAX_TICKS_AHEAD);
}

void InputService::HandleCurrentInputs(ESimulationOrder p_phase, uint32_t p_tick) {
    m_offered.clear();
    {
        const std::lock_guard lock(m_lock);
        m_tick = p_tick;
        if (p_tick == 0) return;
        if (p_phase != ESimulationOrder::During && p_tick != m_present) {
            // The clock was corrected. That must not cost any tap of the player, or any message of the server.
            const uint32_t previous = std::max(m_present, 1u) - 1;
            m_frames.MoveUnoffered(std::min(previous, p_tick), std::max(m_present, p_tick - 1), p_phase, p_tick - 1);
            SetPresent(p_tick);
        }
        for (InputRecord& input : m_frames.Of(p_tick - 1))
            if (input.Offer(p_phase) && m_injector.Takes(input.Number)) m_offered.push_back(input);
    }
    // This runs without the lock, because listeners of a new command may create inputs.
    for (const InputRecord& input : m_offered) m_injector.Handle(input.Number, input.Data, input.Source);
}

void InputService::Update() {
    {
        const std::lock_guard lock(m_lock);
        SetPresent(m_present + 1);
        m_tick = m_present;
    }
    m_sender.Update();
}

void InputService::ForgetInputsOf(uint16_t p_clientId) {
    const std::lock_guard lock(m_lock);
    m_frames.RemoveFrom(p_clientId);
}

void InputService::Clear() {
    const std::lock_guard lock(m_lock);
    m_frames.Clear();
    m_sender.Clear();
}

}
