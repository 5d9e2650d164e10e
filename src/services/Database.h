#pragma once
#include <cstdint>
#include <filesystem>
#include <initializer_list>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <variant>
#include <vector>

struct sqlite3;
struct sqlite3_stmt;

namespace Drovix::Services {

/// A value of bytes that are no text.
struct Blob {
    std::string_view Bytes;
};

class Row {
public:
    const std::string& Text(size_t p_column = 0) const { return std::get<std::string>(m_cells.at(p_column)); }
    int64_t Number(size_t p_column = 0) const { return std::get<int64_t>(m_cells.at(p_column)); }

private:
    friend class Database;
    std::vector<std::variant<std::string, int64_t>> m_cells;  ///< NULL is an empty text
};

/// One SQLite file, readable by its user alone. One thread at a time; other processes may have it open too.
/// Failures throw a std::runtime_error.
class Database {
public:
    /// An SQL statement. It must be a literal, so that no text from outside can become part of it.
    struct Sql {
        consteval Sql(const char* p_text) : Text(p_text) {}
        const char* Text;
    };
    using Values = std::initializer_list<std::variant<std::string_view, int64_t, Blob>>;

    /// Creates the file and its tables when they are missing. A file of an older version is upgraded, or an error.
    explicit Database(const std::filesystem::path& p_file, bool p_upgrades = true);

    std::vector<Row> All(Sql p_sql, Values p_values = {});
    std::optional<Row> First(Sql p_sql, Values p_values = {});
    std::vector<std::string> Texts(Sql p_sql, Values p_values = {});  ///< the first column
    /// Runs a statement. True when it has changed a row.
    bool Run(Sql p_sql, Values p_values = {});

    void Begin() { Run("BEGIN IMMEDIATE"); }
    void Commit() { Run("COMMIT"); }
    void Rollback() noexcept;  ///< does nothing without a transaction

private:
    struct Closer {
        void operator()(sqlite3* p_connection) const;
        void operator()(sqlite3_stmt* p_statement) const;
    };

    void CreateTables(bool p_upgrades);
    sqlite3_stmt* Prepare(Sql p_sql, Values p_values);
    void Check(int p_result) const;

    std::string m_file;
    std::unique_ptr<sqlite3, Closer> m_connection;
    std::unordered_map<const char*, std::unique_ptr<sqlite3_stmt, Closer>> m_prepared;
};

}
