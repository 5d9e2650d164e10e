#include <gtest/gtest.h>

#include "ecs/Collector.h"
#include "ecs/Index.h"
#include "ecs/Systems.h"
#include "tests/ecs/Toys.h"

namespace Drovix {

using namespace Toys;

namespace {

/// Writes down what is heard, in order, with what the entity held at that moment.
struct Journal : IGroupListener, IContextListener {
    std::vector<std::string> Lines;

    static std::string Value(const AnyComponent& p_component) {
        return p_component.Is<Size>() ? std::to_string(p_component.As<Size>().Value) : "flag";
    }
    void Write(const char* p_what, const Entity& p_entity, const std::string& p_value) {
        Lines.push_back(std::string(p_what) + " " + p_value + " " + p_entity.ToText());
    }
    void OnEntered(Entity& p_entity, ComponentNumber, const AnyComponent& p_now) override {
        Write("entered", p_entity, Value(p_now));
    }
    void OnLeft(Entity& p_entity, ComponentNumber, const AnyComponent& p_old) override {
        Write("left", p_entity, Value(p_old));
    }
    void OnUpdated(Entity& p_entity, ComponentNumber, const AnyComponent& p_old, const AnyComponent& p_now) override {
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

std::string MessageOf(const std::function<void()>& p_call) {
    try {
        p_call();
    } catch (const EntityError& error) {
        return error.what();
    }
    return "no error";
}

}

TEST(Entity, TellsGroupsThenTheContextOfEachChange) {
    ToyBox box;
    Journal journal;
    box.GetGroup(AllOf<Size>().NoneOf<Broken>()).Untyped().AddListener(journal);
    box.AddListener(journal);

    Toy& toy = box.CreateEntity();
    toy.Add<Size>({3});
    toy.Replace<Size>({3});
    toy.Set<Broken>(true);
    toy.Set<Broken>(true);
    toy.Replace<Size>({4});
    toy.Set<Broken>(false);
    toy.Set<Broken>(false);
    box.Destroy(toy);

    const std::vector<std::string> expected = {
        "created - Toys_0()",
        "entered 3 Toys_0(Size)",
        "added 3 Toys_0(Size)",
        "left 3 Toys_0(Size)",
        "entered 3 Toys_0(Size)",
        "updated 3>3 Toys_0(Size)",
        "replaced 3>3 Toys_0(Size)",
        "left flag Toys_0(Size, Broken)",
        "added flag Toys_0(Size, Broken)",
        "replaced 3>4 Toys_0(Size, Broken)",
        "entered flag Toys_0(Size)",
        "removed flag Toys_0(Size)",
        "destroying - Toys_0(Size)",
        "left 4 Toys_0()",
        "removed 4 Toys_0()",
    };
    EXPECT_EQ(journal.Lines, expected);
}

TEST(Entity, RefusesMisuseWithMessageAndHint) {
    ToyBox box;
    Toy& toy = box.Make("bear");
    EXPECT_EQ(MessageOf([&] { toy.Get<Size>(); }), "Toys_0(Name) has no Size\nTest with Has first.");
    EXPECT_EQ(MessageOf([&] { toy.Add<Name>({"cat"}); }),
              "Toys_0(Name) already has Name\nTest with Has first, or use Replace.");
    EXPECT_EQ(MessageOf([&] { toy.Remove<Size>(); }), "Toys_0(Name) has no Size\nTest with Has first.");
    box.Destroy(toy);
    EXPECT_NE(MessageOf([&] { toy.Replace<Size>({1}); }), "no error");
    EXPECT_NE(MessageOf([&] { box.Destroy(toy); }), "no error");
}

TEST(Entity, DestructionRemovesAscendingThenCallsHandlersAndReusesOnlyWhatNobodyRetains) {
    ToyBox box;
    Toy& toy = box.CreateEntity();
    toy.Set<Broken>(true);
    toy.Add<Size>({1});
    toy.Set<Painted>(true);
    struct Journal : IContextListener, IDestroyListener {
        std::vector<int> Removed;
        void OnRemoved(Entity& p_entity, ComponentNumber p_number, const AnyComponent&) override {
            EXPECT_FALSE(p_entity.IsEnabled());
            Removed.push_back(p_number);
        }
        void OnEntityDestroyed(Entity& p_entity) override {
            EXPECT_EQ(p_entity.ComponentCount(), 0u);
            Removed.push_back(99);
        }
    } journal, gone;
    box.AddListener(journal);
    toy.AddDestroyListener(journal);
    toy.AddDestroyListener(gone);
    toy.RemoveDestroyListener(gone);
    EntityHandle handle(toy);
    toy.Retain();
    box.Destroy(toy);
    EXPECT_EQ(journal.Removed, (std::vector<int>{1, 2, 3, 99}));
    EXPECT_TRUE(gone.Removed.empty());
    EXPECT_FALSE(handle);

    EXPECT_NE(&box.CreateEntity(), &toy);
    toy.Release();
    EXPECT_EQ(&box.CreateEntity(), &toy);
    EXPECT_EQ(toy.CreationIndex(), 2u);
    EXPECT_FALSE(handle);
}

TEST(Entity, AnInstanceOutlivesItsEntityWhileSomebodyHoldsIt) {
    ToyBox box;
    Toy& first = box.Make("a name that is too long for the small buffer");
    Toy& second = box.CreateEntity();
    second.Put(first.Share<Name>());
    EXPECT_EQ(&first.Get<Name>(), &second.Get<Name>());
    first.Change<Name>([](Name& p_name) { p_name.Value += "!"; });
    box.Destroy(first);
    EXPECT_EQ(second.Get<Name>().Value, "a name that is too long for the small buffer");
}

TEST(Entity, AReplacedInstanceStaysReadableForLaterListenersOfTheSameChange) {
    ToyBox box;
    struct Impatient : IContextListener {
        void OnReplaced(Entity& p_entity, ComponentNumber p_number, const AnyComponent&,
                        const AnyComponent& p_now) override {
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
    EXPECT_EQ(reader.Seen, (std::vector<int>{23, 12}));
}

TEST(Entity, SilentChangesShowAtTheNextTestOnly) {
    ToyBox box;
    const GroupOf<In::Toys> sized = box.GetGroup(AllOf<Size>());
    Toy& toy = box.CreateEntity();
    toy.PutSilently(NUMBER<In::Toys, Size>, MakeComponent<Size>({5}));
    EXPECT_EQ(toy.Get<Size>().Value, 5);
    EXPECT_TRUE(sized.empty());
    toy.Set<Painted>(true);
    EXPECT_TRUE(sized.empty()) << "a group that doesn't mention the component isn't asked";
    const GroupOf<In::Toys> both = box.GetGroup(AllOf<Size, Painted>());
    EXPECT_EQ(both.Single(), &toy);
}

TEST(Group, KeepsTheOrderInWhichEntitiesCameAndSurvivesChangesWhileWalked) {
    ToyBox box;
    std::vector<Toy*> toys;
    for (int i = 0; i < 40; ++i) toys.push_back(&box.Make(std::to_string(i)));
    const GroupOf<In::Toys> named = box.GetGroup(AllOf<Name>());
    std::string walked;
    for (Toy& toy : named) {
        const std::string name = toy.Get<Name>().Value;
        walked += name + " ";
        if (name == "3") {
            for (int i = 4; i < 38; ++i) box.Destroy(*toys[i]);
            toy.Remove<Name>();
            box.Make("new");
        }
    }
    EXPECT_EQ(walked, "0 1 2 3 38 39 ");
    walked.clear();
    for (Toy& toy : named) walked += toy.Get<Name>().Value + " ";
    EXPECT_EQ(walked, "0 1 2 38 39 new ");
    EXPECT_EQ(named.size(), 6u);
    EXPECT_NE(MessageOf([&] { named.Single(); }).find("Toys has 6 entities with Name"), std::string::npos);
    box.Reset();
    EXPECT_EQ(named.Single(), nullptr);
}

// The reference is a plain list: whatever the table inside does, order and content must be the same.
TEST(EntitySet, EqualsAPlainListAfterManyChanges) {
    ToyBox box;
    std::vector<Entity*> entities;
    for (int i = 0; i < 300; ++i) entities.push_back(&box.CreateEntity());
    EntitySet set;
    std::vector<Entity*> list;
    uint32_t random = 1;
    for (int step = 0; step < 20000; ++step) {
        random = random * 1664525 + 1013904223;
        Entity* entity = entities[(random >> 8) % entities.size()];
        const auto found = std::find(list.begin(), list.end(), entity);
        if (random >> 31 ^ (step / 4000 % 2)) {
            EXPECT_EQ(set.Add(*entity), found == list.end());
            if (found == list.end()) list.push_back(entity);
        } else {
            EXPECT_EQ(set.Remove(*entity), found != list.end());
            if (found != list.end()) list.erase(found);
        }
        ASSERT_EQ(set.size(), list.size());
    }
    std::vector<Entity*> walked;
    for (Entity& entity : set) walked.push_back(&entity);
    EXPECT_EQ(walked, list);
}

TEST(ReactiveSystem, RunsOnWhoStillPassesTheFilterInTheOrderCollected) {
    struct Painter : ReactiveSystem<Toy> {
        Painter(ToyBox& p_box, ETrigger p_trigger) { Watch(p_box.GetGroup(AllOf<Painted>()).Untyped(), p_trigger); }
        std::string Log;
        using ReactiveSystem::Execute;
        void Execute(std::span<Toy* const> p_toys) override {
            for (Toy* toy : p_toys) Log += std::to_string(toy->CreationIndex());
            Log += ";";
            if (Fails) throw std::runtime_error("out of paint");
        }
        bool Fails = false;
    };
    ToyBox box;
    Painter added(box, ETrigger::Added), removed(box, ETrigger::Removed), both(box, ETrigger::AddedOrRemoved);
    Toy *a = &box.Make("a"), *b = &box.Make("b"), *c = &box.Make("c");
    const auto run = [&] {
        added.Log = removed.Log = both.Log = "";
        for (Painter* painter : {&added, &removed, &both}) painter->Execute();
        return added.Log + "|" + removed.Log + "|" + both.Log;
    };
    EXPECT_EQ(run(), "||");
    b->Set<Painted>(true);
    a->Set<Painted>(true);
    c->Set<Painted>(true);
    b->Set<Painted>(false);
    b->Set<Painted>(true);
    c->Set<Painted>(false);
    EXPECT_EQ(run(), "10;|2;|102;") << "b once, c out again";
    EXPECT_EQ(run(), "||");
    box.Destroy(*a);
    EXPECT_NE(&box.Make("d"), a) << "collected: not reused yet";
    added.Fails = removed.Fails = true;
    EXPECT_THROW(run(), std::runtime_error);
    removed.Fails = false;
    both.Execute();
    EXPECT_EQ(&box.Make("e"), a) << "released also after the error";
}

TEST(Index, FollowsTheInstanceHandedOver) {
    ToyBox box;
    EntityIndex<uint32_t> byOwner(
        "Owner", box.GetGroup(AllOf<Owner>()).Untyped(),
        [](const Entity&, ComponentNumber, const AnyComponent& p_component) { return p_component.As<Owner>().Id; });
    const auto names = [&](uint32_t p_owner) {
        std::string text;
        for (Entity& toy : *byOwner.Find(p_owner)) text += static_cast<Toy&>(toy).Get<Name>().Value;
        return text;
    };
    Toy *a = &box.Make("a"), *b = &box.Make("b");
    a->Add<Owner>({7});
    b->Add<Owner>({7});
    EXPECT_EQ(names(7), "ab");
    const EntitySet::Pin held = byOwner.Find(7);
    a->Replace<Owner>({8});
    b->Replace<Owner>({8});
    EXPECT_TRUE((*held).empty());
    b->Replace<Owner>({7});
    EXPECT_EQ((*held).size(), 1u) << "a held set stays the live one";
    EXPECT_EQ(names(8), "a");
    EXPECT_EQ(&*byOwner.Find(1), &*byOwner.Find(2));
}

TEST(PrimaryIndex, RefusesASecondEntityOrLetsTheLaterOneWin) {
    ToyBox box;
    PrimaryEntityIndex<std::string> byName("Name", box.GetGroup(AllOf<Name>()).Untyped(),
                                           [](const Entity&, ComponentNumber, const AnyComponent& p_component) {
                                               return std::string_view(p_component.As<Name>().Value);
                                           });
    Toy& first = box.Make("bear");
    EXPECT_EQ(byName.Find("bear"), &first);
    EXPECT_EQ(MessageOf([&] { box.Make("bear"); }),
              "Entity for key 'bear' already exists!\nOnly one entity for a primary key is allowed.");
    EXPECT_EQ(byName.Find("bear"), &first);
    box.Make("");
    EXPECT_EQ(MessageOf([&] { box.Make(""); }), "no error") << "an empty text is no key";

    std::string log;
    SetIndexConflictLog([&](const std::string& p_text) { log += p_text; });
    Toy* later = nullptr;
    {
        const IndexConflictScope scope(EIndexConflicts::Log);
        later = &box.Make("bear");
    }
    SetIndexConflictLog({});
    EXPECT_EQ(log, "Entity for key 'bear' already exists!. Only one entity for a primary key is allowed.");
    EXPECT_EQ(byName.Find("bear"), later);
    EXPECT_EQ(MessageOf([&] { box.Destroy(first); }), "no error") << "a displaced entity leaves quietly";
    EXPECT_EQ(byName.Find("bear"), later);
}

TEST(Unique, LivesOnOneEntityOfTheContext) {
    ToyBox box;
    EXPECT_EQ(box.UniqueEntity<Size>(), nullptr);
    EXPECT_NE(MessageOf([&] { box.Unique<Size>(); }), "no error");
    Toy& carrier = box.SetUnique<Size>({1});
    EXPECT_EQ(
        MessageOf([&] { box.SetUnique<Size>({2}); }),
        "Could not set Size!\nToys already has an entity with Toys.Size!\nYou should check if the context already "
        "has a sizeEntity before setting it or use context.ReplaceSize().");
    box.ReplaceUnique<Size>({3});
    EXPECT_EQ(box.UniqueEntity<Size>(), &carrier);
    EXPECT_EQ(box.Unique<Size>().Value, 3);
    box.DestroyUnique<Size>();
    EXPECT_FALSE(box.HasUnique<Size>());
    box.Set<Broken>(true);
    box.Set<Broken>(true);
    EXPECT_EQ(box.Count(), 1u);
    box.Set<Broken>(false);
    EXPECT_EQ(box.Count(), 0u);
}

}
