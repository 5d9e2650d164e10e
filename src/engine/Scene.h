// Scenes: trees of objects that come and go together, in a physics world of their own or in the one that others share.
// Main thread only.
#pragma once
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/Ref.h"

namespace Drovix::Engine {

class Object;
class PhysicsWorld;

class Scene {
public:
    enum class EPhysics : uint8_t {
        Shared,  ///< the world of the default scene
        Own      ///< its colliders meet only each other
    };

    /// Always there; unloading it only destroys its objects.
    static Scene& Default();
    /// Where object templates lie: their hooks don't run and their colliders are nowhere, until they or their clones
    /// move to another scene. Nothing moves back.
    static Scene& Templates();

    static Scene& Create(std::string p_name, EPhysics p_physics = EPhysics::Shared);
    /// The default scene, the one of the templates, then those made at run time. Valid until the next change.
    static std::span<const std::unique_ptr<Scene>> All();
    /// The first one of that name, or null.
    static Scene* Find(std::string_view p_name);
    ~Scene();
    Scene(const Scene&) = delete;
    Scene& operator=(const Scene&) = delete;

    const std::string& Name() const { return m_name; }
    /// Objects without a parent, in sibling order. Valid until the next change of the tree.
    std::span<Object* const> Roots() const { return m_roots; }
    /// Any object of that name, depth first, or null.
    Object* FindObject(std::string_view p_name) const;
    PhysicsWorld& Physics() const;

    /// Destroys its objects, but moves kept roots to the default scene. The scene itself ends with them: handles to it
    /// read as none now.
    void Unload();

    const RefAnchor& Anchor() const { return m_anchor; }

private:
    friend class Object;
    friend class ObjectTable;
    Scene(std::string p_name, EPhysics p_physics, bool p_isAwake);

    std::string m_name;
    EPhysics m_physics;
    bool m_isAwake;
    std::vector<Object*> m_roots;
    mutable std::unique_ptr<PhysicsWorld> m_world;  // made when it is first needed
    RefAnchor m_anchor;
};

}
