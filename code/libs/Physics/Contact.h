#pragma once

#include "Base/Math.h"
#include "Base/PooledList.h"
#include "Physics/Matrix33.h"

#include <cmath>
#include <cstdint>
#include <span>

struct Contact;
struct RigidBody;

// What rigid bodies touch. Owners may read it between steps, from RigidBody::m_pContacts on.

// As wide as a vector register, since the solver updates each contact hundreds of times a step.
struct WideVec3 : Vec3
{
    float m_unused = 0;

    WideVec3() = default;
    constexpr WideVec3(const Vec3& v) : Vec3(v) {}
};

struct ContactSide
{
    RigidBody* m_pBody;      // of a compound the main body; null for the static world, which is always B
    RigidBody* m_pPart;      // of a compound
    std::int32_t m_material; // index of its name in the database, -1: none
    WideVec3 m_point;
    WideVec3 m_localPoint; // in the body's frame
    WideVec3 m_lever;      // from the body's position to the middle of the two points
};

// What the solver has yet to do about a contact.
struct ContactResolveData
{
    float m_penetration;           // below 0: apart
    float m_desiredVelocityChange; // along the normal
    float m_freeSpeed;             // at which the two may close without meeting in the next step
    float m_gainedSpeed;           // along the normal, in this very step: it does not bounce back
    Contact* m_pNextInGroup;
    float* m_pNeed; // its place in the solver's search for the worst
    int m_turn;     // grows with each contact that comes to need work
    bool m_grouped;
};

struct Contact
{
    static constexpr int A = 0;
    static constexpr int B = 1;

    ContactResolveData m_resolve;
    ContactSide m_sides[2];
    Matrix33 m_basis;           // two tangents, then the normal
    WideVec3 m_basisColumns[3]; // the same, to take vectors into it
    WideVec3 m_velocity;        // of A's point less that of B's, along the basis
    float m_restitution;

    const Vec3& GetNormal() const { return m_basis.m_z; } // the way that frees A

    // After the bodies have moved.
    void Update(float seconds);
    void UpdateVelocity(float seconds);

    // After a point has moved, and after m_velocity has changed.
    void UpdatePenetration()
    {
        m_resolve.m_penetration = (m_sides[B].m_point - m_sides[A].m_point).Dot(GetNormal());
    }
    void UpdateDesiredVelocityChange()
    {
        constexpr float SlowestBounce = 0.5f;
        const float speed = m_velocity.z;
        const bool bounces = std::fabs(speed) >= SlowestBounce && m_resolve.m_freeSpeed == 0;
        m_resolve.m_desiredVelocityChange =
            -speed - (bounces ? m_restitution * (speed - m_resolve.m_gainedSpeed) : m_resolve.m_freeSpeed);
    }

    bool IsSame(const Contact& other) const;
};

// The contacts of a body with one other.
struct RBResolveData
{
    static constexpr int MaxContacts = 6;

    RigidBody* m_pOther; // null: the static world
    Contact* m_contacts[MaxContacts];
    std::uint32_t m_count;

    std::span<Contact* const> GetContacts() const { return { m_contacts, m_count }; }
};

struct RigidBodyContactEntry
{
    RigidBody* m_pBody;
    PooledList<RBResolveData> m_lstPairs;

    // The step's own.
    Matrix44 m_testedMatrix;
    std::uint32_t m_lastStep;
    bool m_settled;
    bool m_grouped;
    RigidBodyContactEntry* m_pNextToGroup;
};
