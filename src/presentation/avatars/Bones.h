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

/// On a bone or a dummy: holds what is attached there, and knows where each came from.
class HardLink final : public Engine::Component {
public:
    bool IsAttached(const Engine::Object& p_object) const;
    std::vector<Engine::Object*> GetAttached() const;
    /// It keeps its local scale, and nothing else of its pose. False when it is attached already.
    bool Attach(Engine::Object& p_object);
    /// Back to its parent of before, if that is still there; it stays where it is in the world.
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
    Engine::Ref<Engine::Object> Transform;  ///< none once the body is gone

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

    /// Null when it has none of that name, or the body is gone.
    const Bone* TryGetBone(std::string_view p_name) const;
    /// -1, with an error in the log, when it has none of that name.
    int32_t GetBoneIndex(std::string_view p_name) const;

private:
    std::vector<Bone> m_bones;
    std::map<std::string, int32_t, std::less<>> m_bonesNameIndex;
};

/// On a prop while it hangs on a body.
struct AttachedBoneMagnet final : Engine::Component {
    Avatars::Bone Bone;  ///< without a transform once it was detached
};

}

namespace Drovix::Animations {

struct DummySettings {
    EDummyType DummyType = EDummyType::NONE;
    /// Bones are made with the mesh, so content can't always put a dummy below one. With a name, the dummy goes there
    /// when its body is created, and keeps its local pose.
    std::string Bone;
};
FIELDS(DummySettings, DummyType, Bone)

/// Its object is an attachment point.
struct DummyReferenceComponent final : Engine::ComponentWith<DummySettings> {};

/// On an avatar's object. What hangs on a body is destroyed with it: see AvatarRenderer::OnBodyClearing.
class BoneMagnetAttacher final : public Engine::Component {
public:
    /// The magnet on the item, or on its copy. Null when it hangs there already and, with an error in the log, when
    /// there is no body yet or the body has no such dummy.
    Avatars::AttachedBoneMagnet* Attach(Engine::Object& p_item, EDummyType p_target, bool p_createCopy = false);
    /// False when it hangs nowhere.
    bool Detach(Engine::Object& p_item, bool p_destroy);
    /// All that hangs there. Gives those that it didn't destroy.
    std::vector<Engine::Object*> Detach(EDummyType p_target, bool p_destroy);
    /// Whether the body of this moment has that dummy.
    bool HasBone(EDummyType p_target);

private:
    bool InitializeBones();

    std::map<EDummyType, Avatars::Bone> m_bones;
};

}
