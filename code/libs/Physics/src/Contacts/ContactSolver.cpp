/*
 * Resolves one group of contacts at a time: it picks the contact with the greatest need, satisfies
 * that one alone, and updates every contact of the bodies that this moved. One pass does so for
 * overlaps by shifting and turning bodies, the other for velocities by impulses. Both stop when no
 * need exceeds a small threshold or the turns run out. The needs lie in one shared list that each
 * pass refills, so only one PendingContacts may be in use at a time.
 */
#include "Physics/src/Contacts/ContactSolver.h"

#include "Base/Simd.h"
#include "Physics/CompdObj.h"
#include "Physics/src/Bodies/Rotation.h"

#include <algorithm>
#include <bit>
#include <cmath>

using namespace Simd;

namespace
{
constexpr float SmallestPenetration = 1e-6f;
constexpr float SmallestVelocityChange = 1e-5f;
constexpr float Friction = 0.9f;
constexpr float MaxTurn = 0.0087266f; // half a degree, for one penetration

constexpr float Signs[2] = { 1, -1 }; // of the sides: A gives way along the normal

// What the contacts of a group need, side by side: the search for the worst comes before each resolution.
struct NeedBlock
{
    // Must be a multiple of four, as the needs are read four at a time.
    static constexpr int Size = 64;

    float m_needs[Size]; // 0 behind the last
    Contact* m_contacts[Size];

    float GetMost() const
    {
        Float4 most = Splat(0);
        for (int i = 0; i < Size; i += 4)
            most = _mm_max_ps(_mm_loadu_ps(m_needs + i), most); // in this order it passes over NaN
        // Folds the four lanes into the first. From 1, 5, 3, 2, the swapped halves make it 3, 5,
        // 3, 5, and the swapped neighbours then bring 5 to the front.
        most = _mm_max_ps(most, Swizzle<2, 3, 0, 1>(most));
        return _mm_cvtss_f32(_mm_max_ps(most, Swizzle<1, 0, 3, 2>(most)));
    }

    // Of those with that need, the one that became pending last.
    Contact* FindLatest(float need) const
    {
        Contact* latest = nullptr;
        // Each set bit is a lane with that need, and the step clears the lowest: 0110 becomes
        // 0100. The need asked for must be above 0, or it would match the places behind the last
        // contact, whose pointers are not set.
        for (int i = 0; i < Size; i += 4)
            for (unsigned equals = _mm_movemask_ps(_mm_cmpeq_ps(_mm_loadu_ps(m_needs + i), Splat(need)));
                 equals != 0; equals &= equals - 1)
                if (Contact* const contact = m_contacts[i + std::countr_zero(equals)];
                    !latest || contact->m_resolve.m_turn > latest->m_resolve.m_turn)
                    latest = contact;
        return latest;
    }
};

PooledList<NeedBlock> s_lstNeeds;

// Contacts whose need is above the threshold are pending.
template<float ContactResolveData::*Need>
class PendingContacts
{
public:
    PendingContacts(const ContactGroup& group, float threshold) : m_threshold(threshold)
    {
        s_lstNeeds.RemoveAll();
        int place = NeedBlock::Size;
        for (Contact* contact = group.m_pFirst; contact; contact = contact->m_resolve.m_pNextInGroup)
        {
            if (place == NeedBlock::Size)
            {
                // Zero also stands for "not pending yet", so that the first Reconsider counts each
                // needy contact as new.
                std::ranges::fill(s_lstNeeds.AddBack()->m_needs, 0.0f);
                place = 0;
            }
            NeedBlock& block = *s_lstNeeds.GetLast();
            block.m_contacts[place] = contact;
            contact->m_resolve.m_turn = 0;
            // The contact writes its need straight into the block from now on. The pointer holds
            // only until the next pass refills the list.
            contact->m_resolve.m_pNeed = &block.m_needs[place++];
            Reconsider(*contact);
        }
    }

    // Without branches: which contacts come to be pending is anybody's guess.
    void Reconsider(Contact& contact)
    {
        ContactResolveData& resolve = contact.m_resolve;
        const float need = resolve.*Need;
        // One only when the need crosses the threshold upwards, so the old need must be read
        // before it is overwritten. With m_turn at 7 and a contact of turn 3, a crossing makes
        // both 8; otherwise the contact keeps max(3, 0) = 3.
        const int becomesPending = (need > m_threshold) & !(*resolve.m_pNeed > m_threshold);
        m_turn += becomesPending;
        resolve.m_turn = std::max(resolve.m_turn, m_turn * becomesPending);
        *resolve.m_pNeed = need;
    }
    // Clears the contact's own value too. It can become pending again once a neighbour's move has
    // it worked out anew.
    void GiveUp(Contact& contact) { *contact.m_resolve.m_pNeed = contact.m_resolve.*Need = 0; }

    // Null when all are done. Of equals, the one that became pending last: in a fixed order, a ball that lies
    // on the seam of two triangles would never come to rest.
    Contact* FindWorst()
    {
        Contact* worst = nullptr;
        float most = m_threshold;
        for (const NeedBlock& block : s_lstNeeds)
        {
            const float need = block.GetMost();
            if (!(need > m_threshold && need >= most))
                continue;
            Contact* const latest = block.FindLatest(need);
            // The first candidate is above the threshold at which `most` starts, so `worst` is not
            // read while it is still null.
            if (need > most || latest->m_resolve.m_turn > worst->m_resolve.m_turn)
                worst = latest;
            most = need;
        }
        return worst;
    }

private:
    float m_threshold;
    int m_turn = 0;
};

Float4 Load(const WideVec3& v)
{
    return _mm_loadu_ps(&v.x);
}
void Store(WideVec3* out, Float4 v)
{
    _mm_storeu_ps(&out->x, v);
}
// Of these two, the fourth number does not matter.
Float4 Cross(Float4 a, Float4 b)
{
    return Swizzle<1, 2, 0, 3>(a) * Swizzle<2, 0, 1, 3>(b) - Swizzle<2, 0, 1, 3>(a) * Swizzle<1, 2, 0, 3>(b);
}

float Dot(Float4 a, Float4 b)
{
    const Float4 products = a * b;
    return _mm_cvtss_f32(products + Lane<1>(products) + Lane<2>(products));
}

Float4 ProjectOntoBasis(const Contact& contact, Float4 v)
{
    // Each component of the result is the vector's share along one axis of the basis, the third
    // being that along the normal.
    return Lane<0>(v) * Load(contact.m_basisColumns[0]) + Lane<1>(v) * Load(contact.m_basisColumns[1]) +
           Lane<2>(v) * Load(contact.m_basisColumns[2]);
}

// Calls visit(contact, the body's side of it).
template<class Visit>
void ForEachContactOf(const RigidBody& body, Visit visit)
{
    // Needs the main body of a compound, not a part, since contacts name only the main body.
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
        // A side that cannot move keeps zeros, and so leaves the whole correction to the other.
        if (!side.m_pBody || side.m_pBody->m_immovable)
            return;
        m_linear = side.m_pBody->m_inverseMass;
        m_turn = side.m_pBody->m_inverseInertia.Transform(side.m_lever.Cross(normal));
        // The turn carries the point along, and only the share along the normal counts. With a
        // lever of (1, 0, 0), a normal of (0, 1, 0) and an inverse inertia of 1, the turn is (0,
        // 0, 1) and the share 1.
        m_angular = m_turn.Cross(side.m_lever).Dot(normal);
    }
    float GetTotal() const { return m_linear + m_angular; }
};

// Moves the side's point along the normal as a push of that strength would. Returns the body's turn.
Vec3 GiveWay(const ContactSide& side, const Vec3& normal, const Compliance& compliance, float push)
{
    // Treating a turn as a straight shift of the point holds only for small angles, so turning is
    // capped and moving makes up the rest. With a push of 0.1, both compliances 1 and an arm of 1,
    // the point has to go 0.2: turning gives 0.0087 and moving 0.1913.
    const float limit = side.m_lever.Cross(normal).Length() * MaxTurn;
    const float byTurning = std::clamp(push * compliance.m_angular, -limit, limit);
    // The test also avoids dividing by an angular compliance of zero.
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
            // Each row is the torque of a unit impulse along one axis. The product below turns
            // these into the spin they cause, and that back into velocity at the contact, so off
            // the diagonal stands how a push along one axis moves the point along another.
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
    // Without any mass to move, the response could not be inverted.
    if (inverseMass == 0)
        return {};

    // What would make the two points stick.
    const Matrix33 response = GetResponse(contact, inverseMass);
    const float desired = contact.m_resolve.m_desiredVelocityChange;
    // Asks for the sliding to be cancelled along both tangents and for the desired change along
    // the normal.
    const Vec3 impulse =
        response.Inverse().Transform({ -contact.m_velocity.x, -contact.m_velocity.y, desired });
    const float planar = std::sqrt(impulse.x * impulse.x + impulse.y * impulse.y);
    // Friction holds up to 0.9 of the normal impulse: (0.8, 0, 1) sticks, (1.2, 0, 1) slides. An
    // impulse with no sideways part returns here as well, which keeps the division below from
    // being by zero.
    if (planar <= Friction * impulse.z || planar == 0)
        return impulse;

    // Friction cannot give that much: they slide.
    const Vec3 sliding = { impulse.x * Friction / planar, impulse.y * Friction / planar, 1 };
    // Friction itself changes the speed along the normal, so the impulse is scaled to reach the
    // desired change in spite of it. For a row of (-0.2, 0, 1) and sliding of (0.9, 0, 1), the
    // gain is 0.82; a desired 0.41 then needs (0.45, 0, 0.5). If friction would eat up the whole
    // gain, the push goes along the normal alone.
    const float gain = response.m_z.Dot(sliding);
    return gain > 0 ? sliding * (desired / gain) : Vec3{ 0, 0, desired / response.m_z.z };
}
}

void InitContactSolver(MemHeapId heap)
{
    s_lstNeeds.Init("Physics:ContactList:Needs_LST", heap, 16);
}

void TermContactSolver()
{
    s_lstNeeds.Reset();
}

void ResolvePenetrations(const ContactGroup& group, int turns, float seconds)
{
    PendingContacts<&ContactResolveData::m_penetration> pending(group, SmallestPenetration);
    int resolutions = 0;
    for (Contact* worst; resolutions < turns && (worst = pending.FindWorst()); ++resolutions)
    {
        const Vec3 normal = worst->GetNormal();
        // Both are worked out before either side moves, so that the two share one push.
        const Compliance compliances[2] = { { worst->m_sides[Contact::A], normal },
                                            { worst->m_sides[Contact::B], normal } };
        const float push =
            worst->m_resolve.m_penetration / (compliances[0].GetTotal() + compliances[1].GetTotal());
        if (!std::isfinite(push)) // neither can move
        {
            // Without this the same contact would be found again until the turns were used up.
            pending.GiveUp(*worst);
            continue;
        }
        for (const int i : { Contact::A, Contact::B })
        {
            // Also keeps GiveWay from a side without a body, whose compliance is zero.
            if (compliances[i].GetTotal() == 0)
                continue;
            const Float4 turn = Load(GiveWay(worst->m_sides[i], normal, compliances[i], Signs[i] * push));
            const RigidBody& body = *worst->m_sides[i].m_pBody;
            const Rows world = Load(body.m_worldMatrix);
            // The resolved contact is among these, so its own need sinks here too. Normals stay as
            // they were; only levers, points and depths follow the body.
            ForEachContactOf(body,
                             [&](Contact& contact, int side)
                             {
                                 ContactSide& moved = contact.m_sides[side];
                                 const Float4 lever = Load(moved.m_lever);
                                 Store(&moved.m_lever, lever + Cross(turn, lever));
                                 Store(&moved.m_point, world.TransformPoint(Load(moved.m_localPoint)));
                                 // Positive while the bodies overlap: with an upward normal and
                                 // A's point 0.02 below B's, the penetration is 0.02.
                                 const Float4 gap = Load(contact.m_sides[Contact::B].m_point) -
                                                    Load(contact.m_sides[Contact::A].m_point);
                                 contact.m_resolve.m_penetration = Dot(gap, Load(contact.GetNormal()));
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
        // Takes in zero, infinite and NaN alike, so that none of them reaches a velocity.
        if (!std::isnormal(impulse.LengthSquared())) // neither can move
        {
            pending.GiveUp(*worst);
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
                                 const Float4 lever = Load(contact.m_sides[side].m_lever);
                                 // The change at the contact point is that of the body plus its
                                 // spin across the lever. It counts negatively for side B, as a
                                 // contact's velocity is that of A less that of B.
                                 const Float4 change =
                                     ProjectOntoBasis(contact, Load(linear) + Cross(Load(angular), lever));
                                 Store(&contact.m_velocity,
                                       Load(contact.m_velocity) + change * Splat(Signs[side]));
                                 // The desired change follows from the new velocity, and has to be
                                 // renewed before Reconsider reads it.
                                 contact.UpdateDesiredVelocityChange();
                                 pending.Reconsider(contact);
                             });
        }
    }
}
