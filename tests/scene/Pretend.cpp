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

WRAP(int, GetDisplayModeCount, "_ZN3Gfx19GetDisplayModeCountEv")
{
    return g_pretend.m_displayModes ? static_cast<int>(g_pretend.m_displayModes->size())
                                    : RealGetDisplayModeCount();
}

WRAP(const GfxDisplayMode&, GetDisplayMode, "_ZN3Gfx14GetDisplayModeEi", int index)
{
    return g_pretend.m_displayModes ? g_pretend.m_displayModes->at(index) : RealGetDisplayMode(index);
}

WRAP(void, RequestDisplayMode, "_ZN3Gfx18RequestDisplayModeEi", int index)
{
    if (g_pretend.m_displayModes)
        g_pretend.m_requestedMode = index;
    else
        RealRequestDisplayMode(index);
}
