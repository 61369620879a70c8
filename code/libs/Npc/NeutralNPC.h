#pragma once

#include "Entity/CrowdMgr.h"
#include "Npc/NPC.h"

// A bystander: stands or walks a path, stops to talk with others, and panics with the crowd. Hits do nothing.
struct NeutralNPC : NPC
{
    CrowdMemberSettings m_crowdSettings;
    CrowdMemberInterface m_crowdMember = {};
    NameKey m_pathName; // until its first update
    PathType m_pathType = PathType::PingPong;
    bool m_talking = false;
    Vec3 m_partnerDirection = {};
    bool m_alarmed = false;

    static bool Matches(const GDBEntry& entry) { return entry.m_subtype == NPC_NEUTRAL; }
    static bool Create(const NamedData* node, GDBHandle* out);
};
