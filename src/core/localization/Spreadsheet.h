#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "core/base/AsyncOperation.h"
#include "core/base/Csv.h"
#include "engine/Provided.h"

namespace Drovix::Google {

/// The cells of one sheet of a document that is published on the web.
class Spreadsheet {
public:
    /// The address from which documents are exported.
    static inline Provided<std::string> Host{"https://docs.google.com"};

    static AsyncOperation<Spreadsheet> Get(std::string_view p_key, std::string_view p_sheetName, bool p_removeEmptyRow);

    size_t RowCount() const { return m_content.size(); }
    size_t ColCount(size_t p_row) const { return p_row < RowCount() ? m_content[p_row].size() : 0; }
    /// Null when there is no such row.
    const CsvRow* GetRow(size_t p_row) const { return p_row < RowCount() ? &m_content[p_row] : nullptr; }
    /// Empty when there is no such cell.
    std::string GetCell(size_t p_row, size_t p_col) const;
    /// The cells of one column, one for each row.
    std::vector<std::string> GetColumn(size_t p_col) const;

private:
    static Engine::Routine Download(std::string p_url, bool p_removeEmptyRow, AsyncOperation<Spreadsheet> p_operation);

    std::vector<CsvRow> m_content;
};

}
