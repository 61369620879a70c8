/*
 * Gives tests an ambience region that registers itself with AmbienceMgr when constructed and
 * deregisters when destroyed.
 */
#pragma once

#include "GameAudio/AmbienceMgr.h"
#include "GameDB/GameDB.h"

// An ambience region that holds all between two values of x, for as long as it lives.
class AmbienceStrip
{
public:
    AmbienceStrip(float from, float to, const char* bed)
        : m_from(from), m_to(to), m_bed(AK::SoundEngine::GetIDFromString(bed))
    {
        m_record.m_pfnIsInside = [](void* owner, const Vec3& point)
        { return point.x >= Of(owner).m_from && point.x <= Of(owner).m_to; };
        m_record.m_pfnGetBedEvent = [](void* owner) { return Of(owner).m_bed; };
        // Comes last, when the callbacks are filled in. Both ends of the strip count as inside.
        AmbienceMgr::AddEmitter(&m_handle, &m_record);
    }
    ~AmbienceStrip() { AmbienceMgr::RemoveEmitter(&m_handle); }

private:
    static const AmbienceStrip& Of(void* owner) { return *static_cast<AmbienceStrip*>(owner); }

    static inline std::uint32_t s_lastId = 0x70000000;
    const float m_from;
    const float m_to;
    const AkUniqueID m_bed;
    const GDBHandle m_handle = { ++s_lastId };
    // Carries this as the owner that Of casts back, so a strip must stay where it was built.
    AmbienceEmitterRecord m_record = { this };
};
