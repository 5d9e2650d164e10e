/*
 * Judges and compares names with a single ICU checker, which is built at first use and then
 * shared. A failure in ICU becomes an exception, never an answer about the name.
 */
#include "services/Lookalikes.h"

#include <unicode/uset.h>
#include <unicode/uspoof.h>

#include <stdexcept>

namespace Drovix::Services {

static void Check(UErrorCode p_result) {
    if (U_FAILURE(p_result)) throw std::runtime_error(std::string("ICU fails: ") + u_errorName(p_result));
}

static const USpoofChecker* MakeChecker() {
    UErrorCode result = U_ZERO_ERROR;
    USpoofChecker* checker = uspoof_open(&result);
    USet* letters = uset_cloneAsThawed(uspoof_getRecommendedSet(&result));
    uset_addAll(letters, uspoof_getInclusionSet(&result));
    uset_addRange(letters, '!', '~');
    // Accents that are letters of their own: "ë" can be written as one letter or as two.
    uset_removeRange(letters, 0x300, 0x36f);
    // The checker copies the set, so it can be closed right after.
    uspoof_setAllowedChars(checker, letters, &result);
    uset_close(letters);
    uspoof_setRestrictionLevel(checker, USPOOF_HIGHLY_RESTRICTIVE);
    uspoof_setChecks(checker, USPOOF_CHAR_LIMIT | USPOOF_RESTRICTION_LEVEL, &result);
    // ICU functions that take the code do nothing once it holds a failure, so one check at the end
    // finds the first.
    Check(result);
    return checker;
}

/// It can be used on all threads at the same time.
static const USpoofChecker* Checker() {
    static const USpoofChecker* const checker = MakeChecker();
    return checker;
}

bool IsLegible(std::string_view p_name) {
    UErrorCode result = U_ZERO_ERROR;
    const int32_t faults =
        uspoof_check2UTF8(Checker(), p_name.data(), static_cast<int32_t>(p_name.size()), nullptr, &result);
    Check(result);
    return faults == 0;
}

std::string LookOf(std::string_view p_name) {
    UErrorCode result = U_ZERO_ERROR;
    icu::UnicodeString look;
    uspoof_getSkeletonUnicodeString(Checker(), 0, icu::UnicodeString::fromUTF8(p_name), look, &result);
    Check(result);
    std::string text;
    // Folding must come last. The skeleton turns "Iris" into "lris", but folding first would give
    // "iris", which no longer matches "lris".
    return look.foldCase().toUTF8String(text);
}

}
