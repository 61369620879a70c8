/*
 * Puts a test's answers in the place of the game's own. Each wrapped function looks into g_pretend
 * when it is called: if the field it asks about is set, that is the answer, else the call goes on
 * to the real function. Orders to soldiers and bosses go through NoteOrder, which writes them down
 * and says whether they are thereby dealt with. The listener also needs ApplyPretence before each
 * frame, since the wrapper only holds back the game's calls.
 */
#include "tests/scene/Pretend.h"

#include "BossBattles/BossEntity.h"
#include "GameDB/NamedData.h"
#include "Npc/Grimcloak2.h"
#include "tests/scene/Wrap.h"

#include <cmath>

Pretence g_pretend;

WRAP(void, SetListener, "_ZN12AudioManager11SetListenerERK4Vec3S2_S2_", const Vec3& front, const Vec3& top,
     const Vec3& position)
{
    if (!g_pretend.m_listener)
        RealSetListener(front, top, position);
}

// Calls the real function directly, as the wrapper drops every call while a listener is set.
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

WRAP(DeviceState, GetDeviceState, "_ZN3Gfx14GetDeviceStateEv")
{
    return g_pretend.m_deviceLost ? DeviceState::Lost : RealGetDeviceState();
}

WRAP(int, GetDisplayModeCount, "_ZN3Gfx19GetDisplayModeCountEv")
{
    // A list that is set but empty counts as an answer too: 0 modes.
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

// False when the order is to be obeyed.
static bool NoteOrder(const std::string& order)
{
    // Noted only when the test has set m_orders, if only to an empty string. "scripted" and then
    // "die" leave "scripted;die;".
    if (g_pretend.m_orders)
        *g_pretend.m_orders += order + ';';
    return g_pretend.m_orders.has_value();
}

static std::string Describe(const Vec3& place)
{
    // Height is left out, and the rest rounded to whole units: x 1.6 and z -3.2 give " 2,-3".
    return ' ' + std::to_string(std::lround(place.x)) + ',' + std::to_string(std::lround(place.z));
}

WRAP(void, SetSoldierType, "_ZN10Grimcloak27SetTypeE8GC2_TYPE", Grimcloak2* soldier, GC2_TYPE type)
{
    if (!NoteOrder(type == GC2_TYPE_SCRIPTED ? "scripted" : "free"))
        RealSetSoldierType(soldier, type);
}

WRAP(void, RequestKill, "_ZN10Grimcloak211RequestKillEv", Grimcloak2* soldier)
{
    if (!NoteOrder("die"))
        RealRequestKill(soldier);
}

WRAP(void, RequestMove, "_ZN10Grimcloak216RequestMoveToPosERK4Vec3PS1_", Grimcloak2* soldier,
     const Vec3& point, const Vec3* facing)
{
    // The facing is not noted.
    if (!NoteOrder("go" + Describe(point)))
        RealRequestMove(soldier, point, facing);
}

WRAP(void, RequestUnlocking, "_ZN10Grimcloak215RequestReseravoERK4Vec3S2_", Grimcloak2* soldier,
     const Vec3& target, const Vec3& stand)
{
    if (!NoteOrder("unlock" + Describe(target) + " from" + Describe(stand)))
        RealRequestUnlocking(soldier, target, stand);
}

WRAP(bool, IsSoldierBusy, "_ZNK10Grimcloak221IsScriptedRequestBusyEv", const Grimcloak2* soldier)
{
    // Does not depend on m_orders: with orders noted but m_ordersDone empty, the real soldier is
    // asked.
    return g_pretend.m_ordersDone ? !*g_pretend.m_ordersDone : RealIsSoldierBusy(soldier);
}

WRAP(void, SelectBossMode,
     "_ZN10BossEntity10SelectModeEPKcPK15NamedDataHeaderSt4spanIK16NamedDataElementLy18446744073709551615EE",
     BossEntity* boss, const char* mode, const NamedDataHeader* header,
     std::span<const NamedDataElement> settings)
{
    std::string order = mode;
    // Only the settings' names are noted, not their values.
    for (const NamedDataElement& setting : settings)
        order = order + ' ' + header->m_names.GetText(setting.m_name);
    if (!NoteOrder(order))
        RealSelectBossMode(boss, mode, header, settings);
}

WRAP(bool, IsBossModeFinished, "_ZNK10BossEntity14IsModeFinishedEv", const BossEntity* boss)
{
    return g_pretend.m_ordersDone ? *g_pretend.m_ordersDone : RealIsBossModeFinished(boss);
}
