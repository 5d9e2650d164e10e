/*
 * Draws objects between the poses before and after a tick. WillMove records a pose before the tick
 * changes it, EndTick reduces the records to one per object and adds the pose after the tick, Show
 * blends the two, and BeginTick puts the true poses back and empties the list. All of them share
 * g_poses, so the calls must keep the order of a tick.
 */
#include "engine/ShownPoses.h"

#include <algorithm>
#include <vector>

#include "engine/Object.h"

namespace Drovix::Engine {

namespace {

/// The most in one tick. An object that moves or turns further was put there, as by a teleport or the cut of a film.
constexpr float LONGEST_WAY = 2, LARGEST_TURN = 60;

struct ShownPose {
    Ref<Object> Of;
    size_t Order = 0;
    const Object* Parent = nullptr;
    Vector3 From, To, Shown;
    Quaternion FromRotation, ToRotation, ShownRotation;
    bool IsTurnedByHand = false;

    /// None when something else has put the object elsewhere since, as when a hand takes an item.
    Object* Find() const {
        Object* object = Of.Get();
        return object && object->Parent() == Parent ? object : nullptr;
    }
};

std::vector<ShownPose> g_poses;
bool g_isInTick = false;

ShownPose PoseOf(Object& p_object) {
    const Vector3 place = p_object.LocalPosition();
    const Quaternion rotation = p_object.LocalRotation();
    return {p_object, g_poses.size(), p_object.Parent(), place, place, place, rotation, rotation, rotation};
}

}

void ShownPoses::BeginTick() {
    for (const ShownPose& pose : g_poses) {
        Object* object = pose.Find();
        if (!object) continue;
        // A position other than the last one shown was set by something else since, and stays.
        if (object->LocalPosition() == pose.Shown) object->SetLocalPosition(pose.To);
        if (pose.IsTurnedByHand || object->LocalRotation() == pose.ShownRotation)
            object->SetLocalRotation(pose.ToRotation);
    }
    g_poses.clear();
    g_isInTick = true;
}

void ShownPoses::WillMove(Object& p_object) {
    if (AreBetweenTicks && g_isInTick) g_poses.push_back(PoseOf(p_object));
}

void ShownPoses::EndTick() {
    g_isInTick = false;
    // The first pose of each object is the one before the tick. std::stable_sort would take memory from the heap.
    std::ranges::sort(g_poses, {}, [](const ShownPose& p_pose) { return std::pair(p_pose.Of.Get(), p_pose.Order); });
    // Order breaks ties, as the sort isn't stable: of records 3 and 7 for one object, 3 stays.
    // Records of destroyed objects all read as null and shrink to one, which Find then skips.
    const auto repeated = std::ranges::unique(g_poses, {}, [](const ShownPose& p_pose) { return p_pose.Of.Get(); });
    g_poses.erase(repeated.begin(), repeated.end());
    for (ShownPose& pose : g_poses) {
        const Object* object = pose.Find();
        if (!object) continue;
        pose.To = pose.Shown = object->LocalPosition();
        pose.ToRotation = pose.ShownRotation = object->LocalRotation();
        // With From equal to To, Show leaves the position alone, so a jump of 3 appears at once.
        if (Distance(pose.From, pose.To) > LONGEST_WAY) pose.From = pose.To;
        if (Angle(pose.FromRotation, pose.ToRotation) > LARGEST_TURN) pose.FromRotation = pose.ToRotation;
    }
}

void ShownPoses::Show(float p_share) {
    for (ShownPose& pose : g_poses) {
        Object* object = pose.Find();
        if (!object) continue;
        if (pose.From != pose.To && object->LocalPosition() == pose.Shown) {
            object->SetLocalPosition(Lerp(pose.From, pose.To, p_share));
            // Read back from the object, because the next Show and BeginTick compare with exactly
            // what it returns.
            pose.Shown = object->LocalPosition();
        }
        if (pose.FromRotation != pose.ToRotation && !pose.IsTurnedByHand &&
            object->LocalRotation() == pose.ShownRotation) {
            object->SetLocalRotation(Slerp(pose.FromRotation, pose.ToRotation, p_share));
            pose.ShownRotation = object->LocalRotation();
        }
    }
}

void ShownPoses::Turn(Object& p_object, Quaternion p_rotation) {
    auto pose = std::ranges::find(g_poses, &p_object, [](const ShownPose& p_pose) { return p_pose.Of.Get(); });
    // Recorded before the turn, so ToRotation keeps the true rotation for BeginTick to restore.
    // Later calls find this record and leave that rotation alone.
    if (pose == g_poses.end()) pose = g_poses.insert(pose, PoseOf(p_object));
    pose->IsTurnedByHand = true;
    p_object.SetLocalRotation(p_rotation);
}

}
