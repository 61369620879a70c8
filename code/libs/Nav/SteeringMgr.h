#pragma once

#include "Base/Math.h"
#include "GameDB/GameDB.h"

// In a character's record, which keeps the first part up to date. One who only stands in the others' way, as
// the hero does, needs no more than the transform and the radius.
struct SteeringOwner
{
    void* m_pOwner = nullptr;
    const Matrix44* m_pTransform = nullptr;
    std::int32_t m_cell = -1;
    Vec3 m_desiredDirection = {};
    Vec3 m_goal = {}; // no way is taken from which this is out of view
    float m_radius = 0;
    GDBHandle m_ignored; // one member that may be walked into

    // The answer of SteeringMgr::Update. Without steering every way is shut, and the direction is the
    // desired.
    bool m_hasSteering = false;
    Vec3 m_steeringDirection = {};

    void Init(void* owner, const Matrix44* transform, float radius);
};

// Keeps moving characters out of each other's circles. Main thread only.
class SteeringMgr
{
public:
    static void Init();
    static void Shutdown();

    static void AddMember(const GDBHandle* member, SteeringOwner* owner);
    static void RemoveMember(const GDBHandle* member); // nothing when absent

    // Chooses this frame's direction of one member.
    static void Update(const GDBHandle* member);
};
