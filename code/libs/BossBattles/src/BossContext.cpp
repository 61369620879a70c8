/*
 * Holds what a boss's behaviours share and turns their wishes into animation, visibility and hit
 * bodies. Init must come first: it ties the context to the boss and registers it for animation
 * events, which land in a small ring that behaviours ask by name. UpdateHitBodies, Hide and Show
 * all end in ChooseHitBodies, which decides from the hidden and lying states what can be hit.
 * Without an animation object the animation calls do nothing.
 */
#include "BossContext.h"

#include "AnimMgr/AnimCommonInfo.h"
#include "AnimMgr/AnimObj.h"
#include "AnimMgr/MoveTreeCtrl.h"
#include "BossBattles/BossEntity.h"
#include "BossBattles/FightGeometry.h"
#include "Camera/CameraMgr.h"
#include "GameSys/GameTimer.h"
#include "Physics/PhysObj.h"
#include "Player/PlayerMgr.h"
#include "RenderMgr/RenderMgrModel.h"
#include "Spells/SpellsMgr.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "ceFrontEnd/CePlayingMovie.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <cstring>
#include <utility>

namespace
{
constexpr float EventSeconds = 0.1f;
constexpr float BlendSeconds = 0.5f;
constexpr float Near = 4;
constexpr float VeryNear = 2;
constexpr float ClosestSpell = 1.2f;
constexpr float ScriptedDialogueDelay = 10;

// The rows are indexed by BossLayerId and must keep its order. The assertion below checks only
// their number, so two swapped rows would go unnoticed.
constexpr struct
{
    const char* m_pLayer;
    const char* m_pWeight;
    float m_firstWeight;
    const char* m_pFirstState;
} Layers[] = {
    { "MotionMoveTree", "MotionLayerWeight", 1, "Idle" },
    { "SpellCastMoveTree", "SpellCastLayerWeight", 0, nullptr },
    { "HandMoveTree", "HandLayerWeight", 1, "Hands" },
    { "HeadMoveTree", "HeadLayerWeight", 0, nullptr },
    { "GetHitMoveTree", "GetHitLayerWeight", 0, nullptr },
    { "AbsorbMoveTree", "AbsorbLayerWeight", 0, nullptr },
};
static_assert(std::size(Layers) == BOSS_LAYER_COUNT);

void NoteEvent(void* data, const char* event, const char*)
{
    BossContext& context = *static_cast<BossContext*>(data);
    // The ring has four slots: after slot 3 comes slot 0, and a fifth event overwrites the oldest.
    // Only the pointer to the name is kept, so the text has to last as long as the entry is
    // compared.
    context.m_events[context.m_nextEvent] = { g_gameClock.m_totalSeconds, event };
    context.m_nextEvent = (context.m_nextEvent + 1) % context.m_events.size();
}

void Speak(void*, const char* dialogue, const char*)
{
    DialogueController::QueueScriptedDialogue(dialogue, ScriptedDialogueDelay);
}
}

void BossContext::Init(BossEntity* boss)
{
    m_pBoss = boss;
    m_pAnimObj = boss->m_pAnimObj;
    m_facing = boss->GetForward();
    // The layers then keep their index of -1, by which ForceAnimState and BlendToState know that
    // there is nothing to do.
    if (!m_pAnimObj)
        return;
    if (AnimCommonInfo* const info = m_pAnimObj->m_pCommonInfo)
    {
        // The callback keeps the address of this context, which must therefore not move while it
        // is registered.
        info->AddEventCallback("Generic_Event", NoteEvent, this);
        info->AddEventCallback("Audio_PlayDialogue", Speak, nullptr);
    }
    for (int i = 0; i < BOSS_LAYER_COUNT; ++i)
    {
        m_layers[i] = { .m_target = Layers[i].m_firstWeight,
                        .m_weight = Layers[i].m_firstWeight,
                        .m_weightParam = m_pAnimObj->GetParamIndex(Layers[i].m_pWeight),
                        .m_layer = m_pAnimObj->GetLayerIndex(Layers[i].m_pLayer) };
        if (Layers[i].m_pFirstState)
            ForceAnimState(static_cast<BossLayerId>(i), Layers[i].m_pFirstState);
    }
}

Vec3 BossContext::GetPosition() const
{
    return m_pBoss->GetPosition();
}

bool BossContext::HasAnimEvent(const char* name) const
{
    const auto isFresh = [name](const BossAnimEvent& event)
    {
        // The unscaled clock is used on both sides, here and in NoteEvent, so slow motion does not
        // change how long an event counts. Empty slots have no name and are skipped first.
        return event.m_pName && event.m_time > g_gameClock.m_totalSeconds - EventSeconds &&
               strcmp(event.m_pName, name) == 0;
    };
    return std::ranges::any_of(m_events, isFresh);
}

void BossContext::ClearAnimEvent(const char* name)
{
    for (BossAnimEvent& event : m_events)
        if (event.m_pName && strcmp(event.m_pName, name) == 0)
        {
            event = {};
            return;
        }
}

bool BossContext::ConsumeAnimEvent(const char* name)
{
    const bool hasArrived = HasAnimEvent(name);
    if (hasArrived)
        ClearAnimEvent(name);
    return hasArrived;
}

void BossContext::ForceAnimState(BossLayerId layer, const char* state)
{
    if (m_pAnimObj && state && m_layers[layer].m_layer >= 0)
        m_pAnimObj->ForceState(m_layers[layer].m_layer, state);
}

void BossContext::RequestAnimState(BossLayerId layer, float blendSeconds, const char* state)
{
    constexpr float Milliseconds = 1000;
    const int index = m_layers[layer].m_layer;
    MoveTreeCtrl* const tree = m_pAnimObj ? m_pAnimObj->GetMoveTreeCtrl(index) : nullptr;
    // The animation object is asked first, and the tree blends by name only when that request is
    // refused. Both take milliseconds: 0.5 seconds become 500.
    if (tree && !m_pAnimObj->RequestState(index, state, blendSeconds * Milliseconds, 0))
        tree->BlendToStateByName(state, static_cast<std::uint32_t>(blendSeconds * Milliseconds));
}

void BossContext::BlendToState(BossLayerId layer, const char* state)
{
    if (state && m_layers[layer].m_layer >= 0)
        RequestAnimState(layer, BlendSeconds, state);
}

bool BossContext::SetAnimFlag(const char* name)
{
    return m_pAnimObj && m_pAnimObj->SetParamFlag(name) >= 0;
}

void BossContext::SetAnimSpeed(float rate)
{
    if (m_pAnimObj)
        m_pAnimObj->SetPlaybackRate(rate);
}

// How far he moves to the side of where he faces: 0.5 straight on, 0 and 1 backwards.
void BossContext::UpdateStrafeBlend()
{
    Vec3 direction = Flattened(m_moveDirection);
    Vec3 forward = Flattened(m_pBoss->GetForward());
    // Without a direction there is no angle, and a zero vector cannot be normalized. The last
    // blend value stays.
    if (direction.Length() <= FLT_MIN || forward.Length() <= FLT_MIN)
        return;
    direction.Normalize();
    forward.Normalize();
    // Rounding can push the product slightly beyond 1, where acos gives no number, hence the
    // clamp. Divided by Pi, a right angle becomes 0.5.
    const float angle = std::acos(std::clamp(forward.Dot(direction), -1.0f, 1.0f)) / Pi;
    const float side = m_pBoss->m_worldMatrix.GetRow(0).Dot(m_moveDirection);
    // Moving at a right angle towards the side of row 0 gives 0.5 + 0.5 * 0.5 = 0.75, and towards
    // the other side 0.25.
    m_strafe = std::clamp(0.5f + (side > 0 ? 0.5f : side < 0 ? -0.5f : 0) * angle, 0.0f, 1.0f);
    if (m_pAnimObj)
        m_pAnimObj->SetParamValue(m_pAnimObj->GetParamIndex("Strafe_LeftRight"), m_strafe);
}

bool BossContext::IsTargetNear() const
{
    return DistanceToTarget(GetPosition(), m_target.m_handle) < Near;
}

bool BossContext::IsTargetVeryNear() const
{
    return DistanceToTarget(GetPosition(), m_target.m_handle) < VeryNear;
}

bool BossContext::IsTargetInRange() const
{
    return DistanceToTarget(GetPosition(), m_target.m_handle) < m_range;
}

bool BossContext::FindIncomingSpell(IncomingSpell* out) const
{
    // The search is centred halfway between his position and his head, so that the radius reaches
    // about equally far towards both.
    return SpellsMgr::FindIncomingSpell(out, { .m_centre = Lerp(GetPosition(), m_head.GetTranslation(), 0.5f),
                                               .m_radius = m_incomingSpellRadius,
                                               .m_entity = m_pBoss->m_handle });
}

bool BossContext::IsSpellIncoming() const
{
    IncomingSpell spell;
    return FindIncomingSpell(&spell);
}

SpellType BossContext::GetIncomingSpellType() const
{
    IncomingSpell spell;
    FindIncomingSpell(&spell);
    return spell.m_type;
}

bool BossContext::IsAboutToBeHit()
{
    // The search reads its radius from the member, so the closer one is lent to it for a single
    // call and the behaviour's own value is put back. This is why the method cannot be const.
    const float radius = std::exchange(m_incomingSpellRadius, ClosestSpell);
    const bool isIncoming = IsSpellIncoming();
    m_incomingSpellRadius = radius;
    return isIncoming;
}

void BossContext::ShowHealthBar(const char* nameId) const
{
    HealthBar& bar = CameraMgr::GetHealthBar(HEALTH_BAR_BOSS);
    bar.SetName(nameId);
    bar.m_visible = m_pBoss->m_maxHealth > 0;
    // The bar may still have a colour given to it earlier, so it gets the default one back.
    bar.m_colour = HealthBar().m_colour;
}

bool BossContext::PlayScene(const char* name) const
{
    CeMovie* const movie = CeFrontEndMgr::FindMovieAndBind(name);
    // The movie is looked up first, so that the hero keeps his cover when there is none to play.
    if (!movie)
        return false;
    if (Player* const hero = PlayerMgr::GetCurrentPlayer(); hero && hero->IsInCover())
        hero->SetState(PLR_STATE_MOVE);
    CeFrontEndMgr::PlayMovie(movie, CE_PLAY_ONCE | CE_PLAY_IN_GAME_TIME, 0, false, nullptr);
    return true;
}

void BossContext::Hide(bool staysTargetable)
{
    m_hidden = true;
    bool& isTargetable = m_pBoss->m_targetable.m_isTargetable;
    // Only what was really taken is noted. A boss who could not be aimed at before stays so after
    // Show, and a second Hide finds the flag already off and leaves the note as it is.
    if (!staysTargetable && isTargetable)
    {
        isTargetable = false;
        m_targetableTaken = true;
    }
    // m_hidden has to be set by now, as ChooseHitBodies reads it on the way.
    SetPresence(false);
}

void BossContext::Show()
{
    // Show may be called on a boss who is not hidden. It then changes nothing and does not settle
    // his cloth.
    if (!std::exchange(m_hidden, false))
        return;
    if (std::exchange(m_targetableTaken, false))
        m_pBoss->m_targetable.m_isTargetable = true;
    SetPresence(true);
    if (m_pAnimObj)
        m_pAnimObj->SettleCloth();
}

void BossContext::UpdateHitBodies()
{
    m_pHead->MoveTo(m_head);
    m_limbs.Update();
    const Vec3 toHead = m_head.GetTranslation() - GetPosition();
    // He lies when his head is farther away sideways than it is high: 0.3 aside and 1.7 up is
    // upright, 1.5 aside and 0.4 up is lying. Without limb bodies he always counts as upright,
    // since nothing could replace the body.
    m_lies = m_limbs.m_bodyCount > 0 && Flattened(toHead).Length() > toHead.y;
    ChooseHitBodies();
}

void BossContext::ChooseHitBodies()
{
    // The upright body and the limbs take turns, so one hit does not meet both. While he is hidden
    // neither can be hit.
    m_pBoss->m_pBody->m_queryEnabled = !m_hidden && !m_lies;
    m_limbs.SetCollisionMask(!m_hidden && m_lies ? BodyMask : COLLISION_INTANGIBLE);
}

void BossContext::LiftFeet()
{
    ++m_feetLifted;
    m_pBoss->m_legIKOn = false;
}

void BossContext::LowerFeet()
{
    // Lifts are counted, so that behaviours can overlap: after two lifts the first call leaves 1
    // and the feet stay free, and the second reaches 0 and turns the leg IK on. A call without its
    // lift would make the count negative and keep it off.
    m_pBoss->m_legIKOn = --m_feetLifted == 0;
}

void BossContext::SetPresence(bool present)
{
    m_pBoss->m_pBody->m_simulationEnabled = present;
    ChooseHitBodies();
    if (m_pHead)
        m_pHead->m_queryEnabled = present;
    // His animation runs on, as whoever hid him may wait for its events.
    m_pBoss->ForEachModel([present](RenderMgrModel& model) { model.m_visible = present; });
}
