/*
 * Hangs objects on the bones and dummies of a body, and puts them back. An attach goes from
 * BoneMagnetAttacher, which finds the dummy by its type, through Bone to a HardLink, which is made
 * on the target at first use and does the reparenting. A detach starts from the magnet on the
 * item, which holds the bone to leave, and ends at the same HardLink. Skeleton stands apart from
 * this path and finds bones by name.
 */
#include "presentation/avatars/Bones.h"

#include <algorithm>

#include "core/base/JDebug.h"
#include "core/views/Listed.h"
#include "engine/animation/Animator.h"
#include "engine/ui/Authored.h"

namespace Drovix {

using Engine::Object;

bool HardLink::IsAttached(const Object& p_object) const {
    return std::ranges::any_of(m_attached, [&](const Link& p_link) { return p_link.Attached.Get() == &p_object; });
}

std::vector<Object*> HardLink::GetAttached() const {
    std::vector<Object*> attached;
    for (const Link& link : m_attached)
        if (link.Attached) attached.push_back(link.Attached.Get());
    return attached;
}

bool HardLink::Attach(Object& p_object) {
    if (IsAttached(p_object)) return false;
    // Objects destroyed while attached leave empty links behind, which are dropped here so that
    // the list doesn't keep growing.
    std::erase_if(m_attached, [](const Link& p_link) { return !p_link.Attached; });
    // The former parent must be read before SetParent replaces it.
    m_attached.push_back({p_object, p_object.Parent()});
    p_object.SetParent(&Owner(), EParentingMode::KeepLocalValues);
    p_object.SetLocalPosition({});
    p_object.SetLocalRotation(Quaternion::IDENTITY);
    return true;
}

bool HardLink::Detach(Object& p_object) {
    const auto link = std::ranges::find(m_attached, Engine::Ref(p_object), &Link::Attached);
    if (link == m_attached.end()) return false;
    // Copied first, because the erase invalidates the link.
    Object* parent = link->FormerParent.Get();
    m_attached.erase(link);
    p_object.SetParent(parent);
    return true;
}

}

namespace Drovix::Avatars {

bool Bone::Attach(Object& p_object) const { return Transform && Engine::Ensure<HardLink>(*Transform).Attach(p_object); }

bool Bone::Detach(Object& p_object) const {
    // Uses Find and not Ensure, so that a detach never adds a HardLink to a bone that has none.
    HardLink* link = Transform ? Transform->Find<HardLink>() : nullptr;
    return link && link->Detach(p_object);
}

std::vector<Object*> Bone::GetAttached() const {
    const HardLink* link = Transform ? Transform->Find<HardLink>() : nullptr;
    return link ? link->GetAttached() : std::vector<Object*>();
}

Skeleton::Skeleton(std::span<const Engine::Ref<Object>> p_bones) {
    for (const Engine::Ref<Object>& bone : p_bones) {
        // A null bone gets no name but still takes its place in the list, so an index matches the
        // position in p_bones: with {A, null, B}, B has index 2. If two bones share a name,
        // emplace keeps the first.
        if (bone)
            m_bonesNameIndex.emplace(bone->Name(), static_cast<int32_t>(m_bones.size()));
        else
            JDebug::LogError("Bone is null " + std::to_string(p_bones.size()));
        m_bones.push_back({bone});
    }
}

const Bone* Skeleton::TryGetBone(std::string_view p_name) const {
    const auto found = m_bonesNameIndex.find(p_name);
    return found != m_bonesNameIndex.end() && m_bones[found->second].Transform ? &m_bones[found->second] : nullptr;
}

Engine::Ref<Object> Skeleton::ObjectOf(std::string_view p_name) const {
    const Bone* bone = TryGetBone(p_name);
    return bone ? bone->Transform : Engine::Ref<Object>();
}

int32_t Skeleton::GetBoneIndex(std::string_view p_name) const {
    // Unlike TryGetBone, this doesn't check the object, so the index is still found after the body
    // is gone.
    if (const auto found = m_bonesNameIndex.find(p_name); found != m_bonesNameIndex.end()) return found->second;
    JDebug::LogError(std::string(p_name) + " not found on skeleton.");
    return -1;
}

}

namespace Drovix::Animations {

using Avatars::AttachedBoneMagnet;

bool BoneMagnetAttacher::InitializeBones() {
    const auto isThere = [](const auto& p_entry) { return static_cast<bool>(p_entry.second.Transform); };
    // One destroyed dummy is enough to discard the whole map and search again, which is how a new
    // body is noticed.
    if (!m_bones.empty() && std::ranges::all_of(m_bones, isThere)) return true;
    m_bones.clear();
    for (const DummyReferenceComponent* dummy : Owner().FindAllBelow<DummyReferenceComponent>())
        m_bones.emplace(dummy->Get().DummyType, Avatars::Bone{dummy->Owner()});
    return !m_bones.empty();
}

bool BoneMagnetAttacher::HasBone(EDummyType p_target) { return InitializeBones() && m_bones.contains(p_target); }

AttachedBoneMagnet* BoneMagnetAttacher::Attach(Object& p_item, EDummyType p_target, bool p_createCopy) {
    if (!HasBone(p_target)) {
        const std::string target = InfoOf<EDummyType>().NameOf(static_cast<int64_t>(p_target));
        const std::string reason =
            m_bones.empty() ? "no bones are initialized" : target + " is not found in bones on " + Owner().Name();
        JDebug::LogError("Trying to attach " + p_item.Name() + " to " + target + ", but " + reason + ".");
        return nullptr;
    }
    const Avatars::Bone& bone = m_bones.at(p_target);
    Object& item = p_createCopy ? p_item.Clone() : p_item;
    // When an item moves from one hand to the other, the first hand must not be remembered as the item's original
    // parent.
    if (item.Parent() != bone.Transform.Get()) Detach(item, false);
    // False when the item hangs here already: the detach above was skipped, and its magnet stays
    // as it was.
    if (!bone.Attach(item)) return nullptr;
    if (auto* animator = bone.Transform->FindAbove<Engine::Animator>()) animator->LeavesJoints = false;
    // A detach empties the magnet but leaves it on the item, so a later attach uses it again.
    auto& magnet = Engine::Ensure<AttachedBoneMagnet>(item);
    magnet.Bone = bone;
    return &magnet;
}

bool BoneMagnetAttacher::Detach(Object& p_item, bool p_destroy) {
    auto* magnet = p_item.Find<AttachedBoneMagnet>();
    // The magnet is emptied before the bone lets go, so a second detach finds no transform and
    // returns false.
    if (!magnet || !std::exchange(magnet->Bone, {}).Detach(p_item)) return false;
    if (p_destroy) p_item.DestroyNow();
    return true;
}

std::vector<Object*> BoneMagnetAttacher::Detach(EDummyType p_target, bool p_destroy) {
    std::vector<Object*> detached;
    if (!HasBone(p_target)) return detached;
    // GetAttached returns a copy, so each Detach can erase its link during the loop. Objects
    // without a magnet stay attached.
    for (Object* item : m_bones.at(p_target).GetAttached())
        if (Detach(*item, p_destroy) && !p_destroy) detached.push_back(item);
    return detached;
}

}

LISTED(HardLink)
LISTED(Avatars::AttachedBoneMagnet)
LISTED(Animations::DummyReferenceComponent)
LISTED(Animations::BoneMagnetAttacher)
