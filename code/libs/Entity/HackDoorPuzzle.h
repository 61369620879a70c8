#pragma once

#include "Entity/EntityMgr.h"
#include "GameDB/EntityKind.h"
#include "GameDB/GameDB.h"

// A game of rings, drawn with debug shapes in front of the camera. The stick turns one after the other until
// its notch meets that of the frame; after the last it begins anew. Angles are degrees.
struct HackDoorPuzzle
{
    static constexpr int Kind = KIND_HACK_DOOR_PUZZLE;
    static constexpr float SolvedAngle = 135;

    struct Ring
    {
        std::int32_t m_index; // from the innermost on
        float m_target;       // the stick's angle, while it is held
        float m_current;      // eases towards the target
        float m_offset;
        bool m_held;

        float GetAngle() const;
    };

    PooledList<Ring> m_lstRings;
    Ring* m_pActiveRing; // null without rings
    Ring m_frame;
    NameKey m_name;
    EntityCallbacks m_callbacks;
    GDBHandle m_handle;
    std::int32_t m_ringCount;

    static bool Create(const NamedData* node, GDBHandle* out);
    static void Terminate(void* puzzle);
};
