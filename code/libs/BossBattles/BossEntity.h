#pragma once

#include "Npc/NPC.h"

class PersistentDataChunk;
struct AnimPoseOverride;
struct EventRecord;
struct NamedDataElement;
struct NamedDataHeader;

// Every boss.
struct BossEntity : NPC
{
    static constexpr int Kind = NPC_BOSS;

    // The settings are elements of a script's node.
    void SelectMode(const char* mode, const NamedDataHeader* header,
                    std::span<const NamedDataElement> settings);
    bool IsModeFinished() const; // false without a current mode
    void SaveState(PersistentDataChunk* chunk, const char* keyPrefix) const;
    void RestoreState(const PersistentDataChunk* chunk, const char* keyPrefix);

    // Only while it accepts that. The matrix is turned half round.
    void PlaceFromTrack(bool useMatrix, const Matrix44& matrix, AnimPoseOverride* requests);
    bool DeflectsFront() const;                 // the spells that come from there
    void HandleEvent(const EventRecord& event); // for its current mode, if it has one
};
