#pragma once

#include "GameSys/EntityFactory.h"
#include "Npc/Grimcloak2.h"

// A soldier's record in the database, at the origin, for as long as this lives. He does nothing.
struct BareSoldier : Grimcloak2
{
    explicit BareSoldier(const char* name) : Grimcloak2()
    {
        EntityFactory::AddEntityByName(name, NPC_GRIMCLOAK2, nullptr, &m_handle, static_cast<Grimcloak2*>(this));
        GameDB::GetEntry(&m_handle)->m_transform = MatrixIdentity;
    }
    ~BareSoldier() { GameDB::Remove(&m_handle); }
};
