#pragma once

#include "Base/Math.h"

#include <cstdint>

struct AnimObj;
struct BVHObj;
struct GDBHandle;

enum KnockOutKind : std::int32_t
{
    KO_NONE = 0,
    KO_SMALL_FRONT,
    KO_SMALL_BACK,
    KO_SMALL_LEFT,
    KO_SMALL_RIGHT,
    KO_SMALL_FRONT_NO_GET_UP,
    KO_SMALL_BACK_NO_GET_UP,
    KO_SMALL_LEFT_NO_GET_UP,
    KO_SMALL_RIGHT_NO_GET_UP,
    KO_MEDIUM_BACK,
    KO_MEDIUM_FRONT,
    KO_MEDIUM_LEFT,
    KO_MEDIUM_RIGHT,
    KO_LARGE_BACK,
    KO_LARGE_LEFT,
    KO_LARGE_RIGHT,
    KO_LARGE_FRONT,
    KO_LARGE_SPIN_BACK,
    KO_LARGE_SPIN_LEFT,
    KO_LARGE_SPIN_RIGHT,
    KO_LARGE_SPIN_FRONT,
    KO_SMALL_FALL, // over an edge: the ground does not hold it
    KO_GET_UP,
    KO_STRUGGLE,
    KO_STEALTH,
    KO_BOUNCE, // off a wall; the update chooses it
};

// Keeps a character that is knocked over on walkable ground and out of walls, and rests its limbs on that
// ground while the animation says so. Part of its owner's record, which must not move. The owner sets the
// kind, then calls Start and PlayAnim; in each frame UpdatePose before the physics step and Update after it.
// `world` is the character's own matrix, `cell` its portal cell. Main thread.
struct GameKO
{
    enum Limb
    {
        SPINE,
        NECK,
        RIGHT_LEG,
        LEFT_LEG,
        RIGHT_ARM,
        LEFT_ARM,
        LIMB_COUNT,
    };

    struct Chain
    {
        std::int32_t m_root = -1; // bones
        std::int32_t m_middle = -1;
        std::int32_t m_end = -1;
        Vec3 m_target = {}; // in the world, as the next
        Vec3 m_groundNormal = WorldUp;
        Matrix44 m_endMatrix = MatrixIdentity; // in the pose
    };

    float m_windowAbove = 0.8f; // where, about the feet, ground counts for a limb
    float m_windowBelow = 1;
    Vec3 m_probeOffset = { 0, 0.8f, 0 };
    Chain m_chains[LIMB_COUNT];
    AnimObj* m_pAnimObj = nullptr;

    bool m_active = false;
    KnockOutKind m_kind = KO_NONE;
    bool m_ikPhase = false;
    bool m_blocked = false;  // it has come to the end of the walkable ground
    bool m_ikStable = false; // it lies still: the ground is not probed again
    Vec3 m_pinnedPosition = {};
    bool m_bounceAllowed = true;

    BVHObj* m_pBody = nullptr; // the head, also for hits
    float m_radius = 0;
    Vec3 m_bodyOffset = { 0.05f, -0.05f, 0 };
    Vec3 m_lastPosition = {};
    Vec3 m_lastBodyPosition = {};

    // The animation must be bound. The head goes through the bodies whose exclusion group is the owner's id.
    void Init(AnimObj* animation, const GDBHandle& owner, std::uint32_t collisionMask);
    void Shutdown(); // before the animation is released; harmless twice, and without Init

    void Start(); // nothing for an animation without that fall: its end would never come
    void PlayAnim();
    bool UpdatePose(Matrix44* world, bool checkMovement); // returns whether it is blocked
    void Update(Matrix44* world, int cell);

    void FollowGround(Matrix44* world, int cell);
    void ProbeLimb(const Matrix44& world, Chain* chain, int cell) const;
    void SolveLimb(const Matrix44& world, const Chain& chain) const;
};
