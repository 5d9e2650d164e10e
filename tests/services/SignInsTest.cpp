/*
 * Checks how sign-in attempts are queued and how callers are limited by place. The queue tests
 * hold jobs back with promises, post more from several guests and then look at who was served
 * first and who was refused. Budgets and tallies get the time as an argument, so seconds or a
 * whole year go by without waiting. An empty place, which PlaceOf gives for the machine itself,
 * has no budget to use up.
 */
#include "services/SignIns.h"

#include <gtest/gtest.h>

#include <atomic>
#include <future>
#include <optional>

namespace Drovix::Services {
namespace {

TEST(SignInQueue, FamiliarGuestsNeverWaitForStrangersAndPlacesTakeTurns) {
    std::promise<void> isAnnIn, mayGoOn, isOver;
    std::string order;
    int refused = 0;
    const auto write = [&order](char p_who) { return [&order, p_who] { order += p_who; }; };
    const auto refuse = [&refused] { ++refused; };
    std::optional<SignInQueue> queue(std::in_place);
    queue->Post(
        {false, "eve", ""}, [&] { mayGoOn.get_future().wait(); }, refuse);
    for (int guess = 0; guess < 300; ++guess) queue->Post({false, "eve", ""}, write('e'), refuse);
    // Eve's first guess keeps her turn blocked, so at most 300 - 44 = 256 of the others are kept.
    EXPECT_GE(refused, 44);
    queue->Post(
        {true, "home", "ann"}, [&] { isAnnIn.set_value(); }, refuse);
    isAnnIn.get_future().wait();  // while Eve's first guess still runs

    refused = 0;
    queue->Post({false, "bob", ""}, write('b'), refuse);
    queue->Post(
        {false, "cyd", ""}, [&] { isOver.set_value(); }, refuse);
    mayGoOn.set_value();
    isOver.get_future().wait();
    queue.reset();
    EXPECT_LE(refused, 2) << "only Eve's last guesses make room";
    // At most two of Eve's guesses may come before Bob. If he were not served at all, find would
    // return npos, the largest value, and this would fail too.
    EXPECT_LE(order.find('b'), 2);
}

TEST(SignInQueue, SomebodyWithManyAccountsDelaysNobodyElsewhere) {
    std::promise<void> start;
    const std::shared_future<void> hasStarted = start.get_future().share();
    std::atomic<int> served = 0, refused = 0, lost = 0;
    std::promise<int> ann, stranger, pupil;
    // Declared last and so destroyed first, while the counters and promises that its jobs refer to
    // still exist.
    SignInQueue queue;
    const auto post = [&](const Guest& p_guest, std::promise<int>* p_turn = nullptr) {
        queue.Post(
            p_guest,
            [&, p_turn] {
                hasStarted.wait();
                const int turn = ++served;
                std::this_thread::sleep_for(std::chrono::milliseconds(1));  // a hash takes longer
                if (p_turn) p_turn->set_value(turn);
            },
            [&, p_turn] { p_turn ? ++lost : ++refused; });
    };
    for (int account = 0; account < 400; ++account) post({true, "eve", std::to_string(account)});
    EXPECT_GE(refused, 140);
    for (int more = 0; more < 100; ++more) post({true, "school", "eve's brother"});
    post({true, "school", "ann"}, &pupil);
    post({true, "home", "ann"}, &ann);
    post({false, "cafe", ""}, &stranger);
    start.set_value();
    // In the order of posting, all three would come after hundreds of jobs. The pupil shares a
    // place with 100 jobs of another account, so accounts within one place must take turns as
    // well.
    for (std::promise<int>* turn : {&ann, &stranger, &pupil}) EXPECT_LE(turn->get_future().get(), 100);
    EXPECT_EQ(lost, 0);
}

TEST(CallBudget, IsEnoughForASchoolThatComesBackButEndsAFlood) {
    CallBudget budget;
    const std::chrono::steady_clock::time_point start{};
    const auto spend = [&](const char* p_place, std::chrono::seconds p_at) {
        int calls = 0;
        while (calls < 20'000 && budget.Spend(p_place, start + p_at)) ++calls;
        return calls;
    };
    using namespace std::chrono_literals;
    EXPECT_NEAR(spend("192.0.2.1", 0s), 10'000, 1);
    EXPECT_NEAR(spend("192.0.2.1", 2s), 1'000, 1);
    EXPECT_NEAR(spend("192.0.2.2", 2s), 10'000, 1);
    // Two seconds brought back 1'000 calls, which is 500 a second. The 598 seconds since then
    // would bring 299'000, but the budget doesn't grow beyond its first size.
    EXPECT_NEAR(spend("192.0.2.1", 600s), 10'000, 1);
    EXPECT_EQ(spend("", 0s), 20'000);
}

TEST(CallBudget, CallersWhoAskForMuchAtOnceMayCallLessOften) {
    using namespace std::chrono_literals;
    CallBudget budget;
    const std::chrono::steady_clock::time_point start{};
    int calls = 0;
    for (; calls < 10'000 && budget.Spend("192.0.2.1", start); ++calls) budget.Charge("192.0.2.1", 6ms);
    // Without charges, 10'000 calls were possible. 625 mean that each call with its 6 ms takes up
    // the room of 16.
    EXPECT_NEAR(calls, 625, 1) << "they have taken four seconds";
    EXPECT_TRUE(budget.Spend("192.0.2.2", start));
    EXPECT_TRUE(budget.Spend("192.0.2.1", start + 1s));
}

TEST(Tally, APauseEndsWhenAWrongClockIsPutRight) {
    constexpr int64_t NOW = 1'800'000'000'000, IN_A_YEAR = NOW + 365LL * 24 * 60 * 60 * 1000;
    Tally tally;
    for (int guess = 0; guess < 9; ++guess) tally.Add("ann", {5, 60'000}, IN_A_YEAR);
    EXPECT_EQ(tally.PauseOf("ann", IN_A_YEAR), 8'000);
    EXPECT_EQ(tally.PauseOf("ann", NOW), 0);
}

TEST(Tally, CountsCallsThatEndInAnotherOrderThanTheyBegan) {
    constexpr int64_t NOW = 1'800'000'000'000;
    Tally tally;
    for (int guess = 0; guess < 9; ++guess) tally.Add("ann", {5, 60'000}, NOW - guess);
    // The last guess has the earliest time, and the question comes 8 ms before the latest one.
    // Such a small step back must not clear the tally as the year above does.
    EXPECT_EQ(tally.PauseOf("ann", NOW - 8), 8'000);
}

TEST(PlaceOf, IsAnAddressOrTheNetworkOfOneCustomer) {
    // An IPv4 address written as IPv6 gives the same place as the plain one. Of other IPv6
    // addresses the end is cut off, so 2001:db8:1:2::3 becomes 2001:db8:1::. Brackets may arrive
    // encoded, as %5B and %5D.
    const std::pair<const char*, const char*> cases[] = {
        {"ipv4:127.0.0.1:5000", ""},
        {"ipv6:[::1]:5000", ""},
        {"ipv6:%5B::1%5D:5000", ""},
        {"ipv6:[::ffff:127.0.0.1]:5000", ""},
        {"ipv4:127.8.0.1:5000", ""},
        {"ipv4:192.0.2.7:5000", "192.0.2.7"},
        {"ipv4:224.0.0.1:5000", "224.0.0.1"},  // any program can bind it, and no machine has it
        {"ipv6:[::ffff:192.0.2.7]:5000", "192.0.2.7"},
        {"ipv6:%5B2001:db8:1:2::3%5D:5000", "2001:db8:1::"},
        {"ipv6:[fe80::1%25eth0]:5000", "fe80::"},
    };
    for (const auto& [peer, place] : cases) EXPECT_EQ(PlaceOf(peer), place) << peer;
}

}
}
