/*
 * Pins down how the program's component types look outside the process. Fixed samples go from JSON
 * to bytes and are compared with what peers expect, while the other tests walk the type table, so
 * that a new type is covered without a line here. They write a fresh component, read it back and
 * write it again, and also feed damaged bytes to the readers. The last test compares the marks for
 * backup and shared state with a stored list.
 */
#include <gtest/gtest.h>

#include <fstream>
#include <random>
#include <set>
#include <string>

#include "app/Types.h"
#include "core/types/Json.h"
#include "core/types/TypeTable.h"
#include "tests/core/types/Hex.h"

namespace Drovix {
namespace {

using FormOf = void (TypeRecord::*)(MessagePackWriter&, const AnyComponent&) const;
// Pointers to the two instances of the writer, so that a row of the table can choose its form as
// plain data.
constexpr FormOf INPUT = &TypeRecord::Write<EForm::Input>, SNAPSHOT = &TypeRecord::Write<EForm::Snapshot>;

// One sample: the JSON is read into a component, whose bytes must equal Hex. Class goes without
// the leading "Drovix.", which the test adds.
struct KnownBytes {
    const char* Class;
    const char* Json;
    const char* Hex;
    // The two forms of a type can differ in layout, so a sample holds for one form only.
    FormOf Form = INPUT;
};

// In the first row 97 opens an array of seven fields, cc c8 is 200 and ca 41 48 00 00 is the float
// 12.5. A range has no header of its own: AudioPhaseTimeRange says 91, one field, yet two floats
// follow. As input, a joystick is scaled by 127, cut towards zero and clamped: 0.5 gives 63 (3f),
// -0.25 gives -31 (e1) and 1.5 gives 127 (7f). PlayerMovements as input begins with a mask of the
// parts present: 03 announces the joystick and then the swipe, 00 neither.
constexpr KnownBytes KNOWN[] = {
    {"Combat.Damages.Damage",
     R"({"AttackerId":3,"TargetId":7,"Tick":200,"Value":12.5,"HitParts":"Head, Back","Position":{"x":0,"y":1,"z":2},)"
     R"("Direction":{"x":0,"y":0,"z":1}})",
     "97 03 07 cc c8 ca 41 48 00 00 09 93 ca 00 00 00 00 ca 3f 80 00 00 ca 40 00 00 00 "
     "93 ca 00 00 00 00 ca 00 00 00 00 ca 3f 80 00 00"},
    {"Combat.Damages.KnockedOut", R"({"AttackerId":12,"StartTick":70000})", "92 0c ce 00 01 11 70"},
    {"Combat.Revive.ReviverInfo", R"({"ReviveSpeed":1.5,"InstantReviveChance":200,"HealthRestorationOverride":0.5})",
     "93 ca 3f c0 00 00 cc c8 ca 3f 00 00 00"},
    {"Combat.Damages.Alive", "{}", "90"},
    {"Combat.Weapon.Input.EquipWeapon", R"({"WeaponType":"Any"})", "91 cc ff"},
    {"Combat.Weapon.WeaponInventory", R"({"Weapons":{"Any":"ab[c]"}})", "91 81 cc ff a5 61 62 5b 63 5d"},
    {"Abilities.PlayerAbilities", "{}", "91 90"},
    {"Times.DayTime", R"({"Hour":25,"Minute":70})", "92 19 46"},
    {"Audio.AudioPhaseTimeRange", R"({"Range":{"Min":1,"Max":2}})", "91 ca 3f 80 00 00 ca 40 00 00 00"},
    {"TimedSessions.TimedSession", R"({"State":"Open"})", "92 01 c0"},
    {"Loots.LootContainer", R"({"DropRate":7,"NumberOfDropRange":{"Min":1,"Max":3}})",
     "99 07 01 03 c0 ca 00 00 00 00 c2 c2 95 c0 c2 00 c2 c2 91 00 91 00"},
    {"Cards.CardInstance", "{}", "92 c0 c0"},
    {"Networking.Time.PingResponse", R"({"RequestSenderLocalTime":1.5,"ResponseSenderTick":300})",
     "92 ca 3f c0 00 00 cd 01 2c"},
    {"Networking.Snapshots.RemovedComponents", "{}", "91 90"},
    {"Networking.Snapshots.PrivateToClient", R"({"ClientId":-1})", "91 ff"},

    {"Transforms.Rotation", R"({"Value":{"x":0,"y":0.70710678,"z":0,"w":0.70710678}})", "00 cd 03 84 00", SNAPSHOT},
    {"Transforms.Rotation", R"({"Value":{"x":0,"y":0,"z":0,"w":1}})",
     "91 94 ca 00 00 00 00 ca 00 00 00 00 ca 00 00 00 00 ca 3f 80 00 00"},
    {"Controls.JoystickPosition", R"({"Joystick":{"x":1,"y":-1}})", "7f d0 81"},
    {"Controls.JoystickPosition", R"({"Joystick":{"x":0.5,"y":-0.25}})", "3f e1"},
    {"Controls.JoystickPosition", R"({"Joystick":{"x":1.5,"y":0.004}})", "7f 00"},
    {"Controls.JoystickPosition", R"({"Joystick":{"x":1,"y":0}})", "91 92 ca 3f 80 00 00 ca 00 00 00 00", SNAPSHOT},
    {"Controls.Swipe", R"({"Values":{"x":0.1,"y":-0.2},"UserCreated":true})", "cd 3f ff d1 80 01 c3"},
    {"Networking.PlayerMovements", "{}", "00"},
    {"Networking.PlayerMovements", R"({"Swipe":{},"JoystickPosition":{"Joystick":{"x":1,"y":0}}})",
     "03 7f 00 00 00 c2"},
    {"Networking.PlayerMovements", R"({"Swipe":{}})", "92 92 92 ca 00 00 00 00 ca 00 00 00 00 c2 c0", SNAPSHOT},
};

// When this fails after a change to a type, peers that still use the old layout can't read the new
// bytes, so a new Hex is a change of the protocol.
TEST(WireOfProgram, WritesTheBytesThatPeersKnow) {
    for (const KnownBytes& known : KNOWN) {
        const TypeRecord* type = TypesOfProgram().Find("Drovix." + std::string(known.Class));
        ASSERT_TRUE(type) << known.Class;
        MessagePackWriter writer;
        (type->*known.Form)(writer, type->FromJson(known.Json));
        EXPECT_EQ(Hex(writer.Bytes()), known.Hex) << known.Class << known.Json;
    }
}

// Compares bytes instead of values, so no type needs an equality of its own. The assertion on the
// reader leaves only this helper, and the caller's loop goes on with the next type.
template <EForm FORM>
void ExpectToReadBack(const TypeRecord& p_type, const AnyComponent& p_value) {
    MessagePackWriter first, second;
    p_type.Write<FORM>(first, p_value);
    MessagePackReader reader(first.Bytes());
    const AnyComponent read = p_type.Read<FORM>(reader);
    ASSERT_FALSE(reader.Failed()) << p_type.Class << ": " << reader.Error() << " in " << Hex(first.Bytes());
    // Bytes left over would mean that reader and writer disagree on the number of fields, even if
    // the fields read so far were right.
    EXPECT_TRUE(reader.IsAtEnd()) << p_type.Class;
    p_type.Write<FORM>(second, read);
    EXPECT_EQ(Hex(second.Bytes()), Hex(first.Bytes())) << p_type.Class;
}

TEST(WireOfProgram, ReadsEveryTypeThatItWrites) {
    for (const TypeRecord& type : TypesOfProgram().All()) {
        if (!type.Travels()) continue;
        ExpectToReadBack<EForm::Input>(type, type.New());
        ExpectToReadBack<EForm::Snapshot>(type, type.New());
    }
}

// Has no expectation about the values: it passes if no read crashes or throws. The fixed seed
// makes a failure come again in the next run.
TEST(WireOfProgram, ReadsDamagedMessagesOfEveryTypeWithoutHarm) {
    std::mt19937 random(11);
    for (const TypeRecord& type : TypesOfProgram().All()) {
        if (!type.Travels()) continue;
        MessagePackWriter writer;
        type.Write<EForm::Snapshot>(writer, type.New());
        for (int run = 0; run < 300; ++run) {
            std::vector<uint8_t> bytes(writer.Bytes().begin(), writer.Bytes().end());
            // Adds up to seven bytes after the message, then overwrites up to four anywhere, which
            // can hit headers and lengths as well as values. The modulo needs a message of at
            // least one byte.
            bytes.resize(bytes.size() + random() % 8, static_cast<uint8_t>(random()));
            for (int i = 0; i < 4; ++i) bytes[random() % bytes.size()] = static_cast<uint8_t>(random());
            // Each form gets a reader of its own, since a reader moves on as it reads. The input
            // form also meets bytes laid out for a snapshot.
            MessagePackReader snapshot(bytes), input(bytes);
            type.Read<EForm::Snapshot>(snapshot);
            type.Read<EForm::Input>(input);
        }
    }
}

// Also covers the types that don't travel. The check for exceptions lets a type that can't be
// parsed be reported by name while the loop goes on.
TEST(JsonOfProgram, ReadsEveryTypeThatItWrites) {
    for (const TypeRecord& type : TypesOfProgram().All()) {
        const std::string text = type.ToJson(type.New());
        EXPECT_NO_THROW(EXPECT_EQ(type.ToJson(type.FromJson(text)), text)) << type.Class << text;
    }
}

/// A component without its mark would be lost at the next start of a world, or no longer be shared by its servers.
TEST(TypesOfProgram, StayInBackupsAndInTheSharedState) {
    // The context stands before each name, as in the lines of the file, because a mark counts for
    // one context only. The check goes one way: a newly marked component passes without a line in
    // the file.
    const ContextTypes &game = TypesOfProgram().Of("Game"), &world = TypesOfProgram().Of("World");
    std::set<std::string> kept;
    for (const ComponentNumber number : game.BackupComps) kept.emplace("Game " + std::string(game[number]->Name));
    for (const ComponentNumber number : world.SharedStateComps)
        kept.emplace("World " + std::string(world[number]->Name));
    std::ifstream file("tests/app/stored-components.txt");
    ASSERT_TRUE(file) << "run it in the project's folder";
    for (std::string line; std::getline(file, line);)
        EXPECT_TRUE(kept.contains(line)) << line << " is no longer marked. If that is meant, delete its line in "
                                         << "tests/app/stored-components.txt";
}

}
}
