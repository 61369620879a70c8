#pragma once

#include "Entity/LookControl.h"
#include "GameDB/EntityKind.h"
#include "GameDB/NamedData.h"

// Blends a colour grading in while it is active, in unscaled seconds. Without its texture, or when the
// renderer has no slot left, it runs unseen; and any grading shows only where the render parameters have
// "LUT_enable".
struct LUTControl : LookControl
{
    static constexpr int Kind = KIND_LUT_CONTROL;

    float m_timeIn;
    float m_timeOut;
    float m_lutAmount;       // the full weight
    bool m_drivenByTimeline; // which writes the next
    float m_amount;

    float m_fadeInStart;
    std::int32_t m_slot = -1;

    static bool Create(const NamedData* node, GDBHandle* out);
};
