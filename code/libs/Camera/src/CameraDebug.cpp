/*
 * Draws the cameras' debug displays: camera lists, the view's settings, guide lines, rays and the
 * lock-on axes. RegisterDebugSwitches ties message handlers to flags in g_cameraSwitches, and
 * DrawCameraOverlays runs the displays whose flags are on. Text is placed first and printed
 * afterwards, so a placing call must come before its Printf. Guide lines are given in shares of
 * the screen, which DrawGuide turns into pixels.
 */
#include "Camera/src/CameraDebug.h"

#include "Base/CommsMessageData.h"
#include "Camera/CameraMgr.h"
#include "Camera/SplineCamera.h"
#include "Camera/src/Aiming.h"
#include "Camera/src/CameraList.h"
#include "GameSys/Input.h"
#include "GameUtils/DebugShapes.h"
#include "GameUtils/GameSettings.h"
#include "Physics/PhysIntersect.h"
#include "Physics/SpPortalMgr.h"
#include "Player/PlayerMgr.h"
#include "gfx/Gfx.h"
#include "gfx/GfxFont.h"
#include "gfx/GfxUtils.h"

#include <algorithm>
#include <cmath>

CameraSwitches g_cameraSwitches;

namespace
{
// From the top byte down these hold alpha, red, green and blue, so Faint is white with alpha 0x60.
constexpr std::uint32_t White = 0xFFFFFFFF;
constexpr std::uint32_t Red = 0xFFFF0000;
constexpr std::uint32_t Green = 0xFF00FF00;
constexpr std::uint32_t Blue = 0xFF0000FF;
constexpr std::uint32_t Faint = 0x60FFFFFF;

void TweakInvertLook(const CommsMessageData& message, void*)
{
    bool invert = false;
    TweakBool(message, &invert);
    g_gameSettings.m_invertLook = invert;
}

void PlaceListLine(int x, int line, std::uint32_t colour)
{
    PlaceDebugText(x, 40 + 12 * line, colour);
    GfxFont::SetCharSize(8, 10);
}

void PrintListEntry(const CameraContext& context, int x, int line, bool isActive)
{
    const CameraInterface& camera = *context.m_pInterface;
    const CameraTypeInfo& type = GetCameraTypeInfo(camera.m_type);
    PlaceListLine(x, line, isActive ? 0xFFE000FF : White);
    if (camera.m_type == CAMERA_SPLINE)
    {
        // The cast relies on the type check above. A spline camera has a priority of its own,
        // while the other kinds print that of their type.
        const SplineCamera& spline = *static_cast<const SplineCamera*>(camera.m_pOwner);
        GfxFont::Printf("Spline: %s %d", spline.m_name.GetText(), spline.m_priority);
    }
    else
        GfxFont::Printf("%s %d %d", type.m_pName, type.m_priority, static_cast<int>(context.m_pHandle->m_id));
}

void PrintLists(CameraList& cameras, const CameraContext* active)
{
    const int middle = Gfx::GetBackBufferWidth() / 2;
    int line = 0;
    PlaceListLine(middle - 100, line, Green);
    GfxFont::Printf("Active Cameras");
    for (const CameraContext* context : cameras.m_lstActivated)
        PrintListEntry(*context, middle - 100, ++line, context == active);

    line = 0;
    PlaceListLine(middle + 250, line, Red);
    GfxFont::Printf("Inactive Cameras");
    for (const CameraContext& context : cameras.m_lstAll)
        if (context.m_references == 0)
            PrintListEntry(context, middle + 250, ++line, &context == active);
}

// The view as the player's model has it, in the axes and centimetres of the artists' tool.
void PrintSettings()
{
    const Player* const player = PlayerMgr::GetCurrentPlayer();
    const Matrix44* const camera = CameraMgr::GetActiveCameraMatrix();
    Matrix44 toModel;
    if (!player || !camera || !MatrixInverse(&toModel, player->GetDisplayMatrix()))
        return;
    // The camera's matrix leads to the world and toModel from there to the model, hence this
    // order.
    const Matrix44 view = *camera * toModel;
    const Vec3 right = view.GetRow(0), up = view.GetRow(1), forward = view.GetRow(2);
    // Rounding can push forward.y just past 1, where asin would give NaN.
    const float pitch = std::asin(std::clamp(forward.y, -1.0f, 1.0f));
    // When the view points almost straight up or down, forward has hardly any level part, and
    // heading and roll can't be told apart. The heading is then set to 0 and the whole turn goes
    // to the roll, read from the right and up rows.
    const bool isSteep = Pi / 2 - std::abs(pitch) <= 0.0001f;
    const Vec3 angles = Vec3{ pitch, isSteep ? 0 : std::atan2(-forward.x, forward.z),
                              isSteep ? -std::atan2(up.x, right.x) : -std::atan2(-right.y, up.y) } *
                        RadiansToDegrees;
    // A position of (1, 2, 3) becomes (100, 200, -300).
    const Vec3 position = view.GetTranslation().Scaled({ 100, 100, -100 });

    constexpr int FromRight = 500;
    PlaceReadout(1, FromRight);
    GfxFont::Printf("Rotate    = %0.1f, %0.1f, %0.1f", angles.x, angles.y, angles.z);
    PlaceReadout(2, FromRight);
    GfxFont::Printf("Translate = %0.1f, %0.1f, %0.1f", position.x, position.y, position.z);
    PlaceReadout(3, FromRight);
    GfxFont::Printf("Angle of View = %0.1f", CameraMgr::GetActiveCameraFov() * RadiansToDegrees);
    PlaceReadout(4, FromRight);
    GfxFont::Printf("Render Image Size  = %d x %d", static_cast<int>(Gfx::GetBackBufferWidth()),
                    static_cast<int>(Gfx::GetBackBufferHeight()));
    // This heading is printed last but stands highest, since the lines count upwards.
    PlaceReadout(5, FromRight);
    GfxFont::Printf("Maya Camera Settings:");
}

// In shares of the screen's width and height.
void DrawGuide(float x1, float y1, float x2, float y2, std::uint32_t colour)
{
    const float width = Gfx::GetBackBufferWidth();
    const float height = Gfx::GetBackBufferHeight();
    CameraMgr::DrawLine2DLocked(colour, x1 * width, y1 * height, x2 * width, y2 * height);
}

// One line down and one across, at that place and between the margins.
void DrawGuidePair(float place, std::uint32_t colour, float margin = 0)
{
    DrawGuide(place, margin, place, 1 - margin, colour);
    DrawGuide(margin, place, 1 - margin, place, colour);
}

void DrawGrid()
{
    constexpr int Lines = 24;
    for (int i = 0; i < Lines; ++i)
        DrawGuidePair(static_cast<float>(i) / Lines, i == Lines / 2 ? White : Faint);
    DrawGuide(0, 0, 1, 1, Faint);
    DrawGuide(1, 0, 0, 1, Faint);
}

void DrawComposition()
{
    constexpr float SafeMargin = 0.05f;
    DrawDebugCross(Gfx::GetBackBufferWidth() / 2.0f, Gfx::GetBackBufferHeight() / 2.0f, 4, Faint);
    DrawGuidePair(0.5f, 0x30FFFFFF);
    for (const float third : { 1 / 3.0f, 2 / 3.0f })
        DrawGuidePair(third, Faint);
    // Lines at 0.05 and 0.95, cut off at the same margin, close to a rectangle.
    for (const float edge : { SafeMargin, 1 - SafeMargin })
        DrawGuidePair(edge, 0x60FF0000, SafeMargin);
}

void DrawLockOnAxes()
{
    const Matrix44 place = MakeTranslation(g_aiming.m_lockOn.m_point);
    GfxUtils::DrawAxesLocked(2, &place);
}
}

void CameraMgr::RegisterDebugSwitches()
{
    CameraSwitches& on = g_cameraSwitches;
    // The flag that hides overlays is not among these; PollOverlayKey flips it.
    for (bool* flag : { &on.m_aimRays, &on.m_occlusionRays, &on.m_debugText, &on.m_composition, &on.m_grid,
                        &on.m_settings, &on.m_lists, &on.m_targetAxes })
        MessageHandlerTable::Register(TweakBool, flag);
    MessageHandlerTable::Register(TweakInvertLook, nullptr);
}

void CameraMgr::DrawLine2DLocked(std::uint32_t colour, float x1, float y1, float x2, float y2)
{
    GfxDebugDraw()->DrawLine2D(x1, y1, x2, y2, colour);
}

void CameraMgr::DrawCircle2DLocked(float x, float y, float radius, std::uint32_t colour)
{
    GfxDebugDraw()->DrawCircle2D(x, y, radius, colour);
}

void CameraMgr::SetDebugTextColour(std::uint32_t colour)
{
    // SetColour gets alpha last, though it is the top byte here: 0x60FF0000 is passed as 255, 0,
    // 0, 96.
    GfxFont::SetColour(colour >> 16 & 0xFF, colour >> 8 & 0xFF, colour & 0xFF, colour >> 24);
}

void DrawCameraOverlays(CameraList& cameras, const CameraContext* active)
{
    // The hiding flag holds back just the lists; the displays below follow their own switches.
    if (g_cameraSwitches.m_lists && !g_cameraSwitches.m_hideOverlays)
        PrintLists(cameras, active);
    if (g_cameraSwitches.m_settings)
        PrintSettings();
    if (g_cameraSwitches.m_grid)
        DrawGrid();
    if (g_cameraSwitches.m_composition)
        DrawComposition();
    if (g_cameraSwitches.m_targetAxes && g_aiming.m_lockOn.IsValid())
        DrawLockOnAxes();
}

void PollOverlayKey()
{
    if (Input::IsActionPressed(ACTION_TOGGLE_OVERLAYS))
        g_cameraSwitches.m_hideOverlays = !g_cameraSwitches.m_hideOverlays;
}

void PrintCameraCell(const char* label, const GDBHandle& camera)
{
    if (!SpPortalMgr::m_bShowCameraCell)
        return;
    const int cell = SpPortalMgr::GetObjectCell(&camera);
    const char* const name = SpPortalMgr::GetCellName(cell);
    PlaceDebugText(70, 500, White, 14);
    // A null name is printed as empty, because %s must not be given null.
    GfxFont::Printf("%s Cam cell = %d (%s)", label, cell, name ? name : "");
}

void PlaceReadout(int line, int fromRight)
{
    PlaceDebugText(Gfx::GetBackBufferWidth() - fromRight, Gfx::GetBackBufferHeight() - 20 * (line + 1), White,
                   14);
}

void DrawDebugRay(const Vec3& start, const Vec3& ray, const RayQueryResult* hit)
{
    // A miss is green over the whole ray. A hit is red up to the point, then blue along the
    // surface normal.
    if (!hit)
        return DrawDebugLine(start, start + ray, Green);
    DrawDebugLine(start, hit->m_point, Red);
    DrawDebugLine(hit->m_point, hit->m_point + hit->m_normal, Blue);
}

void DrawDebugCross(float x, float y, float arm, std::uint32_t colour)
{
    // With x 100 and arm 4 this runs from 96 to 105.
    CameraMgr::DrawLine2DLocked(colour, x - arm, y, x + arm + 1, y);
    CameraMgr::DrawLine2DLocked(colour, x, y - arm, x, y + arm + 1);
}
