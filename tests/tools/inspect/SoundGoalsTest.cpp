/*
 * Measures the sounds of the game and compares the figures with their goals. The first test wants
 * no missed goal in the content, and the second spoils one figure at a time to see that exactly
 * this one is reported.
 */
#include "tools/inspect/SoundGoals.h"

#include <gmock/gmock.h>

#include "presentation/audio/SoundLibrary.h"
#include "tests/TestMatch.h"

namespace Drovix::Inspect {
namespace {

using testing::ElementsAre, testing::HasSubstr;

/// `build/inspect sound` prints the figures.
TEST(SoundGoals, AreReachedByTheContent) {
    TestMatch::ConfigsOfGame();
    for (const auto& [key, entry] : Assets::AllCatalogues().All()) {
        if (!Audio::SoundLibrary::IsSound(entry)) continue;
        EXPECT_EQ(MissedGoals(MeasureSound(key)), std::vector<std::string>()) << key;
    }
    for (const char* music : MATCH_MUSIC) EXPECT_GE(StepsAboveMusic(music), LEAST_STEPS_ABOVE_MUSIC) << music;
}

TEST(SoundGoals, TellWhatIsWrong) {
    TestMatch::ConfigsOfGame();
    const MeasuredSound alert = MeasureSound("RobotAlert"), shot = MeasureSound("RifleShot");
    const struct {
        MeasuredSound Sound;
        void (*Spoil)(MeasuredSound& p_sound);
        const char* Missed;
    } cases[] = {
        {alert, [](MeasuredSound& p_sound) { p_sound.Asset.Distances.Max = 40; }, "heard to (m): 40"},
        {shot, [](MeasuredSound& p_sound) { p_sound.Figures.Presence = -4; }, "<5000: -4"},
        {shot, [](MeasuredSound& p_sound) { p_sound.Variants.resize(1); }, "variants: 1"},
        {shot, [](MeasuredSound& p_sound) { p_sound.Figures.Loudness -= 12; }, "LUFS: -3"},
    };
    // The case is copied, not referenced, because spoil changes the sound and the cases are const.
    // ElementsAre with one matcher also fails if the change makes the sound miss a second goal.
    for (auto [sound, spoil, missed] : cases) {
        spoil(sound);
        EXPECT_THAT(MissedGoals(sound), ElementsAre(HasSubstr(missed)));
    }
}

}
}
