/*
 * Parses small tables in two quoting styles and compares all the cells. Exported covers the style
 * with quotes around each cell, and the last test the style that quotes only where needed.
 */
#include "core/base/Csv.h"

#include <gtest/gtest.h>

namespace Drovix {
namespace {

using Table = std::vector<CsvRow>;

Table Exported(std::string_view p_text, bool p_removeEmptyRows = true) {
    return ParseCsv(p_text, ECsvQuotes::AroundEachCell, p_removeEmptyRows);
}

TEST(Csv, ReadsQuotedCells) {
    // A doubled quote stands for one quote, even right before the closing one. Without quotes,
    // commas and line breaks separate nothing, so "1,5\n2" is a single cell. A cell that is never
    // closed runs to the end of the text.
    const std::pair<const char*, Table> texts[] = {{"\"a\",\"b\"\n\"c\",\"d\"", {{"a", "b"}, {"c", "d"}}},
                                                   {"\"say \"\"hi\"\"\",\"b\"\n", {{"say \"hi\"", "b"}}},
                                                   {"\"ends with \"\"\"\n\"next\"", {{"ends with \""}, {"next"}}},
                                                   {"\"a,\"\"b\"\"\",\"\"", {{"a,\"b\"", ""}}},
                                                   {"\"two\nlines\",\"1,5\"", {{"two\nlines", "1,5"}}},
                                                   {"1,5\n2", {{"1,5\n2"}}},
                                                   {"\"never closed\n", {{"never closed\n"}}}};
    for (const auto& [text, expected] : texts) EXPECT_EQ(Exported(text), expected) << text;
}

TEST(Csv, TheEndOfTheLastLineBeginsAnEmptyRow) {
    EXPECT_EQ(Exported("\"a\"\n", false), (Table{{"a"}, {""}}));
    // The row with a quoted empty cell was written and stays, while the one after the last line
    // break is removed.
    EXPECT_EQ(Exported("\"a\"\n\"\"\n"), (Table{{"a"}, {""}}));
    EXPECT_EQ(Exported(""), Table());
}

TEST(Csv, ReadsWhatSpreadsheetsSave) {
    // The blank line is dropped, the line break inside the quotes is kept as it is, and the comma
    // at the end opens an empty last cell.
    EXPECT_EQ(ParseCsv("a,b\r\n\r\n\"c,\r\nc\",\r\n", ECsvQuotes::WhereNeeded, true),
              (Table{{"a", "b"}, {"c,\r\nc", ""}}));
}

}
}
