// Scenes: trees of objects that come and go together. A scene has its own physics world, or shares the one of the
// default scene. Main thread only.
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
    /// The scene of object templates. Hooks don't run there, and colliders are in no world, until a template or its
    /// clone moves to another scene. Nothing can move back.
    static Scene& Templates();

    static Scene& Create(std::string p_name, EPhysics p_physics = EPhysics::Shared);
    /// First the default scene, then the scene of the templates, then scenes that were made at run time. Valid until
    /// the next change.
    static std::span<const std::unique_ptr<Scene>> All();
    /// The first scene with that name, or null.
    static Scene* Find(std::string_view p_name);
    ~Scene();
    Scene(const Scene&) = delete;
    Scene& operator=(const Scene&) = delete;

    const std::string& Name() const { return m_name; }
    /// Objects without a parent, in sibling order. Valid until the next change of the tree.
    std::span<Object* const> Roots() const { return m_roots; }
    /// Finds an object with that name, depth first, or null.
    Object* FindObject(std::string_view p_name) const;
    PhysicsWorld& Physics() const;

    /// Destroys the scene and its objects, but moves kept roots to the default scene. Handles to the scene read as none
    /// at once.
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
