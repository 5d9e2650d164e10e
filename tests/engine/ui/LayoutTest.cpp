/*
 * Changes a tree of nested layout groups step by step and checks how far the last element stands
 * below the top of the column. The size of the innermost element has to rise through holder, row
 * and column before it moves that last one. The steps share one tree, so each expected value
 * builds on all the changes before it.
 */
#include "engine/ui/Layout.h"

#include <functional>

#include "engine/ui/Canvas.h"
#include "tests/engine/TestScene.h"

namespace Drovix::Engine {
namespace {

/// A column with a row and a last element. The row is as high as its highest element, and the last one stands below it.
class LayoutTest : public TestScene {
public:
    Object& Add(Object& p_parent, float p_size = 0) {
        Object& object = Object::Create("Element");
        object.SetParent(&p_parent, EParentingMode::Reset);
        object.Add<RectTransform>().Set({.AnchorMin = {}, .AnchorMax = {}, .SizeDelta = {p_size, p_size}});
        return object;
    }
    float TopOfLast() const {
        return Column.Find<RectTransform>()->WorldRect().YMax() - Last.Find<RectTransform>()->WorldRect().YMax();
    }

    // The objects below take their parents from the members above them, so the order of
    // declaration is also the order in which the tree is built.
    Object& Root = []() -> Object& {
        Object& root = Object::Create("Canvas");
        root.Add<Canvas>().Set({.Mode = ECanvasMode::World});
        return root;
    }();
    Object& Column = Add(Root, 500);
    Object& Row = Add(Column);
    Object& Holder = Add(Row);
    Object& Inner = Add(Holder, 10);
    Object& Last = Add(Column, 20);
};

TEST_F(LayoutTest, EachChangeBelowMovesWhatStandsBehindIt) {
    Column.Add<LayoutGroup>();
    Row.Add<LayoutGroup>().Set({.Direction = EDirection::Row});
    Holder.Add<LayoutGroup>();
    Object* added = nullptr;
    // The holder stacks its elements, so their heights add up: 30 and the new 40 make 70, and
    // without the first one 40 are left. Sizes set on closed elements count only once these open,
    // as in 50 + 40 = 90 and later 5 + 40 = 45. Moved to the column, the element of 40 comes
    // behind the last one, which then has only the row of 5 above it, until it becomes the first.
    const struct {
        const char* What;
        std::function<void()> Change;
        float Top;
    } cases[] = {
        {"the first frame", [] {}, 10},
        {"an element grows",
         [&] {
             Inner.Find<RectTransform>()->SetSizeDelta({30, 30});
         },
         30},
        {"one comes", [&] { added = &Add(Holder, 40); }, 70},
        {"one closes", [&] { Inner.SetActive(false); }, 40},
        {"it grows while it is closed",
         [&] {
             Inner.Find<RectTransform>()->SetSizeDelta({50, 50});
         },
         40},
        {"it opens", [&] { Inner.SetActive(true); }, 90},
        {"what is above it closes", [&] { Row.SetActive(false); }, 0},
        {"it shrinks meanwhile",
         [&] {
             Inner.Find<RectTransform>()->SetSizeDelta({5, 5});
         },
         0},
        {"all is open again", [&] { Row.SetActive(true); }, 45},
        {"one moves to the column", [&] { added->SetParent(&Column); }, 5},
        {"it becomes the first", [&] { added->SetSiblingIndex(0); }, 45},
        {"it ends", [&] { added->Destroy(); }, 5},
    };
    for (const auto& [what, change, top] : cases) {
        change();
        // A frame without any time is enough to bring the layout up to date.
        RunFrame(0);
        EXPECT_FLOAT_EQ(TopOfLast(), top) << what;
    }
}

}
}
