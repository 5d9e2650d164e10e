// A client and a relay that are sent anything as snapshots: they read, complete, store and apply it.
#include <cstdint>
#include <span>

#include "replication/SyncComponents.h"
#include "replication/snapshots/SnapshotFormat.h"
#include "tests/replication/SnapshotRig.h"

using namespace Drovix;
using namespace Drovix::Networking::Snapshots;
namespace Binary = Drovix::Serialization::Binary;

/// Random bytes hardly ever get past the first entity. These choose true components, and spoil a few of their bytes.
static std::vector<uint8_t> NearlyTrue(uint32_t p_tick, std::span<const uint8_t> p_choices) {
    const SyncComponents& sync = SyncComponents::OfGame();
    const size_t count = p_choices.size() / 8;
    Binary::SnapshotWriter writer;
    writer.Begin(p_tick, p_tick - 1, count);
    for (uint32_t i = 0, id = 0; i < count; ++i) {
        const std::span<const uint8_t> choices = p_choices.subspan(i * 8, 8);
        writer.BeginEntity(id += 1 + choices[0] % 2);
        for (const uint8_t choice : choices.subspan(3)) {
            const ComponentNumber number =
                sync.Types.SyncComps[(choice * 7 + choices[1]) % sync.Types.SyncComps.size()];
            if (!sync.All[number]) continue;
            std::string bytes(Binary::EncodeComponent(number, sync.Types[number]->New()));
            if (choices[2] == choice && choice > 8) bytes[choices[0] % bytes.size()] = static_cast<char>(choices[1]);
            writer.Add(bytes);
        }
        writer.EndEntity();
    }
    return Networking::BytesOf(*writer.End());
}

static void Feed(SnapshotRig& p_rig, SnapshotRig::Node& p_node, std::span<const uint8_t> p_datagram) {
    try {
        p_rig.Receive(p_node, p_datagram);
        p_rig.Run(p_node);
    } catch (const Binary::SnapshotError&) {
    } catch (const EntityError&) {
        // A snapshot may give one unique component to two entities, for example. The error is reported, and the game
        // goes on.
    }
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* p_data, size_t p_size) {
    if (p_size == 0) return 0;
    static SnapshotRig& rig = *new SnapshotRig;
    static SnapshotRig::Node* const NODES[] = {&rig.AddClient(), &rig.AddRelay()};
    SnapshotRig::Node& node = *NODES[p_data[0] % 2];

    const std::span<const uint8_t> input(p_data, p_size);
    Feed(rig, node, NearlyTrue(1, input.first(p_size / 2)));
    std::vector<uint8_t> delta = NearlyTrue(2, input.subspan(p_size / 2));
    Feed(rig, node, delta);
    delta[1 + p_data[p_size / 2] % (delta.size() - 1)] = p_data[p_size - 1];
    Feed(rig, node, delta);
    std::vector<uint8_t> raw(input.begin(), input.end());
    raw[0] = Binary::SNAPSHOT_TAG;
    Feed(rig, node, raw);

    node.Receiver->Stop();
    node.Wire->Up.Take({});
    node.Game().Reset();
    return 0;
}
