/*
 * Turns the flat settings of the last duel's third part into steps and decides when each of them
 * may begin. Values are recognised mostly by their position, so the order of the Take calls is the
 * data format itself: a call added, dropped or moved shifts all that follow. A name is looked at
 * just where a list of varying length has to end. Once read, a step answers IsReady from the
 * clock, the hero's position and the regions, and ActivateRegions switches on the event regions
 * that were listed with it.
 */
#include "MA3Steps.h"

#include "Camera/CameraMgr.h"
#include "GameSys/GameTimer.h"
#include "Region/EventRegion.h"
#include "Region/RegionMgr.h"

#include <algorithm>
#include <cstring>

namespace
{
constexpr float SlowMotionReach = 2;
constexpr float SlowMotionViewCosine = 0.866f; // of 30 degrees
constexpr float WalkwayReach = 3;

// A null text equals nothing, so an empty setting falls through to the default of whatever choice
// is being made.
bool Is(const char* text, const char* other)
{
    return text && strcmp(text, other) == 0;
}
}

// ---- Reading

const NamedDataElement* MA3Reader::Take()
{
    // At the end the position stays put, so taking too much yields more nulls and never reads
    // beyond the elements.
    return IsAtEnd() ? nullptr : &m_settings.m_elements[m_next++];
}

bool MA3Reader::IsNext(const char* name) const
{
    return !IsAtEnd() && strcmp(m_settings.GetName(m_settings.m_elements[m_next]), name) == 0;
}

std::int32_t MA3Reader::TakeInt()
{
    const NamedDataElement* const element = Take();
    return element ? static_cast<std::int32_t>(element->m_value) : 0;
}

float MA3Reader::TakeFloat()
{
    const NamedDataElement* const element = Take();
    return element ? element->GetFloat() : 0;
}

const char* MA3Reader::TakeText()
{
    const NamedDataElement* const element = Take();
    return element ? m_settings.GetText(*element) : nullptr;
}

// One element is used up even when its entity is missing, which keeps the later values aligned.
// The position is copied now; if the entity moves afterwards, the step does not notice.
std::optional<Vec3> MA3Reader::TakePlace()
{
    const char* const name = TakeText();
    const GDBHandle entity = name ? EntityRef<void>::Find(name).GetHandle() : GDBHandle();
    const GDBEntry* const entry = entity.IsNone() ? nullptr : GameDB::GetEntry(&entity);
    return entry ? std::optional(entry->m_transform.GetTranslation()) : std::nullopt;
}

EntityRef<BezierSpline> MA3Reader::TakePath(const char* message)
{
    const char* const name = TakeText();
    const auto path = EntityRef<BezierSpline>::Find(name ? name : "");
    if (!path.Get())
        FATAL(message, name ? name : "");
    return path;
}

// Pairs of a region and a moment, then the condition and the priority.
void MA3BehaviourBase::ReadActivation(MA3Reader& in)
{
    // The element named SetActive ends the pairs and is itself the condition, since its text is
    // what gets taken next. Four elements before it make two regions; the element after it is the
    // priority.
    while (!in.IsAtEnd() && !in.IsNext("SetActive"))
    {
        if (m_regionCount == MaxRegions)
            FATAL("Can't have more than %d regions activated!", MaxRegions);
        Region& region = m_regions[m_regionCount++];
        region.m_pName = in.TakeText();
        // Anything but "OnStart", even an empty text, means the end.
        region.m_moment = Is(in.TakeText(), "OnStart") ? MA3Moment::Start : MA3Moment::End;
    }
    const char* const condition = in.TakeText();
    m_condition = Is(condition, "LowHealth")    ? MA3Health::Low
                  : Is(condition, "GoodHealth") ? MA3Health::Good
                                                : MA3Health::Always;
    m_priority = in.TakeFloat();
}

void MA3BehaviourBase::ActivateRegions(MA3Moment moment) const
{
    for (const Region& region : std::span(m_regions).first(m_regionCount))
        if (region.m_moment == moment && region.m_pName)
            if (EventRegion* const found = EntityRef<EventRegion>::Find(region.m_pName).Get())
                found->m_active = true;
}

void MA3SlowMo::ReadSettings(MA3Reader& in)
{
    m_heroPlace = in.TakePlace();
    m_bossPlace = in.TakePlace();
    m_pSlowMotion = in.TakeText();
    ReadActivation(in);
}

void MA3Destroy::ReadSettings(MA3Reader& in)
{
    // The delay runs from the moment of reading, not from the beginning of the mode.
    m_readyTime = ScaledNow() + in.TakeFloat();
    ReadPath(in);
    ReadRecovery(in);
    ReadActivation(in);
}

void MA3Destroy::ReadPath(MA3Reader& in)
{
    m_path = in.TakePath();
    m_pathSeconds = in.TakeFloat();
    while (in.IsNext("WalkwayToDestroy"))
    {
        if (m_walkwayCount == MaxWalkways)
            FATAL("Can't have more than %d walkways destroyed!", MaxWalkways);
        // Only the pointer is stored, so the text must outlive the step.
        m_walkways[m_walkwayCount++] = in.TakeText();
    }
}

void MA3Destroy::ReadRecovery(MA3Reader& in)
{
    m_recoverySeconds = in.TakeFloat();
    m_hitDamage = in.TakeFloat();
}

void MA3TriggeredDestruction::ReadSettings(MA3Reader& in)
{
    // Here the activation comes before the recovery, so its SetActive element is indispensable:
    // without it the recovery values would be swallowed as regions. No delay is read either, and
    // the ready time stays 0.
    m_pRegion = in.TakeText();
    ReadPath(in);
    m_pMovie = in.TakeText();
    ReadActivation(in);
    ReadRecovery(in);
}

void MA3Flank::ReadSettings(MA3Reader& in)
{
    m_readyTime = ScaledNow() + in.TakeFloat();
    m_useUpSeconds = in.TakeFloat();
    m_minPause = in.TakeFloat();
    m_maxPause = in.TakeFloat();
    m_minShots = static_cast<int>(in.TakeFloat());
    m_maxShots = static_cast<int>(in.TakeFloat());
    m_tauntInterval = in.TakeFloat();
    m_path = in.TakePath();
    // Two more values belong to the list only if this is exactly 1; taking them in other cases
    // would misalign the walkways and all after them.
    m_followsHealth = in.TakeInt() == 1;
    if (m_followsHealth)
    {
        m_endHealth = in.TakeFloat();
        m_staysAtEnd = in.TakeInt() != 0;
    }
    // The limit counts listed walkways, found or not. As m_walkwayCount grows only for those
    // found, it can't pass the end of the array.
    for (int count = 0; in.IsNext("WalkwayFlanked"); ++count)
    {
        if (count == MaxWalkways)
            FATAL("Can't have more than %d walkways flanked!", MaxWalkways);
        if (const std::optional<Vec3> place = in.TakePlace())
            m_walkways[m_walkwayCount++] = *place;
    }
    m_pRegion = in.TakeText();
    m_rageSecondsUnderFire = in.TakeFloat();
    m_rageSeconds = in.TakeFloat();
    ReadActivation(in);
}

void MA3Guard::ReadSettings(MA3Reader& in)
{
    m_pRegion = in.TakeText();
    m_place = in.TakePlace();
    m_range = in.TakeFloat();
    m_followDelay = in.TakeFloat();
    m_hitDamage = in.TakeFloat();
    m_follows = in.TakeInt() != 0;
    m_isVulnerable = in.TakeInt() != 0;
    ReadActivation(in);
}

void MA3QTEControl::ReadSettings(MA3Reader& in)
{
    m_pRegion = in.TakeText();
    m_pMovie = in.TakeText();
    m_once = in.TakeInt() != 0;
    ReadActivation(in);
}

void MA3Taunt::ReadSettings(MA3Reader& in)
{
    m_pRegion = in.TakeText();
    m_path = in.TakePath();
    m_pathSeconds = in.TakeFloat();
    m_seconds = in.TakeFloat();
    m_coolDown = in.TakeFloat();
    m_hitDamage = in.TakeFloat();
    m_isVulnerable = in.TakeInt() != 0;
    m_readyTime = ScaledNow();
    ReadActivation(in);
}

void MA3FlyToTaunt::ReadSettings(MA3Reader& in)
{
    m_pRegion = in.TakeText();
    m_flyPath = in.TakePath("Missing spline for Malgrith Fly path %s");
    m_flySeconds = in.TakeFloat();
    m_tauntPath = in.TakePath("Missing spline for Malgrith Taunt path %s");
    m_tauntPathSeconds = in.TakeFloat();
    m_endDistance = in.TakeFloat();
    ReadActivation(in);
}

// ---- When a step may begin

bool MA3BehaviourBase::IsReady(const BossContext&) const
{
    // "None" lets the step begin wherever the hero is, but a null region never does.
    return Is(m_pRegion, "None") || IsHeroInRegion();
}

bool MA3BehaviourBase::IsHeroInRegion() const
{
    return m_pRegion && RegionMgr::IsInRegion(m_pRegion);
}

bool MA3SlowMo::IsReady(const BossContext& context) const
{
    Vec3 hero;
    const Matrix44* const camera = CameraMgr::GetActiveCameraMatrix();
    if (!m_heroPlace || !m_bossPlace || !camera ||
        !TargetMgr::GetTargetAimPoint(&context.m_target.m_handle, &hero) ||
        Distance(hero, *m_heroPlace) > SlowMotionReach)
        return false;
    // The camera must look towards the boss's place within 30 degrees. With the place 10 ahead and
    // 5 aside the cosine is 0.894 and passes; with 6 aside it is 0.857 and fails. A camera exactly
    // at the place has no direction to normalize.
    const Vec3 way = *m_bossPlace - camera->GetTranslation();
    return !way.IsZero() && camera->GetRow(2).Dot(way.Normalized()) >= SlowMotionViewCosine;
}

bool MA3Destroy::IsReady(const BossContext& context) const
{
    return ScaledNow() > m_readyTime && MA3BehaviourBase::IsReady(context);
}

bool MA3Taunt::IsReady(const BossContext& context) const
{
    // Equality counts, because the ready time is set to the very moment of reading and the first
    // taunt needs no wait.
    return ScaledNow() >= m_readyTime && MA3BehaviourBase::IsReady(context);
}

bool MA3Flank::IsReady(const BossContext& context) const
{
    // The base test is left out on purpose of the walkways: being near one is enough without the
    // region, and "None" has no special meaning here.
    Vec3 hero;
    return ScaledNow() > m_readyTime && TargetMgr::GetTargetAimPoint(&context.m_target.m_handle, &hero) &&
           IsHeroThere(hero);
}

bool MA3Flank::IsTargetNearWalkway(const Vec3& point) const
{
    // Unused entries are zero vectors; looking at them too would make the world's origin count as
    // a walkway.
    return std::ranges::any_of(std::span(m_walkways).first(m_walkwayCount),
                               [&](const Vec3& walkway) { return Distance(point, walkway) < WalkwayReach; });
}

bool MA3Flank::IsHeroThere(const Vec3& aimPoint) const
{
    return IsTargetNearWalkway(aimPoint) || IsHeroInRegion();
}
