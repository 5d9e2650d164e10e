/*
 * Tests the MessagePack form of plain values and field lists, in which fields go by position and
 * not by name. Written gives the bytes of a value as hex digits, and ReadFrom reads such digits
 * into a fresh value and gives its JSON or the reader's error. The tests go from exact bytes
 * through round trips to messages that are too short, too long, nil, badly encoded or damaged at
 * random.
 */
#include "core/types/Wire.h"

#include <gtest/gtest.h>

#include <random>

#include "core/types/Json.h"
#include "tests/core/types/Hex.h"
#include "tests/core/types/Railway.h"

namespace Drovix {
namespace {

template <class T>
std::string Written(const T& p_value) {
    MessagePackWriter writer;
    Write<EForm::Input>(writer, p_value);
    return Hex(writer.Bytes());
}

/// The value as JSON, or the error.
template <class T>
std::string ReadFrom(std::string_view p_hex) {
    const std::vector<uint8_t> bytes = Bytes(p_hex);
    MessagePackReader reader(bytes);
    // Starts from the defaults of the type, so a field that the message lacks shows its default in
    // the result.
    T value{};
    Read<EForm::Input>(reader, value);
    if (reader.Failed()) return std::string(reader.Error());
    return ToJson(value) + (reader.IsAtEnd() ? "" : " and more bytes");
}

TEST(Wire, WritesEachKindOfValueInItsForm) {
    EXPECT_EQ(Written(Vector3{1, 2, 3}), "93 ca 3f 80 00 00 ca 40 00 00 00 ca 40 40 00 00");
    // These integers are written as full int32 (d2) even when small, unlike the Duration below,
    // whose -1 takes the single byte ff.
    EXPECT_EQ(Written(Vector2Int{1, 2}), "92 d2 00 00 00 01 d2 00 00 00 02");
    EXPECT_EQ(Written(Times::Duration{-1}), "91 ff");
    // A range has no array header of its own: its two ends stand bare, fb for -5 and cc c8 for
    // 200. Inside a larger type it therefore fills two places.
    EXPECT_EQ(Written(IntRange{-5, 200}), "fb cc c8");
    EXPECT_EQ(Written(FloatRange{0.5f, 2}), "ca 3f 00 00 00 ca 40 00 00 00");
    // A text that is null and one that is empty are different values and must stay so: c0 against
    // a0.
    EXPECT_EQ(Written(Text()), "c0");
    EXPECT_EQ(Written(Text("")), "a0");
    EXPECT_EQ(Written(LocalizedString{.Term = "Menu/Play"}), "95 a9 4d 65 6e 75 2f 50 6c 61 79 c2 00 c2 c2");
    EXPECT_EQ(Written(AssetReference{"abc", ""}), "a3 61 62 63");
    // The part goes into the id in brackets: 5b 64 5d is "[d]", which makes six characters in all.
    EXPECT_EQ(Written(AssetReference{"abc", "d"}), "a6 61 62 63 5b 64 5d");
    EXPECT_EQ(Written(AssetReference()), "c0");
    EXPECT_EQ(Written(Railway::EPaint::Any), "cc ff");
    EXPECT_EQ(Written(std::vector<uint8_t>()), "c4 00");
    EXPECT_EQ(Written(std::optional<Curve>()), "c0");
    EXPECT_EQ(Written(Railway::Ticket{1, 2, 3}), "92 03 01");
}

TEST(Wire, ReadsBackWhatItWrote) {
    const Railway::Train train = Railway::FullTrain();
    // The name of a part of an asset arrives inside the id. The callback isn't sent.
    EXPECT_EQ(ReadFrom<Railway::Train>(Written(train)), ToJson(train));
    EXPECT_EQ(ReadFrom<Railway::Train>(Written(Railway::Train())), ToJson(Railway::Train()));
}

TEST(Wire, KeepsWhatAShortMessageLacksAndSkipsWhatALongOneHasMore) {
    // 91 announces one field, 3f 80 00 00 is 1.0f, and Turns keeps its default.
    EXPECT_EQ(ReadFrom<Railway::Wheel>("91 ca 3f 80 00 00"), R"({"Radius":1,"Turns":0})");
    // Four fields for a type with two. The integer 01 is accepted for the float, and the rest, an
    // array that holds a map and then a string, must be skipped with all it contains.
    EXPECT_EQ(ReadFrom<Railway::Wheel>("94 01 02 91 81 01 02 a1 61"), R"({"Radius":1,"Turns":2})");
    EXPECT_EQ(ReadFrom<Railway::Engine>("90"), R"({"Name":"steam","Power":0})");
    EXPECT_EQ(ReadFrom<Vector3>("92 ca 3f 80 00 00 ca 40 00 00 00"), R"({"x":1,"y":2,"z":0})");
    // Hex 19 is 25 and 46 is 70. Each is wrapped by itself, 25 - 24 = 1 and 70 - 60 = 10, and the
    // surplus minutes don't add an hour.
    EXPECT_EQ(ReadFrom<Times::DayTime>("92 19 cc 46"), R"({"Hour":1,"Minute":10})");
}

TEST(Wire, TakesNilForAClassAndRefusesItForAStruct) {
    // Engine is declared with WIRE_CLASS and Wheel isn't. That decides whether nil leaves the
    // defaults or is an error.
    EXPECT_EQ(ReadFrom<Railway::Engine>("c0"), R"({"Name":"steam","Power":0})");
    EXPECT_EQ(ReadFrom<std::vector<Railway::Wheel>>("c0"), "[]");
    EXPECT_EQ(ReadFrom<Railway::Wheel>("c0"), "typecode is null, struct not supported");
    EXPECT_EQ(ReadFrom<std::vector<Vector2>>("91 c0"), "typecode is null, struct not supported");
}

TEST(Wire, TurnsATextThatIsNoUtf8IntoOneThatIs) {
    // ff can't occur in UTF-8 and becomes one U+FFFD, while the valid pair c3 a4 after it is kept.
    EXPECT_EQ(ReadFrom<Text>("a5 61 ff c3 a4 62"),
              "\"a\xef\xbf\xbd\xc3\xa4"
              "b\"");
    // The first three bytes begin a character of four that the letter 61 cuts short. They become
    // one U+FFFD together, and the letter must not be swallowed.
    EXPECT_EQ(ReadFrom<Text>("a4 f0 9f 98 61"),
              "\"\xef\xbf\xbd"
              "a\"");
    // This would be a surrogate, which UTF-8 forbids. Since a0 may not follow ed, each byte is
    // wrong by itself, which makes three replacements.
    EXPECT_EQ(ReadFrom<Text>("a3 ed a0 80"), "\"\xef\xbf\xbd\xef\xbf\xbd\xef\xbf\xbd\"");
    EXPECT_EQ(ReadFrom<Text>("a4 f0 9f 98 80"), "\"\xf0\x9f\x98\x80\"");
}

TEST(Wire, ReadsDamagedMessagesWithoutHarm) {
    MessagePackWriter writer;
    Write<EForm::Input>(writer, Railway::FullTrain());
    const std::vector<uint8_t> good(writer.Bytes().begin(), writer.Bytes().end());
    // The fixed seed gives the same sequence in each execution, so a failure can be repeated.
    std::mt19937 random(3);
    for (int run = 0; run < 100'000; ++run) {
        std::vector<uint8_t> bytes = good;
        for (int i = 0; i < 3; ++i) bytes[random() % bytes.size()] = static_cast<uint8_t>(random());
        // Odd runs are also cut to a random length, possibly 0, so they end in the middle of a
        // value.
        if (run % 2) bytes.resize(random() % bytes.size());
        MessagePackReader reader(bytes);
        Railway::Train train;
        Read<EForm::Input>(reader, train);
        // A damaged header can announce billions of elements. Each wheel takes at least one byte,
        // so more wheels than bytes would mean that the count was believed without data behind it.
        ASSERT_LE(train.Wheels.size(), bytes.size());
    }
}

}
}
