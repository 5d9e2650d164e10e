#include "services/Database.h"

#include <fcntl.h>
#include <sqlite3.h>
#include <unistd.h>

#include <stdexcept>

#include "engine/ui/text/LowerCase.h"
#include "services/Lookalikes.h"

namespace Drovix::Services {
namespace {

/// Entry n changes a file from version n to n + 1. Players already have such files, so add entries, and never change
/// one. Times are milliseconds since 1970.
constexpr const char* VERSIONS[] = {R"(
    CREATE TABLE users (
        id TEXT PRIMARY KEY, login TEXT UNIQUE COLLATE NOCASE, password_hash TEXT, level TEXT NOT NULL DEFAULT 'User',
        name TEXT NOT NULL DEFAULT '', faction TEXT NOT NULL DEFAULT '',
        created INTEGER NOT NULL, updated INTEGER NOT NULL,
        money INTEGER NOT NULL DEFAULT 0 CHECK (money >= 0),
        xp INTEGER NOT NULL DEFAULT 0, claimed_step INTEGER NOT NULL DEFAULT 0);
    CREATE TABLE tokens (
        hash TEXT PRIMARY KEY, kind TEXT NOT NULL, user TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
        expires INTEGER NOT NULL);
    CREATE INDEX tokens_by_user ON tokens (user);
    CREATE INDEX tokens_by_age ON tokens (expires);
    CREATE TABLE avatars (
        id TEXT PRIMARY KEY, user TEXT NOT NULL UNIQUE REFERENCES users ON DELETE CASCADE, record BLOB);
    CREATE TABLE owned_items (
        user TEXT NOT NULL REFERENCES users ON DELETE CASCADE, item TEXT NOT NULL, PRIMARY KEY (user, item));
    CREATE TABLE cards (
        id TEXT PRIMARY KEY, user TEXT NOT NULL REFERENCES users ON DELETE CASCADE, template TEXT NOT NULL,
        in_deck INTEGER NOT NULL DEFAULT 0);
    CREATE INDEX cards_by_user ON cards (user);
    CREATE TABLE offers (
        user TEXT NOT NULL REFERENCES users ON DELETE CASCADE, bucket INTEGER NOT NULL, day INTEGER NOT NULL,
        template TEXT NOT NULL, price INTEGER NOT NULL, bought INTEGER NOT NULL DEFAULT 0, PRIMARY KEY (user, bucket));
    CREATE TABLE bans (
        user TEXT PRIMARY KEY REFERENCES users ON DELETE CASCADE, reason TEXT, moderator TEXT, created INTEGER);
    CREATE TABLE reports (
        id TEXT PRIMARY KEY, user TEXT NOT NULL REFERENCES users ON DELETE CASCADE, name TEXT, reporter TEXT,
        reason TEXT, created INTEGER);
    CREATE TABLE shared_state (key TEXT PRIMARY KEY, category INTEGER NOT NULL, value BLOB);
    CREATE TABLE players (user TEXT PRIMARY KEY, faction TEXT NOT NULL, team TEXT NOT NULL);
    CREATE TABLE waiting (
        place INTEGER PRIMARY KEY, user TEXT NOT NULL UNIQUE REFERENCES users ON DELETE CASCADE,
        since INTEGER NOT NULL);
    CREATE TABLE sessions (server TEXT PRIMARY KEY, started INTEGER NOT NULL);
    CREATE TABLE session_users (
        place INTEGER PRIMARY KEY, user TEXT NOT NULL UNIQUE,
        server TEXT NOT NULL REFERENCES sessions ON DELETE CASCADE);
)",
                                    R"(
    CREATE TABLE replies (
        caller TEXT NOT NULL, key TEXT NOT NULL, reply BLOB, created INTEGER NOT NULL, PRIMARY KEY (caller, key));
    CREATE INDEX replies_by_age ON replies (created);
)",
                                    "CREATE INDEX reports_by_reporter ON reports (reporter, created);",
                                    // Earlier versions also kept the replies with which tokens were renewed.
                                    R"(
    DELETE FROM replies WHERE length(reply) = 132 AND substr(reply, 1, 2) = x'0A40' AND substr(reply, 67, 2) = x'1240';
    ALTER TABLE waiting ADD COLUMN away_since INTEGER;
    CREATE TABLE familiar_places (
        user TEXT NOT NULL REFERENCES users ON DELETE CASCADE, place TEXT NOT NULL, seen INTEGER NOT NULL,
        PRIMARY KEY (user, place));
    CREATE INDEX familiar_places_by_age ON familiar_places (seen);
    CREATE TABLE lifted_bans (user TEXT PRIMARY KEY);
)",
                                    // Places were hashed without a key, so their addresses could be guessed. A place
                                    // becomes familiar again with the next sign-in.
                                    "DELETE FROM familiar_places;",
                                    "CREATE INDEX users_by_name ON users (name COLLATE NOCASE);",
                                    "ALTER TABLE sessions ADD COLUMN is_decided INTEGER NOT NULL DEFAULT 0;",
                                    // Names that moderators have removed.
                                    R"(
    CREATE TABLE removed_names (
        user TEXT NOT NULL REFERENCES users ON DELETE CASCADE, name TEXT NOT NULL COLLATE NOCASE,
        PRIMARY KEY (user, name));
)",
                                    // Mutes are kept like bans. Until now, only the game servers knew of them, through
                                    // their shared state. There, a muted player who is away was an entity without a
                                    // Player.
                                    R"(
    CREATE TABLE penalties (
        user TEXT NOT NULL REFERENCES users ON DELETE CASCADE, kind TEXT NOT NULL, reason TEXT, moderator TEXT,
        created INTEGER, PRIMARY KEY (user, kind));
    CREATE TABLE lifted_penalties (user TEXT NOT NULL, kind TEXT NOT NULL, PRIMARY KEY (user, kind));
    INSERT INTO penalties SELECT user, 'banned', reason, moderator, created FROM bans;
    DROP TABLE bans;
    DROP TABLE lifted_bans;
    CREATE TEMPORARY TABLE muted AS
        SELECT key, json_extract(state, '$.UserRef.UserID') AS user, json_type(state, '$.Player') AS player
        FROM (SELECT key, CAST(value AS TEXT) AS state FROM shared_state)
        WHERE CASE WHEN json_valid(state) THEN json_type(state, '$.ForceMuted') END IS NOT NULL;
    INSERT OR IGNORE INTO penalties
        SELECT id, 'muted', '', '', unixepoch() * 1000 FROM users WHERE id IN (SELECT user FROM muted);
    DELETE FROM shared_state WHERE key IN (SELECT key FROM muted WHERE player IS NULL);
    DROP TABLE muted;
    ALTER TABLE removed_names ADD COLUMN moderator TEXT;
    ALTER TABLE removed_names ADD COLUMN created INTEGER NOT NULL DEFAULT 0;
    UPDATE removed_names SET created = unixepoch() * 1000;
)",
                                    // NOCASE only knows the letters of English. With a collation of our own, no other
                                    // program could check or repair the file.
                                    R"(
    ALTER TABLE users ADD COLUMN lower_name TEXT NOT NULL DEFAULT '';
    UPDATE users SET lower_name = lower_case(name);
    CREATE TRIGGER name_changed AFTER UPDATE OF name ON users BEGIN
        UPDATE users SET lower_name = lower_case(NEW.name) WHERE id = NEW.id;
    END;
    DROP INDEX users_by_name;
    CREATE INDEX users_by_name ON users (lower_name);
)",
                                    // Sign-ins of devices are kept for a year after they have run out. The services
                                    // look for old tokens four times a second, and must not pass all of these.
                                    R"(
    DROP INDEX tokens_by_age;
    CREATE INDEX tokens_by_age ON tokens (kind, expires);
    DROP INDEX tokens_by_user;
    CREATE INDEX tokens_by_user ON tokens (user, kind);
)",
                                    // The accounts of each faction are counted whenever a new player arrives.
                                    "CREATE INDEX users_by_faction ON users (faction, login);",
                                    // Players who lose the connection no longer keep a place in the line.
                                    "ALTER TABLE waiting DROP COLUMN away_since;",
                                    R"(
    ALTER TABLE users ADD COLUMN look TEXT NOT NULL DEFAULT '';
    UPDATE users SET look = look_of(name);
    DROP TRIGGER name_changed;
    CREATE TRIGGER name_changed AFTER UPDATE OF name ON users BEGIN
        UPDATE users SET lower_name = lower_case(NEW.name), look = look_of(NEW.name) WHERE id = NEW.id;
    END;
    CREATE INDEX users_by_look ON users (look);
    ALTER TABLE lifted_penalties RENAME TO news;
)",
                                    // An account has so few familiar places that none needs to run out.
                                    "DROP INDEX familiar_places_by_age;"};

/// Makes a function of texts one of SQL.
template <std::string (*FUNCTION)(std::string_view)>
void InSql(sqlite3_context* p_call, int, sqlite3_value** p_arguments) {
    const auto* text = reinterpret_cast<const char*>(sqlite3_value_text(p_arguments[0]));
    const std::string result = FUNCTION(text ? text : "");
    sqlite3_result_text(p_call, result.data(), static_cast<int>(result.size()), SQLITE_TRANSIENT);
}

}

void Database::Closer::operator()(sqlite3* p_connection) const { sqlite3_close(p_connection); }
void Database::Closer::operator()(sqlite3_stmt* p_statement) const { sqlite3_finalize(p_statement); }

Database::Database(const std::filesystem::path& p_file, bool p_upgrades) : m_file(p_file) {
    // The file is made here, because SQLite would let everybody read it. The journal gets the same rights as the file.
    if (const int made = open(p_file.c_str(), O_CREAT | O_EXCL | O_WRONLY, S_IRUSR | S_IWUSR); made >= 0) close(made);
    sqlite3* connection = nullptr;
    const int result = sqlite3_open(p_file.c_str(), &connection);
    m_connection.reset(connection);
    Check(result);
    sqlite3_busy_timeout(connection, 10'000);
    const auto define = [&](const char* p_name, auto* p_function) {
        Check(sqlite3_create_function(connection, p_name, 1, SQLITE_UTF8 | SQLITE_DETERMINISTIC, nullptr, p_function,
                                      nullptr, nullptr));
    };
    define("lower_case", InSql<Engine::LowerCase>);
    define("look_of", InSql<LookOf>);
    Run("PRAGMA journal_mode = WAL");
    // A commit survives the end of the process, although it doesn't wait for the disk. After a power cut the last
    // commits may be missing, but none is incomplete.
    Run("PRAGMA synchronous = NORMAL");
    Run("PRAGMA foreign_keys = ON");
    CreateTables(p_upgrades);
}

void Database::CreateTables(bool p_upgrades) {
    Begin();
    const auto found = static_cast<size_t>(First("PRAGMA user_version")->Number());
    if (found > std::size(VERSIONS)) throw std::runtime_error(m_file + " is from a newer version of this program");
    if (found > 0 && found < std::size(VERSIONS) && !p_upgrades)
        throw std::runtime_error(m_file +
                                 " is from an older version of this program. Restart the services: they upgrade it");
    for (size_t version = found; version < std::size(VERSIONS); ++version) {
        const std::string script = VERSIONS[version] + ("PRAGMA user_version = " + std::to_string(version + 1));
        Check(sqlite3_exec(m_connection.get(), script.c_str(), nullptr, nullptr, nullptr));
    }
    Commit();
}

void Database::Check(int p_result) const {
    if (p_result == SQLITE_OK || p_result == SQLITE_DONE) return;
    // On a full disk, a file that is opened has no room for its index. SQLite calls that an I/O error, as if the disk
    // were broken.
    const bool isFull = sqlite3_extended_errcode(m_connection.get()) == SQLITE_IOERR_SHMSIZE;
    throw std::runtime_error(m_file + ": " +
                             (isFull ? sqlite3_errstr(SQLITE_FULL) : sqlite3_errmsg(m_connection.get())));
}

sqlite3_stmt* Database::Prepare(Sql p_sql, Values p_values) {
    auto& kept = m_prepared[p_sql.Text];
    sqlite3_stmt* statement = kept.get();
    if (!statement) {
        Check(sqlite3_prepare_v2(m_connection.get(), p_sql.Text, -1, &statement, nullptr));
        kept.reset(statement);
    }
    int place = 0;
    for (const auto& value : p_values) {
        ++place;
        if (const auto* number = std::get_if<int64_t>(&value)) {
            Check(sqlite3_bind_int64(statement, place, *number));
        } else if (const auto* text = std::get_if<std::string_view>(&value)) {
            Check(sqlite3_bind_text64(statement, place, text->empty() ? "" : text->data(), text->size(), SQLITE_STATIC,
                                      SQLITE_UTF8));
        } else {
            const std::string_view bytes = std::get<Blob>(value).Bytes;
            Check(sqlite3_bind_blob64(statement, place, bytes.data(), bytes.size(), SQLITE_STATIC));
        }
    }
    return statement;
}

std::vector<Row> Database::All(Sql p_sql, Values p_values) {
    sqlite3_stmt* statement = Prepare(p_sql, p_values);
    std::vector<Row> rows;
    while (sqlite3_step(statement) == SQLITE_ROW) {
        auto& cells = rows.emplace_back().m_cells;
        for (int column = 0; column < sqlite3_column_count(statement); ++column) {
            if (sqlite3_column_type(statement, column) == SQLITE_INTEGER) {
                cells.emplace_back(int64_t{sqlite3_column_int64(statement, column)});
                continue;
            }
            const auto* bytes = static_cast<const char*>(sqlite3_column_blob(statement, column));
            cells.emplace_back(bytes ? std::string(bytes, sqlite3_column_bytes(statement, column)) : "");
        }
    }
    Check(sqlite3_reset(statement));  // reset returns the error of the last step
    return rows;
}

std::optional<Row> Database::First(Sql p_sql, Values p_values) {
    std::vector<Row> rows = All(p_sql, p_values);
    return rows.empty() ? std::nullopt : std::optional(std::move(rows.front()));
}

std::vector<std::string> Database::Texts(Sql p_sql, Values p_values) {
    std::vector<std::string> texts;
    for (const Row& row : All(p_sql, p_values)) texts.push_back(row.Text());
    return texts;
}

bool Database::Run(Sql p_sql, Values p_values) {
    All(p_sql, p_values);
    return sqlite3_changes(m_connection.get()) > 0;
}

void Database::Rollback() noexcept { sqlite3_exec(m_connection.get(), "ROLLBACK", nullptr, nullptr, nullptr); }

}
