/*
 * Tests the lookup of component types by class name, key, context and number, and the MessagePack
 * form in which a component travels together with its key. Most tests fill a table of their own
 * with the core types, while the test of synchronized components asks the table of the whole
 * program. Written turns a component into hex digits, and ReadFrom turns such digits back into the
 * type's name and JSON, so both directions can be compared as text.
 */
#include "core/types/TypeTable.h"

#include <gtest/gtest.h>

#include "app/Types.h"
#include "core/components/AssetComponents.h"
#include "core/components/Components.h"
#include "core/components/TimeComponents.h"
#include "core/components/Types.h"
#include "core/types/SerializableData.h"
#include "tests/core/types/Hex.h"

namespace Drovix {
namespace {

using Networking::ISerializableDataFormatter;
using Networking::SerializableDataFormatter;

// Filled by its constructor, so a test can change its own table, as the one with OnLeaving does,
// without touching that of another test.
struct CoreTypes : TypeTable {
    CoreTypes() { AddCoreTypes(*this); }
};

TEST(TypeTable, FindsATypeByNumberNameAndKey) {
    const CoreTypes types;
    const TypeRecord& timer = types.Of<Times::Timer>();
    EXPECT_EQ(timer.Class, "Drovix.Times.Timer");
    // Addresses are compared, not contents: each way of looking up must lead to the one record in
    // the table.
    EXPECT_EQ(types.Find("Drovix.Times.Timer"), &timer);
    EXPECT_EQ(types.FindKey(19), &timer);
    EXPECT_EQ(types.TypeOf(timer.New()), &timer);
    for (const char* context : {"Game", "World", "UI"}) {
        EXPECT_EQ(types.Of(context).Find("Timer"), &timer);
        // A number counts within one context, so it has to be looked up in the same context that
        // gave it.
        EXPECT_EQ(types.Of(context)[types.Of(context).NumberOf("Timer")], &timer);
    }
    EXPECT_EQ(types.Of("Game")[(NUMBER<In::Game, Id>)], &types.Of<Id>());
    // World doesn't hold Id, yet FindNamed still finds it below, so the context given there is no
    // strict limit.
    EXPECT_EQ(types.Of("World").Find("Id"), nullptr);
    EXPECT_EQ(types.FindNamed("Id", "World"), &types.Of<Id>());
    EXPECT_EQ(types.Find("Drovix.Nothing"), nullptr);
    EXPECT_EQ(types.FindKey(6), nullptr);
    EXPECT_EQ(types.FindKey(40000), nullptr);
    // Asking by C++ type for something that isn't in the table is an error and throws, while the
    // lookups by name or key above give null.
    EXPECT_THROW(types.Of<std::string>(), std::logic_error);
}

TEST(TypeTable, KnowsWhatIsSynchronizedInEachContext) {
    const TypeTable& types = TypesOfProgram();
    for (const char* context : {"Game", "Network", "Commands"}) {
        const ContextTypes& comps = types.Of(context);
        EXPECT_FALSE(comps.PublicComps.empty()) << context;
        EXPECT_FALSE(comps.PrivateComps.empty()) << context;
        // The sizes add up if no component is both public and private: one in both lists would
        // count twice on the right but once in a list without duplicates.
        EXPECT_EQ(comps.SyncComps.size(), comps.PublicComps.size() + comps.PrivateComps.size()) << context;
    }
    EXPECT_TRUE(types.Of("World").SyncComps.empty());
    const ComponentNumber cascade = NUMBER<In::Commands, CascadeDestroyed>;
    // The number is written out, so that a change which shifts the numbers of this context fails
    // here.
    EXPECT_EQ(cascade, 40);
    EXPECT_TRUE(types.Of("Commands").IsPrivateSync(cascade));
    EXPECT_FALSE(types.Of("Commands").IsPublicSync(cascade));
    EXPECT_TRUE(types.Of("Commands").IsSync(cascade));
}

template <class T>
std::string Written(const TypeTable& p_types, T p_value) {
    MessagePackWriter writer;
    ISerializableDataFormatter::Serialize(p_types, writer, MakeComponent<T>(std::move(p_value)));
    return Hex(writer.Bytes());
}

std::string ReadFrom(const TypeTable& p_types, std::string_view p_hex) {
    const std::vector<uint8_t> bytes = Bytes(p_hex);
    MessagePackReader reader(bytes);
    const AnyComponent value = ISerializableDataFormatter::Deserialize(p_types, reader);
    // The error comes first, since after a failure neither the position nor the value says
    // anything useful. Bytes left over are reported before the value, which proves that skipped
    // bodies were skipped to their end.
    if (reader.Failed()) return std::string(reader.Error());
    if (!reader.IsAtEnd()) return "more bytes";
    return value ? std::string(p_types.TypeOf(value)->Name) + p_types.TypeOf(value)->ToJson(value) : "none";
}

TEST(SerializableData, CarriesItsKeyInInputs) {
    const CoreTypes types;
    // 92 opens an array of two: the key 1 as a full int32 (d2 00 00 00 01), then the body, an
    // array of one field (91) with 300 as cd 01 2c, because 1 * 256 + 44 = 300.
    EXPECT_EQ(Written(types, Id{300}), "92 d2 00 00 00 01 91 cd 01 2c");
    EXPECT_EQ(Written(types, Destroyed()), "c0") << "has no key";
    EXPECT_EQ(ReadFrom(types, "92 d2 00 00 00 01 91 cd 01 2c"), R"(Id{"Value":300})");
    // The key is written in five bytes, but the short form 01 is read as well.
    EXPECT_EQ(ReadFrom(types, "92 01 91 07"), R"(Id{"Value":7})");
    // Hex 12 is key 18. The three numbers in the body have no field to go to and are passed over.
    EXPECT_EQ(ReadFrom(types, "92 12 93 01 02 03"), "PausedTimer{}") << "a flag takes any body";
    EXPECT_EQ(ReadFrom(types, "c0"), "none");
    EXPECT_EQ(ReadFrom(types, "92 01 c0"), "none");
    // The body of an unknown key must be skipped as a whole. If it weren't, the result would be
    // "more bytes".
    EXPECT_EQ(ReadFrom(types, "92 06 93 01 02 03"), "none") << "no type has the key";
    EXPECT_EQ(ReadFrom(types, "92 ff 01"), "none");
    // The pair of key and body must have exactly two elements. Three are an error, not a longer
    // message with something to skip.
    EXPECT_EQ(ReadFrom(types, "93 01 91 07 00"),
              "Invalid Union data was detected. Type:global::Drovix.Networking.ISerializableData");
}

TEST(SerializableData, RefusesAValueOfAnotherTypeThanItsKeySays) {
    const CoreTypes types;
    MessagePackWriter writer;
    // Key 1 belongs to Id, so a Parent under it would be read back as the wrong type.
    EXPECT_THROW(SerializableDataFormatter::Serialize<EForm::Input>(types, writer, 1, MakeComponent(Parent{1})),
                 std::logic_error);
    // No type has key 6, so nothing is written, not even nil. The check below also covers the call
    // that threw, as both use the same writer.
    SerializableDataFormatter::Serialize<EForm::Input>(types, writer, 6, MakeComponent(Parent{1}));
    EXPECT_TRUE(writer.Bytes().empty());
    // An empty value is written as nil whatever its key.
    SerializableDataFormatter::Serialize<EForm::Input>(types, writer, 6, {});
    EXPECT_EQ(Hex(writer.Bytes()), "c0");
}

TEST(SerializableData, ShowsNothingOfWhoeverHadTheInstanceBefore) {
    const CoreTypes types;
    // The component is dropped at once, so its instance is free to be used again by the read that
    // follows.
    MakeComponent(Assets::PrefabAssetId{"secret"});
    // Hex 51 is key 81, and 90 is a body without fields. Id therefore has to come from a reset
    // instance, or "secret" would show up here.
    EXPECT_EQ(ReadFrom(types, "92 51 90"), R"(PrefabAssetId{"Id":null})");
}

TEST(TypeTable, ReleasesWhatAValueOwns) {
    CoreTypes types;
    // Static, so that the lambda below can set it without capturing anything.
    static uint32_t released = 0;
    types.OnLeaving<Id>([](const Id& p_id, Contexts&, Entity&) { released = p_id.Value; });
    const auto& release = types.Of<Id>().OnLeaving;
    ASSERT_TRUE(release);
    // A type with nothing to release has an empty function here, so it must be tested before it is
    // called.
    EXPECT_FALSE(types.Of<Parent>().OnLeaving);
    auto* nobody = reinterpret_cast<Contexts*>(64);  // not looked at
    release(MakeComponent(Id{7}), *nobody, *reinterpret_cast<Entity*>(nobody));
    EXPECT_EQ(released, 7u);
}

}
}
