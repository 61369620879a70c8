/*
 * Runs the chases in which the boss follows the hero along a spline. ChaseMode sets up the
 * follower, the prompt and the effects; PursuitMode adds the wait, the damage and the pace. A
 * derived mode calls StartPursuit first, and from then on each BOSS_UPDATE leads to its Pursue,
 * which can use FollowHero, Rest and SetPace. Hits arrive as events and are stored until SetPace
 * turns them into a stop. Exit fades the effects and gives the body its mass back.
 */
#include "ChaseMode.h"

#include "Entity/GameEffect.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/Difficulty.h"
#include "GameUtils/GameSettings.h"
#include "LevelMgr/LevelMgr.h"
#include "Physics/PhysObj.h"
#include "Player/PlayerMgr.h"
#include "Region/EventRecord.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <utility>

namespace
{
constexpr float CloudMass = 1000;

// Visits all elements of that key, where the lookups of BossSettings stop at the first. The text
// handed on is null for an empty one.
template<class Use>
void ForEachText(const BossSettings& settings, const char* key, Use use)
{
    for (const NamedDataElement& element : settings.m_elements)
        if (strcmp(settings.GetName(element), key) == 0)
            use(settings.GetText(element));
}
}

void ChaseMode::Exit()
{
    for (GDBHandle& effect : m_effects)
        GameEffect::Fade(&effect);
    // Undoes the mass that StartChase set, since the body outlives the mode.
    m_pContext->m_pBoss->m_pBody->SetMass(BVHObj::InfiniteMass);
}

void ChaseMode::HandleEvent(const EventRecord& event)
{
    if (event.m_action != "SetSplinePath")
        FATAL("%s::HandleEvent - Unknown event %s!\n", m_pClassName, event.m_action.GetText());
    m_follower.SetSpline(EntityRef<BezierSpline>::Find(event.m_name.GetText()));
}

bool ChaseMode::GetChase(BossChase* out) const
{
    *out = { .m_position = m_pContext->GetPosition(),
             .m_pSpline = m_follower.GetSpline().Get(),
             .m_started = m_prompt.IsAnswered(),
             .m_referenceDistance = m_follower.m_leadDistance };
    return true;
}

EntityRef<BezierSpline> ChaseMode::FindSpline(const BossSettings& settings)
{
    EntityRef<BezierSpline> spline;
    ForEachText(settings, "SplinePath",
                [&](const char* name)
                {
                    // A name that finds no spline leaves an earlier find in place.
                    if (const auto found = EntityRef<BezierSpline>::Find(name ? name : ""); found.Get())
                        spline = found;
                });
    return spline;
}

const char* ChaseMode::GetEffectName(const BossSettings& settings, const char* key)
{
    const char* name = nullptr;
    // Here the last element decides even when it names nothing: it then clears an earlier name.
    ForEachText(settings, key, [&](const char* text) { name = NameKey(text).IsNone() ? nullptr : text; });
    return name;
}

void ChaseMode::StartChase(const EntityRef<BezierSpline>& spline, float bodyMass)
{
    m_follower.Init(m_pContext);
    m_follower.m_facesAlongSpline = m_follower.m_measuresAlongSpline = true;
    m_follower.m_drivesBoss = false;
    m_follower.m_stopDistance = 0;
    m_follower.SetSpline(spline);
    // No longer an obstacle that the things in his way are thrown off by.
    m_pContext->m_pBoss->m_pBody->SetMass(bodyMass);
}

void ChaseMode::PlayEffect(EffectSlot slot, const char* name)
{
    const NamedData* const node = name ? LevelMgr::FindActiveNamedData(name) : nullptr;
    // The new handle replaces the slot's former one. Exit fades just the effects whose handles the
    // slots still hold.
    m_effects[slot] = GameEffect::Play(node, m_pContext->m_pBoss->m_worldMatrix);
    if (GameEffect* const effect = GetEffect(slot))
        effect->KeepUpWithCamera();
}

GameEffect* ChaseMode::GetEffect(EffectSlot slot) const
{
    // Looked up by its handle at each use, because the effect may have ended in the meantime.
    return EntityRef<GameEffect>(m_effects[slot]).Get();
}

void ChaseMode::MoveEffect(EffectSlot slot, const Vec3& position) const
{
    if (GameEffect* const effect = GetEffect(slot))
        effect->SetPosition(position);
}

void ChaseMode::UpdateSurroundings()
{
    m_prompt.Update();
    // Without a player the light on the hero's wand stays where it was.
    if (const Player* const hero = PlayerMgr::GetCurrentPlayer())
        MoveEffect(HERO_WAND, hero->m_wandMatrix.GetTranslation());
    MoveEffect(BOSS_WAND, m_pContext->m_wandTip.GetTranslation());
}

void PursuitMode::Update(BossPhase phase)
{
    if (phase != BOSS_UPDATE)
        return;
    UpdateSurroundings();
    Pursue();
}

void PursuitMode::HandleEvent(const EventRecord& event)
{
    if (event.m_action != "ApplyDamage")
        return ChaseMode::HandleEvent(event);
    TakeHit(event.m_value);
}

void PursuitMode::TakeHit(float damage)
{
    // At 90 a further 25 gives 100, not 115. The hit is noted even if it adds nothing, and stops
    // him at the next SetPace.
    m_damage = std::clamp(m_damage + damage, 0.0f, 100.0f);
    m_isHit = true;
}

void PursuitMode::StartPursuit(const BossSettings& settings, const EntityRef<BezierSpline>& spline,
                               const char* distanceKey)
{
    StartChase(spline, CloudMass);
    m_follower.m_leadDistance = settings.GetFloat(distanceKey);
    m_delay = settings.GetFloat("StartDelay");
    // Clears what an earlier run of the mode left. With a recovery rate of 0 the damage does not
    // wear off, so a mode that wants it to has to set its rate after this call.
    m_damage = m_recoveryRate = 0;
    m_isHit = false;
    SetBehaviour(&m_follower, 2, 1);
}

void PursuitMode::HideBody()
{
    m_pContext->Hide(true);
    m_pContext->m_pBoss->m_pBody->m_simulationEnabled = true;
}

float PursuitMode::GetFloatByLevel(const BossSettings& settings, const char* key)
{
    // Room for keys of up to 27 characters besides "Hard" and the final zero. On the hardest level
    // there is no way back to the plain key: if the other is missing, GetFloat is fatal.
    char hardKey[32];
    snprintf(hardKey, sizeof hardKey, "Hard%s", key);
    return settings.GetFloat(g_gameSettings.GetDifficulty() == DIFFICULTY_HARD ? hardKey : key);
}

bool PursuitMode::FollowHero()
{
    if (m_delay > 0)
        m_delay -= g_gameClock.m_scaledStepSeconds;
    // Tested again after the subtraction, so the step that uses up the wait already moves him:
    // 0.02 seconds less a step of 0.03 lets him go.
    if (m_delay > 0)
        return false;
    UpdateBehaviours();
    return true;
}

void PursuitMode::Rest(float seconds)
{
    // Replaces what is left of an earlier wait and does not add to it.
    m_delay = seconds;
    ResetBehaviour(&m_follower);
}

void PursuitMode::SetPace(float share, float leastSpeed)
{
    SplinePos& place = m_pContext->m_splinePlace.m_position;
    const BezierSpline* const spline = m_follower.GetSpline().Get();
    // The spline can add its own value at his place to the base speed. Without a spline or such a
    // value it adds 0.
    const float speed = m_speed + (spline && spline->GetNodeUserData(&place) ? place.m_userValue : 0);
    // With a base of 6, 2 from the spline and a share of 0.5 he gets 4, unless leastSpeed is
    // higher.
    m_follower.m_maxSpeed = std::max(share * speed, leastSpeed);
    // The exchange clears the flag, so several hits since the last call stop him just once.
    if (std::exchange(m_isHit, false))
        m_follower.m_speed = 0;
    // A damage of 50 with a rate of 10 is down to 40 after a second, and it ends at 0.
    m_damage = std::max(m_damage - m_recoveryRate * g_gameClock.m_scaledStepSeconds, 0.0f);
}
