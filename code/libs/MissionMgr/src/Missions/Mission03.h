#pragma once

#include "Cast.h"
#include "MissionMgr/Mission.h"
#include "ScriptTools.h"

struct CeScreen;

// What the two halves of the village's mission share. Each has a record of its own.

struct VillageRecord : MissionRecord
{
    Companions m_companions;
    ScriptStep m_step;

    void FindCast(); // and makes who is missing; they obey the script
    void LetCompanionsFight() const { m_companions.SetType(GC2_TYPE_COMPANION); }
    void TakeCompanions(ScriptedHoldMode hold) const;
    // Once all three are in that region. The number is that of the step's mark; true as it is shut.
    bool ShutBehindAll(int mark, const char* region, const char* door);
};

// Events that both halves know.
void OnAldrenInvincible(const char*, CeScreen*);
void OnAldrenNotInvincible(const char*, CeScreen*);
void OnVillageCameraEnd(const char*, CeScreen*);
void OnVillageCameraShake(const char*, CeScreen*);
