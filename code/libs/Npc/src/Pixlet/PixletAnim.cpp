/*
 * Turns a Pixlet's moves and directions into parameters for its animation graph. Init ties the end
 * of each move to an animation event. Update then writes the bearings, lets a stun win over
 * everything else, and otherwise raises the flags of the moves under way or, when there are none,
 * of the plain action.
 */
#include "Npc/Pixlet.h"

#include "AI/AIGeometry.h"
#include "AnimMgr/AnimObj.h"

void PixletAnim::Init(AnimObj* animation)
{
    m_pAnimObj = animation;
    if (!animation)
        return;
    animation->ForceState(-1, "Idle");
    animation->ListenTo("PixletAttack_End", &m_bite.m_playing, false);
    animation->ListenTo("PixletStun_End", &m_stun.m_playing, false);
    animation->ListenTo("PixletLongStrafe", &m_longStrafe.m_playing, false);
}

bool PixletAnim::Play(Move* move)
{
    // The move is overwritten in place, so the address that Init gave to ListenTo stays good and
    // the end event can clear m_playing.
    const bool isOn = move->IsOn();
    *move = { .m_playing = isOn && m_pAnimObj }; // without an animation, nobody would end it
    return isOn;
}

void PixletAnim::WriteBearings(const Matrix44& transform)
{
    const Vec3 right = transform.GetRow(0);
    const Vec3 up = transform.GetRow(1);
    const Vec3 forward = transform.GetRow(2);
    // The parameters take a fraction of a turn: 90 degrees is written as 0.25.
    const auto write = [this](const char* name, float degrees)
    { m_pAnimObj->SetParamValue(m_pAnimObj->GetParamIndex(name), degrees / 360); };
    write("Strafe", GetBearing(m_flightDirection, up, right));
    write("LongStrafe", GetBearing(m_flightDirection, forward, right));
    write("Stun", GetBearing(m_stunDirection, forward, right));
}

void PixletAnim::Update(const Matrix44& transform)
{
    const auto raise = [this](const char* flag)
    {
        if (m_pAnimObj)
            m_pAnimObj->SetParamFlag(flag);
    };
    if (m_pAnimObj)
    {
        m_pAnimObj->SetParamValue(m_pAnimObj->GetParamIndex("LocoLayerWeight"), 1);
        m_pAnimObj->SetParamValue(m_pAnimObj->GetParamIndex("Pixletbane"), m_pixletbane);
        WriteBearings(transform);
    }

    if (Play(&m_stun))
    {
        constexpr float BlendMilliseconds = 200;
        if (m_pAnimObj)
            m_pAnimObj->RequestState(-1, "Stunned", BlendMilliseconds, 0);
        // Returning before the other two Play calls leaves those moves as they were.
        return;
    }
    const bool bites = Play(&m_bite);
    const bool strafes = Play(&m_longStrafe);
    if (bites)
        raise("bAttack");
    if (strafes)
        raise("bLongStrafe");
    if (!bites && !strafes)
        raise(m_action == Strafe ? "bStrafe" : m_action == Flying ? "bFlying" : "bIdle");
}
