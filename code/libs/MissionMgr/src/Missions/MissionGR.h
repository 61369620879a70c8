#pragma once

#include "Cast.h"
#include "MissionMgr/Mission.h"
#include "ScriptTools.h"

struct Player;

// What the three parts of the bank's mission share. Each has a record of its own.
struct BankRecord : MissionRecord
{
    Companions m_companions;
    ScriptStep m_step;
    float m_time = 0; // of the last turn in the state
    bool m_findHintShown = false;

    static constexpr float UsualTime = -1; // of a text

    void Begin(const MissionScript& script, const MissionCallbacks& callbacks);
    void FindCast(); // and makes who is missing; nothing hurts them
    void DropOrders() const;
    void TakeCompanions() const; // both obey the script, and have no order
    void LetCompanionsFight() const { m_companions.SetType(GC2_TYPE_COMPANION); }
    // Those who fight by themselves ignore these.
    void Walk(const char* tobbinLocator, const char* velmiraLocator) const;
    void FollowHero(const char* tobbinLocator, const char* velmiraLocator) const;

    static void Update(void* owner); // the states, and once a hint when something has been found
};

void WalkTo(Grimcloak2* soldier, const char* locator); // a scripted one; he faces as it does
void SetHeroSpells(bool hasTorpex);                    // and no other, unless the story is known
void ShakeBank(const char*, struct CeScreen*);         // an event of the level
