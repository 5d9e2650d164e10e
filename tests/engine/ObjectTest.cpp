/*
 * Drives objects and components through whole lives and compares the noted hooks with an expected
 * list. Probe writes its name and the hook into the Events of TestScene, then runs the action that
 * a test has stored for that hook, so a test can destroy, create or throw in the middle of a hook.
 * Happened() hands out the list and empties it, so an expectation covers what came since the call
 * before.
 */
#include "engine/Object.h"

#include <functional>
#include <map>
#include <stdexcept>

#include "engine/RareUpdates.h"
#include "tests/engine/TestScene.h"

namespace Drovix::Engine {
namespace {

/// Notes each hook, then does what the test put there.
class Probe : public Component {
public:
    Probe(Texts& p_events, std::string p_name) : m_events(p_events), m_name(std::move(p_name)) {}
    std::map<std::string, std::function<void()>> Do;

protected:
    void OnAwake() override { Note("Awake"); }
    void OnEnable() override { Note("Enable"); }
    void OnStart() override { Note("Start"); }
    void OnUpdate() override { Note("Update"); }
    void OnLateUpdate() override { Note("Late"); }
    void OnDisable() override { Note("Disable"); }
    void OnDestroy() override { Note("Destroy"); }

private:
    void Note(const std::string& p_hook) {
        // Noted before the action runs, so that a hook that throws or destroys its object is still
        // in the list.
        m_events.push_back(m_name + p_hook);
        // Looked up with find: operator[] would insert an empty function, and calling that throws.
        if (const auto found = Do.find(p_hook); found != Do.end()) found->second();
    }
    Texts& m_events;
    std::string m_name;
};

class Objects : public TestScene {
protected:
    Probe& Add(const std::string& p_name) { return Object::Create(p_name).Add<Probe>(Events, p_name); }
};

TEST_F(Objects, CallTheirHooksInTheOrderOfTheirLife) {
    Probe& probe = Add("");
    EXPECT_EQ(Happened(), (Texts{"Awake", "Enable"}));
    RunFrame(0.1);
    EXPECT_EQ(Happened(), (Texts{"Start", "Update", "Late"}));
    // Two reasons to be off give one Disable, and both must go before Enable comes back. Start
    // does not come a second time.
    probe.SetEnabled(false);
    probe.Owner().SetActive(false);
    RunFrame(0.1);
    EXPECT_EQ(Happened(), (Texts{"Disable"}));
    probe.SetEnabled(true);
    EXPECT_EQ(Happened(), Texts{}) << "its object is still inactive";
    probe.Owner().SetActive(true);
    RunFrame(0.1);
    EXPECT_EQ(Happened(), (Texts{"Enable", "Update", "Late"}));
    probe.Owner().Destroy();
    EXPECT_EQ(Happened(), (Texts{"Disable", "Destroy"}));
}

TEST_F(Objects, RunInOrderOfCreationWhateverTheirSiblingIndex) {
    Object& first = Add("1").Owner();
    Add("2");
    Object& third = Add("3").Owner();
    // The siblings go from 1, 2, 3 to 2, 1, 3, then to 2, 3, 1 as 99 is cut to the last index, and
    // at last to 3, 2, 1.
    first.SetSiblingIndex(1);
    EXPECT_EQ(first.SiblingIndex(), 1u);
    first.SetSiblingIndex(99);
    EXPECT_EQ(first.SiblingIndex(), 2u);
    third.SetSiblingIndex(0);
    EXPECT_EQ(third.SiblingIndex(), 0u);
    Happened();
    RunFrame(0.1);
    EXPECT_EQ(Happened(),
              (Texts{"1Start", "2Start", "3Start", "1Update", "2Update", "3Update", "1Late", "2Late", "3Late"}));
}

/// The table remembers which classes have no frame hooks.
TEST_F(Objects, RunTheirFrameHooksWhateverOthersOfTheirClassAndItsBaseHave) {
    struct Quiet : Component {};
    struct Loud : Quiet {
        explicit Loud(Texts& p_events) : Events(p_events) {}
        void OnStart() override { Events.push_back("Start"); }
        void OnLateUpdate() override { Events.push_back("Late"); }
        Texts& Events;
    };
    Object::Create("").Add<Quiet>();
    Loud& sleeper = Object::Create("").Add<Loud>(Events);
    // Asleep during the first two frames, so its Start is still due when it is enabled, after the
    // table has met both classes.
    sleeper.SetEnabled(false);
    RunFrame(0.1);
    Object::Create("").Add<Loud>(Events);
    RunFrame(0.1);
    EXPECT_EQ(Happened(), (Texts{"Start", "Late"}));
    Add("Younger");
    sleeper.SetEnabled(true);
    Happened();
    RunFrame(0.1);
    EXPECT_EQ(Happened(), (Texts{"Start", "YoungerStart", "YoungerUpdate", "Late", "Late", "YoungerLate"}));
}

TEST_F(Objects, MayPauseOneOfTheirFrameHooks) {
    struct Sleeper final : Component {
        void OnUpdate() override {
            ++Updates;
            PauseUpdates(0.1f);
        }
        void OnLateUpdate() override { ++LateUpdates; }
        int Updates = 0, LateUpdates = 0;
    };
    const Sleeper& sleeper = Object::Create("sleeper").Add<Sleeper>();
    // A frame of 1/32 s has no rounding. Three frames make 0.09375 s, less than the pause, and
    // four make 0.125 s, so OnUpdate runs in frames 0, 4 and so on up to 28: 8 times in 32.
    for (int frame = 0; frame < 32; ++frame) RunFrame(1 / 32.0);
    EXPECT_EQ(sleeper.Updates, 8);
    EXPECT_EQ(sleeper.LateUpdates, 32);
}

TEST_F(Objects, LogTheExceptionOfAHookAndGoOn) {
    Probe& probe = Add("Mole");
    // Set after Add, so the first Awake and Enable have passed; the Enable that fails is the one
    // from SetEnabled(true).
    for (const char* hook : {"Enable", "Start", "Update", "Late", "Disable", "Destroy"})
        probe.Do[hook] = [hook] { throw std::runtime_error(hook + std::string(" went wrong")); };
    RunFrame(0.1);
    probe.SetEnabled(false);
    probe.SetEnabled(true);
    probe.Owner().Destroy();

    Texts texts;
    for (const LogLine& line : Log.Lines()) {
        EXPECT_EQ(line.Level, ELogLevel::Error);
        EXPECT_EQ(line.ObjectName, "Mole");
        texts.push_back(line.Text.substr(line.Text.find("Probe::")));
    }
    EXPECT_EQ(texts, (Texts{"Probe::OnStart: Start went wrong", "Probe::OnUpdate: Update went wrong",
                            "Probe::OnLateUpdate: Late went wrong", "Probe::OnDisable: Disable went wrong",
                            "Probe::OnEnable: Enable went wrong", "Probe::OnDestroy: Destroy went wrong"}))
        << "the second failure of OnDisable is only counted";
}

TEST_F(Objects, HaveHandlesThatReadAsNoneFromDestroyOn) {
    Probe& probe = Add("");
    const Ref<Probe> component = probe;
    const Ref<Object> object = probe.Owner();
    EXPECT_EQ(object->Find<Probe>(), component.Get());
    // The action lives in the probe that it destroys, so the memory must last until the hook
    // returns. Disable and Destroy follow then, and Late is dropped.
    probe.Do["Update"] = [&] {
        probe.Owner().Destroy();
        EXPECT_FALSE(object);
        EXPECT_FALSE(component);
        EXPECT_FALSE(Ref<Probe>(probe)) << "a new handle must not bring it back";
    };
    Happened();
    RunFrame(0.1);
    EXPECT_EQ(Happened(), (Texts{"Start", "Update", "Disable", "Destroy"}));
}

TEST_F(Objects, MayBeCreatedAndDestroyedByTheHooksOfOthers) {
    Probe& first = Add("1");
    Probe& second = Add("2");
    Probe& third = Add("3");
    first.Do["Update"] = [&] {
        if (second.Owner().IsActive()) Add("4");
        second.Owner().SetActive(false);
        third.Owner().Destroy();
    };
    third.Do["Destroy"] = [&] { second.Owner().Destroy(); };
    RunFrame(0.1);
    Happened();
    // The action refers to second and third, which are destroyed by now, so it must not run in the
    // next frame.
    first.Do.clear();
    RunFrame(0.1);
    EXPECT_EQ(Happened(), (Texts{"4Start", "1Update", "4Update", "1Late", "4Late"}));
}

TEST_F(Objects, MayEndInTheirFirstHookOrInADestructor) {
    struct ShortLived : Component {
        void OnAwake() override { Owner().Destroy(); }
        void OnEnable() override { ADD_FAILURE() << "destroyed before it was enabled"; }
        ~ShortLived() override {
            // Runs when the component is freed, which is after the frame hooks: next still gets
            // its Start, Update and Late.
            if (Next) Next->Destroy();
        }
        Ref<Object> Next;
    };
    Object& next = Add("next").Owner();
    ShortLived& component = Object::Create("first").Add<ShortLived>();
    component.Next = next;  // still in memory: it was its own hook that destroyed it
    Happened();
    RunFrame(0.1);
    EXPECT_EQ(Happened(), (Texts{"nextStart", "nextUpdate", "nextLate", "nextDisable", "nextDestroy"}));
}

TEST_F(Objects, StayWhenASceneIsUnloadedOnlyIfKept) {
    const Ref<Object> left = Object::Create("left");
    const Ref<Object> kept = Object::Create("kept");
    kept->KeepAcrossScenes();
    UnloadScene();
    EXPECT_FALSE(left);
    ASSERT_TRUE(kept);
    ClearScenes();
    EXPECT_FALSE(kept);
}

TEST_F(Objects, ThatAlwaysComeBackDoNotHangTheEndOfTheProgram) {
    // Captures create by reference: a hook reads its successor's action when it runs, so changing
    // create later ends the chain.
    std::function<void()> create = [&] { Add("Phoenix").Do["Destroy"] = create; };
    create();
    ClearScenes();
    EXPECT_TRUE(Log.Contains("come back"));
    create = [] {};
    // Lets a Phoenix that is left over end here, while create still exists; the destructor of the
    // fixture would come too late for that reference.
    ClearScenes();
}

}
}
