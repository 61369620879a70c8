/*
 * A puzzle of concentric rings, drawn in front of the active camera and turned with a stick. A
 * ring's angle is its current rotation plus an offset: the rotation eases towards the stick's
 * angle, and the offset holds what the player has to correct. Update eases and draws the rings,
 * then reads the stick for the active one, and a confirmation near the solved angle passes control
 * to the previous ring. After the first ring has been solved, all are shuffled and the puzzle
 * starts again at the last.
 */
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

constexpr float FullTurn = 360;
constexpr float Tolerance = 5;
constexpr float StickThreshold = 0.7f;
// Share of the remaining way covered per second: a step of 0.02 seconds closes a fifth of the gap.
constexpr float EasingRate = 10; // per second
constexpr float DistanceFromCamera = 3;
constexpr float InnermostRadius = 0.2f;
constexpr float RingSpacing = 0.25f;
constexpr float RingWidth = 0.1f;

void Ease(Ring& ring)
{
    // Takes the shorter way round. From 10 to 350 the gap is 340, so the current angle becomes 370
    // and the ring turns back by 20 instead.
    if (ring.m_target - ring.m_current > FullTurn / 2)
        ring.m_current += FullTurn;
    else if (ring.m_target - ring.m_current < -FullTurn / 2)
        ring.m_current -= FullTurn;
    ring.m_current += (ring.m_target - ring.m_current) * g_gameClock.m_stepSeconds * EasingRate;
}

// A band in few pieces, not a box for each degree: a frame's debug vertices would not last for half a ring.
void DrawBand(const Matrix44& frame, float radius, std::uint32_t colour)
{
    constexpr int Segments = 36;
    const auto getPoint = [&](int segment, float distance)
    {
        const float angle = FullTurn * segment / Segments * DegreesToRadians;
        // Sine for x and cosine for y put angle 0 at the top and let it grow towards positive x,
        // as TurnWithStick measures it.
        return frame.TransformPoint(Vec3{ std::sin(angle), std::cos(angle), 0 } * distance);
    };
    const float outer = radius + RingWidth;
    GfxDebugDraw debug;
    for (int i = 0; i < Segments; ++i)
    {
        // Two triangles per segment, sharing the diagonal from the inner start to the outer end.
        debug->DrawTriangle(getPoint(i, radius), getPoint(i, outer), getPoint(i + 1, outer), colour);
        debug->DrawTriangle(getPoint(i, radius), getPoint(i + 1, outer), getPoint(i + 1, radius), colour);
    }
}

// Takes the camera matrix by value, since it is moved forward here and must not change for the
// caller.
void Draw(const Ring& ring, Matrix44 camera)
{
    constexpr std::uint32_t Colours[] = { 0xFFFF00FF, 0xFF00FF00, 0xFF0000FF }; // further bands are not seen
    constexpr std::uint32_t NotchColour = 0xFFFF0000;
    constexpr float Half = RingWidth / 2;

    PlaceDebugText(150, 180 + 30 * ring.m_index);
    GfxFont::Printf("m_currentRotation %.2f : m_rotation %.2f, lerpTo %.2f : m_rotationoffset %2.f",
                    ring.m_current, ring.m_target, ring.m_target, ring.m_offset);

    camera.SetTranslation(camera.TransformPoint({ 0, 0, DistanceFromCamera }));
    Matrix44 frame = MatrixIdentity;
    MatrixSetRotationZ(&frame, -ring.GetAngle() * DegreesToRadians);
    frame = frame * camera;
    const float radius = InnermostRadius + RingSpacing * ring.m_index;
    // Keeps the index within the colours. Rings beyond them still get their text and notch.
    if (ring.m_index < std::ssize(Colours))
        DrawBand(frame, radius, Colours[ring.m_index]);
    // Centred in the band: ring 1 reaches from 0.45 to 0.55, so its notch sits at 0.5.
    GfxDebugDraw()->DrawBox({ 0, radius + Half, 0 }, { Half, Half, Half }, NotchColour, true, &frame);
}

void Show(Ring& ring)
{
    Ease(ring);
    if (const Matrix44* const camera = CameraMgr::GetActiveCameraMatrix())
        Draw(ring, *camera);
}

void TurnWithStick(Ring& ring)
{
    const float x = Input::GetActionAxis(ACTION_PUZZLE_X);
    const float y = Input::GetActionAxis(ACTION_PUZZLE_Y);
    // The arc cosine covers only 0 to 180 degrees, so the sign of x picks the half: full left
    // gives 90 and becomes 270. The clamp keeps the argument in the range where the arc cosine is
    // defined.
    const float fromUp = std::acos(std::clamp(y, -1.0f, 1.0f)) * RadiansToDegrees;
    const float angle = x < 0 ? FullTurn - fromUp : fromUp;
    PlaceDebugText(150, 150);
    GfxFont::Printf("Angle %f", angle);

    const bool held = std::hypot(x, y) > StickThreshold;
    if (held && !ring.m_held) // grabbed where it is
    {
        // Moves the difference into the offset so that the ring does not jump. With rotation 40
        // and offset 100 it stands at 140; grabbed at 90, the offset becomes 50 and the sum is
        // still 140.
        ring.m_offset = std::fmod(ring.m_offset + ring.m_current - angle, FullTurn);
        ring.m_current = angle;
    }
    // On release the target stays, so the ring eases on to the last angle held.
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
    // Null if there are no rings; Update then does nothing.
    puzzle.m_pActiveRing = puzzle.m_lstRings.GetLast();
}

void Update(void* owner)
{
    HackDoorPuzzle& puzzle = *static_cast<HackDoorPuzzle*>(owner);
    if (!puzzle.m_pActiveRing)
        return;
    // Comes before the stick is read, so a new target shows from the next update on.
    for (Ring& ring : puzzle.m_lstRings)
        Show(ring);
    Show(puzzle.m_frame);

    Ring& ring = *puzzle.m_pActiveRing;
    TurnWithStick(ring);
    if (std::fabs(ring.GetAngle() - HackDoorPuzzle::SolvedAngle) >= Tolerance ||
        !Input::IsActionPressed(ACTION_PUZZLE_CONFIRM))
        return;
    // Rotation, target and offset are set together, so the solved ring stands exactly at the angle
    // and Ease leaves it there.
    ring.m_target = ring.m_current = HackDoorPuzzle::SolvedAngle;
    ring.m_offset = 0;
    // Works from the highest index down; null after ring 0 means that the whole puzzle is solved.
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
    // fmod keeps the sign of its first argument, so -30 stays -30 and becomes 330 below.
    const float angle = std::fmod(m_current + m_offset, FullTurn);
    return angle < 0 ? angle + FullTurn : angle;
}

bool HackDoorPuzzle::Create(const NamedData* node, GDBHandle* out)
{
    HackDoorPuzzle* const puzzle = AllocEntity<HackDoorPuzzle>("Entity:HackDoorPuzzle");
    puzzle->m_name = node->GetStringOrNull("Name");
    EntityFactory::AddEntity(node, puzzle, &puzzle->m_handle, Kind, Terminate);
    puzzle->m_callbacks = { .m_pfnUpdate = Update, .m_pfnLiveEdit = LiveEdit };

    // A negative number in the node would otherwise reach Init as the size of the list.
    puzzle->m_ringCount = std::max(static_cast<int>(node->GetFloat("NumRings")), 0);
    puzzle->m_lstRings.Init("HackDoorMiniGame::Rings", HEAP_MISSION, puzzle->m_ringCount);
    for (int i = 0; i < puzzle->m_ringCount; ++i)
        puzzle->m_lstRings.PushBack({ .m_index = i });
    Shuffle(*puzzle);
    // Not in the list, so it is never the active ring. Its index places it one step outside the
    // last ring, and with target and current equal it stays still.
    puzzle->m_frame = { .m_index = puzzle->m_ringCount, .m_target = SolvedAngle, .m_current = SolvedAngle };
    return FinishEntity(puzzle, out);
}

void HackDoorPuzzle::Terminate(void* owner)
{
    HackDoorPuzzle* const puzzle = static_cast<HackDoorPuzzle*>(owner);
    // The list gives up its rings before the memory that holds the list itself is freed.
    puzzle->m_lstRings.Reset();
    FreeEntity(puzzle);
}
