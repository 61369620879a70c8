/*
 * Lets a test hit props along a ray. A cast finds the body, the hit message is completed with its
 * point, direction and part, and goes to the owner of the struck object. Strike leaves the frame
 * to its caller, so that several hits can fall into the same one; Shoot and Send step two frames
 * themselves.
 */
#pragma once

#include "GameUtils/GameUtils.h"
#include "Nav/NavMgr.h"
#include "Physics/PhysIntersect.h"
#include "Physics/PhysObj.h"
#include "Player/Player.h"
#include "SampleData/Content/Props.h"
#include "SampleData/Formats/NavSurvey.h"
#include "Spells/HitMessage.h"
#include "Vfx/tests/EffectSceneTest.h"

// The empty yard, in which the test shoots at props in the hero's stead.
class PropSceneTest : public EffectSceneTest
{
protected:
    void AddGrid()
    {
        AddNavigation(m_yard.m_pack, m_yard.m_level, "world/yard",
                      { { -14, -1, -14 }, { 14, 2.5f, 14 }, { 0, 0, -9 } });
    }

    static bool IsWalkable(const Vec3& point) { return NavMgr::FindNavDataAt(CELL_ANY, point, 0.5f); }

    static RayQueryResult Cast(const Vec3& from, const Vec3& to)
    {
        RayQueryResult hit;
        // The third argument is the whole way and not a unit vector, so that the ray ends at `to`.
        PhysIntersect::RayTest(&hit, from, to - from, CELL_ANY, PHYS_ANY);
        return hit;
    }

    // A ray that meets nothing leaves PHYS_ANY as its kind.
    static bool IsBlocked(const Vec3& from, const Vec3& to) { return Cast(from, to).m_kind != PHYS_ANY; }

    static HitMessage MakeHit(SpellType spell = SPELL_TORPEX)
    {
        HitMessage hit;
        hit.m_spellType = spell;
        hit.m_senderType = PLAYER_ON_FOOT;
        hit.m_bodyDamage = 10;
        hit.m_impulseStrength = 25;
        return hit;
    }

    // It counts with the next frame.
    static void Strike(const Vec3& from, const Vec3& to, HitMessage hit = MakeHit())
    {
        const RayQueryResult struck = Cast(from, to);
        // A miss fails the test and returns before the struck object is read.
        ASSERT_NE(struck.m_kind, PHYS_ANY);
        hit.m_point = struck.m_point;
        // Points back at the shooter: from z = -5 to z = 5 it is (0, 0, -1).
        hit.m_direction = (from - to).Normalized();
        hit.m_pHitPart = struck.m_pBody;
        EventSys::Send(&struck.m_pObject->m_owner, &hit);
    }

    // Both give the receiver the frames that it takes to react.
    static void Send(const char* name, const HitMessage& hit)
    {
        GDBHandle receiver;
        ASSERT_TRUE(FindEntityHandle(&receiver, name)) << name;
        EventSys::Send(&receiver, &hit);
        Step(2);
    }

    static void Shoot(const Vec3& from, const Vec3& to, const HitMessage& hit = MakeHit())
    {
        Strike(from, to, hit);
        Step(2);
    }

    static Matrix44 At(const Vec3& position) { return MakeTranslation(position); }
};
