#include "replication/snapshots/SnapshotReceiver.h"

#include "core/base/Format.h"
#include "core/base/JDebug.h"
#include "core/systems/Contexts.h"
#include "data/replication/Snapshots.h"
#include "net/inputs/InputService.h"
#include "replication/SyncComponents.h"
#include "replication/snapshots/SnapshotFormat.h"

namespace Drovix::Networking::Snapshots {

using namespace Drovix::Serialization;

/// A snapshot that is older than this means that the world's clock was set back, which is always by 180 ticks or more.
/// Late snapshots are never so old.
static constexpr uint32_t MAX_LATENESS = 90;

static std::shared_ptr<const SerializableEntity> Patched(const SerializableEntity& p_reference,
                                                         const SerializableEntity& p_patch, uint32_t p_tick) {
    auto entity = std::make_shared<SerializableEntity>(p_reference);
    entity->ModificationTick = p_tick;
    for (const SerializableComponent& component : p_patch.Components) {
        if (!component.Value.Is<RemovedComponents>()) {
            entity->Put(component.Number, component.Value, p_tick);
            continue;
        }
        // A newer server also names components that this game doesn't know.
        const size_t known = SyncComponents::OfGame().Types.Count();
        for (const int32_t index : component.Value.As<RemovedComponents>().Indices)
            if (index >= 0 && std::cmp_less(index, known)) entity->Put(static_cast<ComponentNumber>(index), {}, p_tick);
    }
    return entity;
}

/// Builds the full snapshot. It shares unchanged entities with the reference, and new values with the patch.
static Snapshot CreateSnapshot(uint32_t p_tick, const SerializableContext& p_reference,
                               const SerializableContext& p_patch) {
    auto snapshot = std::make_shared<SerializableContext>();
    snapshot->IncludePrivateComponents = true;
    snapshot->ReceivedBytes = p_patch.ReceivedBytes;
    auto& entities = snapshot->Entities;
    entities.reserve(p_reference.Entities.size());
    auto known = p_reference.Entities.begin();
    const auto end = p_reference.Entities.end();
    for (const auto& patch : p_patch.Entities) {
        for (; known != end && (*known)->Id < patch->Id; ++known) entities.push_back(*known);
        const SerializableEntity* former = known != end && (*known)->Id == patch->Id ? (known++)->get() : nullptr;
        if (!patch->Find(NUMBER<In::Game, NotInSnapshot>))
            entities.push_back(former ? Patched(*former, *patch, p_tick) : patch);
    }
    entities.insert(entities.end(), known, end);
    // Otherwise a hostile server could add some with each message, without end.
    if (entities.size() > Binary::MAX_ENTITIES)
        throw Binary::SnapshotError("A snapshot grows to " + std::to_string(entities.size()) + " entities");
    return snapshot;
}

SnapshotReceiver::SnapshotReceiver(Contexts& p_role, Acknowledge p_acknowledge)
    : TaggedMessagePlugin(Binary::SNAPSHOT_TAG),
      m_progress(p_role.ShareState<SnapshotProgress>()),
      m_acknowledge(std::move(p_acknowledge)),
      m_maxBodySize(p_role.IsRelay() ? Binary::MAX_BODY_SIZE_FOR_RELAY : Binary::MAX_BODY_SIZE) {}

std::shared_ptr<Plugin> SnapshotReceiver::Make(Contexts& p_role) {
    return std::make_shared<SnapshotReceiver>(p_role, [inputs = p_role.ShareState<InputService>()](uint32_t p_tick) {
        inputs->Create<SnapshotReceived>({p_tick});
    });
}

void SnapshotReceiver::ConnectionClosed(Peer&) { m_progress->Received.Clear(); }

// Clear the snapshots here too: one may have been stored while the connection closed, and a manager that stops reports
// no closed connections.
void SnapshotReceiver::Stop() {
    if (m_progress->Received.LastTick() != 0) m_progress->Received.Clear();
}

void SnapshotReceiver::MessageReceivedWithTag(Peer&, const Packet& p_packet) {
    const std::optional<Inputs::SnapshotInputMessage> message = Binary::ReadSnapshot(p_packet.Payload(), m_maxBodySize);
    if (!message) return;
    if (!message->Data) throw Binary::SnapshotError("A snapshot has no context");
    if (Store(*message)) m_acknowledge(message->NetworkTick);
}

bool SnapshotReceiver::Store(const Inputs::SnapshotInputMessage& p_message) {
    const auto& [tick, refTick, data] = p_message;
    ReceivedSnapshots& snapshots = m_progress->Received;
    const uint32_t lastTick = snapshots.LastTick();
    if (refTick == 0 && tick < lastTick && lastTick - tick > MAX_LATENESS) {
        snapshots.StartAgainWith(tick, data);
        return true;
    }
    if (snapshots.Get(tick)) {
        JDebug::LogWarning(Format("Snapshot already received (Tick=%u)", tick));
        return false;
    }
    const Snapshot reference = snapshots.Get(refTick);
    if (refTick != 0 && !reference) {
        JDebug::LogWarning(
            Format("Snapshot ref not found (Tick=%u, RefTick=%u) LastTick : %u", tick, refTick, lastTick));
        return false;
    }
    snapshots.Add(tick, reference ? CreateSnapshot(tick, *reference, *data) : data);
    return true;
}

}
