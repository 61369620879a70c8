/*
 * Moves the camera that follows the player. Update lets a flitstride dash drive the matrix, else
 * works from the stored player, and attaches anew when he is not found. UpdateView goes from the
 * framing's targets through input and turning to a placed and shaken matrix, and from there to the
 * aim point, the lock-on, the reticule and the health bars. The smoothed position and direction
 * carry over between frames.
 */
#include "Camera/FollowCamera.h"

#include "Camera/src/Aiming.h"
#include "Camera/src/CameraDebug.h"
#include "Camera/src/CameraMath.h"
#include "Camera/src/CameraRecord.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/DebugShapes.h"
#include "Npc/NPC.h"
#include "Physics/PhysIntersect.h"
#include "Physics/PhysObj.h"
#include "Player/PlayerFlitstride.h"
#include "Player/PlayerMgr.h"
#include "Spells/SpellsMgr.h"
#include "gfx/GfxFont.h"
#include "gfx/GfxUtils.h"

#include <algorithm>

namespace
{
constexpr float ShortestStep = 0.02f;
constexpr float LongestStep = 0.1f;

CharacterBody* FindCharacter(const GDBHandle& handle)
{
    if (Player* player = PlayerMgr::FindPlayer(handle))
        return player;
    return EntityRef<NPC>(handle).Get();
}

// Shots that pass closely shake the view.
void ShakeNearThreats(const Player& player)
{
    constexpr float Reach = 2;
    constexpr float Amplitude = 0.15f;
    constexpr float Seconds = 0.3f;
    const float distance = SpellsMgr::GetNearestThreatDistance(player.GetPosition(), 0, &player.m_handle);
    // At a distance of 1 the amplitude is (1 - 1 / 2) * 0.15 = 0.075. Repeated each frame, the
    // shake lasts while the threat is near and 0.3 seconds beyond.
    if (distance < Reach)
        CameraMgr::StartShake((1 - distance / Reach) * Amplitude, Seconds, true);
}
}

bool FollowCamera::Create(const NamedData* node, GDBHandle* out)
{
    FollowCamera* const camera = AllocCamera<FollowCamera>(node, "Entity:FollowCamera", CAMERA_FOLLOW, Term);
    camera->Init(*node);
    return FinishCamera(camera, out);
}

void FollowCamera::Init(const NamedData& node)
{
    m_name = node.GetStringOrNull("Name");
    LoadParameters(node);

    // The interface points into this object, so the manager sees new values without being told,
    // and the camera must not move in memory.
    m_interface.m_pAimPoint = &m_aimPoint;
    m_interface.m_pFov = &m_fov;
    m_interface.m_pShake = &m_shake;
    m_interface.m_pfnUpdate = CallCamera<&FollowCamera::Update>;
    m_interface.m_pfnOnActivate = CallCamera<&FollowCamera::Attach>;
    m_interface.m_pfnOnDeactivate = CallCamera<&FollowCamera::Detach>;
    m_interface.m_pfnLiveformUpdate = CallCamera<&FollowCamera::LiveformUpdate>;
}

void FollowCamera::Term(void* camera)
{
    // Before the memory is freed, so that a character hidden by this camera is shown again.
    static_cast<FollowCamera*>(camera)->Detach();
    TerminateCamera<FollowCamera>(camera);
}

FollowCamera* FollowCamera::Find()
{
    return static_cast<FollowCamera*>(CameraMgr::FindCameraOwner(CAMERA_FOLLOW));
}

void FollowCamera::LoadParameters(const NamedData& node)
{
    // Reset takes its targets from the parameters, so they are read first. New values take effect
    // at once, without easing.
    m_framing.m_parameters.Read(node);
    m_framing.Reset();
    m_fov = m_framing.m_fov.Get();
}

void FollowCamera::LiveformUpdate(NamedData* node)
{
    if (node->StringEquals("Name", m_name))
        LoadParameters(*node);
}

// Jumps to the new distance. An override of 0 gives the distance back to the parameters, and
// sprinting ignores it.
void FollowCamera::SetDistanceOverride(float distance)
{
    m_framing.m_distanceOverride = distance;
    m_framing.ResetDistance();
}

void FollowCamera::SetYawLimits(float minimum, float maximum, bool on)
{
    m_minYaw = minimum;
    m_maxYaw = maximum;
    m_yawLimited = on;
}

// Unlike the distance this is eased, starting with the next ChooseTargets. Being down or aiming
// goes before it, and 0 or less lifts it.
void FollowCamera::SetTargetFov(float radians)
{
    m_framing.m_fovOverride = radians;
}

// Right behind the player, at once.
void FollowCamera::Attach()
{
    const Player* const player = PlayerMgr::GetCurrentPlayer();
    if (!player)
        return;
    m_player = player->m_handle;
    // The mode has to be known before Reset, which jumps to the targets of that mode.
    m_framing.ChooseTargets(*player);
    m_framing.Reset();
    // The cast limits this to the members of the base. Assigning the whole object would also wipe
    // the interface that the manager points to.
    static_cast<FollowCameraMotion&>(*this) = {};
    m_wasAiming = player->m_aiming; // he neither begins nor ends it now
    m_targetSnap = g_aiming.m_lockOn.m_held;
    m_offsetDirection = GetLevelDirection(-player->GetForward(), m_offsetDirection);
    m_lagPoint = player->GetPosition() + m_offsetDirection * LagDistance;

    // During activation this is still the view of the former camera or of a running blend.
    if (const Matrix44* view = CameraMgr::GetActiveCameraMatrix())
        m_matrix = *view;
    m_smoothedPosition = m_matrix.GetTranslation();
    m_smoothedForward = m_viewForward = m_matrix.GetRow(2);
    SpPortalMgr::AddObject(&m_handle, CameraMgr::GetCharacterCell(player->m_handle), player->m_worldMatrix);
    CameraMgr::SetReticuleState(RETICULE_HIDDEN);
    UpdateView(*player, false);
}

void FollowCamera::Detach()
{
    SetNearCharacter({});
}

void FollowCamera::Update()
{
    if (PlayerFlitstride::IsDashing())
    {
        PlayerFlitstride::DriveCamera(&m_matrix);
        // Keeps the smoothed position with the dash, so that the view does not spring back to
        // where it began.
        m_smoothedPosition = m_matrix.GetTranslation();
    }
    else if (const Player* player = m_player.Get())
        UpdateView(*player, true);
    else
        Attach(); // another figure may have taken his place
}

void FollowCamera::UpdateView(const Player& player, bool smooth)
{
    m_ownFocus = {};
    const bool lagPulled = PullLagPoint(player.GetPosition());
    // Targets come before Evaluate, so that a change of mode begins to ease in this same frame.
    m_framing.ChooseTargets(player);
    m_framing.Evaluate();
    m_fov = m_framing.m_fov.Get();
    UpdateTargetSnap(player);
    // The step is kept within limits: a frame of 0.005 seconds counts as 0.02, and one of 0.5 as
    // 0.1.
    ProcessInput(player, std::clamp(g_gameClock.m_stepSeconds, ShortestStep, LongestStep));
    if (m_framing.m_mode.m_inCover)
        TurnWithCover(player);
    else
        TurnInTheOpen(player, lagPulled);

    const int cell = GetCell(player);
    Place(player, smooth);
    MarkNearCharacter(m_smoothedPosition, cell);
    ShakeNearThreats(player);
    m_matrix = MakeView(m_smoothedPosition, m_smoothedForward);
    // Only the matrix is shaken. It is rebuilt from the smoothed values each frame, so shakes do
    // not add up in the camera's path.
    CameraMgr::ApplyShake(m_shake, &m_matrix);

    // During a blend the player aims with what he sees.
    const bool isActive = CameraMgr::GetActiveCameraOwner() == this;
    // While Attach runs within a switch, the former camera is still the active one and the
    // camera's own matrix is used.
    const Matrix44& view = isActive ? *CameraMgr::GetActiveCameraMatrix() : m_matrix;
    m_aimPoint =
        g_aiming.UpdateAimTarget(player, view, cell, m_framing.m_parameters.m_reticuleVerticalOffset);
    g_aiming.UpdateLockOn(player, view, cell, m_aimPoint);
    RequestReticule(player);
    UpdateHealthBars();
    // Set at the end, so that the steps above can tell from the difference that aiming has just
    // begun or ended.
    m_wasAiming = player.m_aiming;
    DrawDebug();
}

// A camera that has lost its cell would find no walls.
int FollowCamera::GetCell(const Player& player) const
{
    const int cell = SpPortalMgr::GetObjectCell(&m_handle);
    return cell != CELL_OUTSIDE ? cell : CameraMgr::GetCharacterCell(player.m_handle);
}

void FollowCamera::MarkNearCharacter(const Vec3& position, int cell)
{
    // Wider for one who is hidden already, so that he does not flicker at the edge.
    const float radius = m_nearCharacter.IsNone() ? 0.15f : 0.16f;
    VolumeQueryResult limbs;
    PhysIntersect::SphereQuery(&limbs, cell, position, radius);
    GDBHandle character;
    // Objects without an owner are passed over, and of several owners the last one counts. If none
    // is found, the character hidden before is shown again.
    for (const VolumeQueryHit& limb : limbs.GetHits())
        if (!limb.m_pObject->m_owner.IsNone())
            character = limb.m_pObject->m_owner;
    SetNearCharacter(character);
}

void FollowCamera::SetNearCharacter(const GDBHandle& character)
{
    // Visibility is touched only when the character changes, not in each frame.
    if (character.m_id == m_nearCharacter.m_id)
        return;
    if (CharacterBody* former = FindCharacter(m_nearCharacter))
        former->SetCameraVisible(true);
    if (CharacterBody* present = FindCharacter(character))
        present->SetCameraVisible(false);
    m_nearCharacter = character;
}

// With a usual field of view of 60 degrees and a present one of 30, the zoom is 2. It is 1 when
// either is not positive.
float FollowCamera::GetZoom() const
{
    const float usual = m_framing.m_parameters.m_fov;
    return usual > 0 && m_fov > 0 ? usual / m_fov : 1;
}

void FollowCamera::RequestReticule(const Player& player) const
{
    const FollowFraming::Mode& mode = m_framing.m_mode;
    const SpellType inHand = player.m_castControl.m_currentType;
    // In cover he must be aiming. Out of cover, sprinting or being down rules the reticule out,
    // and otherwise the spell in hand decides.
    const bool isReady = mode.m_inCover || mode.m_sprinting || mode.m_down
                             ? mode.m_inCover && mode.m_aiming
                             : inHand != SPELL_WARDLIGHT && inHand != SPELL_AEGISCA;
    const bool canCast = player.m_loadout.m_current.m_type >= 0 && player.m_permissions.m_cast;
    // Further away as the view narrows, the reticule keeps its size.
    g_aiming.m_request = { isReady && canCast, &player, GetZoom(), m_aimPoint };
}

void FollowCamera::DrawDebug() const
{
    PrintCameraCell("Follow", m_handle);
    if (Vec3 pixel; g_cameraSwitches.m_aimRays && CameraMgr::ProjectToScreen(m_aimPoint, &pixel))
        CameraMgr::DrawCircle2DLocked(pixel.x, pixel.y, 8, 0xC4FFFFFF);
    // The text and the axes have a switch of their own, apart from the circle at the aim point.
    if (!g_cameraSwitches.m_debugText)
        return;
    PlaceReadout(2);
    GfxFont::Printf("FOV=%0.4f", m_fov);
    PlaceReadout(3);
    GfxFont::Printf("DIR=%0.2f, %0.2f, %0.2f", m_viewForward.x, m_viewForward.y, m_viewForward.z);
    PlaceReadout(4);
    GfxFont::Printf("IX=%0.2f, IY=%0.2f", m_stickX, m_stickY);
    PlaceReadout(5);
    GfxFont::Printf("ang=%0.2f", GetHeading() * RadiansToDegrees);
    PlaceReadout(6);
    GfxFont::Printf("AccX=%0.2f", m_yawAcceleration);
    GfxUtils::DrawAxesLocked(0.1f, &m_matrix);
    DebugDrawText3D(m_matrix.GetTranslation(), "mtx");
}
