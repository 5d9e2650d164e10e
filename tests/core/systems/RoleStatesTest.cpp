/*
 * Tests the states that a role creates on first request and keeps as one object per type. Each
 * role has its own; they end with it in reverse order of creation, unless a shared pointer keeps
 * one alive.
 */
#include <gtest/gtest.h>

#include <optional>

#include "core/systems/Contexts.h"

namespace Drovix {
namespace {

std::string g_ends;

struct Wallet {
    int Coins = 0;
    ~Wallet() { g_ends += "wallet "; }
};

struct Shop {
    // Asking for the Wallet here makes it before the Shop is complete, so "newest first" means
    // that the Shop ends before it.
    explicit Shop(Contexts& p_role) : Role(p_role) { ++p_role.State<Wallet>().Coins; }
    // A state that ends may still use the states that it was made from, the contexts, and itself.
    ~Shop() {
        if (&Role.State<Shop>() == this && Role.State<Wallet>().Coins == 1 && Role.game.Count() == 1) g_ends += "shop ";
    }
    Contexts& Role;
};

TEST(RoleStates, EndWithTheirRoleNewestFirstAndBeforeTheContexts) {
    g_ends = "";
    std::optional<Contexts> role(std::in_place, ETarget::Server, nullptr);
    role->game.CreateEntity();
    Shop& shop = role->State<Shop>();
    EXPECT_EQ(&role->State<Shop>(), &shop);
    role.reset();
    EXPECT_EQ(g_ends, "shop wallet ");
}

TEST(RoleStates, BelongToOneRole) {
    std::optional<Contexts> first(std::in_place, ETarget::Client, nullptr);
    Contexts second(ETarget::Client, nullptr);
    first->State<Wallet>().Coins = 5;
    EXPECT_EQ(second.State<Wallet>().Coins, 0);
    // The new role is built at the same address, so the 5 coins would reappear if states were
    // looked up by the address of their role.
    first.emplace(ETarget::Client, nullptr);
    EXPECT_EQ(first->State<Wallet>().Coins, 0) << "a new role in the place of an old one";
}

TEST(RoleStates, OutliveTheirRoleWhereSomebodyHoldsThem) {
    std::optional<Contexts> role(std::in_place, ETarget::Client, nullptr);
    const std::shared_ptr<Wallet> held = role->ShareState<Wallet>();
    EXPECT_EQ(held.get(), &role->State<Wallet>());
    role.reset();
    EXPECT_EQ(held->Coins = 7, 7);
}

}
}
