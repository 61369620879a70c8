#include "Entity/HackDoorPuzzle.h"

#include "Camera/CameraMgr.h"
#include "Entity/EntityRecord.h"
#include "GameSys/GameTimer.h"
#include "GameSys/Input.h"
#include "GameUtils/DebugShapes.h"
#include "gfx/GfxFont.h"
#include "gfx/GfxUtils.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace
{
using Ring = HackDoorPuzzle::Ring;

constexpr int ActionStickX = 186;
constexpr int ActionStickY = 187;
constexpr int ActionConfirm = 189;

constexpr float FullTurn = 360;
constexpr float Tolerance = 5;
constexpr float StickThreshold = 0.7f;
constexpr float EasingRate = 10; // per second
constexpr float DistanceFromCamera = 3;
constexpr std::uint32_t White = 0xFFFFFFFF;

void Ease(Ring& ring)
{
    if (ring.m_target - ring.m_current > FullTurn / 2)
        ring.m_current += FullTurn;
    else if (ring.m_target - ring.m_current < -FullTurn / 2)
        ring.m_current -= FullTurn;
    ring.m_current += (ring.m_target - ring.m_current) * g_gameClock.m_stepSeconds * EasingRate;
}

void Draw(const Ring& ring, Matrix44 camera)
{
    constexpr std::uint32_t Colours[] = { 0xFFFF00FF, 0xFF00FF00, 0xFF0000FF };
    constexpr std::uint32_t NotchColour = 0xFFFF0000;
    constexpr int BoxCount = 360;
    constexpr Vec3 HalfBox = { 0.05f, 0.05f, 0.05f };

    PlaceDebugText(150, 180 + 30 * ring.m_index, White);
    GfxFont::Printf("m_currentRotation %.2f : m_rotation %.2f, lerpTo %.2f : m_rotationoffset %2.f",
                    ring.m_current, ring.m_target, ring.m_target, ring.m_offset);

    camera.SetTranslation(camera.TransformPoint({ 0, 0, DistanceFromCamera }));
    const float radius = 0.2f * (ring.m_index + 1) + 0.05f * ring.m_index;
    const std::uint32_t colour = ring.m_index < std::ssize(Colours) ? Colours[ring.m_index] : 0;
    for (int box = 0; box < BoxCount; ++box)
    {
        Matrix44 frame = MatrixIdentity;
        MatrixSetRotationZ(&frame, -(box + ring.m_offset + ring.m_current) * DegreesToRadians);
        frame.SetTranslation(frame.GetRow(1) * radius -
                             Vec3{ 0, 0, box / 10000.0f }); // the notch lies on top
        frame = frame * camera;
        GfxUtils::DrawBoxLocked(HalfBox, HalfBox, box == BoxCount - 1 ? NotchColour : colour, &frame);
    }
}

void Show(Ring& ring)
{
    Ease(ring);
    if (const Matrix44* const camera = CameraMgr::GetActiveCameraMatrix())
        Draw(ring, *camera);
}

void TurnWithStick(Ring& ring)
{
    const float x = Input::GetActionAxis(ActionStickX);
    const float y = Input::GetActionAxis(ActionStickY);
    const float fromUp = std::acos(std::clamp(y, -1.0f, 1.0f)) * RadiansToDegrees;
    const float angle = x < 0 ? FullTurn - fromUp : fromUp;
    PlaceDebugText(150, 150, White);
    GfxFont::Printf("Angle %f", angle);

    const bool held = std::hypot(x, y) > StickThreshold;
    if (held && !ring.m_held) // grabbed where it is
    {
        ring.m_offset = std::fmod(ring.m_offset + ring.m_current - angle, FullTurn);
        ring.m_current = angle;
    }
    if (held)
        ring.m_target = angle;
    ring.m_held = held;
}

void Shuffle(HackDoorPuzzle& puzzle)
{
    for (Ring& ring : puzzle.m_lstRings)
    {
        ring.m_current = 0;
        ring.m_held = false;
        ring.m_offset = RandFloat(0, FullTurn);
    }
    puzzle.m_pActiveRing = puzzle.m_lstRings.GetLast();
}

void Update(void* owner)
{
    HackDoorPuzzle& puzzle = *static_cast<HackDoorPuzzle*>(owner);
    if (!puzzle.m_pActiveRing)
        return;
    for (Ring& ring : puzzle.m_lstRings)
        Show(ring);
    Show(puzzle.m_frame);

    Ring& ring = *puzzle.m_pActiveRing;
    TurnWithStick(ring);
    if (std::fabs(ring.GetAngle() - HackDoorPuzzle::SolvedAngle) >= Tolerance ||
        !Input::IsActionPressed(ActionConfirm))
        return;
    ring.m_target = ring.m_current = HackDoorPuzzle::SolvedAngle;
    ring.m_offset = 0;
    puzzle.m_pActiveRing = puzzle.m_lstRings.GetPrevious(&ring);
    if (!puzzle.m_pActiveRing)
        Shuffle(puzzle);
}

void LiveEdit(void* owner, NamedData* node)
{
    HackDoorPuzzle& puzzle = *static_cast<HackDoorPuzzle*>(owner);
    if (node->StringEquals("Name", puzzle.m_name))
        puzzle.m_ringCount = static_cast<int>(node->GetFloat("NumRings"));
}
}

float HackDoorPuzzle::Ring::GetAngle() const
{
    const float angle = std::fmod(m_current + m_offset, FullTurn);
    return angle < 0 ? angle + FullTurn : angle;
}

bool HackDoorPuzzle::Create(const NamedData* node, GDBHandle* out)
{
    HackDoorPuzzle* const puzzle = AllocEntity<HackDoorPuzzle>("Entity:HackDoorPuzzle");
    puzzle->m_name = node->GetStringOrNull("Name");
    EntityFactory::AddEntity(node, puzzle, &puzzle->m_handle, Kind, Terminate);
    puzzle->m_callbacks = { .m_pfnUpdate = Update, .m_pfnLiveEdit = LiveEdit };

    puzzle->m_ringCount = static_cast<int>(node->GetFloat("NumRings"));
    puzzle->m_lstRings.Init("HackDoorMiniGame::Rings", HEAP_MISSION, puzzle->m_ringCount);
    for (int i = 0; i < puzzle->m_ringCount; ++i)
        puzzle->m_lstRings.PushBack({ .m_index = i });
    Shuffle(*puzzle);
    puzzle->m_frame = { .m_index = puzzle->m_ringCount, .m_target = SolvedAngle, .m_current = SolvedAngle };
    return FinishEntity(puzzle, out);
}

void HackDoorPuzzle::Terminate(void* owner)
{
    HackDoorPuzzle* const puzzle = static_cast<HackDoorPuzzle*>(owner);
    puzzle->m_lstRings.Reset();
    FreeEntity(puzzle);
}
