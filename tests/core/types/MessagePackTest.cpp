/*
 * Tests the writer and reader of MessagePack on exact bytes, mostly given as hex text. The reader
 * reports problems through Failed and Error, so a test reads first and asks afterwards. Later
 * tests feed it wrong types, false lengths, deep nesting and random bytes, which must not take it
 * past the end.
 */
#include "core/types/MessagePack.h"

#include <gtest/gtest.h>

#include <random>

#include "tests/core/types/Hex.h"

namespace Drovix {

TEST(MessagePack, WritesAndReadsTheShortestFormOfEachInteger) {
    // The values lie on both sides of the limits between forms: 127 fits in one byte and 128 needs
    // cc in front; -32 is one byte, and -33 becomes d0 df, since 256 - 33 = 223 = df.
    const std::pair<int64_t, const char*> CASES[] = {
        {0, "00"},
        {127, "7f"},
        {128, "cc 80"},
        {255, "cc ff"},
        {256, "cd 01 00"},
        {65535, "cd ff ff"},
        {70000, "ce 00 01 11 70"},
        {4294967295, "ce ff ff ff ff"},
        {4294967296, "cf 00 00 00 01 00 00 00 00"},
        {-1, "ff"},
        {-32, "e0"},
        {-33, "d0 df"},
        {-128, "d0 80"},
        {-129, "d1 ff 7f"},
        {-40000, "d2 ff ff 63 c0"},
        {-2147483649, "d3 ff ff ff ff 7f ff ff ff"},
    };
    for (const auto& [value, bytes] : CASES) {
        MessagePackWriter writer;
        writer.Int(value);
        EXPECT_EQ(Hex(writer.Bytes()), bytes);
        MessagePackReader reader(writer.Bytes());
        EXPECT_EQ(reader.Int<int64_t>(), value);
        EXPECT_TRUE(reader.IsAtEnd()) << bytes;
        EXPECT_FALSE(reader.Failed()) << bytes;
    }
}

/// Reads one value and tells what came out: "5", or the beginning of the error.
template <class TRead>
static std::string Outcome(std::string_view p_hex, TRead&& p_read) {
    const std::vector<uint8_t> bytes = Bytes(p_hex);
    MessagePackReader reader(bytes);
    const std::string value = std::to_string(p_read(reader));
    // Eight letters tell the errors apart: "a number" doesn't fit the type, "a value " is of
    // another kind, and "the byte" means that the data end too early.
    return reader.Failed() ? std::string(reader.Error().substr(0, 8)) : value;
}

TEST(MessagePack, TakesAnyIntegerFormThatFitsAndRefusesTheRest) {
    const auto byte = [](auto& p_reader) { return p_reader.template Int<uint8_t>(); };
    const auto small = [](auto& p_reader) { return p_reader.template Int<int8_t>(); };
    const auto wide = [](auto& p_reader) { return p_reader.template Int<int64_t>(); };
    const auto number = [](auto& p_reader) { return p_reader.Float(); };
    EXPECT_EQ(Outcome("cf 00 00 00 00 00 00 00 c8", byte), "200");
    EXPECT_EQ(Outcome("d1 00 05", byte), "5");
    // These two bytes are 256, one more than a uint8_t holds; the next case is -1.
    EXPECT_EQ(Outcome("cd 01 00", byte), "a number");
    EXPECT_EQ(Outcome("ff", byte), "a number");
    EXPECT_EQ(Outcome("cc 80", small), "a number");
    EXPECT_EQ(Outcome("d0 80", small), "-128");
    EXPECT_EQ(Outcome("cf ff ff ff ff ff ff ff ff", wide), "a number");
    EXPECT_EQ(Outcome("a1 35", byte), "a value ");
    EXPECT_EQ(Outcome("cd 01", byte), "the byte");
    EXPECT_EQ(Outcome("", byte), "the byte");
    EXPECT_EQ(Outcome("05", number), "5.000000");
    EXPECT_EQ(Outcome("e0", number), "-32.000000");
    EXPECT_EQ(Outcome("cb 40 04 00 00 00 00 00 00", number), "2.500000");
    EXPECT_EQ(Outcome("ca 40 20 00", number), "the byte");
    EXPECT_EQ(Outcome("c0", number), "a value ");
}

TEST(MessagePack, RefusesMoreElementsThanBytesAreLeft) {
    const auto list = [](auto& p_reader) { return p_reader.ArrayHeader(); };
    const auto map = [](auto& p_reader) { return p_reader.MapHeader(); };
    EXPECT_EQ(Outcome("92 01 02", list), "2");
    // An element takes at least one byte, so three can't follow in two bytes. Checking this in the
    // header keeps a false count, such as the four billion below, from steering a loop or an
    // allocation.
    EXPECT_EQ(Outcome("93 01 02", list), "the byte");
    EXPECT_EQ(Outcome("dc 00 02 01 02", list), "2");
    EXPECT_EQ(Outcome("dd ff ff ff ff 01", list), "the byte");
    // A pair takes at least two bytes: two pairs need 4, and 3 are left.
    EXPECT_EQ(Outcome("82 01 02 03", map), "the byte");
    EXPECT_EQ(Outcome("80", list), "a value ");
    EXPECT_EQ(Outcome("db ff ff ff ff 41", [](auto& p_reader) { return p_reader.String().size(); }), "the byte");
}

TEST(MessagePack, SkipsOneWholeValueHoweverItIsBuilt) {
    // The longest sample is a list of two: a map from "a" to an empty list, and the list 1, 2,
    // true.
    for (const char* value : {"07", "c0", "cb 00 00 00 00 00 00 00 00", "a3 61 62 63", "c4 02 01 02", "d4 01 02",
                              "c7 02 01 02 03", "92 81 a1 61 90 93 01 02 c3", "de 00 01 05 dc 00 01 06", "90"}) {
        std::vector<uint8_t> bytes = Bytes(value);
        // 42 is a marker of one byte behind the value; a Skip that stopped too early or too late
        // would not find it.
        bytes.push_back(42);
        MessagePackReader reader(bytes);
        reader.Skip();
        EXPECT_EQ(reader.Int<int>(), 42) << value;
        EXPECT_FALSE(reader.Failed()) << value;
    }
}

TEST(MessagePack, RefusesToSkipEndlessNesting) {
    const auto nested = [](size_t p_levels) {
        // 0x91 opens a list of one element, so p_levels of them nest that deep around the final 0.
        std::vector<uint8_t> bytes(p_levels, 0x91);
        bytes.push_back(0);
        MessagePackReader reader(bytes);
        reader.Skip();
        return !reader.Failed();
    };
    EXPECT_TRUE(nested(MessagePackReader::MAX_NESTING));
    EXPECT_FALSE(nested(MessagePackReader::MAX_NESTING + 1));
    EXPECT_FALSE(nested(1'000'000));
}

TEST(MessagePack, ReadsAnyBytesWithoutHarm) {
    // A fixed seed gives the same bytes in every run, so a failure can be repeated.
    std::mt19937 random(7);
    for (int run = 0; run < 200'000; ++run) {
        std::vector<uint8_t> bytes(random() % 24);
        for (uint8_t& byte : bytes) byte = static_cast<uint8_t>(random());
        MessagePackReader reader(bytes);
        // The loop ends only if failing reads, too, bring the reader to its end.
        while (!reader.IsAtEnd()) {
            switch (random() % 8) {
                case 0:
                    reader.Int<int16_t>();
                    break;
                case 1:
                    reader.Double();
                    break;
                case 2:
                    reader.String();
                    break;
                case 3:
                    reader.Binary();
                    break;
                case 4:
                    reader.ArrayHeader();
                    break;
                case 5:
                    reader.MapHeader();
                    break;
                case 6:
                    reader.Bool();
                    break;
                default:
                    reader.Skip(random() % 3);
            }
        }
        ASSERT_LE(reader.Position(), bytes.size());
    }
}

}
