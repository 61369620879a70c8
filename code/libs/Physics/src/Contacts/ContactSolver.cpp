#include "Physics/src/Contacts/ContactSolver.h"

#include "Physics/CompdObj.h"
#include "Physics/src/Bodies/Rotation.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr float SmallestPenetration = 1e-6f;
constexpr float SmallestVelocityChange = 1e-5f;
constexpr float Friction = 0.9f;
constexpr float MaxTurn = 0.0087266f; // half a degree, for one penetration

constexpr float Signs[2] = { 1, -1 }; // of the sides: A gives way along the normal

// The contacts that still need work: the search for the worst passes no others.
template<float ContactResolveData::*Need>
class PendingContacts
{
public:
    PendingContacts(const ContactGroup& group, float threshold) : m_threshold(threshold)
    {
        for (Contact* contact = group.m_pFirst; contact; contact = contact->m_resolve.m_pNextInGroup)
        {
            contact->m_resolve.m_pending = false;
            Reconsider(*contact);
        }
    }

    void Reconsider(Contact& contact)
    {
        if (contact.m_resolve.*Need > m_threshold && !std::exchange(contact.m_resolve.m_pending, true))
            contact.m_resolve.m_pNextPending = std::exchange(m_pFirst, &contact);
    }

    // Null when all are done.
    Contact* FindWorst()
    {
        Contact* worst = nullptr;
        float most = m_threshold;
        for (Contact** link = &m_pFirst; *link;)
        {
            ContactResolveData& resolve = (*link)->m_resolve;
            if (resolve.*Need > most)
            {
                most = resolve.*Need;
                worst = *link;
            }
            resolve.m_pending = resolve.*Need > m_threshold;
            if (resolve.m_pending)
                link = &resolve.m_pNextPending;
            else
                *link = resolve.m_pNextPending;
        }
        return worst;
    }

private:
    Contact* m_pFirst = nullptr;
    float m_threshold;
};

// Calls visit(contact, the body's side of it).
template<class Visit>
void ForEachContactOf(const RigidBody& body, Visit visit)
{
    for (const RBResolveData& pair : body.m_pContacts->m_lstPairs)
        for (Contact* const contact : pair.GetContacts())
            visit(*contact, contact->m_sides[Contact::A].m_pBody == &body ? Contact::A : Contact::B);
}

// How readily one side gives way along the normal, by moving and by turning.
struct Compliance
{
    float m_linear = 0;
    float m_angular = 0;
    Vec3 m_turn = {}; // under a unit push

    Compliance(const ContactSide& side, const Vec3& normal)
    {
        if (!side.m_pBody || side.m_pBody->m_immovable)
            return;
        m_linear = side.m_pBody->m_inverseMass;
        m_turn = side.m_pBody->m_inverseInertia.Transform(side.m_lever.Cross(normal));
        m_angular = m_turn.Cross(side.m_lever).Dot(normal);
    }
    float GetTotal() const { return m_linear + m_angular; }
};

// Moves the side's point along the normal as a push of that strength would. Returns the body's turn.
Vec3 GiveWay(const ContactSide& side, const Vec3& normal, const Compliance& compliance, float push)
{
    const float limit = side.m_lever.Cross(normal).Length() * MaxTurn;
    const float byTurning = std::clamp(push * compliance.m_angular, -limit, limit);
    const Vec3 turn = byTurning != 0 ? compliance.m_turn * (byTurning / compliance.m_angular) : Vec3{};

    RigidBody& body = *side.m_pBody;
    body.m_position += normal * (push * compliance.GetTotal() - byTurning);
    body.SetOrientation(TurnBy(body.m_orientation, turn));
    return turn;
}

// The velocity change of the contact for each unit of impulse, both along its basis.
Matrix33 GetResponse(const Contact& contact, float inverseMass)
{
    Matrix33 response = Matrix33::Diagonal({ inverseMass, inverseMass, inverseMass });
    for (const ContactSide& side : contact.m_sides)
        if (side.m_pBody)
        {
            const Matrix33 torques = { side.m_lever.Cross(contact.m_basis.m_x),
                                       side.m_lever.Cross(contact.m_basis.m_y),
                                       side.m_lever.Cross(contact.m_basis.m_z) };
            response = response + torques * side.m_pBody->m_inverseInertia * torques.Transposed();
        }
    return response;
}

// Along the contact's basis.
Vec3 ComputeImpulse(const Contact& contact)
{
    float inverseMass = 0;
    for (const ContactSide& side : contact.m_sides)
        if (side.m_pBody && !side.m_pBody->m_immovable)
            inverseMass += side.m_pBody->m_inverseMass;
    if (inverseMass == 0)
        return {};

    // What would make the two points stick.
    const Matrix33 response = GetResponse(contact, inverseMass);
    const float desired = contact.m_resolve.m_desiredVelocityChange;
    const Vec3 impulse =
        response.Inverse().Transform({ -contact.m_velocity.x, -contact.m_velocity.y, desired });
    const float planar = std::sqrt(impulse.x * impulse.x + impulse.y * impulse.y);
    if (planar <= Friction * impulse.z || planar == 0)
        return impulse;

    // Friction cannot give that much: they slide.
    const Vec3 sliding = { impulse.x * Friction / planar, impulse.y * Friction / planar, 1 };
    const float gain = response.m_z.Dot(sliding);
    return gain > 0 ? sliding * (desired / gain) : Vec3{ 0, 0, desired / response.m_z.z };
}
}

void ResolvePenetrations(const ContactGroup& group, int turns, float seconds)
{
    PendingContacts<&ContactResolveData::m_penetration> pending(group, SmallestPenetration);
    int resolutions = 0;
    for (Contact* worst; resolutions < turns && (worst = pending.FindWorst()); ++resolutions)
    {
        const Vec3 normal = worst->GetNormal();
        const Compliance compliances[2] = { { worst->m_sides[Contact::A], normal },
                                            { worst->m_sides[Contact::B], normal } };
        const float push =
            worst->m_resolve.m_penetration / (compliances[0].GetTotal() + compliances[1].GetTotal());
        if (!std::isfinite(push)) // neither can move
        {
            worst->m_resolve.m_penetration = 0;
            continue;
        }
        for (const int i : { Contact::A, Contact::B })
        {
            if (compliances[i].GetTotal() == 0)
                continue;
            const Vec3 turn = GiveWay(worst->m_sides[i], normal, compliances[i], Signs[i] * push);
            const RigidBody& body = *worst->m_sides[i].m_pBody;
            ForEachContactOf(body,
                             [&](Contact& contact, int side)
                             {
                                 ContactSide& moved = contact.m_sides[side];
                                 moved.m_lever += turn.Cross(moved.m_lever);
                                 moved.m_point = body.m_worldMatrix.TransformPoint(moved.m_localPoint);
                                 contact.UpdatePenetration();
                                 pending.Reconsider(contact);
                             });
            if (CompdObj* const compound = body.m_pCompound)
                compound->PlaceParts();
        }
    }
    if (resolutions > 0) // the levers have turned
        for (Contact* contact = group.m_pFirst; contact; contact = contact->m_resolve.m_pNextInGroup)
            contact->UpdateVelocity(seconds);
}

void ResolveVelocities(const ContactGroup& group, int turns)
{
    PendingContacts<&ContactResolveData::m_desiredVelocityChange> pending(group, SmallestVelocityChange);
    int resolutions = 0;
    for (Contact* worst; resolutions < turns && (worst = pending.FindWorst()); ++resolutions)
    {
        const Vec3 impulse = worst->m_basis.Transform(ComputeImpulse(*worst));
        if (!std::isnormal(impulse.LengthSquared())) // neither can move
        {
            worst->m_resolve.m_desiredVelocityChange = 0;
            continue;
        }
        for (const int i : { Contact::A, Contact::B })
        {
            RigidBody* const body = worst->m_sides[i].m_pBody;
            if (!body)
                continue;
            const Vec3 push = impulse * Signs[i];
            const Vec3 linear = push * body->m_inverseMass;
            const Vec3 angular = body->m_inverseInertia.Transform(worst->m_sides[i].m_lever.Cross(push));
            body->m_velocity += linear;
            body->m_angularVelocity += angular;
            ForEachContactOf(*body,
                             [&](Contact& contact, int side)
                             {
                                 const Vec3 change = linear + angular.Cross(contact.m_sides[side].m_lever);
                                 contact.m_velocity += contact.m_basis.Project(change) * Signs[side];
                                 contact.UpdateDesiredVelocityChange();
                                 pending.Reconsider(contact);
                             });
        }
    }
}
