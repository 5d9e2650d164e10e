/*
 * Checks the functions that decide what an avatar wears and how its stored record is read. The
 * first two tests build items in memory and watch how AddOrReplace and Merge settle clashes
 * through the part masks. The last one takes a record through asynchronous loading, encoding and
 * comparison, and reads the log for what was dropped or differs.
 */
#include "gameplay/avatars/AvatarModel.h"

#include "core/assets/AssetLoad.h"
#include "gameplay/avatars/AvatarDBUtil.h"
#include "tests/TestMatch.h"

namespace Drovix::Avatars {

using namespace DB::AvatarDBUtil;

// Two items clash when their masks share a bit: a dress with mask 3 covers both a top with 1 and
// trousers with 2, while boots with 4 stay on. p_colors is the number of colours on offer, so
// valid indices end at p_colors - 1.
static std::shared_ptr<const Item> Make(const char* p_name, EBodyPart p_part, int32_t p_mask, size_t p_colors = 0) {
    return std::make_shared<Item>(p_name, ItemAsset{.PartCategory = p_part, .PartMask = EBodyPartFlag{p_mask}},
                                  ColorPalette{std::vector<Color>(p_colors)});
}

/// The items that the avatar wears, such as "dress:5 boots:0 "
static std::string Worn(const Avatar& p_avatar) {
    // The text follows the order of Items, so each expectation also pins the order.
    std::string text;
    for (const auto& [item, color] : p_avatar.Items) text += item->Name + ":" + std::to_string(color) + " ";
    return text;
}

TEST(AvatarModel, AnItemTakesOffWhatItCoversAndKeepsTheColourIfItHasIt) {
    const Avatar before{.Items = {{Make("dress", EBodyPart::Top, 3), 5}, {Make("boots", EBodyPart::Shoes, 4)}}};
    // The dress has colour 5. A jacket with six colours can keep it, one with five ends at index 4
    // and falls back to 0. The shorts push the dress off too, but are of another part and start at
    // 0 in spite of their nine colours.
    const std::pair<std::shared_ptr<const Item>, const char*> cases[] = {
        {Make("jacket", EBodyPart::Top, 1, 6), "boots:0 jacket:5 "},
        {Make("jacket", EBodyPart::Top, 1, 5), "boots:0 jacket:0 "},
        {Make("shorts", EBodyPart::Pants, 2, 9), "boots:0 shorts:0 "},
        {Make("bob", EBodyPart::Hair, 8, 9), "dress:5 boots:0 bob:0 "}};
    for (const auto& [item, expected] : cases) {
        Avatar avatar = before;
        AddOrReplace(avatar, item);
        EXPECT_EQ(Worn(avatar), expected);
    }
}

TEST(AvatarModel, TheBaseFillsWhatThePatchLeavesOpen) {
    const Avatar base{"base",
                      {{Color{1, 0, 0, 1}}},
                      2,
                      {{Make("shirt", EBodyPart::Top, 1)},
                       {Make("shorts", EBodyPart::Pants, 2)},
                       {Make("boots", EBodyPart::Shoes, 4), 1},
                       {Make("aura", EBodyPart::None, 0)}},
                      {{"Feminine", 0}, {"Masculine", 0}}};
    Avatar patch{.Items = {{Make("dress", EBodyPart::Top, 3), 4}}, .Deformations = {{"Stout", 1}, {"Feminine", 0.7f}}};
    const Avatar merged = Merge(base, patch);
    EXPECT_EQ(Worn(merged), "dress:4 boots:1 aura:0 ");
    EXPECT_EQ(merged.Id, "base");
    EXPECT_EQ(merged.SkinColorInColorpalette, 2);
    EXPECT_EQ(merged.ColorPalette.Count(), 1);
    // Feminine is overwritten where the base has it, at index 0, and Stout is appended, so two
    // keys become three.
    ASSERT_EQ(merged.Deformations.size(), 3);
    EXPECT_EQ(merged.Deformations[0].Value, 0.7f);
    EXPECT_EQ(merged.Deformations[2].Key, "Stout");

    // A skin colour of 0 is a real choice and beats the base's 2; only a patch that sets none lets
    // the base through.
    patch.SkinColorInColorpalette = 0;
    EXPECT_EQ(Merge(base, patch).SkinColorInColorpalette, 0);
}

TEST(AvatarRecords, LoadWithoutWhatTheCatalogueLacksOrTheRecordRepeats) {
    TestMatch content(std::vector<ETarget>{});
    const Record record{
        .Id = "a",
        .SkinColor = 3,
        .Deformations = {{"Stout", 0.2f}, {"Stout", 0.6f}},
        .Customizations = {
            {"top_vest", 2}, {"../../configs/AvatarConfig"}, {"top_robe.asset[x]"}, {"top_vest", 2}, {"hair_bob", 1}}};
    const auto load = LoadDBAsync(record);
    // Loading is asynchronous, so the asset loads are finished and a frame is run before the
    // result is read.
    Assets::FinishLoads();
    Engine::RunFrame(0);
    ASSERT_TRUE(load.IsDone());
    EXPECT_EQ(Worn(load.Result()), "top_vest:2 hair_bob:1 ");
    EXPECT_EQ(content.Errors(), "");
    EXPECT_EQ(content.Log.Lines().back().Level, Engine::ELogLevel::Warning);

    // This differs from the loaded avatar in the order of its items, which must not matter. Of the
    // two Stout values the later one, 0.6, has to have won.
    const Record tidy{"a", 0, 3, {{"Stout", 0.6f}}, {{"hair_bob", 1}, {"top_vest", 2}}};
    EXPECT_TRUE(SameAs(load.Result(), Decode(Encode(tidy)).value()));
    const std::pair<void (*)(Record&), const char*> differences[] = {
        {[](Record& p_one) { p_one.Id = "b"; }, "Ids are different: a != b"},
        {[](Record& p_one) { p_one.SkinColor = -1; }, "Skin colors are different: 3 != -1"},
        {[](Record& p_one) { p_one.Customizations.pop_back(); }, "Number of items are different: 2 != 1"},
        {[](Record& p_one) { p_one.Customizations[1].Color = 0; }, "Colors are different: 2 != 0"},
        {[](Record& p_one) { p_one.Deformations[0].Value = 1; }, "Deformation values are different: 0.6 != 1"}};
    for (const auto& [change, line] : differences) {
        // A fresh copy for each change leaves one difference at a time, which is then the last
        // line in the log.
        Record other = tidy;
        change(other);
        EXPECT_FALSE(SameAs(load.Result(), other, true));
        EXPECT_TRUE(content.Log.Lines().back().Text.ends_with(line)) << line;
    }
}

}
