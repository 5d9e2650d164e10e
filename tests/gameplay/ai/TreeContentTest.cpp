/*
 * Checks that ReadTree turns text into a tree design, or says where the text is wrong. One test
 * feeds it broken trees and looks for a piece of each error message; the other looks at the design
 * it makes when a tree uses a part that is handed over separately.
 */
#include "gameplay/ai/trees/TreeContent.h"

#include <gmock/gmock.h>

#include "core/types/Json.h"

namespace Drovix::AI {

TEST(TreeContent, SaysWhereATreeIsBroken) {
    // The messages lead to the fault by a path that counts from 0: Sequence[1] is the second node,
    // "Dance".
    const std::pair<const char*, const char*> cases[] = {
        {R"({"Sequence": ["Reload", "Dance"]})", "Sequence[1]: Dance: there is no task of that name"},
        {R"({"Wait": {"Secs": 1}})", "Wait: Secs: the task has no such parameter"},
        {R"({"Wait": {"Seconds": "long"}})", "Wait: Seconds: "},
        {R"({"Wait": {"Seconds": "$Pause"}})", "$Pause: is not among the Variables"},
        {R"({"Variables": {"X": null}, "InRange": {"Target": "$X", "Range": "$X"}})", "with another type"},
        {R"({"InRange": {"Target": 7}})", "Target: can't be written down"},
        {R"({"While": {"Not": "Reload"}, "Repeat": []})", "While[0]: Not[0]: Reload: is an action"},
        {R"({"Parts": {"A": "Reload"}, "Use": "B"})", "Use: B is not among the Parts"},
        {R"({"Parts": {"A": {"Not": {"Use": "A"}}}, "Use": "A"})", "Use: A: Not[0]: Use: A uses itself"},
        {R"({"Sequence": [], "Selector": []})", "must have one task or one list of nodes"}};
    for (const auto& [text, error] : cases)
        EXPECT_THAT([&] { ReadTree(text); }, testing::ThrowsMessage<JsonError>(testing::HasSubstr(error))) << text;
}

TEST(TreeContent, ASharedPartInterruptsLikeANodeOfTheTree) {
    const std::string shared = R"({"Parts": {"LieStill": {"While": "IsKnockedOut", "Repeat": []}}})";
    const Engine::TreeDesign tree = ReadTree(R"({"Selector": [{"Use": "LieStill"}, "Reload"]})", {&shared, 1});
    // The part's condition has to reach the node that uses it; if it were lost, this would be 0.
    EXPECT_EQ(tree.Root.Children.front().While.size(), 1u);
}

}
