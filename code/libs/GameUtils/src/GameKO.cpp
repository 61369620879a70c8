/*
 * Drives a character through being knocked down and getting up, with a head-sized physics body
 * that follows the head bone. Init comes first; for each knock-down, Start decides whether the
 * character can play the kind in m_kind, and PlayAnim triggers it. UpdatePose then places the body
 * and keeps it from passing walls, and a later Update carries what physics did to the body over to
 * the character and rests the limbs on the ground. Animation events switch the limb phases and end
 * the whole.
 */
#include "GameUtils/GameKO.h"

#include "AnimMgr/AnimCommonInfo.h"
#include "AnimMgr/AnimObj.h"
#include "AnimMgr/AnimOutput.h"
#include "AnimMgr/Skeleton.h"
#include "GameUtils/LegIK.h"
#include "GameUtils/ProbeRay.h"
#include "Nav/NavMgr.h"
#include "Physics/PhysIntersect.h"
#include "Physics/PhysicsMgr.h"

#include <cmath>
#include <iterator>
#include <span>

namespace
{
constexpr float BlendMilliseconds = 200;
constexpr float HeadRadius = 0.15f; // of a skeleton of the usual size
constexpr float BounceDistance = 0.01f;
constexpr float LimbProbeLength = 5;
constexpr float GridHeightTolerance = 1;

// Indexed by the KO kind, so the order has to match that enumeration. A null entry names no state,
// and Start accepts such a kind without a lookup.
constexpr const char* States[] = {
    nullptr,
    "ko_small_front",
    "ko_small_back",
    "ko_small_left",
    "ko_small_right",
    "ko_small_front_nogetup",
    "ko_small_back_nogetup",
    "ko_small_left_nogetup",
    "ko_small_right_nogetup",
    "ko_medium_back",
    "ko_medium_front",
    "ko_medium_left",
    "ko_medium_right",
    "ko_large_back",
    "ko_large_left",
    "ko_large_right",
    "ko_large_front",
    "ko_large_spin_back",
    "ko_large_spin_left",
    "ko_large_spin_right",
    "ko_large_spin_front",
    "ko_small_fall",
    nullptr,
    "Struggle_Against_Husklings",
    "StealthKO",
    nullptr,
};
static_assert(std::size(States) == KO_BOUNCE + 1);

// Indexed by GameKO::Limb; each row gives the root, middle and end bone of a chain for the
// two-bone solver.
constexpr const char* ChainBones[GameKO::LIMB_COUNT][3] = {
    { "Spine", "Spine3", "Spine5" },
    { "Spine4", "Neck", "Head" },
    { "RightUpLeg", "RightLeg", "RightFoot" },
    { "LeftUpLeg", "LeftLeg", "LeftFoot" },
    { "RightArm", "RightForeArm", "RightHand" },
    { "LeftArm", "LeftForeArm", "LeftHand" },
};

// Whoever is felled as he gets up still hears the end of that, while he goes down.
void OnEnd(void* data, const char*, const char*)
{
    GameKO* const ko = static_cast<GameKO*>(data);
    if (ko->m_kind != KO_GET_UP && ko->m_pAnimObj->HasPendingState())
        return;
    ko->m_active = false;
    ko->m_kind = KO_NONE;
}

// Both ends of the phase clear m_ikStable, so targets are probed afresh until KO_IK_Stable
// arrives.
template<bool Begins>
void OnIKPhase(void* data, const char*, const char*)
{
    GameKO* const ko = static_cast<GameKO*>(data);
    ko->m_ikPhase = Begins;
    ko->m_ikStable = false;
}

void OnIKStable(void* data, const char*, const char*)
{
    static_cast<GameKO*>(data)->m_ikStable = true;
}

// Init and Shutdown both walk this table, so the callbacks added and removed stay the same.
constexpr struct
{
    const char* m_pName;
    AnimCommonInfo::EventCallback m_pfnCallback;
} Events[] = {
    { "KO_End", OnEnd },
    { "KO_IK_Begin", OnIKPhase<true> },
    { "KO_IK_Stable", OnIKStable },
    { "KO_IK_End", OnIKPhase<false> },
};

// This inverse holds only for rotation with translation, so the pose frame has to be free of
// scale.
Matrix44 GetWorldToPose(const Matrix44& world)
{
    Matrix44 inverse;
    MatrixInvertOrthonormal(&inverse, GetPoseFrame(world));
    return inverse;
}

bool IsWalkable(const Vec3& from, const Vec3& to)
{
    // A destination without a grid counts as not walkable, just like a blocked line.
    const NavData* grid = NavMgr::FindNavDataAt(CELL_ANY, to, GridHeightTolerance);
    return grid && grid->IsLineWalkable(from, to);
}

// The shift that keeps a head on this side of a wall which it would have passed within one frame: the physics
// step would push it out on the other.
Vec3 GetWayBack(const Vec3& from, const Vec3& to, float radius)
{
    // A normal with height 0.5 points 30 degrees above or below the horizontal, so surfaces
    // leaning up to 30 degrees from upright count as walls; floors and flatter slopes don't.
    constexpr float SteepestWall = 0.5f; // of the normal's height
    // Only the level part of the movement counts; the reach adds the radius, so that the front of
    // the head is tested and not just its centre.
    const Vec3 way = Flattened(to - from);
    const Vec3 reach = way + way.Normalized() * radius;
    RayQueryResult wall;
    if (way.IsZero() ||
        !PhysIntersect::RayTest(&wall, from, reach, CELL_ANY, PHYS_STATIC, {}, TRIANGLE_NO_BODIES) ||
        std::fabs(wall.m_normal.y) > SteepestWall)
        return {};
    // For a head-on wall, a way of 0.4 and a radius of 0.15 reach 0.55. A hit at fraction 0.6 lies
    // at 0.33 and gives a shift of -0.22, so the head stops at 0.18, one radius short of the wall.
    return reach * (wall.m_fraction - 1);
}

// All are probed in the animated pose, before any of them is bent.
void RestLimbs(GameKO* ko, const Matrix44& world, int cell, std::span<const GameKO::Limb> limbs)
{
    for (const GameKO::Limb limb : limbs)
    {
        GameKO::Chain& chain = ko->m_chains[limb];
        if (chain.m_end >= 0)
            ko->m_pAnimObj->GetBoneMatrix(&chain.m_endMatrix, chain.m_end);
        // Once the phase is stable the ground targets stay frozen, though the end matrices are
        // still read each time, as SolveLimb needs their height.
        if (!ko->m_ikStable)
            ko->ProbeLimb(world, &chain, cell);
    }
    for (const GameKO::Limb limb : limbs)
        ko->SolveLimb(world, ko->m_chains[limb]);
}
}

void GameKO::Init(AnimObj* animation, const GDBHandle& owner, std::uint32_t collisionMask)
{
    *this = {};
    m_pAnimObj = animation;
    for (int limb = 0; limb < LIMB_COUNT; ++limb)
    {
        const auto& [root, middle, end] = ChainBones[limb];
        m_chains[limb] = { animation->GetBoneIndex(root), animation->GetBoneIndex(middle),
                           animation->GetBoneIndex(end) };
    }
    // A skeleton without "Spine4" roots its neck chain at "Spine3". With neither, the root stays
    // negative and only a message is logged.
    if (m_chains[NECK].m_root < 0)
        m_chains[NECK].m_root = animation->GetBoneIndex("Spine3");
    if (m_chains[NECK].m_root < 0)
        LogHook("Can't find spine bone.  This may cause issues!");
    // The events keep this object's address as their data, so it must not move between Init and
    // Shutdown.
    if (AnimCommonInfo* info = animation->m_pCommonInfo)
        for (const auto& event : Events)
            info->AddEventCallback(event.m_pName, event.m_pfnCallback, this);

    const Skeleton* skeleton = animation->GetSkeleton();
    m_radius = HeadRadius * (skeleton ? skeleton->m_translationScale : 1);
    m_pBody = PhysicsMgr::CreateBVHObj("GameKO", true);
    m_pBody->SetShape(PRIM_SPHERE, &m_radius);
    m_pBody->m_owner = owner;
    m_pBody->m_exclusionGroup = static_cast<std::int32_t>(owner.m_id);
    m_pBody->m_collisionGroup = COLLISION_GROUP_HEAD;
    m_pBody->m_collisionMask = collisionMask;
    m_pBody->SetTransform(MatrixIdentity);
}

void GameKO::Shutdown()
{
    // Without a body there is nothing to undo, so a second call returns here.
    if (!m_pBody)
        return;
    if (AnimCommonInfo* info = m_pAnimObj->m_pCommonInfo)
        for (const auto& event : Events)
            info->RemoveEventCallback(event.m_pName, event.m_pfnCallback);
    PhysicsMgr::DestroyBVHObj(m_pBody);
    m_pBody = nullptr;
}

void GameKO::Start()
{
    // Getting up continues the knock-down that is under way, so m_active and the phase flags keep
    // their values.
    if (m_kind == KO_GET_UP)
        return;
    const char* const state = States[m_kind];
    // If the animation lacks the state, the KO stays inactive and PlayAnim does nothing.
    m_active = m_pAnimObj && (!state || m_pAnimObj->GetStateIndex(-1, state) >= 0);
    m_ikPhase = m_ikStable = m_blocked = false;
}

void GameKO::PlayAnim()
{
    if (!m_active)
        return;
    if (m_kind == KO_GET_UP)
    {
        m_pAnimObj->SetParamFlag("bGetUpFromKO");
        // Lets the legs be probed again while he rises.
        m_ikStable = false;
    }
    else if (m_kind == KO_BOUNCE)
        m_pAnimObj->SetParamFlag("bKOBounce");
    else if (m_kind > KO_NONE && m_kind < KO_BOUNCE)
        m_pAnimObj->RequestState(-1, States[m_kind], BlendMilliseconds, 0);
}

bool GameKO::UpdatePose(Matrix44* world, bool checkMovement)
{
    Matrix44 head = MatrixIdentity;
    if (m_chains[NECK].m_end >= 0)
        m_pAnimObj->GetBoneMatrix(&head, m_chains[NECK].m_end);
    // The body takes only a position from the head bone, with m_bodyOffset turned along with the
    // bone; its rotation stays that of the identity.
    Matrix44 placement = MakeTranslation((head * GetPoseFrame(*world)).TransformPoint(m_bodyOffset));
    if (m_active && m_kind != KO_SMALL_FALL)
    {
        // Measured from where the last call left the body, to catch a wall crossed in between. The
        // character gets the same shift, which keeps head and body together.
        const Vec3 back = GetWayBack(m_lastBodyPosition, placement.GetTranslation(), m_radius);
        placement.SetTranslation(placement.GetTranslation() + back);
        world->SetTranslation(world->GetTranslation() + back);
        // Only the kind changes here; the flag for the bounce goes out with the next PlayAnim.
        if (m_bounceAllowed && back.Length() > BounceDistance && m_kind != KO_GET_UP)
            m_kind = KO_BOUNCE;
    }
    m_pBody->MoveTo(placement);

    if (m_active && checkMovement)
    {
        // Once blocked, he is held at his last position by each checked call until Start or a
        // bounce in Update lifts the block.
        m_blocked = m_blocked || !IsWalkable(m_lastPosition, world->GetTranslation());
        if (m_blocked)
            world->SetTranslation(m_lastPosition);
    }
    // Stored after all corrections: the next wall and walk tests start from here, and Update
    // measures the push of the physics step against the body's position.
    m_lastPosition = world->GetTranslation();
    m_lastBodyPosition = placement.GetTranslation();
    return m_blocked;
}

void GameKO::Update(Matrix44* world, int cell)
{
    // A body placed at x = 2.0 and found at 2.1 moves the character by 0.1. This is left out in
    // the IK phase and while getting up.
    if (!m_ikPhase && m_kind != KO_GET_UP)
        world->SetTranslation(world->GetTranslation() + m_pBody->m_worldMatrix.GetTranslation() -
                              m_lastBodyPosition);
    if (m_kind != KO_SMALL_FALL)
    {
        // A push beyond the tolerance becomes a bounce, and the block is lifted so that the bounce
        // can move him.
        if (m_bounceAllowed && Distance(world->GetTranslation(), m_lastPosition) > BounceDistance)
        {
            m_kind = KO_BOUNCE;
            m_blocked = false;
        }
        FollowGround(world, cell);
    }

    constexpr Limb All[] = { SPINE, NECK, RIGHT_LEG, LEFT_LEG, RIGHT_ARM, LEFT_ARM };
    constexpr Limb Legs[] = { LEFT_LEG, RIGHT_LEG };
    if (m_ikPhase)
        RestLimbs(this, *world, cell, All);
    else if (m_kind == KO_GET_UP)
        RestLimbs(this, *world, cell, Legs);
}

void GameKO::FollowGround(Matrix44* world, int cell)
{
    // With an offset of 1 straight up, the ray runs from 1 above the position to 1 below it.
    // Without a hit the position itself is pinned; once stable, the pin no longer moves.
    if (!m_ikStable)
    {
        m_pinnedPosition = world->GetTranslation();
        ProbeRayHit hit;
        if (ProbeRay(m_pinnedPosition + m_probeOffset, -WorldUp, 2 * m_probeOffset.Length(), cell, &hit))
            m_pinnedPosition = hit.m_point;
    }
    world->SetTranslation(m_pinnedPosition);
}

void GameKO::ProbeLimb(const Matrix44& world, Chain* chain, int cell) const
{
    const Vec3 up = world.GetRow(1);
    const Vec3 end = GetPoseFrame(world).TransformPoint(chain->m_endMatrix.GetTranslation());
    // The animated place is the target unless the ray finds ground within the height window.
    chain->m_target = end;
    chain->m_groundNormal = up;
    ProbeRayHit hit;
    if (!ProbeRay(end + world.TransformDirection(m_probeOffset), -up, LimbProbeLength, cell, &hit))
        return;
    // Height is measured from the pose's origin and both limits are exclusive: with 0.5 below and
    // 0.3 above, ground at -0.4 is taken and at 0.35 is not.
    const float height = GetWorldToPose(world).TransformPoint(hit.m_point).y;
    if (height > -m_windowBelow && height < m_windowAbove)
    {
        chain->m_target = hit.m_point;
        chain->m_groundNormal = hit.m_normal;
    }
}

void GameKO::SolveLimb(const Matrix44& world, const Chain& chain) const
{
    // The solver gets its target in pose space. The end bone's animated height is added on top, so
    // ground at 0.05 and an ankle at 0.1 put the ankle at 0.15.
    Vec3 target = GetWorldToPose(world).TransformPoint(chain.m_target);
    target.y += chain.m_endMatrix.GetTranslation().y;
    if (AnimOutput* pose = m_pAnimObj->GetAnimOutput())
        pose->SolveTwoBoneIK(chain.m_root, chain.m_middle, chain.m_end, target, {});
}
