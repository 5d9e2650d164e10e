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

/// Names the file, and the row if it is about one.
class TermTableError : public std::runtime_error {
    using std::runtime_error::runtime_error;
};

namespace TermTable {

/// Reads all tables of a folder in place of the present terms. All need the same languages, the first one is the
/// current language unless the table has the one that was. Changes nothing when it throws a TermTableError.
void Load(const std::filesystem::path& p_folder);

const std::vector<std::string>& Languages();
const std::string& CurrentLanguage();
/// Before the first Load, which takes the first language if its tables lack this one.
void PreferLanguage(std::string p_language);
/// False when the tables don't have that language.
bool SetCurrentLanguage(std::string_view p_language);

/// The translation in the current language, in the first one while it is missing. A term that no table has is shown as
/// it is: then somebody notices. Empty without a term.
std::string Translate(const LocalizedString& p_term);

/// After another language was chosen or other tables were loaded.
JAction<>& OnLanguageChanged();

}

}
