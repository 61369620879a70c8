/*
 * Arms and disarms the regions of companion dialogue, enlarges them in combat and has one that
 * holds the player queue a line when combat begins or ends. Other code sets the flags it gets from
 * GetFlags; Update acts when the combat flag differs from the last one seen. The list holds bare
 * pointers in the mission's heap, so regions are added after Init and must be removed before they
 * go.
 */
#include "GameAudio/CompanionDialogueManager.h"

#include "Base/PooledList.h"
#include "GameSys/GameTimer.h"
#include "ceFrontEnd/GameEventManager.h"

#include <cstdlib>
#include <cstring>
#include <utility>

namespace
{
PooledList<CompanionDialogueRegion*> s_regions; // the last one read first
CompanionDialogueFlags s_flags;
bool s_wasInCombat;
float s_timeUntilEnabled;

void SetStates(CompanionDialogueState state)
{
    for (CompanionDialogueRegion* const region : s_regions)
        region->m_state = state;
}

void Resize(bool forCombat)
{
    for (CompanionDialogueRegion* const region : s_regions)
    {
        // Scales the base size, not the present one, so repeated calls do not add up: 4 with a
        // scalar of 1.5 becomes 6, and then 4 again. The w component is passed on unscaled.
        const Vec4& base = region->m_baseSize;
        const float scale = forCombat ? region->m_combatScalar : 1;
        region->m_pfnResize(region->m_pOwner, { base.x * scale, base.y * scale, base.z * scale, base.w });
        region->m_enlarged = forCombat;
    }
}

// Both lines are chosen among the regions at their combat size.
void EnterCombat()
{
    Resize(true);
    // The request is used up even if no region holds the player; the line is not made up for
    // later.
    if (std::exchange(s_flags.m_enterLineRequest, false))
        if (const CompanionDialogueRegion* const region = CompanionDialogueManager::PickRandomRegion())
            region->m_pfnQueueCombatEnterLine(region->m_pOwner);
}

void LeaveCombat()
{
    if (std::exchange(s_flags.m_exitLineRequest, false))
        if (const CompanionDialogueRegion* const region = CompanionDialogueManager::PickRandomRegion())
            region->m_pfnQueueCombatExitLine(region->m_pOwner);
    Resize(false);
}

bool HoldsPlayer(const CompanionDialogueRegion* region)
{
    return region->m_pfnHoldsPlayer(region->m_pOwner);
}
}

void CompanionDialogueManager::Init()
{
    s_regions.Init("CompanionDialogueManager::m_pCompanions", HEAP_MISSION, 2);
    s_flags = {};
    s_wasInCombat = false;
    s_timeUntilEnabled = 0;
    GameEventManager::Register("CompanionDialogue", OnCompanionDialogue);
}

void CompanionDialogueManager::Shutdown()
{
    s_regions.Reset();
}

void CompanionDialogueManager::Update()
{
    if (s_flags.m_inCombat != s_wasInCombat)
    {
        s_wasInCombat = s_flags.m_inCombat;
        s_wasInCombat ? EnterCombat() : LeaveCombat();
    }
    // After DisableFor(2), steps of 0.5 arm the regions in the fourth update. The first test keeps
    // a timer that has run out from arming them again.
    if (s_timeUntilEnabled > 0 && (s_timeUntilEnabled -= g_gameClock.m_scaledStepSeconds) <= 0)
        SetStates(COMPANION_DIALOGUE_ARMED);
}

CompanionDialogueFlags& CompanionDialogueManager::GetFlags()
{
    return s_flags;
}

void CompanionDialogueManager::AddRegion(CompanionDialogueRegion* region)
{
    s_regions.PushFront(region);
}

void CompanionDialogueManager::RemoveRegion(CompanionDialogueRegion* region)
{
    // By reference, because Remove takes the address of the list's own element. Returning at once
    // ends the loop before it could step on from the removed element.
    for (CompanionDialogueRegion*& listed : s_regions)
        if (listed == region)
            return s_regions.Remove(&listed);
}

// Counts the regions that hold the player, then walks to the one drawn: of three, a pick of 1
// gives the second. Null when there is none.
CompanionDialogueRegion* CompanionDialogueManager::PickRandomRegion()
{
    int candidates = 0;
    for (const CompanionDialogueRegion* const region : s_regions)
        candidates += HoldsPlayer(region);
    int pick = candidates > 1 ? rand() % candidates : 0;
    // The order of the tests matters: the pick counts down just for regions that hold the player.
    for (CompanionDialogueRegion* const region : s_regions)
        if (HoldsPlayer(region) && pick-- == 0)
            return region;
    return nullptr;
}

void CompanionDialogueManager::OnCompanionDialogue(const char* text, CeScreen*)
{
    if (text && strcmp(text, "Enable") == 0)
        SetStates(COMPANION_DIALOGUE_ARMED);
    else if (text && strcmp(text, "Disable") == 0)
        SetStates(COMPANION_DIALOGUE_OFF);
}

// With zero seconds no timer runs, and the regions stay off until something else arms them.
void CompanionDialogueManager::DisableFor(float seconds)
{
    SetStates(COMPANION_DIALOGUE_OFF);
    s_timeUntilEnabled = seconds;
}
