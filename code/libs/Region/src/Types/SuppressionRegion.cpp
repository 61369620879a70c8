/*
 * Counts the spells that come in towards the current player near the region, and switches to a
 * suppressed state when there are enough of them. While m_timer is Listening, spells add to the
 * count, and a quiet spell lets it sink again. Reaching the limit sets the timer to 0, which then
 * runs through the suppression time and the invulnerable time. No spells are counted until both
 * are over and the count is cleared.
 */
#include "Region/SuppressionRegion.h"

#include "GameSys/GameTimer.h"
#include "GameUtils/DebugShapes.h"
#include "Player/PlayerMgr.h"
#include "Region/src/RegionLocal.h"
#include "Spells/SpellsMgr.h"
#include "gfx/GfxFont.h"

#include <algorithm>

bool SuppressionRegion::Create(const NamedData* node, GDBHandle* out)
{
    return CreateRegion<SuppressionRegion>(node, out);
}

// Each value falls back to what the member already holds, so the defaults are kept with the
// members.
bool SuppressionRegion::Init(const NamedData& node)
{
    m_suppressionTime = node.GetFloatDefault("SuppressionTime", m_suppressionTime);
    m_suppressionHits = node.GetFloatDefault("SuppressionHits", m_suppressionHits);
    m_rechargeTime = node.GetFloatDefault("SuppressionRechargeTime", m_rechargeTime);
    m_regenRate = node.GetFloatDefault("SuppressionRegen", m_regenRate);
    m_invulnerableTime = node.GetFloatDefault("SuppressionInvulnerableTime", m_invulnerableTime);
    return true;
}

void SuppressionRegion::Update()
{
    BaseRegion::Update();
    if (RegionMgr::IsDashProbeOn()) // each step of it would count the same spells again
        return;
    const float seconds = RegionMgr::GetStepSeconds();
    // m_timer is both state and clock: it is either Listening or the seconds since suppression
    // began.
    if (m_timer == Listening)
    {
        CountIncomingSpells();
        // The count sinks only after a full recharge time without a hit, and stops at 0.
        if (g_gameClock.m_totalSeconds > m_lastHitTime + m_rechargeTime)
            m_hitCount = std::max(m_hitCount - m_regenRate * seconds, 0.0f);
    }
    else if ((m_timer += seconds) >= m_suppressionTime + m_invulnerableTime)
    {
        // With 3 seconds of suppression and 2 of invulnerability, listening resumes once the timer
        // reaches 5.
        m_timer = Listening;
        m_hitCount = 0;
    }
}

void SuppressionRegion::CountIncomingSpells()
{
    IncomingSpellQuery query = { .m_centre = GetPosition(), .m_radius = m_size.x, .m_onlyByEntity = true };
    PlayerMgr::GetCurrentPlayer(&query.m_entity);
    for (const LiveSpell& spell : SpellsMgr::GetSpells())
        if (IncomingSpell incoming; spell.QueryIncoming(&incoming, query))
        {
            // This is when the spell is due to arrive, so it can lie in the future and hold back
            // the regeneration until then.
            m_lastHitTime = g_gameClock.m_totalSeconds + incoming.m_time;
            // The loop goes on after the limit is reached, so the count can end above it until
            // Update clears it.
            if (++m_hitCount >= m_suppressionHits)
                m_timer = 0;
        }
}

void SuppressionRegion::DebugDraw() const
{
    constexpr std::uint32_t White = 0xFFFFFFFF;
    constexpr std::uint32_t Red = 0xFFFF0000;
    constexpr std::uint32_t Yellow = 0xFFFFFF00;

    BaseRegion::DebugDraw();
    // Tested before suppressed wherever a choice is made, since the timer is not a time while
    // listening.
    const bool listening = m_timer == Listening;
    const bool suppressed = m_timer < m_suppressionTime;
    if (!PlaceDebugText(GetPosition() + WorldUp * 1.5f, listening ? White : suppressed ? Red : Yellow))
        return;
    // Shows the count against its limit, or else the seconds left in the current phase. With times
    // of 3 and 2, a timer of 1 shows 2.00s and a timer of 4 shows 1.00s.
    if (listening)
        GfxFont::Printf("%.2f/%.2f", m_hitCount, m_suppressionHits);
    else
        GfxFont::Printf("%.2fs", m_suppressionTime + (suppressed ? 0 : m_invulnerableTime) - m_timer);
}
