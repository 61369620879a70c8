#pragma once

#include "Npc/NPC.h"

struct AnimPoseOverride;
struct EventRecord;

// Every boss.
struct BossEntity : NPC
{
    static constexpr int Kind = 40;

    // Only while it accepts that. The matrix is turned half round.
    void PlaceFromTrack(bool useMatrix, const Matrix44& matrix, AnimPoseOverride* requests);
    bool DeflectsFront() const;                 // the spells that come from there
    void HandleEvent(const EventRecord& event); // for its current mode, if it has one
};
