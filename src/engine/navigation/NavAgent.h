#pragma once
#include "engine/navigation/NavMesh.h"

namespace Drovix::Engine {

/// Walks a pose along the way to a destination. It moves no object, and takes no notice of other agents.
class NavAgent {
public:
    bool CanMove = true;
    bool EnableRotation = true;
    float MaxSpeed = 1;         ///< metres a second
    float RotationSpeed = 360;  ///< degrees a second

    /// To be set before each step: others may have moved or turned it.
    Vector3 Position;
    Quaternion Rotation = Quaternion::IDENTITY;

    Vector3 Destination() const { return m_destination; }
    /// The way is searched in one of the next steps; until then it keeps to the one it has.
    void SetDestination(Vector3 p_destination);
    void ClearPath();

    bool HasPath() const { return !m_corners.empty(); }
    /// It is as near to its destination as one can get.
    bool ReachedEndOfPath() const { return !m_isPathOld && HasPath() && m_next == m_corners.size(); }

    void Step(const NavMesh& p_mesh, float p_seconds);

private:
    void Walk(float p_metres);

    Vector3 m_destination;
    PooledVector<Vector3> m_corners;
    size_t m_next = 0;
    Vector3 m_leftAt;  // by the last step
    bool m_isPathOld = false;
    float m_pathAge = 0;
};

}
