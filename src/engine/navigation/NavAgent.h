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

    /// The owner sets these before each step: something else may have moved or turned its figure.
    Vector3 Position;
    Quaternion Rotation = Quaternion::IDENTITY;

    Vector3 Destination() const { return m_destination; }
    /// The new way is searched in one of the next steps; until then the agent keeps to its old one.
    void SetDestination(Vector3 p_destination);
    void ClearPath();

    bool HasPath() const { return !m_corners.empty(); }
    /// The agent is as near to its destination as one can get.
    bool ReachedEndOfPath() const { return !m_isPathOld && HasPath() && m_next == m_corners.size(); }

    void Step(const NavMesh& p_mesh, float p_seconds);

private:
    void Walk(float p_metres);

    Vector3 m_destination;
    PooledVector<Vector3> m_corners;
    size_t m_next = 0;
    Vector3 m_leftAt;  // where the last step left the agent
    bool m_isPathOld = false;
    float m_pathAge = 0;
};

}
