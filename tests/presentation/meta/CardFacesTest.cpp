/*
 * Links each card template, in each language of the term table, to one card widget cloned from the
 * collection screen and checks the texts that result. A second test counts the taps that a bound
 * key causes. The first test must have the templates and the screen asset loaded before it clones.
 */
#include "core/assets/AssetLoad.h"
#include "core/localization/TermTable.h"
#include "data/backend/RecordCache.h"
#include "engine/ui/Label.h"
#include "gameplay/meta/cards/EffectHelpers.h"
#include "presentation/meta/cards/CardWidget.h"
#include "tests/TestOnline.h"
#include "tests/TestScreen.h"

namespace Drovix::Cards::UI {
namespace {

TEST(CardFaces, SayWhatTheyDoInEveryLanguageAndWithinTheirFrames) {
    using namespace Localization;
    TestOnline online;
    Contexts& ann = online.AddPlayer("Ann");
    WAIT(online, ann.dB.HasUnique<DB::Cards::CardTemplatesList>());
    const auto screen = Assets::GetOrLoadAssetAsync("CollectionScreen");
    WAIT(online, screen->IsDone());
    Engine::Object& menu = screen->Prefab()->Clone();
    const CardInterface& slot = Engine::PartOf<CardInterface>(menu, "Pattern").Add();
    const auto &name = Engine::PartOf<Engine::Label>(slot.Owner(), "CardName"),
               &effects = Engine::PartOf<Engine::Label>(slot.Owner(), "Effects");

    // A copy, so the loops don't walk the component's own container while Wait lets the game run.
    const auto known = ann.dB.Unique<DB::Cards::CardTemplatesList>().CardTemplates;
    for (const std::string& language : TermTable::Languages()) {
        const Replaced spoken(TermTable::SetCurrentLanguage, TermTable::CurrentLanguage(), language);
        for (const auto& [id, card] : known) {
            CardsUtility::Link(slot.Controls(), ann, ann.cards.Find<Indices::CardTemplate>(id));
            EXPECT_TRUE(online.Wait([&] { return !effects.Text().empty(); })) << id;
            EXPECT_NE(name.Text(), TermOf("", card.Name));
            // Any single one of these characters is a failure, as it would be a placeholder or tag
            // left in the visible text.
            EXPECT_EQ(effects.PlainText().find_first_of("{/<"), std::string::npos) << effects.Text();
            EXPECT_FALSE(name.Overflows()) << name.Text() << ": " << effects.Text();
            EXPECT_FALSE(effects.Overflows()) << name.Text() << ": " << effects.Text();
        }
    }
    menu.DestroyNow();
    // With an empty list the loops above would pass without checking a card.
    EXPECT_GE(known.size(), 24u);
    EXPECT_EQ(online.Match().Errors(), "");
}

TEST(CardControls, AKeyChoosesTheCardOnceHoweverLongItIsHeld) {
    TestScreen screen(R"({"Name": "Card", "Size": 200, "Image": "area", "CardControls": {},
                          "KeyBinding": {"Key": "Digit1"}})");
    int taps = 0;
    screen.Get<CardControls>("Card").OnTap.Always([&] { ++taps; });
    // A short and a long press give one tap each, so 2 in total; a key that repeated while held
    // would give more. The 0.1 seconds after each release let it be handled before the next press.
    for (const float seconds : {0.1f, 0.5f}) {
        Engine::Feed::Press(Engine::EKey::Digit1);
        screen.Run(seconds);
        Engine::Feed::Release(Engine::EKey::Digit1);
        screen.Run(0.1f);
    }
    EXPECT_EQ(taps, 2);
}

}
}
