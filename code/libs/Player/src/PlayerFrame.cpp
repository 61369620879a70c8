/*
 * Takes the hero through a frame in passes: Think turns hits and orders into state and movement,
 * AfterThink hands the result to interactions and HUD, AnimUpdate plants his feet, and Update lets
 * him follow his body and shows him. m_leftMatrix ties them together: Show notes the matrix that
 * he was left with, and a different one at the next check is a move from outside, which
 * AdoptOutsideWrites takes over.
 */
#include "AnimMgr/AnimObj.h"
#include "Audio/AudioManager.h"
#include "InteractionMgr/InteractionMgr.h"
#include "Physics/PhysObj.h"
#include "Player/PlayerFlitstride.h"
#include "Player/src/Hero.h"
#include "Player/src/PlayerDash.h"
#include "Player/src/PlayerHud.h"
#include "Player/src/PlayerItems.h"
#include "RenderMgr/RenderMgrModel.h"

#include <algorithm>
#include <span>
#include <utility>

void Hero::Think(bool requestPending)
{
    if (!std::exchange(m_cameraAttached, true))
        m_callbacks.m_pfnAttachCamera(this);
    AdoptOutsideWrites();
    PlayerHealth::ReceiveHits(*this); // also in a pause: a message does not wait

    m_movement.m_step = {};
    m_orders.m_interact = false;
    // A pause leaves him as he is, with the buttons that he held.
    const bool timePasses = g_gameClock.m_stepMilliseconds > 0;
    if (timePasses || requestPending)
        m_orders.Read(*this, requestPending);
    if (timePasses)
    {
        m_healing.Update(*this);
        m_casting.Update(*this);
        UpdateState();
        m_movement.Move(*this);
        if (m_orders.m_dash)
            PlayerDash::Request(*this);
        // After Request, which reads Forbidden. Whoever forbids a dash has to say so again before
        // the next Think.
        PlayerFlitstride::Forbidden = PlayerFlitstride::Interrupted = false;
    }
    Place();
    m_animation.Update(*this);
}

void Hero::AfterThink()
{
    InteractionMgr::SetHero(GetPosition(), GetForward(), m_pBody, m_orders.m_taken && IsFree() && !m_aiming);
    InteractionMgr::Update();
    PlayerHud::Update(*this);
    PlayerItems::UpdateTimedMode(*this);
    if (m_orders.m_interact && InteractionMgr::HasUsableFocus())
        InteractionMgr::ActivateCurrent(); // last: it may be the end of him
}

void Hero::AnimUpdate()
{
    m_animation.PlantFeet(*this);
}

// What follows his bones waits for this pass, so that a push does not leave it behind.
void Hero::Update()
{
    if (AdoptOutsideWrites())
        UpdateCollisionBody();
    m_movement.FollowBody(*this);
    Show();
    m_animation.FollowBones(*this);
    m_steering.m_cell = GetCell();
    AudioManager::SetPosition(GetForward(), GetPosition(), m_handle.m_id);
    m_casting.UpdateSpells(*this);
}

bool Hero::AdoptOutsideWrites()
{
    constexpr float LongestStep = 1; // that his cloak follows
    // The exchange comes first, so that the flag is used up even when the matrix differs as well.
    if (!std::exchange(m_placementChanged, false) && m_worldMatrix == m_leftMatrix)
        return false;
    if (m_pAnimObj && !IsCarried() && Distance(GetPosition(), m_leftMatrix.GetTranslation()) > LongestStep)
        m_pAnimObj->SettleCloth();
    SetFacingDirection(GetForward());
    m_movement.OnTeleported(*this);
    m_pBody->m_teleport = true;
    if (IsInCover() || IsDashing())
        SetState(PLR_STATE_MOVE);
    return true;
}

void Hero::Place()
{
    constexpr float Thinnest = 0.1f;
    const bool isThere = !IsDashing();
    // In a timeline he is not simulated, but queries still find him; in a dash he is out of both.
    m_pBody->m_simulationEnabled = isThere && !m_timeline.m_active;
    m_pBody->m_queryEnabled = isThere;
    for (const Ragdoll::Body& limb : std::span(m_ragdoll.m_bodies, m_ragdoll.m_bodyCount))
        limb.m_pObject->m_queryEnabled = isThere;
    // Not by SetVisible: his animation runs on.
    ForEachModel([&](RenderMgrModel& model) { model.m_visible = m_visible && isThere; });

    m_bodyLift = BodyHeightOffset;
    // Shorter by the lift, but not thinner than 0.1, however large the lift is.
    const float height = std::max((IsCrouched() ? CrouchedHeight : Height) - m_bodyLift, Thinnest);
    ResizeCollisionBody({ Radius, height / 2, 0 });
    Show();
}

void Hero::Show()
{
    Present();
    SetModelTransform(m_animation.GetDisplayMatrix(*this));
    // Needed after his own moves too: a change of m_worldMatrix without a Show would pass for one
    // from outside, and would break off cover or a dash.
    m_leftMatrix = m_worldMatrix;
}
