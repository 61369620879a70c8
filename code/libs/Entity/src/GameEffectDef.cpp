/*
 * Reads a GameEffectDef from level data. Init first overwrites the whole definition with the plain
 * attributes, then adds flags from a table, and after that the duration, path and screen, which
 * depend on attributes or flags already read. Missing or unknown choices fall back to the first
 * option, and an event of 0 stands for no event.
 */
#include "AnimMgr/Skeleton.h"
#include "Audio/AudioManager.h"
#include "Entity/GameEffect.h"
#include "GameDB/NamedData.h"
#include "Pfx/PfxPath.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "ceFrontEnd/CeObject.h"

namespace
{
// The index of the attribute's text among the names; 0 for any other.
int ReadChoice(const NamedData& node, const char* key, std::initializer_list<const char*> names)
{
    // The names are taken by reference, so that the address of a match minus the start of the list
    // is its index: "AABB_Closest_Point" gives 2 in the sort list. The order of a list therefore
    // has to follow the values of the enum it is cast to.
    for (const char* const& name : names)
        if (node.StringEquals(key, name))
            return static_cast<int>(&name - names.begin());
    return 0;
}

bool IsSet(const NamedData& node, const char* key)
{
    return node.GetFloat(key) != 0;
}

std::uint32_t ReadEvent(const NamedData& node, const char* key)
{
    const char* const name = node.GetText(key);
    return *name ? AudioManager::GetIDFromString(name) : 0;
}

void ReadDuration(GameEffectDef& def, const NamedData& node)
{
    // Exactly one of three flags is set. An objective marker is not allowed to play once and
    // becomes infinite instead, so m_objectiveMarker has to be read before this.
    if (node.StringEquals("Duration", "Random"))
    {
        def.m_flags |= GAME_EFFECT_RANDOM_DURATION;
        def.m_minDuration = node.GetFloat("MinRandomDuration");
        def.m_maxDuration = node.GetFloat("MaxRandomDuration");
    }
    else if (node.StringEquals("Duration", "PlayOnce") && !def.m_objectiveMarker)
        def.m_flags |= GAME_EFFECT_PLAY_ONCE;
    else
        def.m_flags |= GAME_EFFECT_INFINITE;
}

// It rides the first bone that is no root.
void ReadPathAnim(GameEffectDef& def, const char* name)
{
    def.m_pPathSkeleton = GameDB::FindData<Skeleton>(RESTYPE_SKEL, name);
    def.m_pPathAnim = GameDB::FindData<AnimResource>(RESTYPE_ANIM, name);
    // Skeleton and animation share one name and are both needed; if either is missing, the flag
    // stays off and the effect has no path animation.
    if (!def.m_pPathSkeleton || !def.m_pPathAnim || def.m_pPathSkeleton->m_boneCount == 0)
        return;
    def.m_flags |= GAME_EFFECT_PATH_ANIM;
    // Counts down, so the lowest index that has a parent is written last and stays. With parents
    // -1, 0 and 1 it sets bone 2, then bone 1.
    for (int bone = def.m_pPathSkeleton->m_boneCount; bone-- > 0;)
        if (def.m_pPathSkeleton->m_pBones[bone].m_parent != -1)
            def.m_pathBone = bone;
}

// The first kind of path found wins: an animation, then a procedural curve, then a Bezier spline.
// A PathAnim that fails to load does not fall through to the others.
void ReadPath(GameEffectDef& def, const NamedData& node)
{
    if (IsSet(node, "LoopPath"))
        def.m_flags |= GAME_EFFECT_LOOP_PATH;
    if (!node.GetStringOrNull("PathAnim").IsNone())
        ReadPathAnim(def, node.GetText("PathAnim"));
    else if (IsSet(node, "ProceduralHermite"))
        def.m_flags |= GAME_EFFECT_PROCEDURAL_PATH;
    else if ((def.m_pBezierPath =
                  GameEffectDef::GetPath(CeFrontEndMgr::FindSpline(node.GetText("BezierPath")))))
        def.m_flags |= GAME_EFFECT_BEZIER_PATH;
}

// A screen's effects are drawn by its address.
std::int32_t ReadScreen(const NamedData& node)
{
    if (node.GetStringOrNull("OnScreen").IsNone())
        return 0;
    // The sign carries the layer: a screen at address 4096 gives 4096, or -4096 for an effect
    // behind it.
    const auto screen =
        static_cast<std::int32_t>(Ptr32(CeFrontEndMgr::FindScreen(node.GetText("OnScreen"))).GetAddress());
    return IsSet(node, "BehindScreen") ? -screen : screen;
}
}

const PfxBezierPath* GameEffectDef::GetPath(const CeSpline* spline)
{
    // The spline's data from m_segmentCount onwards is read as a PfxBezierPath, so the two layouts
    // must stay in step. The result points into the spline and is valid only as long as it is.
    return spline ? reinterpret_cast<const PfxBezierPath*>(&spline->m_segmentCount) : nullptr;
}

void GameEffectDef::Init(const NamedData* data)
{
    // The assignment below replaces every member, flags included, so a caller that adds flags of
    // its own must do so afterwards, as GameEffect::Create does.
    const NamedData& node = *data;
    *this = {
        .m_name = node.GetStringOrNull("Name"),
        .m_blend = node.GetFloat("Blend"),
        .m_tint = static_cast<std::uint32_t>(node.GetInt("Tint")),
        .m_pEffectFile = node.GetStringText("EffectFilename"),
        .m_sortMode = static_cast<PfxSortMode>(
            ReadChoice(node, "SortType", { "Location", "AABB_Center", "AABB_Closest_Point" })),
        .m_fadeMode = static_cast<PfxFadeMode>(ReadChoice(node, "FadeType",
                                                          { "Location", "AABB_Center", "AABB_Closest_Point",
                                                            "Path_AABB_Center", "Path_AABB_Closest_Point" })),
        .m_startEvent = ReadEvent(node, "AudioStartEvent"),
        .m_stopEvent = ReadEvent(node, "AudioStopEvent"),
        .m_occludable = IsSet(node, "Occludable"),
        .m_isEmitter = IsSet(node, "IsEmitter"),
        .m_fadeStart = node.GetFloat("FadeStartDistance"),
        .m_fadeEnd = node.GetFloat("FadeEndDistance"),
        .m_useSystemTimer = IsSet(node, "UseSystemTimer"),
        .m_updateThisFrame = node.GetBool("UpdateThisFrame"),
        .m_objectiveMarker = node.GetBool("ObjectiveMarker"),
    };
    const std::pair<bool, GameEffectFlags> flags[] = {
        { node.StringEquals("DefaultState", "On"), GAME_EFFECT_ON_BY_DEFAULT },
        { node.StringEquals("Creation", "BySpell"), GAME_EFFECT_BY_SPELL },
        { node.StringEquals("RenderType", "sorted"), GAME_EFFECT_SORTED },
        { IsSet(node, "UseLeadParticlePosition"), GAME_EFFECT_SOUND_AT_LEAD_PARTICLE },
        { IsSet(node, "EnableCulling"), GAME_EFFECT_CULLED },
        { IsSet(node, "VisibleKill"), GAME_EFFECT_VISIBLE_KILL },
        { IsSet(node, "FrontendEffect"), GAME_EFFECT_FRONT_END },
    };
    for (const auto& [isSet, flag] : flags)
        if (isSet)
            m_flags |= flag;
    ReadDuration(*this, node);
    if (IsSet(node, "FollowPath"))
        ReadPath(*this, node);
    // Other effects do not look up a screen, even if the data names one.
    if (Has(GAME_EFFECT_FRONT_END))
        m_screen = ReadScreen(node);
}
