// Every text shown to a player is a term with a translation for each language. Main thread only.
//
// The terms stand in tables that a translator edits in any spreadsheet, one for each part of the game:
//     Term,English,French
//     Common.Yes,Yes,Oui
//     Welcome,"Hello, {[LOCAL_PLAYER_NAME]}!","Bonjour, {[LOCAL_PLAYER_NAME]} !"
// Empty rows may stand between terms.
#pragma once
#include <filesystem>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "engine/JAction.h"
#include "engine/Values.h"

namespace Drovix::Localization {

/// The message names the file, and the row if the error is in one.
class TermTableError : public std::runtime_error {
    using std::runtime_error::runtime_error;
};

namespace TermTable {

/// Reads all tables of a folder in place of the present terms. All tables need the same languages. The current language
/// stays if they have it, else it becomes a preferred one or their first one. Changes nothing when it throws a
/// TermTableError.
void Load(const std::filesystem::path& p_folder);

const std::vector<std::string>& Languages();
const std::string& CurrentLanguage();
/// The next Load takes the first of these languages that the tables have.
void PreferLanguages(std::vector<std::string> p_languages);
/// False when the tables don't have that language.
bool SetCurrentLanguage(std::string_view p_language);

/// The translation in the current language, or in the first language if that one is missing. A term that no table has
/// is shown as it is, so that somebody notices. Empty without a term.
std::string Translate(const LocalizedString& p_term);
/// The same in a language of another player. When the tables lack it, that player reads the first one too.
std::string Translate(const LocalizedString& p_term, std::string_view p_language);

/// Called after another language was chosen, or other tables were loaded.
JAction<>& OnLanguageChanged();

}

}
