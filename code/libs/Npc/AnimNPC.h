#pragma once

#include "Entity/GameEffect.h"
#include "Npc/NPC.h"

// The figures of the story that hold one looping pose and do nothing else. Nothing aims at them.
struct AnimNPC : NPC
{
    const char* m_pPose = nullptr; // a state of its move tree

    static bool Matches(const GDBEntry& entry)
    {
        return entry.m_subtype >= NPC_SNARLOCK && entry.m_subtype <= NPC_OBERWYN;
    }
    static bool CreateSnarlock(const NamedData* node, GDBHandle* out);
    static bool CreateVelmira(const NamedData* node, GDBHandle* out);
    static bool CreateTobbin(const NamedData* node, GDBHandle* out);
    static bool CreateOberwyn(const NamedData* node, GDBHandle* out);

    static void RunStates(void* figure); // an update that leaves the mailbox alone
};

struct MalgrithAnimNPC : AnimNPC
{
    static constexpr int Kind = NPC_MALGRITH;

    GameEffect m_eyes = {};

    static bool Create(const NamedData* node, GDBHandle* out);
    static void Destroy(void* figure);
};
