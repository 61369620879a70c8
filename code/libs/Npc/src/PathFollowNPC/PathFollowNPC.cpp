/*
 * Runs a hovering NPC that follows a path, can be tethered to the player, talks and carries
 * effects on its bones. Update combines the tether, the path and the follower's waiting into the
 * hover's moving flag, and the move callback turns the body. The step after animation moves the
 * NPC and then places its head and effects by the posed bones. Destroy undoes the dialogue entry
 * and the effects before the common shutdown.
 */
#include "Npc/PathFollowNPC.h"

#include "AnimMgr/AnimObj.h"
#include "Entity/EntityRecord.h"
#include "GameDB/NamedDataItems.h"
#include "GameUtils/GameGeometry.h"
#include "LevelMgr/LevelMgr.h"
#include "Npc/NpcSwitches.h"
#include "Player/PlayerMgr.h"

#include <cstring>

namespace
{
constexpr float TurnRate = 90;
constexpr float DefaultTetherDistance = 15;

// Without a tether it waits for nobody.
bool DoesHeroKeepUp(PathFollowNPC* npc)
{
    if (!npc->m_tetherToActivePlayer)
        return true;
    // Having no current player counts as not keeping up.
    const Player* const player = PlayerMgr::GetCurrentPlayer();
    const bool keepsUp =
        player && Distance(player->GetPosition(), npc->GetPosition()) <= npc->m_tetherDistance;
    // The result chooses the limit for the next call: the near distance after a yes, the far one
    // after a no. ReadSettings sets all three alike, so with its values the limit stays the same,
    // 15 by default.
    npc->m_tetherDistance = keepsUp ? npc->m_tetherNearDistance : npc->m_tetherFarDistance;
    return keepsUp;
}

// Its path may be made after it, in the same load.
void PostLoad(void* owner)
{
    PathFollowNPC* const npc = static_cast<PathFollowNPC*>(owner);
    // Create has already tried this path; SetPath kept the name for this second attempt.
    if (!npc->m_followingPath)
        npc->SetPath(npc->m_pathName);
}

void Update(void* owner)
{
    PathFollowNPC* const npc = static_cast<PathFollowNPC*>(owner);
    npc->Update();
    // The tether test stands first so that it runs, and renews its distance, on every update, even
    // without a path.
    npc->m_hover.m_moving = DoesHeroKeepUp(npc) && npc->m_followingPath && !npc->m_follower.IsWaiting();
    npc->m_hover.ApplyParameters();
    // Comes last, because the NPC must not be used after Destroy.
    if (npc->m_killAtEnd && npc->m_reachedPathEnd)
        PathFollowNPC::Destroy(npc);
}

void UpdateTurning(NPC* base)
{
    PathFollowNPC* const npc = static_cast<PathFollowNPC*>(base);
    // Without a path the last facing is kept, and the hover goes on turning towards it.
    if (npc->m_followingPath)
        npc->m_hover.m_facing = npc->GetPathFacing();
    npc->m_hover.Turn(&npc->m_worldMatrix);
}

void PostAnimUpdate(void* owner)
{
    PathFollowNPC* const npc = static_cast<PathFollowNPC*>(owner);
    // Leaves the body, head and effects where they were for this frame.
    if (!npc->m_pAnimObj || npc->m_pAnimObj->m_initClocks)
        return;
    npc->UpdateMovement();
    // The bone index is negative when there is no head bone or no animation, and the NPC's own
    // position stands in.
    npc->m_headPosition = npc->m_headBone < 0
                              ? npc->GetPosition()
                              : GetBoneWorldMatrix(*npc->m_pAnimObj, npc->m_headBone).GetTranslation();
    for (PathFollowNPC::AttachedEffect& attached : npc->m_lstAttachedEffects)
        attached.m_effect.SetMatrix(GetBoneWorldMatrix(*npc->m_pAnimObj, attached.m_bone));
}

void DebugDraw(void* owner)
{
    PathFollowNPC* const npc = static_cast<PathFollowNPC*>(owner);
    // Set on each call rather than only switched on, so the drawing stops when the switch goes
    // off.
    npc->m_groundIK.m_debug = npc->m_legIKKind == LEGIK_GROUND && g_npcSwitches.m_showLegs;
    if (g_npcSwitches.m_showPaths && npc->m_followingPath)
        npc->m_follower.DebugDraw();
}

void PlayFacialAnim(void* owner, const char* name)
{
    static_cast<PathFollowNPC*>(owner)->Talk(name);
}

void AttachEffects(PathFollowNPC* npc, const NamedData& node)
{
    npc->m_lstAttachedEffects.Init("PathFollowNPC:AttacedGameEffects", HEAP_MISSION, 16);
    // Without an animation object the count is zero, which keeps the loop from reaching for its
    // bones.
    const int count = npc->m_pAnimObj ? CountItems(node, "EffectBone") : 0;
    for (int i = 0; i < count; ++i)
    {
        const char* const path = node.GetText(NameKey::MakeIndexed("EffectBone", i));
        const char* const bar = strrchr(path, '|');
        // Only the part after the last bar names the bone: "Rig|Spine|Head" gives "Head", and a
        // text without a bar is used whole.
        const int bone = npc->m_pAnimObj->GetBoneIndex(bar ? bar + 1 : path);
        const NamedData* effect =
            LevelMgr::FindActiveNamedData(node.GetText(NameKey::MakeIndexed("GameEffect", i)));
        // A pair lacking its bone or effect is skipped, and the later pairs are still attached.
        if (bone < 0 || !effect)
            continue;
        PathFollowNPC::AttachedEffect* const attached =
            npc->m_lstAttachedEffects.PushBack({ .m_bone = bone });
        // The effect is set up within the list's own entry, where PostAnimUpdate and Destroy will
        // find it.
        attached->m_effect.InitFromNode(GetBoneWorldMatrix(*npc->m_pAnimObj, bone), effect);
        attached->m_effect.Start();
    }
}

void ReadSettings(PathFollowNPC* npc, const NamedData& node)
{
    npc->m_pathType = ParsePathType(node.GetText("PathType"));
    // Only a one-way path can end in removal; with another type the "Kill" setting has no effect.
    npc->m_killAtEnd = npc->m_pathType == PathType::OneWay && node.StringEquals("EndOfPathBehavior", "Kill");
    // Off by default; a text other than exactly "False" switches it on.
    npc->m_tetherToActivePlayer = strcmp(node.GetText("TetherToActivePlayer", "False"), "False") != 0;
    npc->m_tetherDistance = npc->m_tetherFarDistance = npc->m_tetherNearDistance =
        node.GetFloatDefault("TetherDistance", DefaultTetherDistance);
}
}

bool PathFollowNPC::Create(const NamedData* node, GDBHandle* out)
{
    PathFollowNPC* const npc = AllocEntity<PathFollowNPC>("Entity:PathFollowNPC");
    npc->Init(*node, { .m_type = NPC_PATH_FOLLOW,
                       .m_agentRadius = 0.75f,
                       .m_bodySize = { 0.75f, 0.5f, 0.75f },
                       .m_pfnDestroy = Destroy,
                       .m_collisionGroup = COLLISION_GROUP_NPC,
                       .m_collisionMask = COLLISION_NOT_GROUND | COLLISION_NOT_WALL,
                       .m_pfnMove = UpdateTurning });
    // The hover control turns the body in UpdateTurning, so the path must not turn it too.
    npc->m_pathTurnsBody = false;
    // Has to come before SetPath, which passes on the path type read here.
    ReadSettings(npc, *node);
    npc->m_hover.Init(npc->m_pAnimObj, &npc->m_worldMatrix);
    // Set after the hover's Init, which resets the whole object.
    npc->m_hover.m_turnRate = TurnRate;
    npc->m_headPosition = npc->GetPosition();
    npc->m_headBone = npc->m_pAnimObj ? npc->m_pAnimObj->GetBoneIndex("Head") : -1;

    const char* const voice = node->GetText("Character");
    // An empty character name gives voice 0 instead of a hashed ID.
    npc->m_speaker = { .m_pfnTalkAnimation = PlayFacialAnim,
                       .m_voice = *voice ? AK::SoundEngine::GetIDFromString(voice) : 0,
                       .m_actorName = npc->m_name };
    DialogueController::AddEntity(&npc->m_handle, &npc->m_speaker);

    npc->m_callbacks.m_pfnPostLoad = PostLoad;
    npc->m_callbacks.m_pfnUpdate = ::Update;
    npc->m_callbacks.m_pfnDebugDraw = DebugDraw;
    npc->m_callbacks.m_pfnPostAnimUpdate = ::PostAnimUpdate;
    npc->SetPath(node->GetStringOrNull("Path"));
    AttachEffects(npc, *node);
    return FinishEntity(npc, out);
}

void PathFollowNPC::Destroy(void* data)
{
    PathFollowNPC* const npc = static_cast<PathFollowNPC*>(data);
    DialogueController::RemoveEntity(&npc->m_handle);
    for (AttachedEffect& attached : npc->m_lstAttachedEffects)
        attached.m_effect.Term();
    npc->m_lstAttachedEffects.Reset();
    npc->Shutdown();
}

// The name is kept even if no path is found, so that PostLoad can try it again.
void PathFollowNPC::SetPath(const NameKey& name)
{
    m_pathName = name;
    FollowNamedPath(name, m_pathType, true);
}
