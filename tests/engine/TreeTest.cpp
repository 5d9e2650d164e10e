/*
 * Checks the tree of objects: places, sibling order, activity, searches, destruction, clones and
 * scenes. Trees builds a small tree for each test, and the tests hang components on it. A Lamp
 * writes its owner's name and what happened into the fixture's Events, so the order of the lines
 * shows the order in which the tree is walked. Switch carries handles in its settings, which shows
 * where they lead after cloning.
 */
#include <array>
#include <stdexcept>

#include "engine/ComponentTypes.h"
#include "engine/Provided.h"
#include "engine/Routine.h"
#include "engine/Scene.h"
#include "tests/engine/TestScene.h"

namespace Drovix::Engine {
namespace {

/// Notes when it is enabled and disabled.
class Lamp : public ComponentWith<NoSettings> {
public:
    // Static, because clones and the type table make Lamps without arguments, so there is no
    // constructor to hand the list to. While it is null, Lamps note nothing.
    static inline Texts* Events = nullptr;

protected:
    void OnAwake() override { Note("awake"); }
    void OnEnable() override { Note("on"); }
    void OnDisable() override { Note("off"); }
    void OnDestroy() override { Note("gone"); }

private:
    void Note(const std::string& p_text) {
        if (Events) Events->push_back(Owner().Name() + " " + p_text);
    }
};

struct SwitchSettings {
    std::string Label;
    Ref<Lamp> Controlled;
    std::vector<Ref<Object>> Places;
};
FIELDS(SwitchSettings, Label, Controlled, Places)
class Switch : public ComponentWith<SwitchSettings> {};

/// root > (first > leaf, second)
class Trees : public TestScene {
protected:
    // Clones leave out components whose type is not in the table, and a search by type name goes
    // through it too.
    Trees() { ComponentTypes::Add<Lamp, Switch>(); }

    Object& Make(const std::string& p_name, Object* p_parent = nullptr) {
        Object& object = Object::Create(p_name);
        object.SetParent(p_parent, EParentingMode::KeepLocalValues);
        return object;
    }

    const Replaced m_events{Lamp::Events, &Events};
    // Members are initialised in the order of their declaration, so a parent must stand before its
    // children.
    Object& Root = Make("root");
    Object& First = Make("first", &Root);
    Object& Leaf = Make("leaf", &First);
    Object& Second = Make("second", &Root);
};

testing::AssertionResult AreNear(Vector3 p_left, Vector3 p_right) {
    if (Distance(p_left, p_right) < 1e-4f) return testing::AssertionSuccess();
    return testing::AssertionFailure() << p_left.X << ", " << p_left.Y << ", " << p_left.Z;
}

TEST_F(Trees, MoveWithWhatIsAboveThem) {
    Root.SetLocalPosition({10, 0, 0});
    Root.SetLocalRotation(Quaternion::FromEuler({0, 90, 0}));
    Leaf.SetLocalPosition({1, 1, 0});
    // The quarter turn takes (1, 1, 0) to (0, 1, -1), and Root adds 10 to x.
    EXPECT_TRUE(AreNear(Leaf.WorldPosition(), {10, 1, -1}));
    EXPECT_TRUE(AreNear(Leaf.WorldRotation() * FORWARD, RIGHT));
    First.SetLocalScale({2, 3, 1});
    // The scale of First makes (2, 3, 0) of the leaf's place before the turn. The turn gives (0,
    // 3, -2), and Root adds 10 to x.
    EXPECT_TRUE(AreNear(Leaf.WorldPosition(), {10, 3, -2}));
    EXPECT_TRUE(AreNear(Leaf.WorldScale(), {2, 3, 1}));
    Root.SetLocalPosition({});
    EXPECT_TRUE(AreNear(Leaf.WorldPosition(), {0, 3, -2}));
    Leaf.SetWorldPosition({5, 6, 7});
    Leaf.SetWorldRotation(Quaternion::IDENTITY);
    EXPECT_TRUE(AreNear(Leaf.WorldPosition(), {5, 6, 7}));
    EXPECT_TRUE(AreNear(Leaf.WorldRotation() * FORWARD, FORWARD));
}

TEST_F(Trees, KeepWhatTheyAreAskedToWhenTheirParentChanges) {
    Root.SetLocalPosition({0, 5, 0});
    Root.SetLocalRotation(Quaternion::FromEuler({0, 180, 0}));
    Root.SetLocalScale({2, 2, 2});
    Object& guest = Make("guest");
    const auto place = [&](Object* p_parent, EParentingMode p_mode) {
        // Back to no parent and default values, so that nothing of the last placing is left.
        guest.SetParent(nullptr, EParentingMode::Reset);
        guest.SetLocalPosition({1, 2, 3});
        guest.SetParent(p_parent, p_mode);
    };
    place(&Second, EParentingMode::KeepWorldValues);
    EXPECT_TRUE(AreNear(guest.WorldPosition(), {1, 2, 3}));
    EXPECT_TRUE(AreNear(guest.WorldRotation() * FORWARD, FORWARD));
    EXPECT_TRUE(AreNear(guest.LocalScale(), {0.5f, 0.5f, 0.5f}));
    place(&Second, EParentingMode::KeepLocalValues);
    EXPECT_EQ(guest.LocalPosition(), (Vector3{1, 2, 3}));
    // (1, 2, 3) doubled is (2, 4, 6), the half turn gives (-2, 4, -6), and Root adds 5 to y.
    EXPECT_TRUE(AreNear(guest.WorldPosition(), {-2, 9, -6}));
    place(&Second, EParentingMode::Reset);
    EXPECT_EQ(guest.LocalPosition(), Vector3());
    EXPECT_EQ(guest.LocalScale(), ONE);
    // Below an object that is scaled to nothing there is no such place, but the result must be a number.
    Second.SetLocalScale({});
    place(&Second, EParentingMode::KeepWorldValues);
    // What is below Second falls onto its place, which is Root's (0, 5, 0).
    EXPECT_TRUE(AreNear(guest.WorldPosition(), {0, 5, 0}));

    // A parent from its own branch would close a ring, so the call leaves the tree as it is and
    // logs the reason.
    Root.SetParent(&Leaf);
    EXPECT_EQ(Root.Parent(), nullptr);
    EXPECT_TRUE(Log.Contains("\"leaf\" is this object or below it"));
}

TEST_F(Trees, KeepTheirSiblingsInOrder) {
    Object& third = Make("third", &Root);
    third.SetSiblingIndex(0);
    EXPECT_EQ(Root.Children()[0], &third);
    EXPECT_EQ(Second.SiblingIndex(), 2u);
    First.SetParent(nullptr);
    EXPECT_EQ(Root.Children().size(), 2u);
    EXPECT_EQ(Scene::Default().Roots().back(), &First);
}

TEST_F(Trees, AreActiveOnlyWithAllAboveThem) {
    Leaf.Add<Lamp>();
    Second.Add<Lamp>();
    Happened();
    Root.SetActive(false);
    EXPECT_EQ(Happened(), (Texts{"leaf off", "second off"}));
    EXPECT_TRUE(Leaf.IsActive());
    EXPECT_FALSE(Leaf.IsActiveInScene());
    // Gives no event, since leaf is off already; it shows when Root comes back and leaf stays off.
    First.SetActive(false);
    Root.SetActive(true);
    EXPECT_EQ(Happened(), Texts{"second on"});
    Leaf.SetParent(&Root);
    EXPECT_EQ(Happened(), Texts{"leaf on"});
    Leaf.SetParent(&First);
    EXPECT_EQ(Happened(), Texts{"leaf off"});
}

TEST_F(Trees, FindTheComponentsOfOthers) {
    Lamp& leaf = Leaf.Add<Lamp>();
    Lamp& second = Second.Add<Lamp>();
    EXPECT_EQ(Root.Find<Lamp>(), nullptr);
    EXPECT_EQ(Root.FindBelow<Lamp>(), &leaf);
    // A branch is searched to its end before the next sibling, so leaf comes before second.
    EXPECT_EQ(Root.FindAllBelow<Lamp>(), (PooledVector<Lamp*>{&leaf, &second}));
    First.SetActive(false);
    EXPECT_EQ(Root.FindAllBelow<Lamp>(), (PooledVector<Lamp*>{&second}));
    EXPECT_EQ(Root.FindAllBelow<Lamp>(ESearch::All), (PooledVector<Lamp*>{&leaf, &second}));
    Switch& root = Root.Add<Switch>();
    EXPECT_EQ(Leaf.FindAbove<Switch>(), &root);
    EXPECT_EQ(Leaf.FindAbove<Lamp>(), &leaf);
    EXPECT_EQ(Scene::Default().FindObject("leaf"), &Leaf);
}

TEST_F(Trees, EndWithTheirRoot) {
    Leaf.Add<Lamp>();
    const Ref<Object> leaf = Leaf;
    Happened();
    Root.Add<Lamp>();
    Root.Destroy();
    EXPECT_FALSE(leaf);
    // The object above runs its last hooks before the one below it, though its Lamp is the younger
    // one.
    EXPECT_EQ(Happened(), (Texts{"root awake", "root on", "root off", "root gone", "leaf off", "leaf gone"}));
    EXPECT_TRUE(Scene::Default().Roots().empty());
}

TEST_F(Trees, RunTheirLastHooksAtOnceOnlyWhenAsked) {
    Leaf.Add<Lamp>();
    Second.Add<Lamp>();
    // Inside a routine's step Destroy keeps its hooks for later; outside, as in the test above,
    // they run at once.
    const auto destroy = [&]() -> Routine {
        Happened();
        const Ref<Object> leaf = Leaf;
        Second.Destroy();
        EXPECT_EQ(Happened(), Texts{});
        First.DestroyNow();
        EXPECT_EQ(Happened(), (Texts{"leaf off", "leaf gone"}));
        EXPECT_TRUE(leaf.IsTo(Leaf)) << "still in memory";
        EXPECT_TRUE(Root.Children().empty());
        // An object that is added below a destroyed one is destroyed with it.
        Make("late", &Second).Add<Lamp>();
        EXPECT_EQ(Happened(), Texts{"late awake"});
        co_return;
    };
    LetRun(destroy());
    RunFrame(0.1);
    // The late object was awake but not enabled, so it has no "off".
    EXPECT_EQ(Happened(), (Texts{"second off", "second gone", "late gone"}));
}

TEST_F(Trees, CanBeClonedWithTheirComponentsAndTheirHandles) {
    Lamp& lamp = Leaf.Add<Lamp>();
    Lamp& outside = Make("outside").Add<Lamp>();
    // The handles to lamp, Leaf and First point into the cloned branch and must lead to the
    // copies; the one to outside must stay as it is.
    First.Add<Switch>().Set({"a", lamp, {Leaf, First, outside.Owner()}});
    First.SetTag("tagged");
    First.SetLayer(7);
    Leaf.SetLocalPosition({1, 2, 3});
    Happened();

    Object& copy = First.Clone(&Second, "copy");
    EXPECT_EQ(Happened(), (Texts{"leaf awake", "leaf on"}));
    EXPECT_EQ(copy.Parent(), &Second);
    EXPECT_EQ(copy.Name(), "copy");
    EXPECT_EQ(copy.Tag(), "tagged");
    EXPECT_EQ(copy.Layer(), 7);
    Object& copiedLeaf = *copy.Children()[0];
    EXPECT_EQ(copiedLeaf.LocalPosition(), (Vector3{1, 2, 3}));
    const SwitchSettings& settings = copy.Find<Switch>()->Get();
    EXPECT_EQ(settings.Label, "a");
    EXPECT_EQ(settings.Controlled.Get(), copiedLeaf.Find<Lamp>());
    EXPECT_EQ(settings.Places, (std::vector<Ref<Object>>{copiedLeaf, copy, outside.Owner()}));
    EXPECT_EQ(First.Find<Switch>()->Get().Controlled.Get(), &lamp);

    // Not in the type table, so a clone cannot make it.
    struct Unknown : Component {};
    Second.Add<Unknown>();
    EXPECT_EQ(Second.Clone().Find<Unknown>(), nullptr);
    EXPECT_TRUE(Log.Contains("left out a component"));
}

TEST_F(Trees, SleepAsTemplates) {
    Object& crate = Object::Create("crate", Scene::Templates());
    const ComponentType* type = ComponentTypes::Find("Lamp");
    ASSERT_TRUE(type);
    type->Add(crate);
    const SwitchSettings settings{"from content", {}, {}};
    const ComponentType& other = *ComponentTypes::Find("Switch");
    EXPECT_EQ(other.Settings, typeid(SwitchSettings));
    // The settings go in by address, so their type is compared first.
    other.Set(other.Add(crate), &settings);
    RunFrame(0.1);
    EXPECT_EQ(Happened(), Texts{});

    Object& copy = crate.Clone(&Leaf);
    EXPECT_EQ(copy.Find<Switch>()->Get().Label, "from content");
    EXPECT_EQ(Happened(), (Texts{"crate awake", "crate on"}));
    EXPECT_THROW(copy.MoveTo(Scene::Templates()), std::logic_error);
    // The object's own switch is copied: the clone wakes, but is not enabled.
    crate.SetActive(false);
    crate.Clone();
    EXPECT_EQ(Happened(), Texts{"crate awake"}) << "inactive like its template";
    // A template that never woke gets no last hooks either.
    crate.Destroy();
    EXPECT_EQ(Happened(), Texts{});
}

TEST_F(Trees, BelongToScenesThatComeAndGo) {
    const Ref<Scene> tile = Scene::Create("tile");
    EXPECT_EQ(Scene::Find("tile"), tile.Get());
    Object& crate = Object::Create("crate", *tile);
    crate.Add<Lamp>();
    // Takes Leaf along, as the whole branch moves.
    First.MoveTo(*tile);
    EXPECT_EQ(&Leaf.Scene(), tile.Get());
    EXPECT_EQ(tile->FindObject("leaf"), &Leaf);
    EXPECT_EQ(Scene::Default().FindObject("leaf"), nullptr);
    const Ref<Object> leaf = Leaf;
    Object& kept = Object::Create("kept", *tile);
    kept.KeepAcrossScenes();
    Happened();
    tile->Unload();
    EXPECT_FALSE(tile);
    EXPECT_FALSE(leaf);
    EXPECT_EQ(Scene::Find("tile"), nullptr);
    EXPECT_EQ(&kept.Scene(), &Scene::Default());
    EXPECT_EQ(Happened(), (Texts{"crate off", "crate gone"}));
    Scene::Default().Unload();
    // Root and what is still below it end with this scene, so the fixture's references must not be
    // used afterwards.
    EXPECT_EQ(Scene::Default().Roots().size(), 1u) << "the kept one";
}

TEST_F(Trees, MayChangeWhileTheirHooksRun) {
    struct Restless : Component {
        void OnDisable() override {
            // Must not enable anything yet: First's own switch is on already, and Root still holds
            // it off.
            Owner().SetActive(true);
            // Destroys the sibling while Root is still switching off what is below it; its Lamp
            // must get each last hook once.
            if (Other) Other->DestroyNow();
        }
        Ref<Object> Other;
    };
    First.Add<Restless>().Other = Second;
    Second.Add<Lamp>();
    Happened();
    Root.SetActive(false);
    EXPECT_EQ(Happened(), (Texts{"second off", "second gone"}));
    Root.SetActive(true);
    EXPECT_TRUE(First.IsActiveInScene());
}

}
}
