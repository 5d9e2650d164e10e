/*
 * Goes through an English number once and replaces its signs by terms of the player's language.
 * What a character means depends on whether a digit stands right before it.
 */
#include "core/localization/NumberText.h"

#include "core/localization/TermTable.h"

namespace Drovix::Localization {

std::string NumberText(std::string_view p_english) {
    std::string text;
    bool isAfterDigit = false;
    for (const char letter : p_english) {
        const bool isDigit = letter >= '0' && letter <= '9';
        if (isAfterDigit && letter == '.')
            text += TermTable::Translate({"Number.DecimalSign"});
        else if (isAfterDigit && letter == ',')
            text += TermTable::Translate({"Number.GroupSign"});
        else if (!isAfterDigit && letter == 'x')
            text += TermTable::Translate({"Number.TimesSign"});
        else
            text += (isAfterDigit && !isDigit ? TermTable::Translate({"Number.BeforeUnit"}) : "") + letter;
        // Only the first letter of a unit gets the sign before it: in "10km" the k follows a
        // digit, the m doesn't.
        isAfterDigit = isDigit;
    }
    return text;
}

}
