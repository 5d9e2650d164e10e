/*
 * Checks how a panel gets at the objects it names. A template Screen holds a Caller, a Page, a
 * Title and a Panel with two buttons; the tests clone it and look at the clone's Panel. Parts are
 * looked for below the panel, a link also leads outside it, and the names come from a fixed text
 * or from the settings.
 */
#include "engine/Part.h"

#include "engine/ComponentTypes.h"
#include "engine/Scene.h"
#include "tests/engine/TestScene.h"

namespace Drovix::Engine {

struct PanelSettings {
    std::string Button = "Yes", Page;
};
FIELDS(PanelSettings, Button, Page)

class Picture final : public Component {};

class Panel final : public ComponentWith<PanelSettings> {
public:
    Part<Picture> Title{*this, "Title"};
    // Named by a setting, so Set with another name makes it lead to another object.
    Part<Object> Button{*this, &Settings::Button};
    OptionalPart<Picture> Badge{*this, "Badge"};
    Linked<Object> Page{*this, &Settings::Page};
};

/// Calls a component of an object below it that wakes later.
class Caller final : public Component {
    void OnAwake() override { Owner().FindBelow<Panel>(ESearch::All)->Title->SetEnabled(false); }
};

namespace {

class Parts : public TestScene {
protected:
    Parts() {
        ComponentTypes::Add<Picture, Panel, Caller>();
        // Among the templates nothing wakes, so Caller first runs in a clone.
        m_template = Add("Screen", nullptr);
        m_template->Add<Caller>();
        Add("Page", m_template.Get());
        // A namesake beside the panel, with the right component: it must not be taken for the
        // panel's own part.
        Add("Title", m_template.Get()).Add<Picture>();
        m_panel = Add("Panel", m_template.Get());
        m_panel->Add<Panel>();
        for (const char* button : {"Yes", "No"}) Add(button, m_panel.Get());
    }
    static Object& Add(const char* p_name, Object* p_parent) {
        Object& object = Object::Create(p_name, Scene::Templates());
        object.SetParent(p_parent, EParentingMode::KeepLocalValues);
        return object;
    }

    Ref<Object> m_template, m_panel;
};

TEST_F(Parts, AreThereBeforeAnybodyWakes) {
    Add("Title", m_panel.Get()).Add<Picture>();
    Object& screen = m_template->Clone();
    auto& panel = *screen.FindBelow<Panel>();
    EXPECT_FALSE(panel.Title->IsEnabled()) << "an object above the panel wakes first, and uses the part";
    EXPECT_EQ(&panel.Title->Owner(), FindPart(panel.Owner(), "Title"));
    EXPECT_FALSE(panel.Badge);
    EXPECT_FALSE(panel.Page);
    EXPECT_TRUE(Log.Lines().empty());

    panel.Set({.Button = "No", .Page = "Page"});
    EXPECT_EQ(panel.Button->Name(), "No");
    EXPECT_EQ(panel.Page.Get(), FindPart(screen, "Page")) << "a link leads to what stands outside";

    panel.Button->Destroy();
    EXPECT_FALSE(panel.Button);
}

TEST_F(Parts, OneThatIsMissingIsToldAtOnceAndNoNamesakeElsewhereStandsInForIt) {
    m_panel->Find<Panel>()->Set({.Button = "Maybe"});
    // Caller's OnAwake fails on the missing Title while the clone is made, and Clone must still
    // return.
    const auto& panel = *m_template->Clone().FindBelow<Panel>();
    EXPECT_TRUE(Log.Contains("Panel on \"Panel\" needs a part \"Title\" with a Picture"));
    EXPECT_TRUE(Log.Contains("Panel on \"Panel\" needs a part \"Maybe\""));
    EXPECT_THROW(panel.Title->SetEnabled(true), std::runtime_error);
}

}
}
