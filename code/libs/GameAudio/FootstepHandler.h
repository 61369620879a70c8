#pragma once

#include "Base/Math.h"
#include "GameDB/GameDB.h"
#include "SoundEngine/SoundEngine.h"

// What a character tells of a step.
struct FootstepInfo
{
    std::uint32_t m_movementKind; // 1 and 2 walk, 3 and 4 run
    Vec3 m_position;
    Matrix44 m_leftFoot;
    Matrix44 m_rightFoot;
};

// In the record of each character that makes footsteps; the owner fills the first five.
struct FootstepRecord
{
    static constexpr AkUniqueID UsualEvent = AK::SoundEngine::GetIDFromString("PlayFootstep");

    const GDBHandle* m_pHandle = nullptr;
    FootstepInfo (*m_pfnQuery)(void* owner) = nullptr;
    void* m_pOwner = nullptr;
    bool m_isProtected = false; // the player's: nobody else's steps push its bank out
    AkUniqueID m_defaultEvent = UsualEvent;

    const char* m_pMaterial = nullptr;
    const char* m_pLastMaterial = "None";
    AkUniqueID m_lastMovement = 0;
};

class FootstepHandler
{
public:
    // The callback of the animation event "FootDown", with a FootstepRecord for its user data: plays the step
    // for the floor under the character and raises its dust. Without a text, the record's default event.
    static void OnFootDown(void* record, const char* eventText, const char* = nullptr);
};
