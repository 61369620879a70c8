/*
 * Builds a hero from his level data, registers him with the game's managers and takes him apart
 * again. The managers get pointers to members of the Hero record itself, so it must not move, and
 * Terminate withdraws the registrations before it frees the record. Create goes from plain data
 * and placement to registration, model and bodies, and then to targeting, spells, voice and squad,
 * because the later steps use the handle, the player list and the animation object. The remaining
 * functions serve missions and tracks, which place him or interrupt what he is doing.
 */
#include "Player/Player.h"

#include "AnimMgr/AnimObj.h"
#include "Camera/CameraMgr.h"
#include "Entity/EntityRecord.h"
#include "Entity/GameEffect.h"
#include "GameAudio/GameAudio.h"
#include "GameDB/EntityRef.h"
#include "GameUtils/Difficulty.h"
#include "GameUtils/GameUtils.h"
#include "InteractionMgr/InteractionMgr.h"
#include "LevelMgr/LevelMgr.h"
#include "MissionMgr/MissionMgr.h"
#include "MissionMgr/WraithelBattleMgr.h"
#include "Npc/FriendMgr.h"
#include "Physics/PhysObj.h"
#include "Player/InventoryMgr.h"
#include "Player/PlayerMgr.h"
#include "Player/PlayerStats.h"
#include "Player/src/Hero.h"
#include "Player/src/PlayerDash.h"
#include "Player/src/PlayerItems.h"
#include "RenderMgr/RenderMgrModel.h"

namespace
{
// The probes for ground and cover pass through him.
constexpr std::uint32_t BodyMask = COLLISION_HERO | COLLISION_CHARACTER | COLLISION_NOT_GROUND;

// Runs at creation and again at a live edit, so it holds only values that may change while he
// plays. Health and regeneration delay come from the difficulty instead and stay as they are.
void ReadTuning(Hero& hero, const NamedData& node)
{
    hero.m_healthRechargeRate = node.GetFloat("HealthRechargeRate");
    hero.m_movement.ReadTuning(node);
}

void InitCallbacks(Hero& hero)
{
    // The lambdas capture nothing, which lets them convert to plain function pointers; the hero
    // comes back through the owner argument.
    hero.m_callbacks = {
        .m_pOwner = &hero,
        .m_pfnThink = [](void* owner, std::int32_t requestPending) { Hero::Of(owner).Think(requestPending); },
        .m_pfnAnimUpdate = [](void* owner) { Hero::Of(owner).AnimUpdate(); },
        .m_pfnUpdate = [](void* owner) { Hero::Of(owner).Update(); },
        .m_pfnAttachCamera = [](void*) { CameraMgr::ActivateByType(CAMERA_FOLLOW); },
        .m_pfnReadStats = [](void* owner) { PlayerItems::ReadCollection(Hero::Of(owner)); },
        .m_pfnWriteStats = [](void* owner) { PlayerItems::WriteCollection(Hero::Of(owner)); },
        .m_busy = 0,
        .m_pfnAfterThink = [](void* owner) { Hero::Of(owner).AfterThink(); },
        .m_pfnLiveEdit =
            [](void* owner, NamedData* node)
        {
            // The edited node may belong to something else, so its name has to match his before he
            // reads it.
            if (Hero& edited = Hero::Of(owner); edited.m_name == NameKey(node->GetText("Name")))
                ReadTuning(edited, *node);
        },
    };
    hero.m_entityCallbacks.m_pOwner = &hero;
}

void InitBodies(Hero& hero)
{
    constexpr float Mass = 100;
    // A passenger is moved by a track: infinite mass keeps pushes from shifting him, and his body
    // collides with nothing.
    const bool rides = hero.m_kind == PLAYER_SIDECAR;
    hero.InitBody(hero.m_name.GetText(), PRIM_CYLINDER, { Hero::Radius, Hero::Height / 2, 0 }, 0,
                  rides ? BVHObj::InfiniteMass : Mass, COLLISION_GROUP_PLAYER, BodyMask);
    hero.SetBodyCollision(!rides);

    Ragdoll& ragdoll = hero.m_ragdoll;
    // These are pointers to the hero's own matrix, name and handle, so the ragdoll follows later
    // changes of them.
    ragdoll = { &hero.m_worldMatrix, hero.m_pAnimObj, &hero.m_name, &hero.m_handle };
    ragdoll.Init();
    ragdoll.SetCollisionMask(BodyMask);
    if (!ragdoll.HasAllBones())
        ragdoll.Shutdown();
}

// The heights are template arguments so that each pair yields a plain function for a callback
// slot. The aim point, for example, lies 1.1 above his position while he stands and 0.6 while he
// crouches in low cover; when he steps out to aim, the standing height counts again.
template<float Standing, float Crouched>
bool GetPointOnBody(void* owner, Vec3* out)
{
    const Hero& hero = Hero::Of(owner);
    *out = hero.GetPointAbove(hero.IsCrouched() ? Crouched : Standing);
    return true;
}

void BecomeTarget(Hero& hero)
{
    // Health, matrix and bias are passed by address, so the target manager sees their current
    // values without being told of changes.
    hero.m_targetable = {
        .m_pOwner = &hero,
        .m_pHealth = &hero.m_health,
        .m_pTransform = &hero.m_worldMatrix,
        .m_pBias = &hero.m_targetBias,
        .m_minConeDistance = 1,
        .m_pfnGetTopPoint = GetPointOnBody<Hero::Height, Hero::CrouchedHeight>,
        .m_pfnGetAimPoint = GetPointOnBody<1.1f, 0.6f>,
        .m_pfnOnHitScored = [](void*, const GDBHandle* victim, std::int32_t spell, std::uint32_t flags)
        { PlayerStats::CountDefeat(victim, spell, flags); },
    };
    TargetMgr::RegisterTarget(&hero.m_handle, &hero.m_targetable, TargetCategory::Good);
}

void Talk(void* owner, const char* speech)
{
    Hero::Of(owner).Talk(speech, 1); // the other track is for his face in films
}

void GiveVoice(Hero& hero)
{
    const NamedData& node = *hero.m_pNode;
    GameAudio::SetUpCharacterAudio(hero.m_pAnimObj ? hero.m_pAnimObj->m_pCommonInfo : nullptr, &hero.m_handle,
                                   node, GameAudio::KindPlayer, GameAudio::NoCategory);
    AudioManager::SetPosition(hero.GetForward(), hero.GetPosition(), hero.m_handle.m_id);

    DialogueEntityCallbacks& dialogue = hero.m_dialogue;
    dialogue.m_pfnTalkAnimation = Talk;
    dialogue.m_pfnGetLookAtPosition = [](void* owner, Vec3* out)
    {
        *out = Hero::Of(owner).m_headPosition;
        return true;
    };
    // Without a "Character" entry his own name selects the voice.
    dialogue.m_voice = AudioManager::GetIDFromString(node.GetText("Character", hero.m_name.GetText()));
    DialogueController::AddEntity(&hero.m_handle, &dialogue);
}

// A squad takes its members with it when it ends, so his outlasts him: it follows the one who replaces him.
void LeadSquad(Hero& hero)
{
    constexpr float SteeringRadius = 2;
    hero.m_steering.Init(&hero, &hero.m_worldMatrix, SteeringRadius);
    SteeringMgr::AddMember(&hero.m_handle, &hero.m_steering);
    hero.m_agent = { &hero, hero.m_worldMatrix.GetTranslationAddress(), Hero::Radius };
    // He counts as in combat while FriendMgr counts at least one NPC, whatever he is doing
    // himself.
    hero.m_squadMember = { .m_pOwner = &hero,
                           .m_pAgent = &hero.m_agent,
                           .m_pHealth = &hero.m_health,
                           .m_pfnIsInCombat = [](void*) { return FriendMgr::CountNPCs() > 0; } };
    SquadMemberMgr::Add(&hero.m_handle, &hero.m_squadMember);

    Squad* squad = SquadMgr::GetPlayerSquad();
    if (!squad)
    {
        squad = Squad::CreateRecord(nullptr, SquadType::Leader, hero.m_name, "PlayerSquad", *hero.m_pNode);
        SquadMgr::SetPlayerSquad(squad->m_handle);
    }
    // Removing the name first keeps it from standing in the squad twice when the squad already
    // knows it.
    squad->RemoveMemberByName(hero.m_name);
    squad->AddMember(hero.m_name);
    // The leader is the first player, who need not be this hero: a second character joins as a
    // follower. AddPlayer must have run before, or there might be no first player to ask.
    squad->m_leaderName = PlayerMgr::GetFirstPlayer()->m_name;
}

void LeaveSquad(Hero& hero)
{
    if (Squad* squad = SquadMgr::GetPlayerSquad())
    {
        squad->RemoveMemberByName(hero.m_name);
        // When the last player leaves, the squad keeps the old leader's name until the next hero
        // joins.
        if (const Player* next = PlayerMgr::GetFirstPlayer())
            squad->m_leaderName = next->m_name;
    }
    SquadMemberMgr::Remove(&hero.m_handle);
    SteeringMgr::RemoveMember(&hero.m_handle);
}

void AnnounceBattleEntity()
{
    // Static, so that the address handed to the manager stays valid after the return.
    static constexpr WraithelBattleCallbacks Unconcerned = {};
    const Player* const first = PlayerMgr::GetFirstPlayer();
    WraithelBattleMgr::SetBattleEntity(first ? &first->m_handle : nullptr, first ? &Unconcerned : nullptr);
}

// The entity's end, for both kinds of player. What he has running stops first, while his record is
// still whole; then the managers let go of him, and his models and body follow.
void Terminate(void* record)
{
    Hero& hero = Hero::Of(record);
    PlayerDash::Abort(hero);
    if (hero.m_coverIconShown)
        PlayerMgr::CloseCoverIcon();
    hero.StopHeldCharge();
    KillEntityByHandle(hero.m_timedMode.m_effect);
    if (hero.m_kind == PLAYER_SIDECAR)
        EntityMgr::SetEffectsFollowPlayer(false);

    // This comes before the next two calls, which ask for the first player and would otherwise
    // still find this one.
    PlayerMgr::RemovePlayer(hero.m_handle);
    AnnounceBattleEntity();
    LeaveSquad(hero);
    DialogueController::RemoveEntity(&hero.m_handle);
    GameAudio::ShutDownCharacterAudio(&hero.m_handle);
    hero.m_castControl.Shutdown();
    TargetMgr::UnregisterTarget(&hero.m_handle);
    hero.m_movement.Term();
    hero.m_animation.Term(hero);
    hero.m_ragdoll.Shutdown();
    hero.Term();
    // Must stay last, as the calls above still use the record or its handle.
    FreeEntity(&hero);
}
}

// Works for both kinds, which differ in their body, their cast control and whether effects follow
// the player. The node is kept by pointer and has to outlive the hero.
bool Hero::Create(const NamedData& node, PlayerKind kind, GDBHandle* out)
{
    Hero& hero = *AllocEntity<Hero>(kind == PLAYER_SIDECAR ? "Entity:PlayerSideCar" : "Entity:Player");
    hero.m_name = node.GetText("Name");
    hero.m_kind = kind;
    hero.m_pNode = &node;
    hero.m_pInventory = InventoryMgr::GetPlayerInventory();
    hero.m_health = hero.m_maximumHealth = GetDifficultySettings().m_playerHealth;
    hero.m_difficultyFactor = GetDifficultySettings().m_playerRegenDelay;
    ReadTuning(hero, node);
    InitCallbacks(hero);
    hero.InitStates();

    hero.m_worldMatrix = ReadPlacement(node);
    hero.m_keepsPlacement = node.Has("Position");
    // A node without a position puts him at the start locator; if that cannot be found, the matrix
    // read from the node stays.
    if (!hero.m_keepsPlacement)
        hero.PlaceAtStartLocator();
    // Otherwise he would turn towards the default facing, +Z, from wherever he was placed.
    hero.SetFacingDirection(hero.GetForward());
    hero.m_movement.m_frameStart = hero.GetPosition();

    // From here on he has an entity handle; the registrations below pass its address on, so they
    // cannot come earlier.
    EntityFactory::AddEntity(&node, &hero, &hero.m_handle, kind, Terminate);
    EntityMgr::Add(&hero.m_handle, &hero.m_entityCallbacks);
    PlayerMgr::AddPlayer(&hero);
    // The model comes before the bodies and the cast control, which take its animation object.
    // That object can be null, and the code below allows for it.
    if (hero.InitModel(node))
        hero.m_pModel->SetWrinkleAnim(node.GetText("RenderMesh"));
    InitBodies(hero);
    hero.m_animation.Init(hero);
    // Place needs the body and models made above, and the bones are read only once these stand at
    // his matrix.
    hero.Place();
    hero.m_animation.FollowBones(hero);

    BecomeTarget(hero);
    hero.m_castControl.Init(hero.m_handle, hero.m_pAnimObj, kind);
    PlayerCasting::GiveFirstSpells(hero);
    GiveVoice(hero);
    LeadSquad(hero);
    AnnounceBattleEntity();
    if (kind == PLAYER_SIDECAR)
        EntityMgr::SetEffectsFollowPlayer(true);

    if (out)
        *out = hero.m_handle;
    return true;
}

void Hero::PostSound(const char* event) const
{
    AudioManager::PostEventByName(event, m_handle.m_id);
}

GDBHandle Hero::CreateEffect(const char* name, bool start) const
{
    GDBHandle handle;
    if (*name)
        CreateEntityFromNode(LevelMgr::FindActiveNamedData(name), m_worldMatrix, &handle);
    // An empty name leaves the handle empty, so no effect is found here and the caller gets that
    // empty handle.
    if (GameEffect* effect = EntityRef<GameEffect>(handle).Get())
    {
        if (start)
            effect->Start();
        else
            effect->Stop(true);
    }
    return handle;
}

bool Player::Create(const NamedData* node, GDBHandle* out)
{
    return Hero::Create(*node, PLAYER_ON_FOOT, out);
}

bool Player::Matches(const GDBEntry& entry)
{
    // Both kinds are registered with the same Terminate, so its address identifies a player's
    // record whatever its kind. A kind registered with another function would no longer be
    // recognised.
    return entry.m_pfnTerminate == Terminate;
}

void Player::SetFacingDirection(const Vec3& direction)
{
    // The old facing is the fallback for a direction without a level part, such as straight up.
    m_facing = GetLevelDirection(direction, m_facing);
}

void Player::PlaceAtStartLocator()
{
    NameKey name;
    LevelMgr::GetStartLocatorName(&name);
    Vec3 position;
    Quat rotation = QuatIdentity;
    if (GetCreationTransform(name, &position, &rotation))
        m_worldMatrix = MissionMgr::MakeSpawnMatrix(position, rotation);
}

void Player::EnterTimelineControl()
{
    Hero& hero = Hero::Of(this);
    // Cover and dash would go on steering him against the track, so they end first. Other states
    // are left as they are.
    if (IsInCover() || hero.IsDashing())
        SetState(PLR_STATE_MOVE);
    m_aiming = false;
    hero.m_casting.Cancel(hero);
    hero.m_movement.Stop(hero);
    // Set after the movement has stopped, so that this value stands whatever Stop leaves behind.
    m_locomotion = LOCO_TIMELINE;
    InteractionMgr::UnfocusCurrent();
}

void Player::ApplyFrontEndLink(bool moves, const Matrix44& matrix, AnimPoseOverride* requests)
{
    // Without `moves` he keeps his place and takes only the pose.
    if (moves)
        m_worldMatrix = GetPoseFrame(matrix);
    if (m_pAnimObj)
        m_pAnimObj->m_pPoseOverrides = requests;
}
