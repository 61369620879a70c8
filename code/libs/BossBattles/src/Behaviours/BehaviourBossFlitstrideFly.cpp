/*
 * Drives one flight as a chain of states: take-off, vanishing, roaming, approach, landing, landed.
 * Each ends when the shared deadline passes or a curve is flown to its end. The states up to
 * roaming are assigned directly with their deadline, while the last three go through SetState, so
 * that the BOSS_ENTER phase reaches EnterState and sets up their leg, effect or deadline. In the
 * air m_u carries m_place along m_curve, and each new leg starts from that place, which keeps the
 * path unbroken.
 */
#include "BehaviourBossFlitstrideFly.h"

#include "GameSys/GameTimer.h"
#include "Region/RegionMgr.h"

#include <cstring>
#include <utility>

void BehaviourBossFlitstrideFly::Init(BossContext* context)
{
    BossFlitstride::Init(context);
    m_finishMode = AFTER_IN_SECONDS;
    m_pVanishAnimation = "FlitstrideOut";
    m_pAppearAnimation = "FlitstrideIn";
}

void BehaviourBossFlitstrideFly::ReadSettings(const BossSettings& settings)
{
    const std::pair<const char*, float*> numbers[] = {
        { "FlitstrideOutDuration", &m_outSeconds },
        { "FlitstrideOutWaitDuration", &m_outWaitSeconds },
        { "FlitstrideDuration", &m_roamSeconds },
        { "FlitstrideInDuration", &m_inSeconds },
        { "FlitstrideSpeed", &m_speed },
    };
    m_region.Clear();
    for (const NamedDataElement& element : settings.m_elements)
    {
        const char* const name = settings.GetName(element);
        if (strcmp(name, "FlyingRegion") == 0)
        {
            const RegionRecord* const region =
                RegionMgr::FindRegion(REGIONS_PLAIN, settings.GetText(element));
            m_region = region ? region->m_handle : GDBHandle();
        }
        for (const auto& [key, value] : numbers)
            if (strcmp(name, key) == 0)
                *value = element.GetFloat();
    }
}

void BehaviourBossFlitstrideFly::SetDestination(const Vec3& destination)
{
    m_destination = destination;
    // Entering the state again starts a new leg from where the effect is now. Before the approach
    // there is nothing to do, since m_destination is not read until then.
    if (m_state == Approaching)
        SetState(Approaching);
    else if (m_state == Landing || m_state == Landed)
    {
        ReturnToGround();
        m_state = Vanishing;
        // A deadline of zero has passed already, so the next update goes straight on to roaming,
        // without the waits of the take-off.
        m_deadline = 0;
    }
}

void BehaviourBossFlitstrideFly::Enter()
{
    m_state = TakingOff;
    m_deadline = g_gameClock.m_scaledTotalSeconds + m_outSeconds;
    m_pContext->BlendToState(BOSS_LAYER_MOTION, m_pVanishAnimation);
}

void BehaviourBossFlitstrideFly::Exit()
{
    BossFlitstride::Exit();
    // While he is idle, SetDestination just stores the place.
    m_state = Idle;
}

bool BehaviourBossFlitstrideFly::Update(BossPhase phase)
{
    if (phase == BOSS_ENTER)
        EnterState();
    if (phase != BOSS_UPDATE)
        return true;

    const float now = g_gameClock.m_scaledTotalSeconds;
    const bool isOver = now > m_deadline;
    switch (m_state)
    {
    case TakingOff:
        if (isOver)
        {
            PlayEffect(TAKE_OFF, "Flitstride_Boss_TakeOff");
            m_deadline = now + m_outWaitSeconds;
            m_state = Vanishing;
        }
        break;
    case Vanishing:
        if (isOver)
            StartRoaming();
        break;
    case Roaming:
        Fly();
        if (isOver)
            SetState(Approaching);
        else if (m_u >= 1)
            StartLeg(GetRandomPlace());
        break;
    case Approaching:
        Fly();
        // Without speed m_u would stand still and the approach would never end, so he lands at
        // once.
        if (m_u >= 1 || m_speed <= 0)
        {
            EndEffect(TRAVELLING);
            SetState(Landing);
        }
        break;
    case Landing:
        if (isOver || m_finishMode == AT_ONCE)
            SetState(Landed);
        break;
    case Landed:
        if (m_finishMode == AT_ONCE || (m_finishMode == AFTER_IN_SECONDS && isOver) ||
            (m_finishMode == ON_EVENT && m_pContext->HasAnimEvent("FlitstrideFinished")))
            return Finish();
        break;
    }
    return true;
}

void BehaviourBossFlitstrideFly::EnterState()
{
    if (m_state == Approaching)
        StartLeg(m_destination);
    else if (m_state == Landing)
    {
        LeaveGround();
        MoveBoss(m_destination);
        PlayEffect(LANDING, "Flitstride_Boss_Landing");
    }
    else if (m_state == Landed)
    {
        Appear();
        m_pContext->m_pBoss->m_targetable.m_isTargetable = true;
        m_pContext->ForceAnimState(BOSS_LAYER_MOTION, m_pAppearAnimation);
    }
    // The same time is used twice: with m_inSeconds at 0.5 he appears half a second after the
    // landing effect, and AFTER_IN_SECONDS finishes half a second after that.
    if (m_state == Landing || m_state == Landed)
        m_deadline = g_gameClock.m_scaledTotalSeconds + m_inSeconds;
}

void BehaviourBossFlitstrideFly::StartRoaming()
{
    Vanish();
    PlayEffect(TRAVELLING, "Flitstride_Boss_Flying");
    m_place = m_pContext->GetPosition();
    // The first curve climbs away in front of him and does not use the region. With forward along
    // z and up along y, its points lie at (0, 0, 0), (0, 1, 4), (0, 2, 8) and (0, 6, 8) from him.
    const Vec3 ahead = m_pContext->m_pBoss->GetForward() * 4 + WorldUp;
    m_curve = { m_place, m_place + ahead, m_place + ahead * 2, m_place + ahead * 2 + WorldUp * 4 };
    m_u = 0;
    m_deadline = g_gameClock.m_scaledTotalSeconds + m_roamSeconds;
    m_state = Roaming;
}

void BehaviourBossFlitstrideFly::StartLeg(const Vec3& end)
{
    const Vec3 first = GetRandomPlace();
    m_curve = { m_place, first, GetRandomPlace(), end };
    m_u = 0;
}

void BehaviourBossFlitstrideFly::Fly()
{
    m_u += m_speed * g_gameClock.m_scaledStepSeconds;
    m_place = m_curve.GetPoint(m_u);
    PlaceEffect(TRAVELLING, m_place);
}

Vec3 BehaviourBossFlitstrideFly::GetRandomPlace() const
{
    const BaseRegion* const region = m_region.Get();
    if (!region)
        return m_place;
    const OrientedBox box = region->GetBox();
    Vec3 place;
    // Drawn in the box's own axes and turned afterwards, so a tilted region is filled as well. A
    // half size of 5 gives -5 to 5 on that axis.
    for (int axis = 0; axis < 3; ++axis)
        place[axis] = RandFloat(-box.m_half[axis], box.m_half[axis]);
    return box.m_centre + box.m_axes.Transform(place);
}
