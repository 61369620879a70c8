#include "Camera/OrbexCamera.h"

#include "Camera/src/CameraDebug.h"
#include "Camera/src/CameraMath.h"
#include "Camera/src/CameraRecord.h"
#include "Camera/src/LookInput.h"
#include "Game/Game.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/DebugShapes.h"
#include "Player/PlayerMgr.h"
#include "RenderMgr/RenderMgr.h"
#include "RenderMgr/RenderSettings.h"
#include "gfx/Gfx.h"
#include "gfx/GfxFont.h"
#include "gfx/GfxUtils.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

namespace
{
// In a second.
constexpr float TurnSpeed = 2;
constexpr float MoveSpeed = 5;
constexpr float FovSpeed = 50;
constexpr float FocusSpeed = 5;

constexpr float MoveBoost = 10;
constexpr float TurnBoost = 4;
constexpr float PickRadius = 24; // pixels
constexpr float BlurDepthFactor = 3;

float GetSpeedFactor(float boost)
{
    return (1 + (boost - 1) * Input::GetActionAxis(ACTION_ORBEX_FASTER)) /
           (1 + (boost - 1) * Input::GetActionAxis(ACTION_ORBEX_SLOWER));
}

float GetButtonAxis(InputAction more, InputAction less)
{
    return Input::IsActionPressed(more) - Input::IsActionPressed(less);
}

void TurnAbout(Matrix44* matrix, const Vec3& axis, float angle)
{
    Matrix44 turn = MatrixIdentity;
    MatrixSetRotationAxisAngle(&turn, axis.Normalized(), angle);
    MatrixCopyRotation(*matrix * turn, matrix);
}

void DrawSight(float x, float y)
{
    DrawDebugCross(x, y, 4, 0xC4FFFFFF);
    GfxDebugDraw()->DrawDisc2D(x, y, PickRadius, 0x40FFFFFF);
    CameraMgr::DrawCircle2DLocked(x, y, PickRadius, 0xFF000000);
}

void LabelCandidate(const GDBEntry& entity)
{
    if (PlaceDebugText(entity.m_transform.GetTranslation()))
        GfxFont::Printf("ORBIT ME? (R3)");
    if (PlaceDebugText(entity.m_transform.GetTranslation(), 0xFFFFFFFF, 12))
        GfxFont::Printf("%s", GameDB::GetName(entity.m_pOwner));
}
}

bool OrbexCamera::Create(const NamedData* node, GDBHandle* out)
{
    OrbexCamera* const camera = AllocCamera<OrbexCamera>(node, "Entity:OrbexCamera", CAMERA_ORBEX);
    CameraInterface& callbacks = camera->m_interface;
    callbacks.m_pFov = &camera->m_settings.m_fov;
    callbacks.m_pfnUpdate = CallCamera<&OrbexCamera::Update>;
    callbacks.m_pfnOnActivate = CallCamera<&OrbexCamera::Prepare>;
    return FinishCamera(camera, out);
}

// Behind the player, looking as it last did.
void OrbexCamera::Prepare()
{
    CameraMgr::SetReticuleState(RETICULE_HIDDEN);
    if (const Player* player = PlayerMgr::GetCurrentPlayer())
    {
        m_matrix.SetTranslation(player->GetPosition() - player->GetForward() * 3 + WorldUp);
        SpPortalMgr::AddObject(&m_handle, CameraMgr::GetCharacterCell(player->m_handle),
                               player->m_worldMatrix);
    }
}

void OrbexCamera::Update()
{
    const float seconds = std::min(g_realTimeClock.m_stepSeconds, 0.1f);
    if (m_settings.m_orbiting)
        UpdateOrbit(seconds);
    else
    {
        PickTarget();
        UpdateFree(seconds);
    }
    HandleInput(seconds);
    if (!g_cameraSwitches.m_hideOverlays)
        DrawDebug();
}

// The nearest entity in the middle of the view.
void OrbexCamera::PickTarget()
{
    const bool draws = !g_cameraSwitches.m_hideOverlays;
    const float middleX = Gfx::GetBackBufferWidth() / 2.0f;
    const float middleY = Gfx::GetBackBufferHeight() / 2.0f;
    const GDBEntry* best = nullptr;
    float bestDepth = FLT_MAX;
    for (const GDBEntry& entity : GameDB::GetEntries(RESTYPE_ENTITY))
    {
        Vec3 pixel;
        if (!CameraMgr::ProjectToScreen(entity.m_transform.GetTranslation(), &pixel))
            continue;
        if (std::abs(pixel.x - middleX) < PickRadius && std::abs(pixel.y - middleY) < PickRadius &&
            pixel.z < bestDepth)
        {
            best = &entity;
            bestDepth = pixel.z;
        }
        if (draws)
            DrawDebugCross(pixel.x, pixel.y, 6, 0xC400FFFF);
    }

    m_settings.m_orbitTarget = best ? *best->m_pOwner : GDBHandle();
    if (best)
        m_settings.m_orbitDistance = Distance(best->m_transform.GetTranslation() + m_settings.m_orbitOffset,
                                              m_matrix.GetTranslation());
    if (draws && best)
        LabelCandidate(*best);
    if (draws)
        DrawSight(middleX, middleY);
}

void OrbexCamera::Turn(const Vec3& yawAxis, float rate)
{
    TurnAbout(&m_matrix, yawAxis, rate * Input::GetActionAxis(ACTION_ORBEX_YAW));
    TurnAbout(&m_matrix, m_matrix.GetRow(0),
              rate * ApplyInvertLook(Input::GetActionAxis(ACTION_ORBEX_PITCH)));
}

void OrbexCamera::UpdateFree(float seconds)
{
    Turn(m_matrix.GetRow(1), TurnSpeed * seconds * GetSpeedFactor(TurnBoost) * GetLookSensitivity());
    m_matrix = MakeView(m_matrix.GetTranslation(), m_matrix.GetRow(2));

    const float climb =
        Input::IsActionPressed(ACTION_ORBEX_DOWN) ? -1 : Input::IsActionPressed(ACTION_ORBEX_UP);
    const Vec3 move = { Input::GetActionAxis(ACTION_ORBEX_RIGHT), climb,
                        Input::GetActionAxis(ACTION_ORBEX_FORWARD) };
    m_matrix.SetTranslation(
        m_matrix.TransformPoint(move * (MoveSpeed * seconds * GetSpeedFactor(MoveBoost))));
}

void OrbexCamera::UpdateOrbit(float seconds)
{
    const float step = seconds * GetSpeedFactor(MoveBoost);
    Turn(WorldUp, TurnSpeed * step);
    const float forward = Input::GetActionAxis(ACTION_ORBEX_FORWARD);
    m_settings.m_orbitOffset.y += GetButtonAxis(ACTION_ORBEX_UP, ACTION_ORBEX_DOWN) * step;
    if (Input::IsActionPressed(ACTION_ORBEX_MOVE_OFFSET))
        m_settings.m_orbitOffset += Vec3{ Input::GetActionAxis(ACTION_ORBEX_RIGHT), 0, forward } * step;
    else
        m_settings.m_orbitDistance = std::max(m_settings.m_orbitDistance - forward * MoveSpeed * step, 0.0f);

    Matrix44 target;
    if (const Player* player = PlayerMgr::GetFirstPlayer(); player && m_settings.m_orbitTarget.IsNone())
        target = player->m_worldMatrix;
    else if (!GameDB::GetTransform(&m_settings.m_orbitTarget, &target))
        return;
    m_matrix.SetTranslation(target.GetTranslation() + m_settings.m_orbitOffset -
                            m_matrix.GetRow(2) * m_settings.m_orbitDistance);
}

void OrbexCamera::HandleInput(float seconds)
{
    PollOverlayKey();
    if (Input::IsActionPressed(ACTION_ORBEX_SWITCH_MODE))
        m_settings.m_orbiting = !m_settings.m_orbiting;
    if (Input::IsActionPressed(ACTION_ORBEX_RESET))
        m_settings = {};
    if (Input::IsActionPressed(ACTION_ORBEX_PAUSE))
    {
        m_debugPause = !m_debugPause;
        Game::DebugPause(m_debugPause);
    }
    const float widening = GetButtonAxis(ACTION_ORBEX_WIDEN, ACTION_ORBEX_NARROW) * FovSpeed * seconds;
    m_settings.m_fov = std::clamp(m_settings.m_fov + widening, 1.0f, 179.0f);

    // Until one of these is pressed, the depth of field is the location's.
    constexpr InputAction Focusing[] = { ACTION_ORBEX_FOCUS_NEARER, ACTION_ORBEX_FOCUS_FARTHER,
                                         ACTION_ORBEX_BLUR_FARTHER, ACTION_ORBEX_BLUR_NEARER };
    if (std::ranges::any_of(Focusing, Input::IsActionPressed))
        ChangeDepthOfField(seconds);
}

void OrbexCamera::ChangeDepthOfField(float seconds)
{
    float& focus = m_settings.m_focalDistance;
    float& blur = m_settings.m_blurMinDistance;
    const float step = FocusSpeed * seconds;
    focus =
        std::max(focus + GetButtonAxis(ACTION_ORBEX_FOCUS_FARTHER, ACTION_ORBEX_FOCUS_NEARER) * step, 0.0f);
    blur = std::max(blur + GetButtonAxis(ACTION_ORBEX_BLUR_FARTHER, ACTION_ORBEX_BLUR_NEARER) * step, 0.0f);

    GfxDOFSettings& depthOfField = RenderMgr::GetSettings().m_dof;
    if (blur != 0)
        depthOfField = { true, 1, focus, blur, blur * BlurDepthFactor };
    else
        depthOfField.m_enabled = false;
}

void OrbexCamera::DrawDebug() const
{
    const Vec3 position = m_matrix.GetTranslation();
    const Vec3 forward = m_matrix.GetRow(2);
    PlaceReadout(0);
    GfxFont::Printf("POS: %0.1f, %0.1f, %0.1f", position.x, position.y, position.z);
    PlaceReadout(1);
    GfxFont::Printf("FWD: %0.2f, %0.2f, %0.2f", forward.x, forward.y, forward.z);
    PlaceReadout(2);
    if (RenderMgr::GetSettings().m_dof.m_enabled)
        GfxFont::Printf("DOF: %0.1f, %0.1f, %0.1f", m_settings.m_focalDistance, m_settings.m_blurMinDistance,
                        m_settings.m_blurMinDistance * BlurDepthFactor);
    else
        GfxFont::Printf("DOF: OFF");
    PlaceReadout(3);
    GfxFont::Printf("FOV: %0.2f", m_settings.m_fov);
    PlaceReadout(4);
    GfxFont::Printf("MODE: %s %s", m_settings.m_orbiting ? "ORBIT" : "FREE",
                    g_gameSettings.m_invertLook ? "(INV Y)" : "");
}
