// Converts key frames to poses at equal distances, and computes knees and elbows. Playing then only has to mix two
// neighbours.
#include <algorithm>

#include "engine/Matrix.h"
#include "engine/animation/AnimationFile.h"
#include "engine/art/ArtError.h"

namespace Drovix::Engine {
namespace {

// Poses for each second of a clip. BuildClip makes more of them for short clips.
constexpr float FRAMES_A_SECOND = 40;

enum EChannel : size_t { TURN, MOVE, SCALE, REACH, BEND, CHANNELS };
// In the order of EChannel, because AddOwnKeys uses the channel as an index. The names serve only
// for error messages.
constexpr std::pair<const char*, KeysByJoint ClipText::*> CHANNEL_FIELDS[] = {{"Turn", &ClipText::Turn},
                                                                              {"Move", &ClipText::Move},
                                                                              {"Scale", &ClipText::Scale},
                                                                              {"Reach", &ClipText::Reach},
                                                                              {"Bend", &ClipText::Bend}};

/// A smooth line through keys. It never goes beyond them, so that a foot on the ground stays there.
class KeyedValue {
public:
    // A single key may leave out its share, which then counts as 0. The shares must rise strictly,
    // since SlopeAt and At divide by the distance between two keys.
    KeyedValue(const KeyFrames& p_keys, bool p_loops) : m_loops(p_loops) {
        Demand(!p_keys.empty(), "needs a key");
        for (const std::vector<float>& key : p_keys) {
            const size_t count = key.size();
            Demand(count == 4 || (count == 3 && p_keys.size() == 1), "a key is [share, x, y, z]");
            const float share = count == 4 ? key[0] : 0;
            Demand(share >= 0 && share <= 1 && (m_keys.empty() || share > m_keys.back().Share),
                   "the shares of its keys must rise from 0 to 1");
            m_keys.push_back({share, {key[count - 3], key[count - 2], key[count - 1]}});
        }
        // Keys at both 0 and 1 mark the same moment of a loop twice, so the loop repeats after one
        // key less, and what the value gained is carried into the next round.
        if (m_loops && m_keys.back().Share - m_keys.front().Share == 1) m_spans = true;
    }

    // Share 1 itself isn't wrapped, so a loop that spans the whole clip ends on its last key and
    // doesn't jump to the first. The value is a cubic curve between two keys with the slopes at
    // both. For keys 0 at share 0 and 10 at share 1 in a clip that doesn't loop, both slopes are
    // 0, and share 0.25 gives 1.56.
    Vector3 At(float p_share) const {
        float share = p_share - Delay;
        if (m_loops && (share < 0 || share > 1)) share -= std::floor(share);
        const auto next =
            static_cast<int32_t>(std::ranges::upper_bound(m_keys, share, {}, &Key::Share) - m_keys.begin());
        const Key from = KeyAt(next - 1), to = KeyAt(next);
        const float span = to.Share - from.Share, t = Clamp((share - from.Share) / span, 0, 1);
        const Vector3 value = from.Value + (to.Value - from.Value) * (t * t * (3 - 2 * t)) +
                              (SlopeAt(next - 1) * (1 - t) - SlopeAt(next) * t) * (span * t * (1 - t));
        return Scale(value, Signs);
    }

    Vector3 Signs = ONE;
    float Delay = 0;

private:
    struct Key {
        float Share = 0;
        Vector3 Value;
    };

    /// p_index may be outside of the keys: a loop continues at the other end, and other clips stand still.
    Key KeyAt(int32_t p_index) const {
        const auto count = static_cast<int32_t>(m_keys.size());
        if (p_index >= 0 && p_index < count) return m_keys[p_index];
        const int32_t way = p_index < 0 ? -1 : 1;
        // With keys 0, 180 and 360 at shares 0, 0.5 and 1 of a loop, index 3 is key 1 one round
        // later: 540 at share 1.5. In a clip that doesn't loop, index -1 is the first key again,
        // one whole share earlier, so the value stands still before it.
        Key key = KeyAt(p_index - way * (m_spans ? count - 1 : m_loops ? count : 1));
        if (m_spans) key.Value += (m_keys.back().Value - m_keys.front().Value) * static_cast<float>(way);
        key.Share += static_cast<float>(way);
        return key;
    }

    // The harmonic mean of the slopes on both sides: 1 and 3 give 1.5. It is at most twice the
    // flatter one, and 0 where the direction changes or one side is level. This keeps the curve
    // between its keys.
    Vector3 SlopeAt(int32_t p_index) const {
        const Key before = KeyAt(p_index - 1), key = KeyAt(p_index), after = KeyAt(p_index + 1);
        const Vector3 in = (key.Value - before.Value) / (key.Share - before.Share);
        const Vector3 out = (after.Value - key.Value) / (after.Share - key.Share);
        const auto mean = [](float p_in, float p_out) {
            return p_in * p_out > 0 ? 2 * p_in * p_out / (p_in + p_out) : 0;
        };
        return {mean(in.X, out.X), mean(in.Y, out.Y), mean(in.Z, out.Z)};
    }

    std::vector<Key> m_keys;
    bool m_loops;
    bool m_spans = false;  // a loop whose first and last key may differ, like the turn of a wheel
};

using Channels = std::array<std::map<std::string, KeyedValue>, CHANNELS>;

// Mirrors at the plane X = 0. Places and directions change the sign of X, but a turn keeps its
// part about X and reverses those about Y and Z. Scales are the same on both sides.
KeyedValue Mirrored(KeyedValue p_value, size_t p_channel) {
    if (p_channel != SCALE)
        p_value.Signs = Scale(p_value.Signs, p_channel == TURN ? Vector3{1, -1, -1} : Vector3{-1, 1, 1});
    return p_value;
}

void AddOwnKeys(const ClipText& p_clip, size_t p_channel, std::map<std::string, KeyedValue>& p_values) {
    const auto& [channelName, field] = CHANNEL_FIELDS[p_channel];
    for (const auto& [joint, keys] : p_clip.*field)
        Within(channelName + ("." + joint), [&] { p_values.emplace(joint, KeyedValue(keys, p_clip.Loops)); });
    if (!p_clip.Mirror) return;
    for (const auto& [joint, keys] : p_clip.*field) {
        if (!joint.ends_with('L')) continue;
        KeyedValue other = Mirrored(p_values.at(joint), p_channel);
        other.Delay = *p_clip.Mirror;
        // emplace leaves an existing entry alone, so a joint of the other side that has its own
        // keys keeps them. With a Mirror of 0.5 in a loop, the other side shows at share 0.2 what
        // this one shows at 0.7.
        p_values.emplace(OtherSide(joint), std::move(other));
    }
}

Channels ChannelsOf(const std::string& p_name, const std::map<std::string, ClipText>& p_clips, int32_t p_depth = 0) {
    const auto found = p_clips.find(p_name);
    if (found == p_clips.end()) throw ArtError("there is no clip \"" + p_name + "\"");
    // Allows a chain of eight clips. Clips that name each other as Base would otherwise never come
    // to an end.
    Demand(p_depth < 8, "Base: does the clip stand on itself?");
    const ClipText& clip = found->second;
    Channels base = clip.Base ? ChannelsOf(*clip.Base, p_clips, p_depth + 1) : Channels(), all;
    for (size_t channel = 0; channel < CHANNELS; ++channel) {
        AddOwnKeys(clip, channel, all[channel]);
        // merge takes over only joints that are missing in this channel. So a clip may replace the
        // Turn of a joint and still inherit its Move. Inherited keys keep the looping and the
        // mirroring of the clip that they come from.
        all[channel].merge(base[channel]);
    }
    return all;
}

using Poses = std::map<std::string, JointPose>;

// The part of p_vector at right angles to p_direction, with length 1. p_direction must have length
// 1 itself.
Vector3 Across(Vector3 p_vector, Vector3 p_direction) {
    return (p_vector - p_direction * Dot(p_vector, p_direction)).Normalized();
}

/// The smallest turn from one direction to another.
Quaternion Swing(Vector3 p_from, Vector3 p_to) {
    // Both directions must have length 1. Adding 1 to the cosine halves the angle, as a quaternion
    // needs: for 90 degrees, the axis and the last part both have length 1 before they are
    // normalized.
    const Vector3 axis = Cross(p_from, p_to);
    return Quaternion{axis.X, axis.Y, axis.Z, 1 + Dot(p_from, p_to)}.Normalized();
}

/// Computes the poses of a clip's joints for one moment after the other.
class Poser {
public:
    // m_bones points into p_bones, which must outlive the poser. Unknown joints are refused here,
    // before any pose is computed. Objects have no bones, so their names aren't checked.
    Poser(Channels p_channels, std::span<const ModelBone> p_bones) : m_channels(std::move(p_channels)) {
        for (const ModelBone& bone : p_bones) m_bones.emplace(bone.Name, &bone);
        for (const auto& values : m_channels)
            for (const auto& [joint, value] : values)
                if (!m_bones.empty()) BoneNamed(joint);
        Demand(!m_bones.empty() || m_channels[REACH].empty(), "Reach: needs a Model with bones");
    }

    // Reach comes last, because it starts from the turns and moves of the bones above the limb.
    // Each call yields the same joints in the order of their names, and BuildClip relies on that.
    Poses At(float p_share) const {
        Poses poses;
        for (const auto& [joint, value] : m_channels[TURN])
            poses[joint].Turn = Quaternion::FromEuler(value.At(p_share));
        for (const auto& [joint, value] : m_channels[MOVE]) poses[joint].Move = value.At(p_share);
        for (const auto& [joint, value] : m_channels[SCALE]) poses[joint].Scale = value.At(p_share);
        for (const auto& [joint, value] : m_channels[REACH]) ReachWith(BoneNamed(joint), p_share, poses);
        return poses;
    }

private:
    const ModelBone& BoneNamed(const std::string& p_name) const {
        const auto found = m_bones.find(p_name);
        if (found == m_bones.end()) throw ArtError("the model has no bone \"" + p_name + "\"");
        return *found->second;
    }

    const ModelBone& ParentOf(const ModelBone& p_bone) const {
        Demand(p_bone.Parent.has_value(), "Reach: a bone that reaches needs three above it");
        return BoneNamed(*p_bone.Parent);
    }

    /// Converts from the bone to the model. Scales are ignored, because they only squash parts.
    Matrix FrameOf(const ModelBone& p_bone, const Poses& p_poses) const {
        const auto found = p_poses.find(p_bone.Name);
        const JointPose pose = found == p_poses.end() ? JointPose() : found->second;
        if (!p_bone.Parent) return Matrix::From(p_bone.At + pose.Move, pose.Turn);
        const ModelBone& parent = ParentOf(p_bone);
        // Bones have their places in the model, so the difference of two is the offset from the
        // parent at rest. A bone without a pose counts as resting.
        return FrameOf(parent, p_poses) * Matrix::From(p_bone.At - parent.At + pose.Move, pose.Turn);
    }

    // Solves the triangle of upper bone, lower bone and the way to the goal. Turn keys of the
    // upper and the middle joint are overwritten, but their Move keys still count in part: that of
    // the upper one shifts the start of the limb.
    void ReachWith(const ModelBone& p_end, float p_share, Poses& p_poses) const {
        const ModelBone &middle = ParentOf(p_end), &upper = ParentOf(middle);
        const Vector3 upperRest = middle.At - upper.At, lowerRest = p_end.At - middle.At;
        const Vector3 restWay = (p_end.At - upper.At).Normalized(), restBend = Across(upperRest, restWay);
        // A straight limb has no side to which it bends, so neither restBend nor the plane of the
        // limb would be defined.
        Demand(Dot(upperRest, restBend) > 1e-3f, "Reach: the limb must be a little bent at rest");
        const Quaternion above = FrameOf(ParentOf(upper), p_poses).Rotation();
        const Vector3 toGoal = m_channels[REACH].at(p_end.Name).At(p_share) - FrameOf(upper, p_poses).Position;
        const Vector3 way = toGoal.Normalized();
        const auto wanted = m_channels[BEND].find(p_end.Name);
        // Without Bend keys, the knee or elbow keeps its side from the rest pose, carried along as
        // the limb swings towards the goal.
        const Vector3 bend = Across(wanted != m_channels[BEND].end() ? wanted->second.At(p_share)
                                                                     : Swing(above * restWay, way) * above * restBend,
                                    way);
        const float a = upperRest.Length(), b = lowerRest.Length();
        // A goal out of reach is approached as far as the bones allow: lengths 3 and 4 cover
        // distances from just above 1 to 7.
        const float distance = Clamp(toGoal.Length(), std::abs(a - b) + 1e-3f, a + b);
        // The law of cosines. Lengths 3 and 4 with a distance of 5 put the middle joint 1.8 along
        // the way and 2.4 to the side.
        const float along = (distance * distance + a * a - b * b) / (2 * distance);
        const Vector3 toMiddle = way * along + bend * std::sqrt(std::max(a * a - along * along, 0.f));
        // Takes the bone from its rest direction to the present one, and the normal of the limb's
        // plane along with it. A direction alone would leave the twist about the bone open.
        const auto turnOf = [&](Vector3 p_rest, Vector3 p_now) {
            return Quaternion::LookRotation(p_now, Cross(way, bend)) *
                   Quaternion::LookRotation(p_rest, Cross(restWay, restBend)).Inverse();
        };
        const Quaternion upperTurn = turnOf(upperRest, toMiddle);
        const Quaternion lowerTurn = turnOf(lowerRest, way * distance - toMiddle);
        // The turns found so far are relative to the model. Each is stored relative to its parent,
        // so the parent's turn is taken off on the left.
        p_poses[upper.Name].Turn = above.Inverse() * upperTurn;
        p_poses[middle.Name].Turn = upperTurn.Inverse() * lowerTurn;
        Quaternion& endTurn = p_poses[p_end.Name].Turn;
        // Keys for the end are relative to the model, so a foot can stay level while the leg
        // moves. Without keys, the end follows the lower bone.
        if (m_channels[TURN].contains(p_end.Name)) endTurn = lowerTurn.Inverse() * endTurn;
    }

    const Channels m_channels;
    std::map<std::string, const ModelBone*> m_bones;
};

bool StandsStill(const AnimationClip::Track& p_track) {
    const JointPose& first = p_track.Frames[0];
    return std::ranges::all_of(p_track.Frames, [&](const JointPose& p_pose) {
        return p_pose.Turn == first.Turn && p_pose.Move == first.Move && p_pose.Scale == first.Scale;
    });
}

}

// ChannelsOf has already refused an unknown name when at() looks it up. All tracks get the same
// number of frames, except those that are cut to one.
AnimationClip BuildClip(const std::string& p_name, const std::map<std::string, ClipText>& p_clips,
                        std::span<const ModelBone> p_bones) {
    const Poser poser(ChannelsOf(p_name, p_clips), p_bones);
    const ClipText& text = p_clips.at(p_name);
    Demand(text.Seconds > 0 && text.Seconds <= 120, "Seconds: must be above 0, and 120 at most");
    AnimationClip clip{p_name, text.Seconds, text.Loops};
    // A clip of 2 seconds has 80 steps and thus 81 frames, with share 0 and share 1 both included.
    // One of 0.3 seconds would have 12 steps and gets 24.
    const float steps = std::max(std::ceil(text.Seconds * FRAMES_A_SECOND), 24.f);
    for (float step = 0; step <= steps; ++step) {
        size_t track = 0;
        // Tracks are created in the first step and afterwards matched by position alone.
        for (const auto& [joint, pose] : poser.At(step / steps)) {
            if (step == 0) clip.Tracks.push_back({joint});
            clip.Tracks[track++].Frames.push_back(pose);
        }
    }
    for (AnimationClip::Track& track : clip.Tracks) {
        // One frame is enough for a joint whose frames are all exactly equal, and shrink_to_fit
        // then gives the memory of the others back.
        if (StandsStill(track)) track.Frames.resize(1);
        track.Frames.shrink_to_fit();
    }
    return clip;
}

}
