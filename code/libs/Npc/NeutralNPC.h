#pragma once

#include "Entity/CrowdMgr.h"
#include "Npc/NPC.h"

// A bystander: stands or walks a path, stops to talk with others, and panics with the crowd. Hits do nothing.
struct NeutralNPC : NPC
{
    static constexpr int Kind = NPC_NEUTRAL;

    CrowdMemberSettings m_crowdSettings;
    CrowdMemberInterface m_crowdMember = {};
    NameKey m_pathName; // until its first update
    PathType m_pathType = PathType::PingPong;
    bool m_talking = false;
    Vec3 m_partnerDirection = {};
    bool m_alarmed = false;

    static bool Create(const NamedData* node, GDBHandle* out);
};
