/*
 * Moves an agent along the corners of a path and turns it to where it went. SetDestination merely
 * marks the path as old; Step then searches for a new one, walks and turns, in this order.
 */
#include "engine/navigation/NavAgent.h"

namespace Drovix::Engine {

static Vector3 Flat(Vector3 p_way) { return {p_way.X, 0, p_way.Z}; }

void NavAgent::SetDestination(Vector3 p_destination) {
    m_destination = p_destination;
    m_isPathOld = true;
}

void NavAgent::ClearPath() {
    m_corners.clear();
    m_next = 0;
    m_isPathOld = false;
}

void NavAgent::Step(const NavMesh& p_mesh, float p_seconds) {
    // An agent that chases somebody gets a new destination in every step: it searches less often than that.
    constexpr float SEARCH_INTERVAL = 0.3f, JUMP = 1;
    // Something other than Step has moved the agent by more than a metre, so the old corners no
    // longer lead on from here.
    if (HasPath() && Flat(Position - m_leftAt).Length() > JUMP) {
        ClearPath();
        m_isPathOld = true;
    }
    m_pathAge += p_seconds;
    // With no corners left it searches at once; otherwise the old path serves until it is 0.3
    // seconds old.
    if (m_isPathOld && (m_next == m_corners.size() || m_pathAge >= SEARCH_INTERVAL)) {
        ClearPath();
        m_corners = p_mesh.FindPath(Position, m_destination).Corners;
        m_pathAge = 0;
    }

    const Vector3 from = Position;
    if (CanMove) Walk(MaxSpeed * p_seconds);
    m_leftAt = Position;
    const Vector3 way = Flat(Position - from);
    if (!EnableRotation || way.SqrLength() < 1e-8f) return;
    const Quaternion ahead = Quaternion::LookRotation(way);
    const float angle = Angle(Rotation, ahead);
    Rotation = angle <= RotationSpeed * p_seconds ? ahead : Slerp(Rotation, ahead, RotationSpeed * p_seconds / angle);
}

void NavAgent::Walk(float p_metres) {
    for (; m_next < m_corners.size(); ++m_next) {
        const Vector3 way = m_corners[m_next] - Position;
        const float length = Flat(way).Length();
        if (length > p_metres) {
            // The distance is measured flat, but the height changes in proportion: with 1 metre to
            // go and a corner 4 metres ahead and 2 up, the agent rises by 0.5.
            Position += way * (p_metres / length);
            return;
        }
        Position = m_corners[m_next];
        p_metres -= length;
    }
}

}
