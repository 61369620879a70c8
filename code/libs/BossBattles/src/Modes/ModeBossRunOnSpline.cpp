/*
 * Keeps a boss running along a spline with two states, Running and Waiting. Enter finds the spline
 * and picks the first state; Update then either counts m_delay down or calls Run. Waiting serves
 * both the start delay and the rest at the end, so m_delay must be set before that state is
 * entered. His place on the spline is looked up from his position in each running update, not
 * remembered.
 */
#include "BossModes.h"
#include "GameSys/GameTimer.h"

#include <cstring>

namespace
{
constexpr float EndOfWay = 0.999f; // of the spline
constexpr float RestSeconds = 10;

// He runs along a spline, rests at its end, and runs again from the place on it that is then nearest.
class ModeBossRunOnSpline : public BossMode
{
public:
    const char* GetName() const override { return "RunOnSpline"; }

    void Enter(const BossSettings& settings) override
    {
        m_pContext->m_splinePlace.m_spline = FindSpline(settings);
        m_delay = settings.GetFloat("StartDelay");
        // The state is assigned directly, so its entry step is run by hand through Update; for
        // Running this sets only the locomotion, since Run looks at the spline in BOSS_UPDATE
        // alone.
        m_state = m_delay == 0 ? Running : Waiting;
        Update(BOSS_ENTER);
        m_pContext->m_turnRate = settings.GetFloat("TurnRate");
    }

    void Update(BossPhase phase) override
    {
        if (m_state == Running)
            Run(phase);
        else if (phase == BOSS_UPDATE)
        {
            m_delay -= g_gameClock.m_scaledStepSeconds;
            if (m_delay <= 0)
                SetState(Running);
        }
    }

private:
    enum
    {
        Waiting = 1,
        Running = 2,
    };

    static EntityRef<BezierSpline> FindSpline(const BossSettings& settings)
    {
        // The first "SplinePath" that leads to a spline wins; one without text or with an unknown
        // name is passed over.
        for (const NamedDataElement& element : settings.m_elements)
            if (const char* const name = strcmp(settings.GetName(element), "SplinePath") == 0
                                             ? settings.GetText(element)
                                             : nullptr)
                if (const auto spline = EntityRef<BezierSpline>::Find(name); spline.Get())
                    return spline;
        FATAL("ModeBossRunOnSpline::Enter - No spline path specified!\n");
    }

    void Run(BossPhase phase)
    {
        if (phase == BOSS_LEAVE)
            return;
        m_pContext->m_locomotion = BOSS_RUN;
        const BezierSpline* const spline = m_pContext->m_splinePlace.m_spline.Get();
        SplinePos place;
        if (phase != BOSS_UPDATE || !spline ||
            !spline->GetClosestSplinePosition(m_pContext->GetPosition(), &place))
            return;
        m_pContext->m_facing = spline->GetPointTangent(place.m_segment, place.m_t);
        // On a spline 50 long he rests once he is past 49.95, so he need not hit the very end.
        if (spline->GetDistanceAt(place.m_segment, place.m_t) > EndOfWay * spline->m_totalLength)
        {
            m_delay = RestSeconds;
            SetState(Waiting);
        }
    }

    float m_delay = 0;
};
}

BossMode* BossModes::MakeRunOnSpline()
{
    return Make<ModeBossRunOnSpline>();
}
