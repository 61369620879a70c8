#pragma once

#include "GameAudio/CompanionDialogueManager.h"
#include "Region/BaseRegion.h"

struct SimpleDialogueRecord;

// Goes with a character, who greets the hero when he comes near, and calls out to him during a fight.
struct CharacterDialogueRegion : BaseRegion
{
    static constexpr RegionType Type = { "Entity:CharacterDialogueRegion", REGIONS_CHARACTER_DIALOGUE,
                                         SERVES_SET_TRIGGER };

    // Sound events: the location's own line is tried first.
    struct Lines
    {
        std::uint32_t m_specific = 0;
        std::uint32_t m_generic = 0;
    };
    Lines m_ambientLines;
    Lines m_combatEnterLines;
    Lines m_combatExitLines;
    std::uint32_t m_combatEvent = 0;
    float m_cooldownMin = 0;
    float m_cooldownMax = 0;
    float m_timeout = 0; // how long an ambient line may wait for its turn

    float m_startTime = 0; // on the game clock, unscaled, as the next
    float m_nextAllowedTime = 0;
    bool m_hasGreeted = false; // since the last exit
    CompanionDialogueRegion m_companion = {};

    static bool Create(const NamedData* node, GDBHandle* out);
    static bool Matches(const GDBEntry& entry) { return IsOfType(entry, Type); }

    void SendCombatEnterEvents() const;
    void SendCombatExitEvents() const;
    void SendCombatEvent() const; // for soldiers

    // For RegionMgr.
    bool Init(const NamedData& node);
    void Update();
    void DebugDraw() const;
    void Term();

private:
    void JoinCompanions(const NamedData& node);
    bool CanCharacterSpeak() const;
    SimpleDialogueRecord MakeRecord(const Lines& lines) const;
    void StartCooldown();
};
