/*
 * Exercises two kinds of index that find entities by a key read from one of their components: one
 * gives the set of entities for a key, the other a single entity. The tests declare the toy
 * context first and build the indexes on a group of it, so the indexes are destroyed before the
 * context. After that they change entities through the context and its entities, and the index has
 * to keep up by itself. The checks cover sets that are held or walked during changes, keys claimed
 * twice, and what is left when a key has no entity any more.
 */
#include "ecs/Index.h"

#include <gtest/gtest.h>

#include "engine/Log.h"
#include "engine/Provided.h"
#include "tests/ecs/Toys.h"

namespace Drovix {

using namespace Toys;

namespace {

// The key comes from the component instance passed in; the entity is left unnamed and is not asked
// for its current value.
uint32_t OwnerOf(const Entity&, ComponentNumber, const AnyComponent& p_component) { return p_component.As<Owner>().Id; }
// Returns a view into the component's own text, so it lasts no longer than that instance. The
// indexes that use it have std::string keys, which own their characters.
std::string_view NameOf(const Entity&, ComponentNumber, const AnyComponent& p_component) {
    return p_component.As<Name>().Value;
}

/// A key that counts its living copies.
struct Ticket {
    static inline int s_count = 0;
    explicit Ticket(uint32_t p_id) : Id(p_id) { ++s_count; }
    // Goes through the counting constructor, so a copy is matched by the decrement in the
    // destructor. Declaring it also suppresses the implicit move constructor, so moves count as
    // copies too.
    Ticket(const Ticket& p_other) : Ticket(p_other.Id) {}
    ~Ticket() { --s_count; }
    bool operator==(const Ticket&) const = default;
    uint32_t Id;
};
FIELDS(Ticket, Id)

}

TEST(Index, FollowsTheInstanceHandedOver) {
    ToyBox box;
    EntityIndex<uint32_t> byOwner("Owner", box.GetGroup(AllOf<Owner>()).Untyped(), &OwnerOf);
    // Joins the names in the order of the set. The result of Find is dereferenced without a check,
    // so it must be usable for a key without entities too.
    const auto names = [&](uint32_t p_owner) {
        std::string text;
        for (Entity& toy : *byOwner.Find(p_owner)) text += static_cast<Toy&>(toy).Get<Name>().Value;
        return text;
    };
    Toy *a = &box.Make("a"), *b = &box.Make("b");
    a->Add<Owner>({7});
    b->Add<Owner>({7});
    EXPECT_EQ(names(7), "ab");
    // Pinned while a and b still have key 7, to see what becomes of a set that its holder keeps
    // after both have left.
    const EntitySet::Pin held = byOwner.Find(7);
    a->Replace<Owner>({8});
    b->Replace<Owner>({8});
    EXPECT_TRUE((*held).empty());
    b->Replace<Owner>({7});
    EXPECT_EQ((*held).size(), 1u) << "a held set stays the live one";
    EXPECT_EQ(names(8), "a");
    // Compares addresses: two keys that nobody has share one empty set.
    EXPECT_EQ(&*byOwner.Find(1), &*byOwner.Find(2));
}

TEST(PrimaryIndex, RefusesASecondEntityOrLetsTheLaterOneWin) {
    ToyBox box;
    PrimaryEntityIndex<std::string> byName("Name", box.GetGroup(AllOf<Name>()).Untyped(), &NameOf);
    Toy& first = box.Make("bear");
    EXPECT_EQ(byName.Find("bear"), &first);
    EXPECT_EQ(MessageOf([&] { box.Make("bear"); }),
              "Entity for key 'bear' already exists!\nOnly one entity for a primary key is allowed.");
    // The refusal must leave the first bear in place. The refused toy still exists in the box,
    // since Make creates the entity before it adds the name.
    EXPECT_EQ(byName.Find("bear"), &first);
    box.Make("");
    EXPECT_EQ(MessageOf([&] { box.Make(""); }), "no error") << "an empty text is no key";

    std::string log;
    const Replaced listener(SetIndexConflictLog, std::function<void(const std::string&)>(),
                            [&](const std::string& p_text) { log += p_text; });
    Toy* later = nullptr;
    {
        // Within this block a duplicate key is logged instead of thrown, and the later entity
        // takes over the key.
        const IndexConflictScope scope(EIndexConflicts::Log);
        later = &box.Make("bear");
    }
    EXPECT_EQ(log, "Entity for key bear already exists!. Only one entity for a primary key is allowed.");
    EXPECT_EQ(byName.Find("bear"), later);
    // The key now belongs to another entity, so destroying the first one must neither raise nor
    // remove the entry of the later one.
    EXPECT_EQ(MessageOf([&] { box.Destroy(first); }), "no error") << "a displaced entity leaves quietly";
    EXPECT_EQ(byName.Find("bear"), later);
}

TEST(Index, LetsWhoeverWalksItChangeItsEntities) {
    ToyBox box;
    EntityIndex<uint32_t> byOwner("Owner", box.GetGroup(AllOf<Owner>()).Untyped(), &OwnerOf);
    for (const char* name : {"a", "b", "c", "d"}) box.Make(name).Add<Owner>({7});
    std::string walked;
    Engine::LogCapture log;
    // The walk goes a, b, c. During a's turn e joins, b leaves in its own turn, and the reset in
    // c's turn empties the set, so neither d nor e is reached and the text ends as "abc".
    for (Entity& entity : *byOwner.Find(7)) {
        auto& toy = static_cast<Toy&>(entity);
        walked += toy.Get<Name>().Value;
        if (walked == "a") {
            // Written again with the same value, b keeps its turn.
            for (Entity& other : *byOwner.Find(7)) static_cast<Toy&>(other).Replace<Owner>({7});
            // Writing the same value again is not a join. Checked before e is added, because that
            // does log in builds without NDEBUG.
            EXPECT_TRUE(log.Lines().empty());
            box.Make("e").Add<Owner>({7});
        }
        // Takes the current entity out of the set being walked; c must still come next.
        if (walked == "ab") toy.Replace<Owner>({8});
        if (walked == "abc") box.Reset();
    }
    EXPECT_EQ(walked, "abc");
    EXPECT_TRUE((*byOwner.Find(7)).empty());
#ifndef NDEBUG
    EXPECT_TRUE(log.Contains("joins the entities of a key of Owner while they are walked"));
#endif
}

// Ids are never used again, so anything that stays behind for each id would add up over a match.
TEST(Index, ForgetsKeysThatNobodyHas) {
    ToyBox box;
    EntityIndex<Ticket> byOwner("Owner", box.GetGroup(AllOf<Owner>()).Untyped(),
                                [](const Entity&, ComponentNumber, const AnyComponent& p_component) {
                                    return Ticket(p_component.As<Owner>().Id);
                                });
    // Each id gets one entity, which is destroyed while the set of its key is walked, so after the
    // loop no key has an entity left.
    for (uint32_t id = 0; id < 1000; ++id) {
        box.CreateEntity().Add<Owner>({id});
        for (Entity& toy : *byOwner.Find(Ticket(id))) box.Destroy(toy);
    }
    // Some tickets may linger, but not in proportion to the ids: one left behind for each would
    // make 1000.
    EXPECT_LT(Ticket::s_count, 50);
}

TEST(PrimaryIndex, TellsEverybodyOfARefusedEntityBeforeItRaises) {
    ToyBox box;
    PrimaryEntityIndex<std::string> byName("Name", box.GetGroup(AllOf<Name>()).Untyped(), &NameOf);
    EntityIndex<std::string> all("All", box.GetGroup(AllOf<Name>()).Untyped(), &NameOf);
    struct : IContextListener {
        int Added = 0;
        void OnAdded(Entity&, ComponentNumber, const AnyComponent&) override { ++Added; }
    } listener;
    // The primary index was made before the other index and this listener, so its refusal comes
    // while others still have to be told.
    box.AddListener(listener);
    box.Make("bear");
    Toy& second = box.CreateEntity();
    const std::string refusal = "Entity for key 'bear' already exists!\nOnly one entity for a primary key is allowed.";
    // The error doesn't undo the add: the component stays, the other index lists both bears, and
    // the listener has counted two.
    EXPECT_EQ(MessageOf([&] { second.Add<Name>({"bear"}); }), refusal);
    EXPECT_EQ(second.Get<Name>().Value, "bear");
    EXPECT_EQ((*all.Find("bear")).size(), 2u);
    EXPECT_EQ(listener.Added, 2);

    // The key "bear" still belongs to the first toy, so taking the second one out of it raises.
    // The new key is entered nevertheless, as the next check shows.
    EXPECT_EQ(MessageOf([&] { second.Replace<Name>({"cat"}); }),
              "Entity for key 'bear' is not the one indexed!\nAnother entity probably took its place.");
    EXPECT_EQ(byName.Find("cat"), &second) << "indexed all the same";
    EXPECT_EQ(MessageOf([&] { second.Replace<Name>({"bear"}); }), refusal);
    // The second toy again has a name under which it is not indexed, so its removal raises during
    // the reset, yet the box must end up empty.
    EXPECT_NE(MessageOf([&] { box.Reset(); }), "no error");
    EXPECT_EQ(box.Count(), 0u) << "one that fails doesn't save the others";
}

}
