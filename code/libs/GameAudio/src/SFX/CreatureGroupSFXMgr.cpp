/*
 * Puts one crowd sound in the place of many single ones when at least three creatures of a type
 * are counted by FriendMgr. AddEntity and RemoveEntity keep the members by type and ignore types
 * without a group. Update activates one group at a time, reports its size to the audio engine and
 * posts the requested sound, until fewer than three are left. Shutdown ends an active group first,
 * as that still needs the member lists.
 */
#include "GameAudio/CreatureGroupSFXMgr.h"

#include "../OwnerList.h"
#include "GameAudio/PreparedEvent.h"
#include "GameAudio/SoundEmitterMgr.h"
#include "Npc/FriendMgr.h"

#include <utility>

namespace
{
constexpr int SmallestCrowd = 3;
constexpr AkUniqueID CrowdSizeParameter = 0x6A238636;

struct Group
{
    int m_npcType;
    AkUniqueID m_event;
    float m_memberRange; // the share that is left of the range of the members' own sounds
    AkUniqueID m_openingEvent;
    PooledList<const GDBHandle*> m_members;
};

Group s_groups[] = {
    { 26, 0x9C0F714B, 1 },    // small spiders
    { 22, 0x7C51E442, 0.1f }, // Pixlets
    { 27, 0x819F205F, 0.1f, 0x6FED39AF },
};
Group* s_pActive;
PreparedEvent s_sound;

Group* FindGroup(int npcType)
{
    for (Group& group : s_groups)
        if (group.m_npcType == npcType)
            return &group;
    return nullptr;
}

int CountEngaged(Group& group)
{
    int count = 0;
    for (const GDBHandle* const member : group.m_members)
        count += FriendMgr::IsCounted(member);
    return count;
}

void ScaleMembers(Group& group, float range)
{
    for (const GDBHandle* const member : group.m_members)
        AK::SoundEngine::SetAttenuationScalingFactor(member->m_id, range);
}

void Activate(Group& group)
{
    s_pActive = &group;
    // Applies to the emitters as a whole, so each Activate needs its Deactivate to turn them on
    // again.
    SoundEmitterMgr::SetAllEnabled(false);
    ScaleMembers(group, group.m_memberRange);
    s_sound.Request(nullptr, group.m_event);
    if (group.m_openingEvent != 0)
        AudioManager::PostEventWithCallback(nullptr, AudioManager::GetGlobalObject(), group.m_openingEvent);
}

void Deactivate()
{
    SoundEmitterMgr::SetAllEnabled(true);
    // Marks that no group is active and gives the members still listed their full range back.
    ScaleMembers(*std::exchange(s_pActive, nullptr), 1);
    s_sound.Release();
}
}

void CreatureGroupSFXMgr::Init()
{
    for (Group& group : s_groups)
        group.m_members.Init("CreatureGroupSFXMgr::entityHandles", HEAP_MAIN, 16);
    s_sound = { .m_gameObject = AudioManager::GetGlobalObject() };
}

void CreatureGroupSFXMgr::Shutdown()
{
    if (s_pActive)
        Deactivate();
    for (Group& group : s_groups)
        group.m_members.Reset();
}

void CreatureGroupSFXMgr::Update()
{
    // The order of the table decides: the first group with three or more wins, and the others wait
    // until it has ended.
    for (Group& group : s_groups)
        if (!s_pActive && CountEngaged(group) >= SmallestCrowd)
            Activate(group);
    if (!s_pActive)
        return;

    const int count = CountEngaged(*s_pActive);
    if (count < SmallestCrowd)
        return Deactivate();
    // Set before the sound is posted, so that it starts with the present size.
    AudioManager::SetRTPCValue(AudioManager::GetGlobalObject(), CrowdSizeParameter,
                               static_cast<float>(count));
    s_sound.PostWhenReady();
}

void CreatureGroupSFXMgr::AddEntity(int npcType, const GDBHandle* handle)
{
    if (Group* const group = FindGroup(npcType))
        group->m_members.PushBack(handle);
}

void CreatureGroupSFXMgr::RemoveEntity(int npcType, const GDBHandle* handle)
{
    if (Group* const group = FindGroup(npcType))
        RemoveOwned(group->m_members, handle);
}
