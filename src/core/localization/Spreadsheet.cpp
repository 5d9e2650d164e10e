/*
 * Downloads one sheet of a document as CSV and gives access to its cells. Get starts the routine
 * Download and returns an operation at once; Download later completes it with the parsed sheet or
 * fails it with the error of the request.
 */
#include "core/localization/Spreadsheet.h"

#include "core/device/Http.h"

namespace Drovix::Google {

AsyncOperation<Spreadsheet> Spreadsheet::Get(std::string_view p_key, std::string_view p_sheetName,
                                             bool p_removeEmptyRow) {
    AsyncOperation<Spreadsheet> operation;
    // Both parts are encoded because a space or "&" in the name of a sheet would break the query.
    std::string url = *Host + "/spreadsheets/d/" + Http::PercentEncode(p_key) +
                      "/gviz/tq?tqx=out:csv&sheet=" + Http::PercentEncode(p_sheetName);
    Engine::LetRun(Download(std::move(url), p_removeEmptyRow, operation));
    return operation;
}

// Takes its arguments by value: the routine goes on after Get has returned, when references to the
// locals of Get would dangle.
Engine::Routine Spreadsheet::Download(std::string p_url, bool p_removeEmptyRow,
                                      AsyncOperation<Spreadsheet> p_operation) {
    Http::RequestHelper request{.Uri = std::move(p_url)};
    const AsyncOperation<std::string> text = Http::HttpClient::SendAsync(std::move(request));
    co_await text;
    if (text.HasFailed()) {
        p_operation.Fail(text.ErrorCode(), text.ErrorMessage());
        co_return;
    }
    Spreadsheet sheet;
    sheet.m_content = ParseCsv(text.Result(), ECsvQuotes::AroundEachCell, p_removeEmptyRow);
    p_operation.Complete(std::move(sheet));
}

std::string Spreadsheet::GetCell(size_t p_row, size_t p_col) const {
    // ColCount is 0 for a row that doesn't exist, so this one check covers both indices.
    return p_col < ColCount(p_row) ? m_content[p_row][p_col] : "";
}

std::vector<std::string> Spreadsheet::GetColumn(size_t p_col) const {
    std::vector<std::string> cells;
    // A row that is too short adds an empty cell, so the index in the result stays the number of
    // the row.
    for (size_t row = 0; row < RowCount(); ++row) cells.push_back(GetCell(row, p_col));
    return cells;
}

}
