/*
 * Splits a text into rows and cells in one pass, letter by letter. The state is whether the pass
 * is inside quotes and whether the row has had anything yet. Only the look at neighbouring letters
 * differs between the two quoting modes.
 */
#include "core/base/Csv.h"

namespace Drovix {

std::vector<CsvRow> ParseCsv(std::string_view p_text, ECsvQuotes p_quotes, bool p_removeEmptyRows) {
    const bool areAllQuoted = p_quotes == ECsvQuotes::AroundEachCell;
    std::vector<CsvRow> rows;
    CsvRow row(1);
    bool isQuoted = false, isEmpty = true;
    const auto endRow = [&] {
        if (!isEmpty || !p_removeEmptyRows) rows.push_back(row);
        row.assign(1, "");
        isEmpty = true;
    };
    for (size_t i = 0; i < p_text.size(); ++i) {
        const char letter = p_text[i];
        const char next = i + 1 < p_text.size() ? p_text[i + 1] : '\0';
        // Must come before the plain quote: "a""b" gives a"b, and the second quote of the pair is
        // skipped.
        if (letter == '"' && isQuoted && next == '"') {
            row.back() += '"';
            ++i;
        } else if (letter == '"') {
            isQuoted = !isQuoted;
            isEmpty = false;
        } else if (!isQuoted && letter == ',' && (!areAllQuoted || next == '"')) {
            row.emplace_back();
            isEmpty = false;
        } else if (!isQuoted && letter == '\n' && (!areAllQuoted || (i > 0 && p_text[i - 1] == '"'))) {
            endRow();
        } else if (isQuoted || areAllQuoted || letter != '\r') {
            row.back() += letter;
            isEmpty = false;
        }
    }
    // The last row needs no line feed. After a final line feed, this adds an empty row unless
    // those are removed.
    endRow();
    return rows;
}

}
