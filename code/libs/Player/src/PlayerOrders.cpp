/*
 * Turns the buttons and sticks of this frame into the orders that the hero's states and movement
 * act on. Read starts from a clean slate, notes the chase flags, and returns early if he may not
 * listen; what is left unset then counts as not asked for. ReadCasting comes before the check for
 * a running timeline because a timeline may still allow aiming, while movement and the other
 * buttons have to wait for its end.
 */
#include "BossBattles/QTEManager.h"
#include "Camera/CameraMgr.h"
#include "Camera/SplineCamera.h"
#include "GameSys/Input.h"
#include "GameUtils/GameGeometry.h"
#include "InteractionMgr/InteractionMgr.h"
#include "MissionMgr/MissionMgr.h"
#include "Player/PlayerFlitstride.h"
#include "Player/src/Hero.h"

namespace
{
bool TakesOrders(const Hero& hero)
{
    return !hero.m_cinematicLock && !hero.m_restarting && !hero.m_dead && hero.m_health > 0 &&
           !CameraMgr::IsCinematic() && !g_qteActive;
}

bool HasChaseFlag(std::uint32_t flag)
{
    const SplineCamera* const camera = SplineCamera::GetActive();
    return camera && (camera->m_flags & flag);
}
}

void PlayerOrders::Read(const Hero& hero, bool requestPending)
{
    // Saved across the reset so that a dash needs a fresh press. The button is read even while he
    // takes no orders, so holding it through a cutscene does not set off a dash afterwards.
    const bool dashButtonWasDown = m_dashButtonDown;
    *this = {};
    m_dashButtonDown = Input::IsActionPressed(ACTION_DASH);
    m_inChase = MissionMgr::IsFCAMission();
    m_coverForbidden = m_inChase && HasChaseFlag(SPLINE_CAMERA_DISABLE_COVER);
    m_fleeing = m_inChase && (hero.m_chase.m_forceSprint || HasChaseFlag(SPLINE_CAMERA_FORCE_SPRINT));
    if (requestPending || !TakesOrders(hero))
        return;

    if (!hero.m_timeline.m_active || hero.m_timeline.m_allowAiming)
        ReadCasting(hero);
    if (hero.m_timeline.m_active)
        return;

    m_taken = true;
    ReadMovement(hero);
    const PlayerPermissions& may = hero.m_permissions;
    const bool uses = Input::IsActionPressed(ACTION_USE);
    // One button serves both: something usable in focus wins over cover.
    m_interact = uses && InteractionMgr::HasUsableFocus();
    m_cover = uses && !m_interact && may.m_move;
    m_dash = m_dashButtonDown && !dashButtonWasDown && PlayerFlitstride::Enabled && may.m_run && may.m_cast &&
             may.m_move;
    m_look = Input::IsActionPressed(ACTION_LOOK);
    m_recallObjective = Input::IsActionPressed(ACTION_RECALL_OBJECTIVE);
}

void PlayerOrders::ReadMovement(const Hero& hero)
{
    const PlayerPermissions& may = hero.m_permissions;
    if (!may.m_move || hero.m_held)
        return;
    float forward = Input::GetActionAxis(ACTION_FORWARD);
    // The camera's flag replaces the forward axis and leaves him the sideways one. With
    // m_forceSprint alone he still steers freely, and stands when the stick is at rest.
    if (m_inChase && HasChaseFlag(SPLINE_CAMERA_FORCE_SPRINT))
        forward = HasChaseFlag(SPLINE_CAMERA_REVERSE) ? 1 : -1;
    m_move =
        GetPlayerFlatOrientation().TransformDirection({ Input::GetActionAxis(ACTION_RIGHT), 0, forward });
    // Both axes at full tilt give a length of 1.41, cut to 1; a half tilt stays 0.5, so that he
    // can still walk slowly.
    if (m_move.LengthSquared() > 1)
        m_move.Normalize();
    m_sprint = m_fleeing || (Input::IsActionPressed(ACTION_SPRINT) && may.m_run && may.m_sprint);
}

void PlayerOrders::ReadCasting(const Hero& hero)
{
    m_mayCast = hero.m_permissions.m_cast;
    if (!m_mayCast || hero.m_chase.m_handsFull)
        return;
    m_shield = hero.m_shieldAvailable && Input::IsActionPressed(ACTION_SHIELD);
    // The shield is read above this, as it needs no spell.
    if (hero.m_loadout.m_current.m_type == SPELL_NONE || hero.m_chase.m_noCasting)
        return;
    m_aim = Input::IsActionPressed(ACTION_AIM);
    m_cast = Input::IsActionPressed(ACTION_CAST);
    m_castHeld = Input::IsActionPressed(ACTION_CAST_HELD);
}
