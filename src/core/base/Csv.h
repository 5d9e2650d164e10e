// Tables as text, as spreadsheets write them: a row a line, cells between commas, in quotes when need be.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace Drovix {

using CsvRow = std::vector<std::string>;

enum class ECsvQuotes : uint8_t {
    WhereNeeded,
    /// Outside of quotes, a comma or a line feed that has none beside it belongs to the text.
    AroundEachCell,
};

/// Every text can be read as a table. A doubled quote in a quoted cell is one quote. An empty line is a row with one
/// empty cell, or none at all.
std::vector<CsvRow> ParseCsv(std::string_view p_text, ECsvQuotes p_quotes, bool p_removeEmptyRows);

}
