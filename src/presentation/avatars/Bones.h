// The bones of a body by name, and the places on it that props hang on. Main thread only.
#pragma once
#include <map>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "data/avatars/BodyParts.h"
#include "engine/Object.h"

namespace Drovix {

/// A component of a bone or a dummy. It holds the attached objects, and remembers the original parent of each.
class HardLink final : public Engine::Component {
public:
    bool IsAttached(const Engine::Object& p_object) const;
    std::vector<Engine::Object*> GetAttached() const;
    /// The object keeps its local scale, but not its position and rotation. False when it is attached already.
    bool Attach(Engine::Object& p_object);
    /// Returns the object to its original parent, if that still exists. Its place in the world doesn't change.
    bool Detach(Engine::Object& p_object);

private:
    struct Link {
        Engine::Ref<Engine::Object> Attached, FormerParent;
    };
    std::vector<Link> m_attached;
};

}

namespace Drovix::Avatars {

struct Bone {
    Engine::Ref<Engine::Object> Transform;  ///< null after the body is gone

    bool Attach(Engine::Object& p_object) const;
    bool Detach(Engine::Object& p_object) const;
    std::vector<Engine::Object*> GetAttached() const;
};

class Skeleton {
public:
    static constexpr std::string_view HEAD_BONE_NAME = "avatar_head01_joint", NOSE_BONE_NAME = "avatar_nose_joint",
                                      SPIN01_BONE_NAME = "avatar_spine01_joint",
                                      SPIN02_BONE_NAME = "avatar_spine02_joint",
                                      SPIN03_BONE_NAME = "avatar_spine03_joint", NECK_BONE_NAME = "avatar_neck_joint";

    Skeleton() = default;
    explicit Skeleton(std::span<const Engine::Ref<Engine::Object>> p_bones);

    /// Null when there is no bone with that name, or when the body is gone.
    const Bone* TryGetBone(std::string_view p_name) const;
    /// The object of the bone with that name, for code that moves it in every frame. Empty when there is no such bone.
    Engine::Ref<Engine::Object> ObjectOf(std::string_view p_name) const;
    /// -1, with an error in the log, when the skeleton has no bone with that name.
    int32_t GetBoneIndex(std::string_view p_name) const;

private:
    std::vector<Bone> m_bones;
    std::map<std::string, int32_t, std::less<>> m_bonesNameIndex;
};

/// Stands on a prop while it is attached to a body.
struct AttachedBoneMagnet final : Engine::Component {
    Avatars::Bone Bone;  ///< has no transform after the prop was detached
};

}

namespace Drovix::Animations {

struct DummySettings {
    EDummyType DummyType = EDummyType::NONE;
    /// The name of a bone, or empty. Bones are created with the mesh, so content can't always put a dummy below a bone.
    /// With a name, the dummy is moved below that bone when the body is created, and keeps its local pose.
    std::string Bone;
};
FIELDS(DummySettings, DummyType, Bone)

/// Marks its object as an attachment point.
struct DummyReferenceComponent final : Engine::ComponentWith<DummySettings> {};

/// On an avatar's object: attaches items to the body. Attached items are destroyed with the body; see
/// AvatarRenderer::OnBodyClearing.
class BoneMagnetAttacher final : public Engine::Component {
public:
    /// Returns the magnet on the item, or on its copy. Null when the item is attached there already. Null with an error
    /// in the log when there is no body yet, or when the body doesn't have the dummy.
    Avatars::AttachedBoneMagnet* Attach(Engine::Object& p_item, EDummyType p_target, bool p_createCopy = false);
    /// False when the item isn't attached.
    bool Detach(Engine::Object& p_item, bool p_destroy);
    /// Detaches all items from the dummy. Returns those that it has not destroyed.
    std::vector<Engine::Object*> Detach(EDummyType p_target, bool p_destroy);
    /// True when the present body has that dummy.
    bool HasBone(EDummyType p_target);

private:
    bool InitializeBones();

    std::map<EDummyType, Avatars::Bone> m_bones;
};

}
