#pragma once

#include "Base/Math.h"

#include <cstdint>

struct CeScreen;

enum CompanionDialogueState : std::int32_t
{
    COMPANION_DIALOGUE_ARMED = 0,
    COMPANION_DIALOGUE_CANNOT_SPEAK = 1,
    COMPANION_DIALOGUE_OFF = 2,
};

// In the record of each region in which a companion speaks: what the manager needs of it.
struct CompanionDialogueRegion
{
    void* m_pOwner;
    void (*m_pfnResize)(void* owner, const Vec4& size); // rebuilds the shape and tests the trigger at once
    bool (*m_pfnHoldsPlayer)(void* owner);
    void (*m_pfnQueueCombatEnterLine)(void* owner);
    void (*m_pfnQueueCombatExitLine)(void* owner);

    Vec4 m_baseSize;
    float m_combatScalar;
    bool m_enlarged;
    CompanionDialogueState m_state;
};

// Written by mission-state triggers and spawners.
struct CompanionDialogueFlags
{
    bool m_inCombat;         // the regions are scaled while it is set
    bool m_enterLineRequest; // a companion speaks when the first flag next rises
    bool m_exitLineRequest;  // or falls
};

// Switches the companions' regions between travel and combat, and rests them after a scripted dialogue. Main
// thread, or the loading thread while a location is loaded.
class CompanionDialogueManager
{
public:
    static void Init();
    static void Shutdown();
    static void Update();

    static CompanionDialogueFlags& GetFlags();

    static void AddRegion(CompanionDialogueRegion* region);
    static void RemoveRegion(CompanionDialogueRegion* region);
    static CompanionDialogueRegion* PickRandomRegion(); // of those that hold the player; null without one

    // The game event "CompanionDialogue": "Enable" arms all regions, "Disable" switches them off.
    static void OnCompanionDialogue(const char* text, CeScreen* screen = nullptr);
    static void DisableFor(float seconds);
};
