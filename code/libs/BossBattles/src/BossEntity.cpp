/*
 * Runs a boss from creation to removal, as an NPC whose conduct lies in exchangeable modes. Create
 * builds the entity, a BossFight holding an instance of each mode, and the bodies for his head and
 * limbs, then selects "Idle". In each frame Update senses the hero, turns the boss and feeds the
 * animation; UpdateMode, the post-animation callback, then refreshes the bone matrices and lets
 * the current mode act. Both halves meet in the fight's BossContext, so what a mode sets there
 * reaches Turn and Animate with the next Update.
 */
#include "BossBattles/BossEntity.h"

#include "AI/AIGeometry.h"
#include "AnimMgr/AnimObj.h"
#include "AnimMgr/Skeleton.h"
#include "BossFight.h"
#include "Camera/CameraMgr.h"
#include "Entity/EntityRecord.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/LegIK.h"
#include "LevelMgr/LevelMgr.h"
#include "MissionMgr/PersistentDataMgr.h"
#include "Physics/PhysicsMgr.h"
#include "Physics/SpPortalMgr.h"
#include "Player/PlayerMgr.h"
#include "Spells/HitMessage.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <iterator>

namespace
{
constexpr float SensorRange = 10;
constexpr float SquadSpacing = 0.5f;
constexpr float HeadRadius = 0.15f; // of a figure of size 1
constexpr float AimShare = 0.8f;    // of the way from his feet to his head
constexpr float SlowSpellPause = 1; // from one hit of the slowing spell to the next that counts
constexpr Vec3 HealthBarColour = { 66, 255, 113 };

// By the boss's locomotion.
constexpr const char* LocomotionFlags[] = { "bIdle", "bWalk", "bReadyIdle", "bStrafing", "bRun" };
static_assert(std::size(LocomotionFlags) == BOSS_LOCOMOTION_COUNT);

// Callbacks get their owner as a void pointer. It must be the BossEntity itself, since the cast
// checks nothing.
BossEntity& Of(void* boss)
{
    return *static_cast<BossEntity*>(boss);
}

// ---- The frame

void Sense(BossEntity& boss)
{
    BossContext& context = boss.m_pFight->m_context;
    const Player* const player = PlayerMgr::GetCurrentPlayer();
    // The hero counts only while the TargetMgr knows him as a target; otherwise he is never
    // reported in cover, and no target is forced on the sensor.
    const bool isTarget = player && TargetMgr::FindTarget(&player->m_handle);
    context.m_playerInCover = isTarget && player->IsInCover();
    boss.m_sensor.SetForcedTarget(isTarget ? &player->m_handle : nullptr);
    boss.m_sensor.Update(boss.GetCell());
    // The context gets a copy of the track. Without a current target a default one replaces that
    // of the last frame, so no old target lingers.
    context.m_target = boss.m_sensor.m_pCurrent ? *boss.m_sensor.m_pCurrent : TargetTrack();
}

// He stands upright, and turns to where he wants to face.
void Turn(BossEntity& boss, const BossContext& context)
{
    Matrix44& world = boss.m_worldMatrix;
    MakeMatrixUpright(&world);
    world.SetRow(1, WorldUp);
    world.SetRow(2, world.GetRow(0).Cross(WorldUp));
    // The rate is per second: with a step of 0.05 s he may turn by a twentieth of m_turnRate in
    // this frame, whatever the frame rate.
    YawMatrixTowards(context.m_facing, &world, context.m_turnRate * g_gameClock.m_stepSeconds, nullptr, 1);
}

void Animate(BossContext& context)
{
    // Noted before the mode's update, so a mode that then changes m_locomotion can still tell what
    // the animation was last given.
    context.m_previousLocomotion = context.m_locomotion;
    context.SetAnimFlag(LocomotionFlags[context.m_locomotion]);
    for (BossLayer& layer : context.m_layers)
    {
        // Each update moves a weight by at most m_step and not past its target: with a target of 1
        // and a step of 0.25, 0.5 becomes 0.75, then 1. The step is per update, not per second,
        // and must not be negative, or the bounds of the clamp would cross. While the clock stands
        // still the weights hold.
        if (g_gameClock.m_stepSeconds > 0)
            layer.m_weight += std::clamp(layer.m_target - layer.m_weight, -layer.m_step, layer.m_step);
        if (context.m_pAnimObj)
            context.m_pAnimObj->SetParamValue(layer.m_weightParam, layer.m_weight);
    }
}

void Update(void* owner)
{
    BossEntity& boss = Of(owner);
    BossFight& fight = *boss.m_pFight;
    boss.NPC::Update();
    Sense(boss);
    // Under a timeline his facing comes from the track's matrix, so he must not be turned here as
    // well.
    if (boss.m_codeControlled)
        Turn(boss, fight.m_context);
    Animate(fight.m_context);
    if (fight.m_context.m_removeRequest)
    {
        // A copy, because the original handle lies in the very entity that is being terminated.
        // The boss is not touched after this, not even for his health bar.
        const GDBHandle handle = boss.m_handle;
        GameDB::Terminate(&handle);
    }
    else if (boss.m_maxHealth > 0 && !(fight.m_pMode && fight.m_pMode->IsHealthScripted()))
        CameraMgr::SetHealthBar(HEALTH_BAR_BOSS, boss.m_health, boss.m_maxHealth);
}

// Copies the bones that modes and callbacks ask for into the context, so that they all see one
// pose until the next call.
void UpdateBones(BossEntity& boss)
{
    BossFight& fight = *boss.m_pFight;
    BossContext& context = fight.m_context;
    boss.UpdateAnimWorldMatrix(); // he has turned since
    context.m_wandTip = boss.GetBoneMatrix(fight.m_wandBone);
    context.m_head = boss.GetBoneMatrix(fight.m_headBone);
    context.m_leftHand = boss.GetBoneMatrix(fight.m_leftHandBone);
    context.m_wandCell = SpPortalMgr::GetCellOfPoint(context.m_wandTip.GetTranslation(), context.m_wandCell);
    context.UpdateHitBodies();
}

void UpdateMode(void* owner)
{
    BossEntity& boss = Of(owner);
    UpdateBones(boss);
    BossMode* const mode = boss.m_pFight->m_pMode;
    const bool isRunning = mode && mode->m_status == BossModeStatus::Running;
    // Under code control the mode acts first and UpdateMovement follows, so its decisions can
    // count in the same frame. Under a timeline UpdateMovement is left out; only the animation
    // matrix and the collision body are brought to where he now stands. A finished mode gets no
    // update on either path.
    if (boss.m_codeControlled)
    {
        if (isRunning)
            mode->Update(BOSS_UPDATE);
        boss.UpdateMovement();
        return;
    }
    if (isRunning)
        mode->UpdateStandalone(BOSS_UPDATE);
    boss.UpdateAnimWorldMatrix();
    boss.UpdateCollisionBody();
}

// A hit has to pass several filters in turn. One that is dropped on the way costs no health and
// leaves m_lastHitSpell as it was.
void OnHit(NPC* npc, HitMessage* hit)
{
    BossEntity& boss = *static_cast<BossEntity*>(npc);
    BossFight& fight = *boss.m_pFight;
    const bool isByFriendOfHero =
        hit->m_senderType == NPC_GRIMCLOAK2 && hit->m_senderSide == TargetCategory::Good;
    if (isByFriendOfHero || fight.m_context.IsHidden())
        return;
    if (hit->m_spellType == SPELL_TARDIVIA)
    {
        const float now = g_gameClock.m_scaledTotalSeconds;
        // The new time is stored even when the hit is dropped, so each hit starts the pause anew.
        // Hits at 5, 5.6 and 6.2 s: the first counts and sets 6; the second is dropped and sets
        // 6.6; the third is dropped too. Only after a full second without one does the spell count
        // again.
        if (std::exchange(fight.m_slowSpellTime, now + SlowSpellPause) > now)
            return;
    }
    // A mode can spare him the area damage of his own spells. Hits from others, and his own that
    // are not area hits, go on.
    if (fight.m_pMode && fight.m_pMode->IgnoresSelfHits() && hit->m_mode == HIT_AREA &&
        hit->m_sender.m_id == boss.m_handle.m_id)
        return;
    // Immunity spares only his health: the spell is still noted below, so a mode can react to it.
    // Health is not held at zero here and may become negative.
    if (!boss.IgnoresHits())
        boss.m_health -= boss.m_damageMultiplier * (hit->IsHeadHit() ? hit->m_headDamage : hit->m_bodyDamage);
    fight.m_context.m_lastHitSpell = hit->m_spellType;
}

// ---- What others ask of him

bool GetHeadPosition(void* owner, Vec3* out)
{
    *out = Of(owner).m_pFight->m_context.m_head.GetTranslation();
    return true;
}

bool GetAimPoint(void* owner, Vec3* out)
{
    // With his position at height 0 and his head at 1.5 the aim point is at 1.2, and it follows
    // the head when he bends.
    const BossEntity& boss = Of(owner);
    *out = Lerp(boss.GetPosition(), boss.m_pFight->m_context.m_head.GetTranslation(), AimShare);
    return true;
}

bool GetTarget(void* owner, GDBHandle* out)
{
    const BossContext& context = Of(owner).m_pFight->m_context;
    // A track may exist without naming an entity, so the handle is checked too. When the answer is
    // false, the output stays unwritten.
    const bool hasTarget = context.HasTarget() && !context.m_target.m_handle.IsNone();
    if (hasTarget)
        *out = context.m_target.m_handle;
    return hasTarget;
}

// ---- Coming and going

void JoinManagers(BossEntity& boss, const NamedData& node)
{
    // The sensor is given addresses inside the boss, not values, so it must be released before he
    // goes; Destroy sees to that.
    boss.m_sensor.Init(boss.m_handle, 360, SensorRange, &boss.m_worldMatrix,
                       boss.m_worldMatrix.GetTranslationAddress(), SensorRange, boss.GetCell(), false);
    const char* const voice = node.GetText("Character");
    // A node without a "Character" gets voice 0 instead of an ID made from empty text.
    boss.m_speaker = { .m_pfnTalkAnimation = [](void* owner, const char* speech) { Of(owner).Talk(speech); },
                       .m_pfnGetLookAtPosition = GetHeadPosition,
                       .m_voice = *voice ? AK::SoundEngine::GetIDFromString(voice) : 0 };
    DialogueController::AddEntity(&boss.m_handle, &boss.m_speaker);

    boss.RegisterFriend([](void*, bool) { return false; }, GetTarget);
    boss.RegisterTarget(TargetCategory::Evil, LevelMgr::FindActiveNamedData("Globals_BossEntity"));
    boss.m_targetable.m_pfnGetAimPoint = GetAimPoint;
    // Only true is written: without the setting the flag stays as the registration left it.
    if (node.GetBool("BossTargetable"))
        boss.m_targetable.m_isTargetable = true;
    boss.RegisterSquadMember(SquadSpacing, GetTarget, nullptr);
}

void CreateHead(BossEntity& boss)
{
    BossFight& fight = *boss.m_pFight;
    const Skeleton* const skeleton = boss.m_pAnimObj ? boss.m_pAnimObj->GetSkeleton() : nullptr;
    // The radius grows with the skeleton: a scale of 2 gives 0.3. It is kept in the fight because
    // the shape is given its address.
    fight.m_headRadius = HeadRadius * (skeleton ? skeleton->m_translationScale : 1);
    BVHObj* const head = PhysicsMgr::CreateBVHObj("GameKO", false);
    head->m_owner = boss.m_handle;
    head->m_collisionGroup = COLLISION_GROUP_HEAD;
    head->m_collisionMask = BossContext::BodyMask;
    head->m_simulationEnabled = false; // it is hit, but pushes nobody
    head->SetShape(PRIM_SPHERE, &fight.m_headRadius);
    fight.m_context.m_pHead = head;
}

void CreateLimbs(BossEntity& boss)
{
    Ragdoll& limbs = boss.m_pFight->m_context.m_limbs;
    limbs = { &boss.m_worldMatrix, boss.m_pAnimObj, &boss.m_name, &boss.m_handle };
    limbs.Init();
    // The limbs are all or nothing: if the skeleton lacks one of the bones, none of them stay.
    if (!limbs.HasAllBones())
        limbs.Shutdown();
}

void CreateFight(BossEntity& boss)
{
    // Built by placement new in the mission heap, so it cannot simply be deleted: EndFight calls
    // the destructor and frees the memory itself.
    BossFight& fight = *new (
        MemMgr::Alloc(alignof(BossFight), sizeof(BossFight), "Entity:BossFight", HEAP_MISSION)) BossFight();
    boss.m_pFight = &fight;
    fight.m_context.Init(&boss);
    if (boss.m_pAnimObj)
    {
        fight.m_wandBone = boss.m_pAnimObj->GetBoneIndex("accesory01_end");
        fight.m_headBone = boss.m_pAnimObj->GetBoneIndex("Head");
        fight.m_leftHandBone = boss.m_pAnimObj->GetBoneIndex("LeftHand");
    }
    CreateHead(boss);
    CreateLimbs(boss);
    // Done before the modes are made, so that their Init already finds the bone matrices filled.
    UpdateBones(boss);
    for (std::size_t i = 0; i < std::size(fight.m_modes); ++i)
    {
        // The fight owns what the factories return. EndFight frees it to the mission heap, so a
        // new mode must be allocated there.
        fight.m_modes[i] = BossModes::All[i]();
        fight.m_modes[i]->Init(&fight.m_context);
    }
}

// The order matters: the current mode must leave while its behaviours and the context still exist.
// The modes go next, then the bodies, and last the fight that holds the context.
void EndFight(BossFight* fight)
{
    if (fight->m_pMode)
        fight->m_pMode->Leave();
    for (BossMode* const mode : fight->m_modes)
    {
        mode->~BossMode();
        MemMgr::Free(mode, HEAP_MISSION);
    }
    PhysicsMgr::DestroyBVHObj(fight->m_context.m_pHead);
    fight->m_context.m_limbs.Shutdown();
    fight->~BossFight();
    MemMgr::Free(fight, HEAP_MISSION);
}

void Destroy(void* owner)
{
    BossEntity& boss = Of(owner);
    EndFight(boss.m_pFight);
    DialogueController::RemoveEntity(&boss.m_handle);
    boss.m_sensor.Release();
    boss.Shutdown();
}

// The key of what a boss saves: its text is cut to fit.
struct SaveKey
{
    char m_text[128];

    // At most 127 characters survive, so keys that differ only beyond that would be the same.
    // Saving and restoring cut alike and still find each other.
    SaveKey(const char* prefix, const char* name) { snprintf(m_text, sizeof m_text, "%s%s", prefix, name); }
    operator const char*() const { return m_text; }
};
}

bool BossEntity::Create(const NamedData* node, GDBHandle* out)
{
    BossEntity* const boss = AllocEntity<BossEntity>("Entity:BossEntity");
    boss->Init(*node, { .m_type = NPC_BOSS,
                        .m_agentRadius = 0.5f,
                        .m_bodySize = { 0.2f, 0.6f, 0 }, // up to his head: it covers his aim point
                        .m_mass = BVHObj::InfiniteMass,
                        .m_health = node->GetFloat("Health"),
                        .m_pfnDestroy = Destroy,
                        .m_collisionGroup = COLLISION_GROUP_BOSS,
                        .m_collisionMask = BossContext::BodyMask,
                        .m_pSoundKind = "Boss",
                        .m_shape = PRIM_CYLINDER,
                        .m_legIK = LEGIK_BIPED,
                        .m_bodyLift = 0.3f });
    boss->SetBodyCollision(node->GetBool("EnableCollision"));
    boss->m_pfnOnHit = OnHit;
    // The fight comes before the managers, because callbacks such as GetTarget use m_pFight
    // without a check. A mode is selected only when both are in place.
    CreateFight(*boss);
    JoinManagers(*boss, *node);
    boss->m_callbacks.m_pfnUpdate = ::Update;
    boss->m_callbacks.m_pfnPostAnimUpdate = UpdateMode;
    boss->SelectMode("Idle", nullptr, {});
    return FinishEntity(boss, out);
}

void BossEntity::SelectMode(const char* name, const NamedDataHeader* header,
                            std::span<const NamedDataElement> settings)
{
    if (!m_pFight)
        return;
    const auto found = std::ranges::find_if(m_pFight->m_modes, [name](const BossMode* mode)
                                            { return strcmp(mode->GetName(), name) == 0; });
    if (found == std::end(m_pFight->m_modes))
        FATAL("Missing Mode %s", name);
    // Selecting the current mode again is a restart: it leaves and enters like any other, but
    // keeps the last hit spell.
    if (m_pFight->m_pMode)
        m_pFight->m_pMode->Leave();
    if (m_pFight->m_pMode != *found)
        m_pFight->m_context.m_lastHitSpell = -1; // the new mode has seen no hit
    BossMode* const mode = m_pFight->m_pMode = *found;
    mode->Enter({ header, settings });
    // Set after Enter, so a mode cannot finish within its own Enter: that status would be
    // overwritten here.
    mode->m_status = BossModeStatus::Running;
    // Such a mode starts with the bar hidden and must show it itself, since Update no longer feeds
    // it.
    if (mode->IsHealthScripted())
    {
        HealthBar& bar = CameraMgr::GetHealthBar(HEALTH_BAR_BOSS);
        bar.m_visible = false;
        bar.m_colour = HealthBarColour;
    }
}

bool BossEntity::IsModeFinished() const
{
    return m_pFight && m_pFight->m_pMode && m_pFight->m_pMode->m_status == BossModeStatus::Finished;
}

void BossEntity::SaveState(PersistentDataChunk* chunk, const char* keyPrefix)
{
    if (!m_pFight)
        return;
    // All modes are saved, not just the current one. Which one is current is not stored here.
    for (BossMode* const mode : m_pFight->m_modes)
        mode->SaveState(SaveKey(keyPrefix, mode->GetName()), chunk);
    chunk->SetF32(chunk->AddF32(SaveKey(keyPrefix, "health")), m_health);
}

void BossEntity::RestoreState(const PersistentDataChunk* chunk, const char* keyPrefix)
{
    if (!m_pFight)
        return;
    for (BossMode* const mode : m_pFight->m_modes)
        mode->LoadState(SaveKey(keyPrefix, mode->GetName()), chunk);
    chunk->GetF32(chunk->Find(SaveKey(keyPrefix, "health")), &m_health);
}

void BossEntity::PlaceFromTrack(bool useMatrix, const Matrix44& matrix, AnimPoseOverride* requests)
{
    if (!m_pFight || !m_pFight->m_context.m_acceptsTrackPlacement)
        return;
    if (useMatrix)
    {
        m_worldMatrix = GetPoseFrame(matrix);
        // Without this Turn would swing him back to his old facing once code controls him again.
        m_pFight->m_context.m_facing = GetForward();
    }
    // Set even when the matrix is unused. Only the pointer is kept, so the requests must outlive
    // their use by the animation.
    if (m_pAnimObj)
        m_pAnimObj->m_pPoseOverrides = requests;
}

bool BossEntity::DeflectsFront() const
{
    return m_pFight && m_pFight->m_context.m_deflectsFront;
}

void BossEntity::HandleEvent(const EventRecord& event)
{
    // Events reach the current mode even after it has finished, unlike updates.
    if (m_pFight && m_pFight->m_pMode)
        m_pFight->m_pMode->HandleEvent(event);
}

bool BossEntity::SetSquadType(GC2_TYPE type)
{
    // Asks the modes in their order, current or not, and stops at the first that accepts the type.
    return m_pFight && std::ranges::any_of(m_pFight->m_modes,
                                           [type](BossMode* mode) { return mode->SetSquadType(type); });
}

bool BossEntity::GetChase(BossChase* out) const
{
    return m_pFight && m_pFight->m_pMode && m_pFight->m_pMode->GetChase(out);
}
