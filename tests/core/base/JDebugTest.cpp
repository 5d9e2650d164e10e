/*
 * Logs from different kinds of functions and checks the type name put before each line, then
 * floods the log to check how repeated lines are held back and counted. The calls reach JDebug
 * from a method, a lambda, a coroutine, a template and a free function. The last test hands
 * function signatures straight to the code that finds the type.
 */
#include "core/base/JDebug.h"

#include <gtest/gtest.h>

#include "core/base/RepeatedLines.h"
#include "engine/Log.h"
#include "engine/Provided.h"
#include "engine/Routine.h"
#include "tests/support/Patience.h"

namespace Drovix {

struct GameEntity {};

namespace {
// A free function has no type of its own, so its line is marked with the name of the source file.
void LogFromFunction() { JDebug::Log("function"); }
}

template <class TEntity>
struct TimerSystem {
    void Update() { JDebug::LogWarning("template"); }
};

struct Runner {
    void Start() {
        JDebug::Log("method");
        // The generic lambda has a call operator of its own, yet its line must carry the enclosing
        // type, Runner.
        [&](auto) { JDebug::Log("lambda"); }(1);
    }
    Engine::Routine Wait() {
        JDebug::LogError("routine");
        co_return;
    }
};

TEST(JDebug, BeginsEachLineWithTheTypeThatWroteIt) {
    const Engine::LogCapture log;
    Runner().Start();
    Engine::LetRun(Runner().Wait());
    TimerSystem<GameEntity>().Update();
    LogFromFunction();
    JDebug::Log("");

    const std::vector<Engine::LogLine> lines = log.Lines();
    ASSERT_EQ(lines.size(), 5u);
    EXPECT_EQ(lines[0].Text, "Drovix.Runner: method");
    EXPECT_EQ(lines[1].Text, "Drovix.Runner: lambda");
    EXPECT_EQ(lines[2].Text, "Drovix.Runner: routine");
    EXPECT_EQ(lines[2].Level, Engine::ELogLevel::Error);
    EXPECT_EQ(lines[3].Text, "Drovix.TimerSystem<GameEntity>: template");
    EXPECT_EQ(lines[3].Level, Engine::ELogLevel::Warning);
    EXPECT_EQ(lines[4].Text, "Drovix.JDebugTest: function");
}

TEST(JDebug, TellsHowOftenAStrangerHasCausedALine) {
    const Engine::LogCapture log;
    int calls = 0;
    const auto flood = [&](int p_times) {
        for (int i = 0; i < p_times; ++i, ++calls) JDebug::Log("Somebody calls");
    };
    /// A line tells of itself, and perhaps of others: "Somebody calls (and 9 more like it before)".
    const auto told = [&] {
        int count = 0;
        // "(and 9 more" counts as 1 + 9 = 10. The offset of 5 skips "(and ", and stoi stops after
        // the digits.
        for (const Engine::LogLine& line : log.Lines())
            if (const size_t others = line.Text.find("(and "); others != line.Text.npos)
                count += 1 + std::stoi(line.Text.substr(others + 5));
            else
                ++count;
        return count;
    };
    flood(100);
    EXPECT_EQ(log.Lines().size(), 100u) << "only a server has a limit";
    // Turns the limit on for the rest of the test and off again afterwards, so that other tests
    // keep all of their lines.
    const Replaced limit(JDebug::LimitRepeatedLines, false, true);
    flood(100'000);
    // The first 100 lines are included, so fewer than 100 of the 100,000 calls got a line.
    EXPECT_LT(log.Lines().size(), 200u);
    // The limit goes by text: a new line gets through in the middle of a flood.
    JDebug::Log("Another line"), ++calls;
    EXPECT_TRUE(log.Lines().back().Text.ends_with(": Another line"));
    const size_t before = log.Lines().size();
    // LogAlways is exempt, so each of the 200 calls writes its line.
    for (int i = 0; i < 200; ++i, ++calls) JDebug::LogAlways("Somebody is back");
    EXPECT_EQ(log.Lines().size(), before + 200);

    // Repeats the call until the lines left out have been reported, after which the lines told
    // must add up to the calls made.
    EXPECT_TRUE(StepUntil([&] { return told() == calls; }, [] { JDebug::TellLeftOutLines(); })) << "it has stopped";
    flood(100);
    // With true the remaining count is written at once, without waiting.
    JDebug::TellLeftOutLines(true);
    EXPECT_EQ(told(), calls) << "the program ends";
    // A second call finds nothing left to tell, so no call is counted twice.
    JDebug::TellLeftOutLines(true);
    EXPECT_EQ(told(), calls);
}

TEST(JDebug, ReadsTheTypeFromAnyFunctionName) {
    // The type is what stands before the function's own name. Return types, parameters, unnamed
    // namespaces and lambdas must not be mistaken for it. Template parameters are replaced by what
    // follows "with", and their arguments lose the namespace: K becomes "Cache<Id,int>". Where
    // there is no type, the name comes from the source file, here "File".
    const struct {
        const char* Function;
        const char* Type;
    } cases[] = {
        {"int main()", "File"},
        {"", "File"},
        {"Drovix::Engine::Routine Drovix::InvokeHooks()", "Drovix.File"},
        {"Drovix::<lambda()>", "Drovix.File"},
        {"void Contexts::Reset()", "Contexts"},
        {"std::map<int, std::string> Drovix::Combat::Damages::Of(std::function<void(int)>) const",
         "Drovix.Combat.Damages"},
        {"void Drovix::{anonymous}::Row::Update()", "Drovix.Row"},
        {"bool Drovix::Id::operator<(const Drovix::Id&) const", "Drovix.Id"},
        {"Drovix::Id::operator bool() const", "Drovix.Id"},
        {"void Drovix::Cache<K, V>::Add() [with K = Drovix::Cache<Drovix::Id, int>; V = unsigned int]",
         "Drovix.Cache<Cache<Id,int>,unsigned int>"},
        {"Drovix::Cache<Drovix::Cache<Drovix::Id> >::Add()::<lambda(auto:1)> [with auto:1 = int]",
         "Drovix.Cache<Cache<Id>>"},
        {"void Drovix::GlobalLighting::Sun::Update()", "Sun"},
    };
    for (const auto& [function, type] : cases) EXPECT_EQ(JDebug::CallingType(function, "core/File.cpp"), type);
}

}
