/*
 * Checks the containers and watchers built on groups. Groups and EntitySet must keep the order of
 * arrival through removals, and a group may be changed while it is walked. ChangeFlag and
 * Collector gather what happened to a group until somebody takes or clears it.
 */
#include "ecs/Group.h"

#include <gtest/gtest.h>

#include "ecs/ChangeFlag.h"
#include "ecs/Collector.h"
#include "tests/ecs/Toys.h"

namespace Drovix {

using namespace Toys;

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
            // From inside the walk, 34 toys are destroyed, one loses its name and one is added: 40
            // - 34 - 1 + 1 = 6. The walk skips those that are gone and leaves the newcomer to the
            // next walk.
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

TEST(ChangeFlag, TellsOnceOfWhatCameWentOrChanged) {
    ToyBox box;
    Toy& toy = box.Make("ball");
    ChangeFlag flag;
    flag.Watch(box.GetGroup(AllOf<Name>()));
    EXPECT_TRUE(flag.Take()) << "nobody has looked at them yet";
    const std::function<void()> changes[] = {[&] { toy.Replace<Name>({"cube"}); }, [&] { box.Make("new"); },
                                             [&] { toy.Remove<Name>(); }};
    for (const auto& change : changes) {
        // An entity without a name doesn't concern the watched group and must not raise the flag.
        box.Destroy(box.CreateEntity());
        EXPECT_FALSE(flag.Take());
        change();
        EXPECT_TRUE(flag.Take());
    }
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
        // The low bits of such a generator repeat after a few steps, so the entity is picked from
        // higher ones.
        Entity* entity = entities[(random >> 8) % entities.size()];
        const auto found = std::find(list.begin(), list.end(), entity);
        // The shift binds tighter than the ^: the top bit chooses between adding and removing, and
        // its meaning swaps every 4000 steps.
        if (random >> 31 ^ (step / 4000 % 2)) {
            EXPECT_EQ(set.Add(*entity), found == list.end());
            if (found == list.end()) list.push_back(entity);
        } else {
            EXPECT_EQ(set.Remove(*entity), found != list.end());
            // Erasing closes the gap without reordering the rest, and the set has to do the same.
            if (found != list.end()) list.erase(found);
        }
        ASSERT_EQ(set.size(), list.size());
    }
    std::vector<Entity*> walked;
    for (Entity& entity : set) walked.push_back(&entity);
    EXPECT_EQ(walked, list);
}

TEST(Collector, HoldsEachEntityOnceInTheOrderFirstCollected) {
    ToyBox box;
    Group& painted = box.GetGroup(AllOf<Painted>()).Untyped();
    Collector added(painted, ETrigger::Added), removed(painted, ETrigger::Removed),
        both(painted, ETrigger::AddedOrRemoved);
    const auto collected = [&] {
        std::string text;
        for (Collector* collector : {&added, &removed, &both}) {
            for (Entity& toy : collector->Entities()) text += std::to_string(toy.CreationIndex());
            text += "|";
            // Clearing makes the next call show just what came since, and lets go of the collected
            // entities.
            collector->Clear();
        }
        return text;
    };
    Toy *a = &box.CreateEntity(), *b = &box.CreateEntity(), *c = &box.CreateEntity();
    b->Set<Painted>(true);
    a->Set<Painted>(true);
    c->Set<Painted>(true);
    b->Set<Painted>(false);
    b->Set<Painted>(true);
    // They were painted in the order 1, 0, 2. Entity 1 was painted twice but keeps its first place
    // and appears once.
    EXPECT_EQ(collected(), "102|1|102|");
    a->Replace<Painted>({});
    EXPECT_EQ(collected(), "0|0|0|") << "a replace counts as both";

    box.Destroy(*a);
    EXPECT_NE(&box.CreateEntity(), a) << "collected: not reused yet";
    EXPECT_EQ(collected(), "|0|0|");
    // The collectors were cleared in the line before, so nobody holds the destroyed entity any
    // more and its place is used again.
    EXPECT_EQ(&box.CreateEntity(), a);

    removed.SetActive(false);
    c->Set<Painted>(false);
    // While inactive, the second collector misses the removal that the third one still records.
    EXPECT_EQ(collected(), "||2|");
}

}
