/*
 * Compares the table of what goes over the wire with the one kept in a file, to find changes that
 * older games would misread. RowsOf parses both tables, MisreadRows picks the harmful differences
 * with Without, and the last test tries it on small tables. A harmful change needs a new wire
 * number, and any change needs the kept table to be renewed.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>
#include <set>
#include <sstream>

#include "core/types/WireNumber.h"
#include "tools/inspect/Commands.h"

namespace Drovix::Inspect {

/// A row of `build/inspect wire`: class, kind, key, member, type.
using Row = std::array<std::string, 5>;
using Rows = std::vector<Row>;

static Rows RowsOf(std::istream&& p_text) {
    Rows rows;
    for (std::string line; std::getline(p_text, line);) {
        std::istringstream cells(line);
        // A line with fewer than five cells leaves the others empty, so a flag compares equal to a
        // row written with two strings.
        for (std::string& cell : rows.emplace_back()) std::getline(cells, cell, '\t');
    }
    return rows;
}

static std::string Without(const Rows& p_rows, const Rows& p_others, const std::function<bool(const Row&)>& p_counts) {
    std::string text;
    for (const Row& row : p_rows)
        if (std::ranges::find(p_others, row) == p_others.end() && p_counts(row))
            text += row[0] + " " + row[1] + " " + row[2] + " " + row[3] + " " + row[4] + "\n";
    return text;
}

/// The rows that a game with the known table would misread.
static std::string MisreadRows(const Rows& p_known, const Rows& p_now) {
    const auto has = [](const Rows& p_rows, const std::string& p_class) {
        return std::ranges::any_of(p_rows, [&](const Row& p_row) { return p_row[0] == p_class; });
    };
    // Nobody can skip a value that has a range in it, because ranges are written without a header.
    std::set<std::string> withRange = {"IntRange", "FloatRange"};
    // The type is split into words, so that "array of Wound" finds Wound.
    const auto hasRange = [&](const Row& p_row) {
        std::istringstream words(p_row[4]);
        return std::any_of(std::istream_iterator<std::string>(words), {},
                           [&](const std::string& p_word) { return withRange.contains(p_word); });
    };
    // Repeats until a pass adds no class, since a class can hold a range through others that come
    // later in the table. With Wounds in A.Shot and an IntRange in A.Wound, the first pass adds
    // Wound, the second Shot, and the third nothing. Names lose their namespace because the type
    // column has none.
    for (size_t before = 0; std::exchange(before, withRange.size()) != withRange.size();)
        for (const Row& row : p_now)
            if (hasRange(row)) withRange.insert(row[0].substr(row[0].rfind('.') + 1));

    // A lost or changed row does harm only if its class is still there, and a flag may gain
    // members. A new row does harm only with a range in it, or as a new value of a known
    // enumeration.
    return Without(p_known, p_now, [&](const Row& p_row) { return p_row[1] != "flag" && has(p_now, p_row[0]); }) +
           Without(p_now, p_known, [&](const Row& p_row) {
               return hasRange(p_row) || (p_row[1] == "enumeration" && has(p_known, p_row[0]));
           });
}

/// Players keep their game after an update of their server, as long as it can read what the server sends.
TEST(WireTable, IsWhatOlderGamesRead) {
    constexpr const char* FILE = "tests/tools/inspect/wire-layouts.tsv";
    const Rows known = RowsOf(std::ifstream(FILE)), now = RowsOf(std::istringstream(WireTable()));
    // A file that can't be opened gives no rows, and known[1] below needs two.
    ASSERT_GT(known.size(), 1u) << "run it in the project's folder";
    const bool isNewNumber = known[1] != now[1];
    EXPECT_EQ(isNewNumber ? "" : MisreadRows(known, now), "")
        << "Older games misread this. Add 1 to WIRE_NUMBER in core/types/WireNumber.h, unless only a name has changed";
    EXPECT_TRUE(known == now) << "Keep the new table: build/inspect wire > " << FILE;
}

TEST(WireTable, TellsWhatOlderGamesMisread) {
    const Rows known = {{"A.Shot", "component", "0", "Tick", "uint32"},
                        {"A.Shot", "component", "1", "Kind", "EKind"},
                        {"A.Gone", "component", "0", "Value", "uint8"},
                        {"A.Flag", "flag"},
                        {"A.EKind", "enumeration", "0", "Rifle"}};
    const auto misread = [&](const std::function<void(Rows&)>& p_change) {
        Rows now = known;
        p_change(now);
        const std::string rows = MisreadRows(known, now);
        return std::ranges::count(rows, '\n');
    };
    EXPECT_EQ(misread([](Rows& p_now) { p_now.erase(p_now.begin() + 2); }), 0) << "a component is gone";
    EXPECT_EQ(misread([](Rows& p_now) { p_now[3] = {"A.Flag", "component", "0", "Value", "float32"}; }), 0);
    EXPECT_EQ(misread([](Rows& p_now) { p_now.push_back({"A.Shot", "component", "2", "Speed", "float32"}); }), 0);
    EXPECT_EQ(misread([](Rows& p_now) { p_now.push_back({"A.New", "component", "0", "Value", "uint8"}); }), 0);
    // A changed type is a lost row and a new one, but only the lost one counts here, as uint64 has
    // no range.
    EXPECT_EQ(misread([](Rows& p_now) { p_now[0][4] = "uint64"; }), 1);
    EXPECT_EQ(misread([](Rows& p_now) { p_now.erase(p_now.begin()); }), 1);
    EXPECT_EQ(misread([](Rows& p_now) { p_now.push_back({"A.EKind", "enumeration", "1", "Bow"}); }), 1);
    EXPECT_EQ(misread([](Rows& p_now) {
                  p_now.push_back({"A.Shot", "component", "2", "Wounds", "array of Wound"});
                  p_now.push_back({"A.Wound", "struct", "0", "Depth", "IntRange"});
              }),
              2);
}

}
