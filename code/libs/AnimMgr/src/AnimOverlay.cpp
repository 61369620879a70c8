/*
 * Draws a debug view of animated objects: rods and boxes for bones, and links, collision shapes
 * and axes for cloth, with a text list of object counts and a message that expires. DebugPrint
 * writes the text and DebugDraw the geometry; both do their object work only while the skeleton or
 * cloth switch is on. The switches, clock, message and described object are file-wide state shared
 * by these functions. SetClock has to keep supplying the time, since ShowMessage sets an expiry
 * from it and GetShownMessage compares against it.
 */
#include "AnimMgr/src/AnimOverlay.h"

#include "AnimMgr/AnimClothInstance.h"
#include "AnimMgr/AnimMgr.h"
#include "AnimMgr/AnimObj.h"
#include "AnimMgr/AnimOutput.h"
#include "AnimMgr/MoveTreeCtrl.h"
#include "AnimMgr/Skeleton.h"
#include "Base/CommsMessageData.h"
#include "Base/SysMgr.h"
#include "gfx/GfxFont.h"
#include "gfx/GfxScopes.h"
#include "gfx/GfxShader.h"
#include "gfx/GfxUtils.h"

#include <algorithm>

AnimOverlay::Switches AnimOverlay::g_switches;
using AnimOverlay::g_switches;

namespace
{
constexpr std::uint32_t BoneColour = 0xFFFFFF00;
constexpr std::uint32_t JointColour = 0xFFFFFFFF;
constexpr std::uint32_t LinkColour = 0xFF00FFFF;
constexpr std::uint32_t ShapeColour = 0xFFFF00FF;
constexpr std::uint32_t AxisColours[] = { 0xFFFF0000, 0xFF00FF00, 0xFF0000FF };

std::int64_t s_clock;
// ShowMessage cuts longer text to 255 characters and a terminator.
char s_message[256];
std::int64_t s_messageExpiry;
// Kept as a handle and looked up at each print, so no pointer to the object is held between
// frames.
GDBHandle s_describedObject;

// Stretches a box between two points. The frame sits at the midpoint and the box's third axis
// takes the full length, so the ends meet the points.
void DrawRod(const GfxShapeCamera& camera, const Vec3& from, const Vec3& to, float width,
             std::uint32_t colour)
{
    Vec3 direction = to - from;
    const float length = direction.Normalize();
    const Matrix44 frame = MakeFrame(direction, (from + to) * 0.5f);
    // Keeps short rods slender: a rod 0.02 long asked for at width 0.01 is drawn 0.005 wide.
    width = std::min(width, length / 4);
    GfxUtils::DrawShape(camera, GFX_SHAPE_BOX, MakeScale(width, width, length) * frame, colour, false);
}

// The bones must be world matrices in the skeleton's own order, because m_parent indexes the same
// span. A root has parent -1 and gets a joint box but no rod.
void DrawSkeleton(const GfxShapeCamera& camera, const Skeleton& skeleton, std::span<const Matrix44> bones)
{
    constexpr float JointSize = 0.02f;
    for (std::size_t i = 0; i < bones.size(); ++i)
    {
        if (const int parent = skeleton.m_pBones[i].m_parent; parent != -1)
            DrawRod(camera, bones[parent].GetTranslation(), bones[i].GetTranslation(), JointSize / 2,
                    BoneColour);
        GfxUtils::DrawShape(camera, GFX_SHAPE_BOX, MakeScale(JointSize, JointSize, JointSize) * bones[i],
                            JointColour, false);
    }
}

void DrawClothShape(const GfxShapeCamera& camera, const AnimClothShape& shape, const Matrix44* bones)
{
    // From the shapes that can be drawn to those of cloth.
    constexpr Matrix44 Plane = { { { 1, 0, 0, 0 }, { 0, 0, -1, 0 }, { 0, 1, 0, 0 }, { 0, 0, 0, 1 } } };
    // Turns the cylinder's z axis onto x and moves it back by half, so z from 0 to 1 becomes x
    // from -0.5 to 0.5, the extent that CollideRound tests. Plane likewise turns the disc's z axis
    // onto y, the normal that CollidePlane uses.
    constexpr Matrix44 Tube = { { { 0, 1, 0, 0 }, { 0, 0, 1, 0 }, { 1, 0, 0, 0 }, { -0.5f, 0, 0, 1 } } };
    Matrix44 frame, inverse;
    // The result can be ignored because the frame is written even when a size is zero; only the
    // inverse, unused here, depends on it.
    shape.ScaledFrames(&frame, &inverse, bones);
    if (shape.m_type == CLOTH_SHAPE_PLANE)
        GfxUtils::DrawShape(camera, GFX_SHAPE_DISC, Plane * shape.PlaneFrame(bones), ShapeColour, true);
    else if (shape.m_type == CLOTH_SHAPE_ELLIPSOID)
        GfxUtils::DrawShape(camera, GFX_SHAPE_COARSE_SPHERE, MakeScale(2, 2, 2) * frame, ShapeColour, true);
    else
        GfxUtils::DrawShape(camera, GFX_SHAPE_CYLINDER_WALL, Tube * frame, ShapeColour, true);
}

void DrawCloth(const GfxShapeCamera& camera, const AnimCloth& cloth, const Matrix44* bones)
{
    constexpr float Width = 0.0075f;
    // A particle has no position of its own here: it is drawn at its bone, where WriteBack has put
    // the simulated result.
    const auto getPosition = [&](int particle)
    { return bones[cloth.m_pParticles[particle].m_bone].GetTranslation(); };
    for (const AnimClothLink& link : cloth.GetLinks())
        DrawRod(camera, getPosition(link.m_parent), getPosition(link.m_child), Width, LinkColour);
    for (const AnimClothShape& shape : cloth.GetShapes())
        DrawClothShape(camera, shape, bones);
    for (const AnimClothParticle& particle : cloth.GetParticles())
        for (int axis = 0; axis < 3; ++axis)
        {
            const Matrix44& bone = bones[particle.m_bone];
            DrawRod(camera, bone.GetTranslation(), bone.GetTranslation() + bone.GetRow(axis) * (4 * Width),
                    Width, AxisColours[axis]);
        }
}

// Rebuilds the bones' world matrices from the pose, then draws cloth first and skeleton second.
// The static array is shared by all calls, so two threads must not be in here at once.
void DrawObject(const GfxShapeCamera& camera, const AnimObj& object)
{
    static Matrix44 bones[MoveTreeCtrl::MaxBones];
    const AnimOutput* const pose = object.GetAnimOutput();
    // The array has room for MaxBones matrices, so a larger pose is left out altogether.
    if (!pose || pose->GetBoneCount() > MoveTreeCtrl::MaxBones)
        return;
    // Matrices are kept in two alternating sets, and drawing reads the set of the frame before
    // frameCounter: at frame 7 that is (7 - 1) & 1 = 0. The pose and the placement must come from
    // the same set.
    const int parity = (frameCounter - 1) & 1;
    Matrix44 placement = object.m_renderMatrix[parity];
    // Moves the drawing one unit along world x, to stand beside the figure.
    placement.m[3][0] += g_switches.m_offset ? 1 : 0;
    // By now the pose holds skinning matrices.
    for (int i = 0; i < pose->GetBoneCount(); ++i)
        bones[i] =
            pose->m_pSkeleton->m_pBones[i].m_bindMatrix * pose->m_pWorldMatrices[parity][i] * placement;

    if (g_switches.m_cloth && object.m_pCloth)
        DrawCloth(camera, object.m_pCloth->GetCloth(), bones);
    if (g_switches.m_skeletons)
        DrawSkeleton(camera, *pose->m_pSkeleton, std::span(bones, pose->GetBoneCount()));
}

void PrintObjects()
{
    // Indexed by m_type, so ANIMOBJ_TYPE_ANIM has to stay the highest type; one added after it
    // would need a larger array.
    int byType[ANIMOBJ_TYPE_ANIM + 1] = {};
    int clothCount = 0;
    PooledList<GDBEntry>& entries = GameDB::GetEntries(RESTYPE_ANIMMGR_OBJ);
    for (const GDBEntry& entry : entries)
    {
        const AnimObj& object = *static_cast<const AnimObj*>(entry.m_pData);
        ++byType[object.m_type];
        clothCount += object.m_pCloth != nullptr;
    }

    int y = 50;
    GfxFont::SetCharSize(10, 10);
    GfxFont::SetColour(255, 255, 255, 255);
    const AnimObj* const described = static_cast<const AnimObj*>(GameDB::GetData(&s_describedObject));
    // The handle may no longer lead to an object, and one whose m_releaseCount is not negative is
    // left out, as in DebugDraw.
    if (described && described->m_releaseCount < 0)
    {
        GfxFont::SetCursor(400, y);
        GfxFont::Printf("State:%s", described->GetCurrentStateName(0));
        // With a state line at 50 the list starts at 70; without one it starts at 50 and its six
        // lines end at 100.
        y += 20;
    }
    const std::pair<int, const char*> lines[] = {
        { entries.GetCount(), "AnimObjs" },
        { byType[ANIMOBJ_TYPE_LAYERS], "ANIMOBJ_TYPE_LAYERS" },
        { byType[ANIMOBJ_TYPE_MOVETREE], "ANIMOBJ_TYPE_MOVETREE" },
        { byType[ANIMOBJ_TYPE_ANIM], "ANIMOBJ_TYPE_ANIM" },
        { byType[ANIMOBJ_TYPE_NONE], "ANIMOBJ_TYPE_NONE" },
        { clothCount, "CLOTH" },
    };
    for (const auto& [count, text] : lines)
    {
        GfxFont::SetCursor(400, std::exchange(y, y + 10));
        GfxFont::Printf("%d %s", count, text);
    }
}
}

// Hands out the addresses of the switches, which therefore must live as long as the handlers can
// be called. Zeroing both times leaves no message showing.
void AnimOverlay::Init()
{
    s_clock = s_messageExpiry = 0;
    g_switches.m_skeletons = g_switches.m_offset = false;
    MessageHandlerTable::Register(TweakBool, &g_switches.m_skeletons);
    MessageHandlerTable::Register(TweakBool, &g_switches.m_cloth);
}

void AnimOverlay::SetClock(std::int64_t milliseconds)
{
    s_clock = milliseconds;
}

// The pointer is never null, so callers need test only the first character. It may point into the
// shared buffer, which the next ShowMessage overwrites.
const char* AnimOverlay::GetShownMessage()
{
    return s_clock < s_messageExpiry ? s_message : "";
}

void AnimMgr::ShowMessage(float seconds, const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    vsnprintf(s_message, sizeof s_message, format, arguments);
    va_end(arguments);
    // With the clock at 1000, 2.5 seconds gives an expiry of 3500: the message shows at 3499 and
    // is gone at 3500. A new message replaces the old one and its time.
    s_messageExpiry = s_clock + static_cast<std::int64_t>(seconds * 1000);
}

void AnimMgr::SetDescribedObject(const AnimObj* object)
{
    // Null stores a default handle in place of the earlier object's.
    s_describedObject = object ? object->m_handle : GDBHandle();
}

void AnimMgr::DebugPrint()
{
    if (g_switches.m_skeletons || g_switches.m_cloth)
        PrintObjects();
    if (const char* const message = AnimOverlay::GetShownMessage(); *message)
    {
        GfxFont::SetCursor(100, 40);
        GfxFont::SetCharSize(12, 12);
        GfxFont::SetColour(255, 0, 0, 255);
        // Printed through "%s" so that a percent sign in the message is not taken for a format.
        GfxFont::Printf("%s", message);
    }
}

void AnimMgr::DebugDraw(const Matrix44& view, const Matrix44& projection, GetShownObject getShownObject)
{
    if (!g_switches.m_skeletons && !g_switches.m_cloth)
        return;
    // Without the depth test the bones show through the figure around them, and whatever is drawn
    // later covers what came before.
    const GfxStateScope states(
        { { r_depthTestEnable, 0 }, { r_depthWriteEnable, 0 }, { r_alphaBlendEnable, 0 } });
    Gfx::SetVertexShader(Gfx::GetBuiltInShaders().m_pPlainColourVS);
    Gfx::SetPixelShader(Gfx::GetBuiltInShaders().m_pColourPS);
    // The main thread is in the next frame, where it makes and frees models and objects.
    SysLock lock(GameDB::GetMutex());
    for (const GDBEntry& model : GameDB::GetEntries(RESTYPE_MODEL))
        if (const AnimObj* const object = getShownObject(model.m_pData); object && object->m_releaseCount < 0)
            DrawObject({ view, projection }, *object);
}
