/*
 * Gives the bank's missions their common ground: a record that holds two companions and passes
 * orders to them, and an update that drives the states and shows one hint. Begin registers the
 * record, and FindCast must follow before an order can reach anyone.
 */
#include "MissionGR.h"

#include "Camera/CameraMgr.h"
#include "GameUtils/GameSettings.h"
#include "GameUtils/OnScreenText.h"
#include "Player/PlayerMgr.h"

void BankRecord::Begin(const MissionScript& script, const MissionCallbacks& callbacks)
{
    Register(script, callbacks);
    g_grimcloakNoCloseDefence = true;
    // If the setting has changed before, the hint counts as shown; only a change after this brings
    // it up.
    m_findHintShown = g_gameSettings.m_pickupsChanged;
}

void BankRecord::FindCast()
{
    m_companions.FindOrMake("M01_NPC_Tobbin", "M01_NPC_Velmira");
    TakeCompanions();
    for (Grimcloak2* companion : m_companions.Get())
        if (companion)
            companion->m_invulnerable = true;
}

void BankRecord::DropOrders() const
{
    for (Grimcloak2* companion : m_companions.Get())
        if (companion)
            companion->ClearScriptedRequest();
}

void BankRecord::TakeCompanions() const
{
    m_companions.TakeOver();
}

void BankRecord::Walk(const char* tobbinLocator, const char* velmiraLocator) const
{
    WalkTo(m_companions.m_tobbin.Get(), tobbinLocator);
    WalkTo(m_companions.m_velmira.Get(), velmiraLocator);
}

void BankRecord::FollowHero(const char* tobbinLocator, const char* velmiraLocator) const
{
    constexpr float Near = 5;
    FollowHeroTo(m_companions.m_tobbin.Get(), tobbinLocator, Near);
    FollowHeroTo(m_companions.m_velmira.Get(), velmiraLocator, Near);
}

void BankRecord::Update(void* owner)
{
    // The pointer came in as a MissionRecord, so it goes back through that type before the step
    // down to BankRecord.
    BankRecord& mission = *static_cast<BankRecord*>(static_cast<MissionRecord*>(owner));
    mission.m_states.Update();
    if (mission.m_findHintShown || !g_gameSettings.m_pickupsChanged)
        return;
    mission.m_findHintShown = true;
    OnScreenText::ShowObjective(OnScreenText::INFORMATION, "CHP_1_M01_LFDH", 10);
}

void WalkTo(Grimcloak2* soldier, const char* locator)
{
    if (soldier && soldier->IsScripted())
        SendTo(soldier, locator, true);
}

void SetHeroSpells(bool hasTorpex)
{
    Player* const hero = PlayerMgr::GetCurrentPlayer();
    if (!hero)
        return;
    // Clearing comes before Torpex is added, or it would be lost. Before the credits, false leaves
    // him with no spell at all; afterwards he keeps what he has.
    if (!HasSeenCredits())
    {
        hero->m_loadout.Clear();
        hero->m_shieldAvailable = 0;
    }
    if (hasTorpex)
        hero->m_loadout.AddSpell(SPELL_TORPEX, "Torpex_Aldren", true);
}

void ShakeBank(const char*, CeScreen*)
{
    CameraMgr::StartShake(2, 2);
}
