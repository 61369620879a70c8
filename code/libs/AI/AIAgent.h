#pragma once

#include "Base/Math.h"

// What squads and position selectors know of a character's body. In its record.
struct AIAgent
{
    void* m_pOwner = nullptr;
    const Vec3* m_pPosition = nullptr;
    float m_radius = 0;
    // True, with the destination, while he is on his way somewhere; else false, with his position. Null for
    // one who never has a destination.
    bool (*m_pfnGetDestination)(void* owner, Vec3* out) = nullptr;

    // The place that he has, or will have when he gets there.
    struct Claim
    {
        Vec3 m_position;
        float m_margin; // his radius while he moves, since he may stop anywhere within it; else 0
    };
    Claim GetClaim() const
    {
        Claim claim = { *m_pPosition, 0 };
        if (m_pfnGetDestination && m_pfnGetDestination(m_pOwner, &claim.m_position))
            claim.m_margin = m_radius;
        return claim;
    }
};
