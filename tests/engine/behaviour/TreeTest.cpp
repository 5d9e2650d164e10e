/*
 * Runs small behaviour trees step by step and compares what their actions write with an expected
 * text. Act and During make the leaves, Run steps the tree and returns the trace. They share
 * m_trace, which the actions write to, and m_step, which the conditions read.
 */
#include "engine/behaviour/Tree.h"

#include <gtest/gtest.h>

#include "engine/Object.h"

namespace Drovix::Engine {
namespace {

using enum NodeDesign::EKind;

class BehaviourTrees : public testing::Test {
protected:
    ~BehaviourTrees() override { m_agent.Destroy(); }

    /// An action that writes its letter in each step, and writes it in lower case when it is stopped.
    NodeDesign Act(char p_letter, int p_steps = 1, bool p_succeeds = true) {
        struct Writer : Engine::Task {
            std::string* Trace;
            char Letter;
            int Steps;
            bool Succeeds;
            void OnUpdate() override {
                *Trace += Letter;
                // Steps last 1, so the time is 0 in the first update: an action of 1 step ends at
                // once, one of 2 in the second update.
                if (ElapsedTime() + 1 >= Steps) EndAction(Succeeds);
            }
            void OnStop() override { *Trace += std::tolower(Letter); }
        } writer;
        std::tie(writer.Trace, writer.Letter, writer.Steps, writer.Succeeds) =
            std::tuple(&m_trace, p_letter, p_steps, p_succeeds);
        return {NodeDesign::EKind::Task, [writer](Blackboard&) { return std::make_unique<Writer>(writer); }};
    }

    /// A condition that is true in these steps.
    std::vector<NodeDesign> During(int p_first, int p_last) {
        struct Window : ConditionTask {
            std::function<bool()> IsOpen;
            bool OnCheck() override { return IsOpen(); }
        } window;
        // Reads m_step whenever it is asked, while the bounds are copied, as they are gone once
        // During returns.
        window.IsOpen = [=, this] { return m_step >= p_first && m_step <= p_last; };
        return {{NodeDesign::EKind::Task, [window](Blackboard&) { return std::make_unique<Window>(window); }}};
    }

    std::string Run(NodeDesign p_root, int p_steps) {
        m_trace.clear();
        TreeOwner tree({{}, std::move(p_root)}, nullptr, m_agent);
        // A space closes each step, so letters after the last space come from Stop.
        for (m_step = 0; m_step < p_steps; ++m_step, m_trace += ' ') tree.Step(1);
        tree.Stop();
        return m_trace;
    }

private:
    Object& m_agent = Object::Create("Agent");
    std::string m_trace;
    int m_step = 0;
};

TEST_F(BehaviourTrees, ListsRunTheirNodesByTheirRules) {
    EXPECT_EQ(Run({Sequence, {}, {Act('A', 2), Act('B', 1, false), Act('C')}}, 3), "A AaBb A a");
    EXPECT_EQ(Run({Selector, {}, {Act('A', 1, false), Act('B', 2), Act('C')}}, 2), "AaB Bb ");
    // B's end in the second step ends the whole list: A is stopped, and C before its second
    // update.
    EXPECT_EQ(Run({Parallel, {}, {Act('A', 9), Act('B', 2), Act('C', 9)}}, 2), "ABC ABbac ");
    // Repeat starts the failing A anew in each step, so B never gets its turn.
    EXPECT_EQ(Run({Sequence, {}, {{Repeat, {}, {Act('A', 1, false)}}, Act('B')}}, 2), "Aa Aa ");
    EXPECT_EQ(Run({Sequence, {}, {{Optional, {}, {Act('A', 1, false)}}, {Not, {}, {Act('B')}}, Act('C')}}, 1), "AaBb ");
}

TEST_F(BehaviourTrees, WhileInterruptsAndIfOnlyAdmits) {
    const auto urgentOr = [&](NodeDesign p_urgent) { return Run({Selector, {}, {p_urgent, Act('B', 9)}}, 5); };
    // In step 2 the condition opens and A pushes B out; in step 4 it closes and A is stopped.
    EXPECT_EQ(urgentOr({.Children = {Act('A', 9)}, .While = During(2, 3)}), "B B bA A aB b");
    EXPECT_EQ(urgentOr({.Children = {Act('A', 9)}, .If = During(2, 3)}), "B B B B B b");
    // If is asked only at the start, so A finishes its 3 steps although the condition holds only
    // in step 0.
    EXPECT_EQ(urgentOr({.Children = {Act('A', 3)}, .If = During(0, 0)}), "A A Aa B B b");
    // A runs in step 0, is barred in steps 1 and 2, and interrupts B in step 3.
    EXPECT_EQ(urgentOr({.Children = {Act('A')}, .While = During(0, 9), .Cooldown = 3}), "Aa B B bAa B b");
}

}
}
