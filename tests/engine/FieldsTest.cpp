/*
 * Checks that a derived type lists the fields of its base before its own, by writing out names and
 * values.
 */
#include "engine/Fields.h"

#include <gtest/gtest.h>

#include <sstream>

namespace Drovix {
namespace {

struct Step {
    std::string Next;
    float Seconds = 0;
};
FIELDS(Step, Next, Seconds)

struct FadingStep : Step {
    float Fade = 0;
};
DERIVED_FIELDS(FadingStep, Step, Fade)

TEST(Fields, OfTheBaseComeFirst) {
    std::ostringstream told;
    // The inner braces fill the base part, Next and Seconds; the 2 is Fade.
    FadingStep step{{"End", 1}, 2};
    ForEachField(step, [&](const char* p_name, const auto& p_value) { told << p_name << "=" << p_value << " "; });
    EXPECT_EQ(told.str(), "Next=End Seconds=1 Fade=2 ");
}

}
}
