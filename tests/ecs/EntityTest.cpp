/*
 * Fixes what an entity tells its groups, its context and its destroy listeners, in which order and
 * with which state. Journals write each notification down as text, so that whole sequences can be
 * compared. Other tests cover the messages for misuse, when a destroyed entity may be reused, how
 * long a component instance lives, silent changes, and the rule that entities are changed on the
 * main thread.
 */
#include <gtest/gtest.h>

#include <functional>
#include <thread>

#include "tests/ecs/Toys.h"

namespace Drovix {

using namespace Toys;

namespace {

/// ToyBox doesn't know this component.
struct Unlisted {};

}

// A specialization has to stand in a namespace that encloses its template, so the unnamed
// namespace is closed before it and opened again after it.
template <>
inline constexpr ComponentNumber NUMBER<In::Toys, Unlisted> = 9;

namespace {

/// Writes down what is heard, in order, with what the entity held at that moment.
struct Journal : IGroupListener, IContextListener {
    std::vector<std::string> Lines;

    // Components other than Name and Size, and empty ones, are written as "-".
    static std::string Value(const AnyComponent& p_component) {
        if (p_component.Is<Name>()) return p_component.As<Name>().Value;
        return p_component.Is<Size>() ? std::to_string(p_component.As<Size>().Value) : "-";
    }
    void Write(const char* p_what, const Entity& p_entity, const std::string& p_value) {
        // The text is made during the call, so it shows the components that the entity holds at
        // that very moment.
        Lines.push_back(std::string(p_what) + " " + p_value + " " + p_entity.ToText());
    }
    void OnEntered(Entity& p_entity, ComponentNumber, const AnyComponent& p_now) override {
        Write("entered", p_entity, Value(p_now));
    }
    void OnLeft(Entity& p_entity, ComponentNumber, const AnyComponent& p_old) override {
        Write("left", p_entity, Value(p_old));
    }
    void OnUpdated(Entity& p_entity, ComponentNumber p_number, const AnyComponent& p_old,
                   const AnyComponent& p_now) override {
        // The base turns an update into OnLeft with the old component and OnEntered with the new
        // one, which is why "left" and "entered" come before "updated" in the rows.
        IGroupListener::OnUpdated(p_entity, p_number, p_old, p_now);
        Write("updated", p_entity, Value(p_old) + ">" + Value(p_now));
    }
    void OnCreated(Entity& p_entity) override { Write("created", p_entity, "-"); }
    void OnDestroying(Entity& p_entity) override { Write("destroying", p_entity, "-"); }
    void OnAdded(Entity& p_entity, ComponentNumber, const AnyComponent& p_now) override {
        Write("added", p_entity, Value(p_now));
    }
    void OnReplaced(Entity& p_entity, ComponentNumber, const AnyComponent& p_old, const AnyComponent& p_now) override {
        Write("replaced", p_entity, Value(p_old) + ">" + Value(p_now));
    }
    void OnRemoved(Entity& p_entity, ComponentNumber, const AnyComponent& p_old) override {
        Write("removed", p_entity, Value(p_old));
    }
};

}

TEST(Entity, TellsGroupsThenTheContextOfEachChange) {
    ToyBox box;
    Journal journal;
    // One journal listens to both the group and the context, so its lines also show who is told
    // first.
    box.GetGroup(AllOf<Size>().NoneOf<Name>()).Untyped().AddListener(journal);
    box.AddListener(journal);
    Toy* toy = nullptr;
    const AnyComponent ten = MakeComponent<Size>({10});

    // The rows build on each other and must keep their order. After the silent put of 10, for
    // example, the loud put reports 10>10 and not 3>10, because the entity holds 10 already. When
    // Name makes the toy leave or enter the group, the component handed over is the Name, not the
    // Size that the group asks for.
    const struct {
        std::function<void()> Change;
        std::vector<std::string> Heard;
    } CASES[] = {
        {[&] { toy = &box.CreateEntity(); }, {"created - Toys_0()"}},
        {[&] { toy->Add<Size>({3}); }, {"entered 3 Toys_0(Size)", "added 3 Toys_0(Size)"}},
        {[&] { toy->Replace<Size>({3}); },
         {"left 3 Toys_0(Size)", "entered 3 Toys_0(Size)", "updated 3>3 Toys_0(Size)", "replaced 3>3 Toys_0(Size)"}},
        {[&] { toy->PutSilently(NUMBER<In::Toys, Size>, ten); }, {}},
        {[&] { toy->Put(NUMBER<In::Toys, Size>, ten); },
         {"left 10 Toys_0(Size)", "entered 10 Toys_0(Size)", "updated 10>10 Toys_0(Size)",
          "replaced 10>10 Toys_0(Size)"}},
        {[&] { toy->ReplaceIfDifferent<Size>({10}); }, {}},
        {[&] { toy->Set<Painted>(true); }, {"added - Toys_0(Size, Painted)"}},
        {[&] { toy->Set<Painted>(true); }, {}},
        {[&] { toy->Set<Painted>(false); }, {"removed - Toys_0(Size)"}},
        {[&] { toy->Set<Painted>(false); }, {}},
        {[&] { toy->Replace<Name>({"bear"}); }, {"left bear Toys_0(Name, Size)", "added bear Toys_0(Name, Size)"}},
        {[&] { toy->ReplaceIfDifferent<Size>({4}); }, {"replaced 10>4 Toys_0(Name, Size)"}},
        {[&] { toy->TryRemove<Name>(); }, {"entered bear Toys_0(Size)", "removed bear Toys_0(Size)"}},
        {[&] { toy->TryRemove<Name>(); }, {}},
        {[&] { box.Destroy(*toy); }, {"destroying - Toys_0(Size)", "left 4 Toys_0()", "removed 4 Toys_0()"}},
        {[&] { (toy = &box.Make("cat"))->Add<Size>({5}); },
         {"created - Toys_1()", "added cat Toys_1(Name)", "added 5 Toys_1(Name, Size)"}},
        // Without its name, the toy would match the group for a moment. Nobody may hear of that.
        {[&] { box.Destroy(*toy); },
         {"destroying - Toys_1(Name, Size)", "removed cat Toys_1(Size)", "removed 5 Toys_1()"}},
    };
    for (const auto& row : CASES) {
        journal.Lines.clear();
        row.Change();
        // The distance from the start of the array is the index of the row, which names the
        // failing one.
        EXPECT_EQ(journal.Lines, row.Heard) << "row " << &row - CASES;
    }
}

TEST(Entity, RefusesMisuseWithMessageAndHint) {
    ToyBox box;
    Toy& toy = box.Make("bear");
    Toy& dead = box.Make("dodo");
    // No entity is created after this, so the place of dead isn't reused and the rows can still
    // refer to it.
    box.Destroy(dead);
    const struct {
        std::function<void()> Misuse;
        const char* Message;
    } CASES[] = {
        {[&] { toy.Get<Size>(); },
         "Cannot get component 'Size' from Toys_0(Name)!\n"
         "You should check if an entity has the component before getting it."},
        {[&] { toy.Remove<Size>(); },
         "Cannot remove component 'Size' from Toys_0(Name)!\n"
         "You should check if an entity has the component before removing it."},
        {[&] { toy.Add<Name>({"cat"}); },
         "Cannot add component 'Name' to Toys_0(Name)!\n"
         "You should check Has before adding it or use Replace."},
        {[&] { dead.Add<Size>({1}); },
         "Cannot add component 'Size' to Toys_1()!\n"
         "The entity is destroyed: keep its id or an EntityHandle across ticks, not a reference."},
        {[&] { dead.Replace<Size>({1}); },
         "Cannot replace component 'Size' on Toys_1()!\n"
         "The entity is destroyed: keep its id or an EntityHandle across ticks, not a reference."},
        {[&] { box.Destroy(dead); }, "Cannot destroy Toys_1()!\nIt is destroyed already."},
        {[&] { toy.Release(); }, "Toys_0(Name) is released more often than retained\nPair the calls."},
        {[&] { ToyBox().Destroy(toy); }, "Toys_0(Name) doesn't belong to Toys\nDestroy it in its own context."},
        {[&] { box.GetGroup(MatcherOf<In::Toys>(Matcher({}, {}, {1}))); },
         "A group of Toys doesn't say what its entities have\nAdd an AllOf or AnyOf."},
        {[&] { toy.Add<Unlisted>({}); },
         "Toys has no component with the number 9\nName its type in Types.cpp of its folder."},
    };
    // Whole texts are compared, with the hint after the line break, so a change of wording has to
    // be made here too.
    for (const auto& row : CASES) EXPECT_EQ(MessageOf(row.Misuse), row.Message);
    // Refused calls must leave no trace: the toy still has its one component, with the old value.
    EXPECT_EQ(toy.ToText(), "Toys_0(Name)");
    EXPECT_EQ(toy.Get<Name>().Value, "bear");
}

TEST(Entity, DestructionRemovesAscendingThenCallsHandlersAndReusesOnlyWhatNobodyRetains) {
    ToyBox box;
    Toy& toy = box.CreateEntity();
    // The components are added in the order 3 or otherwise as the calls stand, but removal goes by
    // ascending number, which the list 1, 2, 3 below shows.
    toy.Set<Broken>(true);
    toy.Add<Size>({1});
    toy.Set<Painted>(true);
    struct Journal : IContextListener, IDestroyListener {
        std::vector<int> Removed;
        void OnRemoved(Entity& p_entity, ComponentNumber p_number, const AnyComponent&) override {
            // The entity counts as disabled from the first removal on, while it still holds its
            // later components.
            EXPECT_FALSE(p_entity.IsEnabled());
            Removed.push_back(p_number);
        }
        void OnEntityDestroyed(Entity& p_entity) override {
            EXPECT_EQ(p_entity.ComponentCount(), 0u);
            // 99 marks the destroy listener in the same list, so the list proves that it is called
            // after the last removal.
            Removed.push_back(99);
        }
    } journal, gone;
    box.AddListener(journal);
    toy.AddDestroyListener(journal);
    toy.AddDestroyListener(gone);
    toy.RemoveDestroyListener(gone);
    EntityHandle handle(toy);
    // This hold outlasts the destruction and keeps the address from being given to the next
    // entity.
    toy.Retain();
    box.Destroy(toy);
    EXPECT_EQ(journal.Removed, (std::vector<int>{1, 2, 3, 99}));
    EXPECT_TRUE(gone.Removed.empty());
    EXPECT_FALSE(handle);

    EXPECT_NE(&box.CreateEntity(), &toy);
    toy.Release();
    EXPECT_EQ(&box.CreateEntity(), &toy);
    // The toy was number 0 and the entity made during the hold number 1, so the reused place gets
    // 2. The handle must not mistake it for the old toy.
    EXPECT_EQ(toy.CreationIndex(), 2u);
    EXPECT_FALSE(handle);
}

TEST(Entity, AnInstanceOutlivesItsEntityWhileSomebodyHoldsIt) {
    ToyBox box;
    Toy& first = box.Make("a name that is too long for the small buffer");
    Toy& second = box.CreateEntity();
    // Both entities now hold one and the same instance, not two equal ones.
    second.Put(first.Share<Name>());
    EXPECT_EQ(&first.Get<Name>(), &second.Get<Name>());
    // Change must give the first toy an instance of its own: written in place, the "!" would show
    // up in the second toy as well.
    first.Change<Name>([](Name& p_name) { p_name.Value += "!"; });
    box.Destroy(first);
    EXPECT_EQ(second.Get<Name>().Value, "a name that is too long for the small buffer");
}

TEST(Entity, AReplacedInstanceStaysReadableForLaterListenersOfTheSameChange) {
    ToyBox box;
    struct Impatient : IContextListener {
        void OnReplaced(Entity& p_entity, ComponentNumber p_number, const AnyComponent&,
                        const AnyComponent& p_now) override {
            // Reacts to the value 2 alone, so the nested put of 3 doesn't set off another one.
            if (p_now.As<Size>().Value == 2) p_entity.Put(p_number, MakeComponent<Size>({3}));
        }
    } impatient;
    struct Reader : IContextListener {
        std::vector<int> Seen;
        void OnReplaced(Entity&, ComponentNumber, const AnyComponent& p_old, const AnyComponent& p_now) override {
            Seen.push_back(p_old.As<Size>().Value * 10 + p_now.As<Size>().Value);
        }
    } reader;
    box.AddListener(impatient);
    box.AddListener(reader);
    Toy& toy = box.CreateEntity();
    toy.Add<Size>({1});
    toy.Replace<Size>({2});
    // The inner change from 2 to 3 is told completely first and gives 2 * 10 + 3 = 23. Then the
    // reader hears of the outer one, 1 * 10 + 2 = 12, although the entity holds 3 by now; both
    // instances of that change must still be alive.
    EXPECT_EQ(reader.Seen, (std::vector<int>{23, 12}));
}

TEST(Entity, SilentChangesShowAtTheNextTestOnly) {
    ToyBox box;
    const GroupOf<In::Toys> sized = box.GetGroup(AllOf<Size>());
    Toy& toy = box.CreateEntity();
    toy.PutSilently(NUMBER<In::Toys, Size>, MakeComponent<Size>({5}));
    EXPECT_EQ(toy.Get<Size>().Value, 5);
    // The entity has the component already, but its groups haven't been told.
    EXPECT_TRUE(sized.empty());
    toy.Set<Painted>(true);
    EXPECT_TRUE(sized.empty()) << "a group that doesn't mention the component isn't asked";
    // A new group tests the entities that exist with what they hold now, so it finds the silently
    // added Size.
    const GroupOf<In::Toys> both = box.GetGroup(AllOf<Size, Painted>());
    EXPECT_EQ(both.Single(), &toy);
}

#ifndef NDEBUG
/// Release builds have no such check, so this runs only with the sanitizers.
TEST(EntityDeathTest, OnlyTheMainThreadMayChangeEntities) {
    ToyBox box;
    Toy& toy = box.Make("bear");
    // Caller is the function whose check fails, not the one called here: Replace is stopped in
    // Put.
    const struct {
        const char* Caller;
        std::function<void()> Change;
    } CASES[] = {
        {"CreateEntity", [&] { box.CreateEntity(); }},
        {"Destroy", [&] { box.Destroy(toy); }},
        {"Add", [&] { toy.Add<Size>({1}); }},
        {"Put", [&] { toy.Replace<Name>({"ball"}); }},
        {"Remove", [&] { toy.Remove<Name>(); }},
        {"PutSilently", [&] { toy.PutSilently(NUMBER<In::Toys, Size>, MakeComponent<Size>({1})); }},
    };
    // EXPECT_DEATH runs its statement in a child process, so a row leaves the box of the test
    // untouched. The bracket in the pattern keeps "Put" from matching PutSilently.
    for (const auto& [caller, change] : CASES)
        EXPECT_DEATH(std::thread(change).join(), std::string("::") + caller + "\\(.* belongs to the main thread");
}
#endif

}
