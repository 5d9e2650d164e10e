#include "net/inputs/InputService.h"

#include <algorithm>

#include "core/assets/Config.h"
#include "core/base/Format.h"
#include "core/base/JDebug.h"
#include "core/systems/Scheduled.h"
#include "data/net/ClientIds.h"
#include "data/net/Clocks.h"
#include "data/net/Commands.h"
#include "data/net/NetworkConfig.h"
#include "data/replication/Snapshots.h"
#include "data/world/Users.h"
#include "engine/Clock.h"
#include "net/commands/InputCommandInjector.h"
#include "net/inputs/InputCodec.h"
#include "net/time/ShownPast.h"

namespace Drovix::Networking {

namespace {

template <class T>
void FilePart(Frames& p_frames, uint32_t p_tick, const std::optional<T>& p_part, InputRecord p_whole) {
    if (!p_part) return;
    p_whole.Data = MakeComponent<T>(*p_part);
    p_whole.Number = NUMBER<In::Commands, T>;
    p_frames.Add(p_tick, std::move(p_whole));
}

}

static InputServiceSettings SettingsOfProcess() {
    const auto* config = Configs::RuntimeConfigCollection::Get<NetworkConfigComponent>();
    if (!config) return {};
    // A replay begins at the tick of a snapshot. That tick lies further back than the client runs ahead, because the
    // snapshot also needed time to arrive.
    return {.PacketDuplication = config->PacketDuplication,
            .Historic = static_cast<uint16_t>(2 * config->MaxPredictionAmount)};
}

InputService::InputService(Contexts& p_role)
    : m_settings(SettingsOfProcess()),
      m_isOnClient(p_role.IsClient()),
      m_injector(p_role.State<InputCommandInjector>()),
      m_shownPast(p_role.ShareState<Time::ShownPast>()),
      m_sender(p_role.State<NetworkPeerResolver>(), m_isOnClient) {
    if (p_role.IsClient())
        p_role.OnPostRenderExecution.Always([this] { m_sender.SendUnticked(); });
    else
        p_role.OnPostRenderExecution.Always(this, &InputService::Update);
}

void InputService::Register(ComponentNumber p_number, uint16_t p_key, const AnyComponent& p_data,
                            std::span<const uint16_t> p_to) {
    const std::lock_guard lock(m_lock);
    const uint32_t tick = m_tick;
    for (const uint16_t to : p_to) {
        if (p_key == NO_DATA_KEY) {
            m_frames.Add(tick, {p_data, p_number, std::nullopt});
        } else if (ContractOf(p_key).AtReception || tick == 0) {
            m_sender.SendWithoutTick(p_key, p_data, to, 1);
        } else if (SendInputWithReceptionTickByDefault) {
            m_sender.SendWithoutTick(p_key, p_data, to, m_settings.PacketDuplication);
        } else {
            m_frames.Add(tick, {p_data, p_number, FAKE_LOCAL_ID});
            // An input that a replay makes for a tick long ago has already been sent often enough.
            const int64_t age = std::max<int64_t>(int64_t{m_present} - tick, 0);
            if (age < m_settings.PacketDuplication)
                m_sender.SendRepeatedly(p_key, p_data, to, tick, static_cast<int>(m_settings.PacketDuplication - age));
        }
    }
}

std::optional<uint32_t> InputService::TickToFile(const PacketInfos& p_header) const {
    const InputContract& contract = ContractOf(p_header.DataKey);
    if (p_header.HandleAtReception() || contract.AtReception) return m_present;
    // After a moment of bad network or a stall, a step in the past means nothing. But a purchase still counts. It runs
    // in the very next tick: the player's next input may be in time for that one, and must not run before it.
    const bool isStray = p_header.Tick < m_handled || p_header.Tick > m_present + MAX_TICKS_AHEAD;
    if (contract.MustArrive && isStray) return m_handled < m_present ? m_present - 1 : m_present;
    const int64_t ahead = int64_t{p_header.Tick} - m_present;
    if (ahead < -m_settings.Historic || ahead > MAX_TICKS_AHEAD) return std::nullopt;
    return p_header.Tick;
}

std::optional<uint32_t> InputService::Admit(InputOrigin p_origin, const PacketInfos& p_header) {
    const InputContract& contract = ContractOf(p_header.DataKey);
    const uint64_t uniqueId = uint64_t{p_header.Id} << 32 | p_origin.ClientId;
    const uint32_t clientAndType = ClientAndType(p_origin.ClientId, p_header.DataKey);
    const std::lock_guard lock(m_lock);
    const std::optional<uint32_t> sentFor = TickToFile(p_header);
    if (!sentFor || m_frames.HasReceived(uniqueId)) return std::nullopt;
    SealedIds* sealed = p_origin.Seal && NeedsSeal(p_header.DataKey) ? &m_sealedIds[p_origin.ClientId] : nullptr;
    if (sealed && sealed->HasSeen(*p_origin.Seal, p_header.Id)) return std::nullopt;
    const uint32_t tick = p_origin.IsClient() ? m_frames.FirstWithRoom(contract, *sentFor, clientAndType) : *sentFor;
    // After a stall, all inputs of an honest client come at once. So it is no error when some of them get lost. Those
    // that belong to no tick are repeated anyway: a client answers in each tick until it has logged in.
    if (tick != *sentFor && (!contract.MustArrive || tick > m_present + MAX_TICKS_AHEAD)) {
        if (!contract.AtReception) NoteLoss(p_origin, p_header.DataKey, "comes more often than its contract allows");
        return std::nullopt;
    }
    if (sealed) sealed->Add(*p_origin.Seal, p_header.Id);
    m_frames.MarkReceived(tick, uniqueId, clientAndType);
    return tick - *sentFor;
}

void InputService::ReceiveInput(InputOrigin p_origin, const PacketInfos& p_header, std::span<const uint8_t> p_body) {
    if (!CheckSender(p_origin, p_header.DataKey, p_body.size())) return;
    const std::optional<uint32_t> wait = Admit(p_origin, p_header);
    if (!wait) return;
    // Without the lock: the tick must not wait for a large body.
    AnyComponent data = DecodeInput(p_header.DataKey, p_body);
    if (!data) return;
    const auto bytes =
        p_origin.IsClient() ? static_cast<uint32_t>(sizeof(InputRecord) + MemoryOf(p_header.DataKey, data)) : 0;
    const std::lock_guard lock(m_lock);
    const std::optional<uint32_t> sentFor = TickToFile(p_header);
    if (!sentFor) return;
    const uint32_t tick = *sentFor + *wait;
    if (bytes > 0 && m_frames.BytesFrom(p_origin.ClientId) + bytes > MAX_BYTES_OF_CLIENT)
        return NoteLoss(p_origin, p_header.DataKey, "would fill the memory for inputs that wait");

    InputRecord input{{}, NO_NUMBER, p_origin.ClientId};
    const InputContract& contract = ContractOf(p_header.DataKey);
    // It acts in the tick after the one that it carries.
    if (p_origin.IsClient() && !contract.AtReception && !contract.MustArrive)
        input.TicksEarly = static_cast<int32_t>(*sentFor + 1 - m_present);
    if (data.Is<PlayerMovements>()) {
        ForEachField(data.As<PlayerMovements>(),
                     [&](const char*, const auto& p_part) { FilePart(m_frames, tick, p_part, input); });
        return;
    }
    if (data.Is<Snapshots::SnapshotReceived>())
        m_shownPast->NoteSnapshot(p_origin.ClientId, data.As<Snapshots::SnapshotReceived>().Tick, m_present,
                                  p_origin.RoundTrip);
    input.Data = std::move(data);
    input.Number = CommandNumberOf(p_header.DataKey);
    input.Bytes = bytes;
    m_frames.Add(tick, std::move(input));
}

void InputService::NoteLoss(InputOrigin p_origin, uint16_t p_key, const char* p_why) {
    // An attacker can cause 100,000 such lines in a second. Even if the log left them out, they would cost too much.
    const double now = Engine::SecondsSinceStart();
    if (now < m_nextLossLine) return;
    m_nextLossLine = now + 1;
    JDebug::LogWarning(Format("Input lost: %s %s (ClientID=%d)", NameOfKey(p_key).c_str(), p_why, p_origin.ClientId));
}

void InputService::Forward(uint16_t p_from, uint16_t p_to, const PacketInfos& p_header,
                           std::span<const uint8_t> p_body) {
    m_sender.Forward(p_from, p_to, p_header.DataKey, InputPacket(p_header, p_body));
}

void InputService::SetPresent(uint32_t p_tick) {
    // The last tick must always stay, because its inputs become commands in this tick.
    const uint32_t first = p_tick - std::min<uint32_t>(p_tick, std::max<uint16_t>(m_settings.Historic, 1));
    const uint64_t last = uint64_t{p_tick} + MAX_TICKS_AHEAD;
    if (p_tick != m_present + 1) m_frames.MoveIds(first, last, p_tick);
    m_frames.KeepOnly(first, last);
    m_present = p_tick;
}

void InputService::HandleCurrentInputs(ESimulationOrder p_phase, uint32_t p_tick) {
    m_offered.clear();
    {
        const std::lock_guard lock(m_lock);
        m_tick = p_tick;
        if (p_tick == 0) return;
        if (p_phase != ESimulationOrder::During) m_handled = p_tick;
        if (p_phase != ESimulationOrder::During && p_tick != m_present) {
            // The clock was corrected. That must not cost any tap of the player, or any message of the server. And what
            // a client has sent ahead must not run all at once, or its player would stop walking.
            const uint32_t previous = std::max(m_present, 1u) - 1;
            m_frames.MoveUnoffered(std::min(previous, p_tick), previous, p_phase, p_tick - 1);
            SetPresent(p_tick);
        }
        for (InputRecord& input : m_frames.Of(p_tick - 1))
            if (input.Offer(p_phase, m_isOnClient) && m_injector.Takes(input.Number)) m_offered.push_back(input);
    }
    // This runs without the lock, because listeners of a new command may create inputs.
    for (const InputRecord& input : m_offered) {
        if (input.TicksEarly) m_shownPast->NoteInput(*input.Source, p_tick, *input.TicksEarly);
        m_injector.Handle(input.Number, input.Data, input.Source);
    }
}

void InputService::Update() {
    {
        const std::lock_guard lock(m_lock);
        SetPresent(m_present + 1);
        m_tick = m_present;
    }
    m_sender.Update();
}

/// A player's input acts in the tick that begins now, on the client and, by the tick that it carries, on the server.
struct PlayerInputSender : DrovSystem {
    void Execute() {
        auto& inputs = Role().State<InputService>();
        // A server sends its first snapshot once it knows the player. Before that, it would ignore these inputs.
        if (Game().HasUnique<Snapshots::LastSnapshotAppliedTick>()) inputs.SendKept();
        inputs.Update();
    }
};

void InputService::ForgetInputsOf(uint16_t p_clientId) {
    const std::lock_guard lock(m_lock);
    m_frames.RemoveFrom(p_clientId);
    m_shownPast->Forget(p_clientId);
    m_sealedIds.erase(p_clientId);
}

void InputService::Clear() {
    const std::lock_guard lock(m_lock);
    m_frames.Clear();
    m_sealedIds.clear();
    m_sender.Clear();
}

}

SCHEDULED(Networking::PlayerInputSender)
