/*
 * Checks how snapshots are turned into bytes and read back. Tests fill Data through Add and
 * compare the written bytes with known ones, or give hand-made bytes to ReadSnapshot and compare
 * the text from Listed. Bad input shows in two ways: a body that makes no sense gives no message
 * but a line in the log, while a datagram that is cut off or has wrong or huge sizes throws a
 * SnapshotError.
 */
#include "replication/snapshots/SnapshotFormat.h"

#include <gtest/gtest.h>

#include "app/Types.h"
#include "core/components/Components.h"
#include "core/components/TransformComponents.h"
#include "core/types/TypeTable.h"
#include "data/body/Players.h"
#include "engine/Log.h"
#include "tests/core/types/Hex.h"

namespace Drovix::Serialization::Binary {
namespace {

using Networking::Inputs::SnapshotInputMessage;
using Transforms::Rotation;

class SnapshotFormat : public testing::Test {
protected:
    // Called for its effect alone, before a test uses a component or AllTypes.
    SnapshotFormat() { TypesOfProgram(); }

    // Entities stand in Data in the order of the calls, with their components in the order of the
    // arguments.
    template <class... T>
    void Add(uint32_t p_id, T... p_components) {
        SerializableEntity entity;
        entity.Id = p_id;
        (entity.Put(NUMBER<In::Game, T>, MakeComponent(p_components), 0), ...);
        Data->Entities.push_back(std::make_shared<SerializableEntity>(entity));
    }
    std::string Written(uint32_t p_tick) const { return Hex(WriteSnapshot({p_tick, 0, Data})->AsArray()); }

    /// The ids of the entities, each with the names of its components, such as "5 Rotation, 7".
    static std::string Listed(std::span<const uint8_t> p_payload) {
        const std::optional<SnapshotInputMessage> message = ReadSnapshot(p_payload);
        // Keeps a missing message apart from one without entities, which gives an empty text.
        if (!message) return "none";
        std::string text;
        for (const auto& entity : message->Data->Entities) {
            text += (text.empty() ? "" : ", ") + std::to_string(entity->Id);
            for (const auto& component : entity->Components)
                text.append(" ").append(AllTypes().TypeOf(component.Value)->Name);
        }
        return text;
    }

    std::shared_ptr<SerializableContext> Data = std::make_shared<SerializableContext>();
    Engine::LogCapture Log;
};

TEST_F(SnapshotFormat, WritesTheKnownBytes) {
    EXPECT_EQ(Written(1), "00 92 d4 62 07 c6 00 00 00 08 70 01 00 d2 00 00 00 00");
    Add(5, Rotation{Quaternion::FromEuler({0, 90, 0})});
    Add(7, CascadeDestroyed{5});
    EXPECT_EQ(Written(300),
              "00 92 d4 62 13 c6 00 00 00 15 f0 04 cd 01 2c 00 d2 00 00 00 02 05 03 00 cd 03 84 00 00 02 00");
    Data->IncludePrivateComponents = true;
    EXPECT_EQ(Listed(WriteSnapshot({300, 0, Data})->Payload()), "5 Rotation, 7 CascadeDestroyed");
}

TEST_F(SnapshotFormat, CutsALongBodyIntoPiecesAndRefusesEveryShorterDatagram) {
    for (uint32_t id = 1; id <= 300; ++id) Add(id * 1000, Players::PlayerName{"Ranger number " + std::to_string(id)});
    const auto packet = WriteSnapshot({9, 6, Data});
    EXPECT_EQ(Hex(packet->Payload().first(7)), "93 c7 06 62 cd 10 00");
    const auto message = ReadSnapshot(packet->Payload());
    EXPECT_EQ(message->SnapshotRefTick, 6u);
    // Stops the test here if entities are missing, because the next line reads the last one by its
    // index.
    ASSERT_EQ(message->Data->Entities.size(), 300u);
    EXPECT_EQ(message->Data->Entities[299]->Components[0].Value.As<Players::PlayerName>().Value, "Ranger number 300");
    // Goes through each length from 0 to one byte less than the whole. None may give a message
    // with only a part of the entities.
    for (size_t size = 0; size < packet->Payload().size(); ++size)
        EXPECT_THROW(ReadSnapshot(packet->Payload().first(size)), SnapshotError) << size;
}

TEST_F(SnapshotFormat, ReadsWhatOtherWritersMaySend) {
    const std::pair<const char*, const char*> CASES[] = {
        {"01 00 02 05 00 ce ff ff ff fe 00", "3, 5"},                     // plain, and ids that don't ascend
        {"c7 07 63 05 50 01 00 01 09 00", "9"},                           // one block
        {"01 00 01 05 03", "5"},                                          // ends right after a key
        {"01 00 01 05 c0 10 90 10 90 cd 7f 00 91 01 00 ff", "5 Player"},  // nil, a key twice, an unknown one, a rest
        {"01 00 01 05 cc 9f 90 00", "5"},                                 // RigidbodyMemberRuntime
        {"c0", "none"},
    };
    // The first case lists 3 before 5: entities come out sorted by id, even if the bytes have them
    // in another order.
    for (const auto& [bytes, listed] : CASES) EXPECT_EQ(Listed(Bytes(bytes)), listed) << bytes;
    // Unknown keys, repeated keys and bytes left over at the end are accepted without a word in
    // the log.
    EXPECT_TRUE(Log.Lines().empty());
}

TEST_F(SnapshotFormat, DropsABrokenBodyWithALogLine) {
    const std::pair<const char*, const char*> CASES[] = {
        {"01 00 02 05 00", ""},
        {"01 00 01 05 03 00 00", ""},
        {"01 00 02 05 00 00 00", "Entity 5 already exists"},
        {"01 00 d2 7f ff ff ff", "2147483647 entities"},
        {"01 00 01 05 cd 01 3d 91 01 00", "SnapshotReceived is no component of Game"},
    };
    for (const auto& [bytes, reason] : CASES) {
        // Counted anew for each case, so that each broken body has to add exactly one line.
        const size_t lines = Log.Lines().size();
        EXPECT_EQ(Listed(Bytes(bytes)), "none") << bytes;
        ASSERT_EQ(Log.Lines().size(), lines + 1) << bytes;
        // An empty reason fits any text, so the first two cases only ask for a line, whatever it
        // says.
        EXPECT_TRUE(Log.Lines().back().Text.ends_with(reason)) << Log.Lines().back().Text;
    }
}

TEST_F(SnapshotFormat, RefusesSizesThatTheBlocksDoNotHaveOrThatAreHuge) {
    for (const char* bytes : {"92 d4 62 06 c4 08 70 01 00 d2 00 00 00 00", "92 d4 62 08 c4 08 70 01 00 d2 00 00 00 00",
                              "92 d4 62 00 c4 01 00", "92 c7 05 62 ce 7f ff ff ff c4 01 00"})
        EXPECT_THROW(ReadSnapshot(Bytes(bytes)), SnapshotError) << bytes;

    // A true block of 4 MiB and more: one zero, a match that repeats it, and five last ones.
    std::vector<uint8_t> bomb = Bytes("92 c7 05 62 ce 00 40 3f 99 c6 00 00 40 8b 1f 00 01 00");
    // Each 0xff makes the match 255 bytes longer, so these 16,512 bytes alone stand for 4,210,560.
    // The size given in front is true, which leaves only the sheer size as a reason to refuse.
    bomb.insert(bomb.end(), 0x4080, 0xff);
    bomb.insert(bomb.end(), {0, 0x50, 0, 0, 0, 0, 0});
    EXPECT_THROW(ReadSnapshot(bomb), SnapshotError);
}

}
}
