/*
 * Tests helpers that act on a whole tree of objects: setting layers, building a path and
 * destroying children. Below builds the tree one child at a time.
 */
#include "core/views/SceneObjectExtension.h"

#include "tests/engine/TestScene.h"

namespace Drovix::SceneObjectExtension {
namespace {

using Engine::Object;

class SceneObjectExtensionTest : public Engine::TestScene {
protected:
    static Object& Below(Object& p_parent, const char* p_name) {
        Object& object = Object::Create(p_name);
        object.SetParent(&p_parent);
        return object;
    }
};

TEST_F(SceneObjectExtensionTest, ALockedObjectKeepsItsLayerNotThatOfItsChildren) {
    Object& root = Object::Create("Root");
    Object& locked = Below(root, "Locked");
    Object& leaf = Below(locked, "Leaf");
    // The tag protects just the object that carries it. The walk still goes on to its children, so
    // the leaf gets layer 5.
    locked.SetTag("LockLayer");
    SetLayer(root, 5, true);
    EXPECT_EQ(root.Layer(), 5);
    EXPECT_EQ(locked.Layer(), 0);
    EXPECT_EQ(leaf.Layer(), 5);
    // A layer name that doesn't exist changes nothing, so the root stays on 5.
    SetLayer(root, "Nowhere", true);
    EXPECT_EQ(root.Layer(), 5);

    EXPECT_EQ(GetPath(leaf), "Root/Locked/Leaf/");
    DestroyChildren(root);
    EXPECT_TRUE(root.Children().empty());
}

}
}
