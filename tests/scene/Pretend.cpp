#include "tests/scene/Pretend.h"

#include "tests/scene/Wrap.h"

Pretence g_pretend;

WRAP(void, SetListener, "_ZN12AudioManager11SetListenerERK4Vec3S2_S2_", const Vec3& front, const Vec3& top,
     const Vec3& position)
{
    if (!g_pretend.m_listener)
        RealSetListener(front, top, position);
}

void ApplyPretence()
{
    if (g_pretend.m_listener)
        RealSetListener(g_pretend.m_listener->m_front, WorldUp, g_pretend.m_listener->m_position);
}

WRAP(int, CountNpcs, "_ZN9FriendMgr9CountNPCsEv")
{
    return g_pretend.m_engagedNpcs ? *g_pretend.m_engagedNpcs : RealCountNpcs();
}

WRAP(const char*, GetMissionState, "_ZN10MissionMgr19GetMissionStateNameEv")
{
    return g_pretend.m_missionState ? *g_pretend.m_missionState : RealGetMissionState();
}
