/*
 * Keeps the terms of the loaded tables in globals and looks up translations in them. Load reads
 * the .csv files of a folder into a fresh Terms, puts it in place once every table has passed the
 * checks, then settles the language and tells the listeners. Translate finds the cell by the
 * position of the language, so the tables must agree on the order of their languages. Before the
 * first Load, a term translates to itself.
 */
#include "core/localization/TermTable.h"

#include <algorithm>
#include <fstream>
#include <iterator>
#include <unordered_map>

#include "core/base/Csv.h"

namespace Drovix::Localization {

struct Terms {
    std::vector<std::string> Languages;
    // The cell at index i belongs to Languages[i]. AddTable keeps this true by refusing rows of
    // another length than the first.
    std::unordered_map<std::string, CsvRow> Translations;  // the cells of its row, without the term itself
};

static Terms g_terms;
static std::string g_language;
static std::vector<std::string> g_preferred;

static std::vector<std::filesystem::path> TablesOf(const std::filesystem::path& p_folder) {
    std::vector<std::filesystem::path> tables;
    std::error_code error;
    // With an error code, a folder that can't be opened gives no entries instead of an exception,
    // and so ends in the TermTableError below.
    for (const auto& entry : std::filesystem::directory_iterator(p_folder, error))
        if (entry.path().extension() == ".csv") tables.push_back(entry.path());
    if (tables.empty()) throw TermTableError(p_folder.string() + ": no .csv file with terms");
    // A folder lists its files in no fixed order. Sorting makes it predictable which table sets
    // the languages and which one is blamed for a repeated term.
    std::ranges::sort(tables);
    return tables;
}

static std::vector<CsvRow> ReadTable(const std::filesystem::path& p_table) {
    std::ifstream file(p_table, std::ios::binary);
    const std::string text{std::istreambuf_iterator<char>(file), {}};
    // The iterators read from the buffer of the stream and don't set its state at the end, so a
    // file that was read to its end passes here.
    if (!file) throw TermTableError(p_table.string() + ": cannot be read");
    const std::string_view content = text;
    // If the mark stayed, it would be part of the first cell, which then wouldn't equal "Term".
    const size_t start = content.starts_with("\xEF\xBB\xBF") ? 3 : 0;  // some spreadsheets write this mark
    // Empty rows are kept, so that the row numbers in the errors of AddTable stay right.
    return ParseCsv(content.substr(start), ECsvQuotes::WhereNeeded, false);
}

static void AddTable(Terms& p_terms, const std::filesystem::path& p_table) {
    const std::vector<CsvRow> rows = ReadTable(p_table);
    const std::string name = p_table.string();
    if (rows[0].size() < 2 || rows[0][0] != "Term")
        throw TermTableError(name + ": the first row must be \"Term\" and the languages");
    const std::vector<std::string> languages(rows[0].begin() + 1, rows[0].end());
    // The first table sets the languages and their order, and the later ones must repeat both.
    if (p_terms.Languages.empty()) p_terms.Languages = languages;
    if (p_terms.Languages != languages) throw TermTableError(name + ": other languages than in the tables before it");

    for (size_t i = 1; i < rows.size(); ++i) {
        const CsvRow& row = rows[i];
        // This has to come before the check of the length, which an empty row with a single cell
        // would fail.
        if (std::ranges::all_of(row, &std::string::empty)) continue;  // separates parts of the table
        const std::string where = name + ", row " + std::to_string(i + 1) + " (\"" + row[0] + "\"): ";
        if (row.size() != rows[0].size())
            throw TermTableError(where + std::to_string(row.size()) + " cells, the first row has " +
                                 std::to_string(rows[0].size()));
        if (row[0].empty()) throw TermTableError(where + "the term is missing");
        // try_emplace keeps an existing entry and returns false, so a repeated term is reported
        // and doesn't replace the first.
        if (!p_terms.Translations.try_emplace(row[0], row.begin() + 1, row.end()).second)
            throw TermTableError(where + "this term occurs before");
    }
}

static std::optional<size_t> IndexOf(std::string_view p_language) {
    const auto found = std::ranges::find(g_terms.Languages, p_language);
    if (found == g_terms.Languages.end()) return std::nullopt;
    return static_cast<size_t>(found - g_terms.Languages.begin());
}

static bool UseLanguage(std::string_view p_language) {
    const std::optional<size_t> index = IndexOf(p_language);
    if (!index) return false;
    g_language = g_terms.Languages[*index];
    return true;
}

void TermTable::Load(const std::filesystem::path& p_folder) {
    Terms terms;
    for (const auto& table : TablesOf(p_folder)) AddTable(terms, table);
    // Nothing before this line changes a global, so an exception from a table leaves the present
    // terms in use. UseLanguage reads g_terms and must come after it.
    g_terms = std::move(terms);
    // The test also selects: none_of stops at the first preferred language that UseLanguage
    // accepts. If German and French are preferred and the tables have English and French, French
    // is taken; English, their first, is left for when no preference fits.
    if (!UseLanguage(g_language) && std::ranges::none_of(g_preferred, UseLanguage)) UseLanguage(g_terms.Languages[0]);
    OnLanguageChanged().Invoke();
}

const std::vector<std::string>& TermTable::Languages() { return g_terms.Languages; }
const std::string& TermTable::CurrentLanguage() { return g_language; }

void TermTable::PreferLanguages(std::vector<std::string> p_languages) {
    g_preferred = std::move(p_languages);
    // Otherwise the next Load would keep the current language if the tables have it, and not look
    // at the preferences.
    g_language.clear();
}

bool TermTable::SetCurrentLanguage(std::string_view p_language) {
    // Choosing the current language again succeeds without making the texts translate anew.
    if (p_language == g_language) return true;
    if (!UseLanguage(p_language)) return false;
    OnLanguageChanged().Invoke();
    return true;
}

std::string TermTable::Translate(const LocalizedString& p_term) { return Translate(p_term, g_language); }

std::string TermTable::Translate(const LocalizedString& p_term, std::string_view p_language) {
    if (IsEmpty(p_term.Term)) return "";
    const auto found = g_terms.Translations.find(*p_term.Term);
    if (found == g_terms.Translations.end()) return *p_term.Term;
    // An unknown language reads the first cell. For a row with "Yes" and "Oui" under English and
    // French, French has index 1 and gives "Oui".
    const std::string& translation = found->second[IndexOf(p_language).value_or(0)];
    return translation.empty() ? found->second[0] : translation;
}

JAction<>& TermTable::OnLanguageChanged() {
    // Created at the first call, so it exists for any subscriber, whatever order the globals of
    // the program are built in.
    static JAction<> listeners;
    return listeners;
}

}
