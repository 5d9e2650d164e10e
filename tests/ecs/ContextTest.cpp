/*
 * Checks that a context keeps its groups, indexes, handles and unique entities right while
 * listeners interfere. The main test changes a RandomBox thousands of times; its middle listener
 * makes further changes from within a notification, and the listeners around it check that the
 * outer change is still told correctly. After each step the groups and the index are compared with
 * a fresh test of every entity. Smaller tests cover nested destruction, throwing listeners, resets
 * and unique components.
 */
#include "ecs/Context.h"

#include <gtest/gtest.h>

#include <deque>
#include <random>

#include "ecs/Index.h"
#include "tests/ecs/Toys.h"

namespace Drovix {

using namespace Toys;

namespace {

/// Hears of each change of a context in one place.
struct Witness : IContextListener {
    // An empty component stands for a side that doesn't exist: there is no old one when adding and
    // no new one when removing.
    virtual void OnAny(Entity& p_entity, const AnyComponent& p_first, const AnyComponent& p_second) = 0;

private:
    void OnCreated(Entity& p_entity) override { OnAny(p_entity, {}, {}); }
    void OnDestroying(Entity& p_entity) override { OnAny(p_entity, {}, {}); }
    void OnAdded(Entity& p_entity, ComponentNumber, const AnyComponent& p_now) override { OnAny(p_entity, {}, p_now); }
    void OnReplaced(Entity& p_entity, ComponentNumber, const AnyComponent& p_old, const AnyComponent& p_now) override {
        OnAny(p_entity, p_old, p_now);
    }
    void OnRemoved(Entity& p_entity, ComponentNumber, const AnyComponent& p_old) override {
        OnAny(p_entity, p_old, {});
    }
};

/// A context that changes at random, also while its listeners hear of another change.
class RandomBox : public ToyBox {
public:
    // The order of registration matters: m_before must note a change before the meddler nests
    // others in it, and m_after must hear of it last.
    explicit RandomBox(uint32_t p_seed) : m_random(p_seed) {
        for (IContextListener* listener :
             {static_cast<IContextListener*>(&m_before), static_cast<IContextListener*>(&m_meddler),
              static_cast<IContextListener*>(&m_after)})
            AddListener(*listener);
    }

    uint32_t Below(uint32_t p_count) { return m_random() % p_count; }

    void ChangeSomething() {
        const std::vector<Entity*> toys = Entities();
        // Testing the size first also keeps an empty list away from the pick below, which would
        // otherwise compute a remainder by zero.
        if (toys.size() < 5 || Below(8) == 0) {
            CreateEntity();
            return;
        }
        Toy& toy = static_cast<Toy&>(*toys[Below(static_cast<uint32_t>(toys.size()))]);
        switch (Below(6)) {
            case 0:
                return toy.Set<Painted>(!toy.Is<Painted>());
            case 1:
                return toy.Set<Broken>(!toy.Is<Broken>());
            case 2:
                // Names are one digit or "new", so none is longer than three characters. After
                // relies on that to recognise a damaged one.
                return toy.Replace<Name>({std::to_string(Below(9))});
            case 3:
                return toy.Has<Name>() ? toy.Remove<Name>() : toy.Add<Name>({"new"});
            case 4:
                // Ids stay between 0 and 2, the three keys that the test looks up in its index.
                return toy.Has<Owner>() && Below(2) ? toy.Remove<Owner>() : toy.Replace<Owner>({Below(3)});
            case 5:
                // Above 12 toys, 7/8 * 1/6 or about 14.6% of the changes destroy one, against
                // 12.5% that create one, so the number drifts back down.
                return toys.size() > 12 ? Destroy(toy) : toy.Replace<Owner>({Below(3)});
        }
    }

private:
    struct Before : Witness {
        // Works as a stack. If change A is told and the meddler makes change B, it holds A, B;
        // After takes B off during the inner round and finds A again in the outer one.
        std::vector<std::pair<Entity*, uint32_t>> Told;
        void OnAny(Entity& p_entity, const AnyComponent&, const AnyComponent&) override {
            Told.emplace_back(&p_entity, p_entity.CreationIndex());
        }
    };
    struct Meddler : Witness {
        explicit Meddler(RandomBox& p_box) : Box(p_box) {}
        RandomBox& Box;
        int Depth = 0;
        void OnAny(Entity&, const AnyComponent&, const AnyComponent&) override {
            // One event in three leads to three more changes, about one new change for each event.
            // The depth limit keeps such a chain from running on.
            if (Depth == 3 || Box.Below(3) > 0) return;
            ++Depth;
            for (int i = 0; i < 3; ++i) Box.ChangeSomething();
            --Depth;
        }
    };
    /// The entity is still the same after all that the meddler did, and the old component can still be read.
    struct After : Witness {
        explicit After(Before& p_before) : First(p_before) {}
        // Members are destroyed before the ToyBox base, so the last entities are released while
        // their context still exists.
        ~After() override {
            while (!Kept.empty()) ReleaseOldest();
        }
        Before& First;
        std::deque<std::pair<Entity*, uint32_t>> Kept;
        void OnAny(Entity& p_entity, const AnyComponent& p_first, const AnyComponent& p_second) override {
            EXPECT_EQ(First.Told.back(), std::pair(&p_entity, p_entity.CreationIndex()));
            Kept.push_back(First.Told.back());
            // Retaining keeps the entity from being reused for a new one while it waits in Kept,
            // at most through the next 20 notifications.
            p_entity.Retain();
            if (Kept.size() > 20) ReleaseOldest();
            First.Told.pop_back();
            for (const AnyComponent* component : {&p_first, &p_second})
                if (component->Is<Name>()) {
                    EXPECT_LT(component->As<Name>().Value.size(), 4u);
                }
        }
        void ReleaseOldest() {
            // The pair is copied, since pop_front destroys the original. The number is compared
            // before Release, after which the entity may be reused.
            const auto [entity, number] = Kept.front();
            EXPECT_EQ(entity->CreationIndex(), number) << "reused while retained";
            Kept.pop_front();
            entity->Release();
        }
    };

    std::mt19937 m_random;
    Before m_before;
    Meddler m_meddler{*this};
    After m_after{m_before};
};

}

TEST(Context, KeepsItsBooksWhateverListenersChange) {
    RandomBox box(7);
    const GroupOf<In::Toys> groups[] = {
        box.GetGroup(AllOf<Name>()), box.GetGroup(AllOf<Name, Painted>()), box.GetGroup(AnyOf<Painted, Broken>()),
        box.GetGroup(AllOf<Owner>().NoneOf<Broken>()), box.GetGroup(AllOf<Painted>().NoneOf<Name>())};
    const auto owner = [](const Entity& p_entity, ComponentNumber, const AnyComponent& p_component) {
        // The index also has to file entities when Painted comes or goes, and then the owner is
        // read from the entity. When Owner itself changes, the component handed over decides,
        // because the entity may no longer hold that value.
        return p_component.Is<Owner>() ? p_component.As<Owner>().Id : static_cast<const Toy&>(p_entity).Get<Owner>().Id;
    };
    const MatcherOf<In::Toys> painted = AllOf<Owner, Painted>();
    EntityIndex<uint32_t> index("PaintedOf", box.GetGroup(painted).Untyped(), owner);

    for (int step = 0; step < 3000; ++step) {
        box.ChangeSomething();
        std::vector<size_t> sizes(std::size(groups)), ownerSizes(3);
        for (Entity* entity : box.Entities()) {
            const Toy& toy = static_cast<Toy&>(*entity);
            for (size_t i = 0; i < std::size(groups); ++i) {
                const bool matches = groups[i].Untyped().Whom().Matches(toy);
                ASSERT_EQ(groups[i].Contains(toy), matches) << toy.ToText() << " in group " << i;
                sizes[i] += matches;
            }
            for (uint32_t id = 0; id < 3; ++id) {
                // The matcher is asked first because Get fails on a toy without an Owner.
                const bool matches = painted.Matches(toy) && toy.Get<Owner>().Id == id;
                ASSERT_EQ((*index.Find(id)).Contains(toy), matches) << toy.ToText() << " of owner " << id;
                ownerSizes[id] += matches;
            }
        }
        // Comparing sizes finds what the loop above can't: an entity that was destroyed but is
        // still in a group.
        for (size_t i = 0; i < std::size(groups); ++i) ASSERT_EQ(groups[i].size(), sizes[i]) << "group " << i;
        for (uint32_t id = 0; id < 3; ++id) ASSERT_EQ((*index.Find(id)).size(), ownerSizes[id]) << "owner " << id;
    }
}

TEST(Context, DestroysOnlyTheEntityThatWasMeantAlsoWhenAListenerWasFaster) {
    ToyBox box;
    struct Faster : IContextListener {
        explicit Faster(ToyBox& p_box) : Box(p_box) {}
        ToyBox& Box;
        Toy* New = nullptr;
        void OnDestroying(Entity& p_entity) override {
            if (New) return;
            // New is set before the nested Destroy, so that its own OnDestroying returns at once.
            // The outer Destroy then goes on with an entity that is gone already, and whose place
            // "newer" may have taken; both new toys must survive.
            New = &Box.Make("new");
            Box.Destroy(p_entity);
            New = &Box.Make("newer");
        }
    } faster(box);
    box.AddListener(faster);
    box.Destroy(box.Make("old"));
    EXPECT_TRUE(faster.New->IsEnabled());
    EXPECT_EQ(box.Count(), 2u);
}

TEST(Context, TellsEveryListenerThenRaisesTheFirstError) {
    ToyBox box;
    int calls = 0;
    struct Complainer : IContextListener {
        explicit Complainer(int& p_calls) : Calls(p_calls) {}
        int& Calls;
        void OnAdded(Entity&, ComponentNumber, const AnyComponent&) override {
            // The number is raised on each call, so "complaint 1" is the error of the listener
            // that was called first.
            throw std::runtime_error("complaint " + std::to_string(++Calls));
        }
    } first(calls), second(calls);
    box.AddListener(first);
    box.AddListener(second);
    try {
        box.Make("bear");
        FAIL();
    } catch (const std::runtime_error& error) {
        EXPECT_STREQ(error.what(), "complaint 1");
    }
    EXPECT_EQ(calls, 2);
    // The error doesn't undo the change: the bear stays in the context although Make threw.
    EXPECT_EQ(box.Count(), 1u);
}

TEST(Context, CountsFromZeroAfterAReset) {
    ToyBox box;
    const GroupOf<In::Toys> named = box.GetGroup(AllOf<Name>());
    const EntityHandle<Toy> handle(box.Make("old"));
    box.Reset();
    Toy& toy = box.Make("new");
    EXPECT_EQ(toy.ToText(), "Toys_0(Name)");
    // The group was fetched before the reset and must still follow the context afterwards.
    EXPECT_EQ(named.Single(), &toy);
    EXPECT_FALSE(handle) << "same place, same number, but somebody else";
}

TEST(Unique, LivesOnOneEntityOfTheContext) {
    ToyBox box;
    EXPECT_EQ(box.UniqueEntity<Size>(), nullptr);
    EXPECT_EQ(box.UniqueOrDefault<Size>().Value, 0);
    EXPECT_NE(MessageOf([&] { box.Unique<Size>(); }), "no error");
    Toy& carrier = box.SetUnique<Size>({1});
    EXPECT_EQ(MessageOf([&] { box.SetUnique<Size>({2}); }),
              "Could not set Size!\nToys already has an entity with Toys.Size!\nYou should check "
              "HasUnique<Size>() before setting it or use ReplaceUnique<Size>().");
    box.ReplaceUnique<Size>({3});
    EXPECT_EQ(box.UniqueEntity<Size>(), &carrier);
    EXPECT_EQ(box.Unique<Size>().Value, 3);
    const Size* value = box.TryUnique<Size>();
    EXPECT_EQ(value, &carrier.Get<Size>());
    box.ReplaceUniqueIfDifferent<Size>({3});
    // An equal value must leave the instance in place, so the pointer taken earlier still fits.
    EXPECT_EQ(box.TryUnique<Size>(), value);
    box.ReplaceUniqueIfDifferent<Size>({4});
    EXPECT_EQ(box.UniqueOrDefault<Size>().Value, 4);
    box.DestroyUnique<Size>();
    box.TryDestroyUnique<Size>();
    EXPECT_EQ(box.TryUnique<Size>(), nullptr);
    box.Set<Broken>(true);
    // Setting a flag twice must not make a second carrier, and clearing it destroys the carrier:
    // the count goes from 1 to 0.
    box.Set<Broken>(true);
    EXPECT_EQ(box.Count(), 1u);
    box.Set<Broken>(false);
    EXPECT_EQ(box.Count(), 0u);
}

}
