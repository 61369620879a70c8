/*
 * Builds a soldier out of level data, enters him in the shared managers, runs his frame and takes
 * him down again. Create allocates him and Construct reads his settings, starts his two state
 * machines and hands the engine its callbacks. In a frame Update comes first: it senses, chooses a
 * place, runs the states and turns their wishes into animation parameters. Move then applies the
 * motion of the animation, and Settle takes over the physics result and places the bones that
 * spells and light use. The helpers get him as an untyped owner pointer and read the same Soldier,
 * so the order of these steps decides whose data is fresh. Shutdown gives back what Construct
 * took, down to the bit of his unique id.
 */
#include "Npc/src/Grimcloak2/Soldier.h"

#include "AI/SquadMgr.h"
#include "AnimMgr/AnimCommonInfo.h"
#include "AnimMgr/AnimObj.h"
#include "Entity/EntityRecord.h"
#include "GameAudio/AudioDataLoader.h"
#include "GameAudio/GameAudio.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/Difficulty.h"
#include "GameUtils/GameSettings.h"
#include "GameUtils/GameUtils.h"
#include "GameUtils/LegIK.h"
#include "LevelMgr/LevelMgr.h"
#include "Npc/src/ScriptedNPC/ScriptedNPC.h"
#include "Physics/PhysIntersect.h"
#include "Physics/PhysicsMgr.h"
#include "Physics/SpPortalMgr.h"
#include "Player/PlayerMgr.h"
#include "Spells/SpellsMgr.h"

#include <bit>
#include <iterator>
#include <tuple>
#include <utility>

namespace
{
constexpr float AgentRadius = 0.75f;
constexpr float Spacing = 1; // of squads and steering
// Construct copies this into m_bodyMask, which the collision body, the falls and the ragdoll then
// share.
constexpr std::uint32_t BodyMask =
    COLLISION_NOT_GROUND | COLLISION_NOT_WALL | COLLISION_CHARACTER | COLLISION_NOT_COVER;
constexpr char Idling[] = "animation/ingame/aldren/facial/ga_aldren_generic_idle"; // the face of friends

// Texts of the level data and their types. ReadType searches by text, so the order of the rows is
// free.
constexpr struct
{
    const char* m_pText;
    GC2_TYPE m_type;
} Types[] = {
    { "Dueler", GC2_TYPE_DUELER },
    { "EliteDueler", GC2_TYPE_ELITE_DUELER },
    { "Cover", GC2_TYPE_COVER },
    { "EliteCover", GC2_TYPE_ELITE_COVER },
    { "Cover_High_Left", GC2_TYPE_COVER_HIGH_LEFT },
    { "Cover_High_Right", GC2_TYPE_COVER_HIGH_RIGHT },
    { "Grenadier", GC2_TYPE_GRENADIER },
    { "Sniper", GC2_TYPE_SNIPER },
    { "RocketLauncher", GC2_TYPE_ROCKET_LAUNCHER },
    { "HeavyMG", GC2_TYPE_HEAVY_MG },
    { "HeavyMGMobile", GC2_TYPE_HEAVY_MG_MOBILE },
    { "HeavyMG_WV", GC2_TYPE_HEAVY_MG_WV },
    { "Scripted", GC2_TYPE_SCRIPTED },
    { "Companion", GC2_TYPE_COMPANION },
    { "Vexholt", GC2_TYPE_VEXHOLT },
    { "Debug", GC2_TYPE_DEBUG },
};
// Catches a type that was added without a row. It compares counts and would not notice a row that
// names the wrong type.
static_assert(std::size(Types) == GC2_TYPE_COUNT);

// ---- What level data says

GC2_TYPE ReadType(const NamedData& settings)
{
    // With g_grimcloakNoEliteCover set, "EliteCover" gives the plain cover type. A text that is
    // missing or matches no row falls through to the dueler.
    for (const auto& [text, type] : Types)
        if (settings.StringEquals("GrimcloakType", text))
            return type == GC2_TYPE_ELITE_COVER && g_grimcloakNoEliteCover ? GC2_TYPE_COVER : type;
    return GC2_TYPE_DUELER;
}

TargetCategory ReadSide(const NamedData& settings, GC2_TYPE type)
{
    // A missing TargetType and an unknown one differ: without the key the type decides, and a
    // companion is good and the rest evil, while a text other than "Good" or "Evil" gives no side
    // at all.
    const NameKey side = settings.GetStringOrNull("TargetType");
    if (side.IsNone())
        return type == GC2_TYPE_COMPANION ? TargetCategory::Good : TargetCategory::Evil;
    return side == "Good"   ? TargetCategory::Good
           : side == "Evil" ? TargetCategory::Evil
                            : TargetCategory::None;
}

Soldier::DebugType ReadDebugType(const NamedData& settings)
{
    if (settings.StringEquals("GrimcloakDebugType", "Dumb"))
        return Soldier::DebugType::Dumb;
    return settings.StringEquals("GrimcloakDebugType", "TurretTorpex") ? Soldier::DebugType::TurretTorpex
                                                                       : Soldier::DebugType::None;
}

FlitstrideKind ReadArrival(const NamedData& node)
{
    // A missing or unknown text gives None, as does no arrival setting at all.
    if (node.StringEquals("FlitstrideType", "Land"))
        return FlitstrideKind::Land;
    if (node.StringEquals("FlitstrideType", "Walking"))
        return FlitstrideKind::Walking;
    return node.StringEquals("FlitstrideType", "LandFromScripted") ? FlitstrideKind::LandFromScripted
                                                                   : FlitstrideKind::None;
}

SpellType ReadScriptedSpell(const NamedData& settings)
{
    // The first pair names its type so that the compiler can deduce the list; the rows after it
    // may then be plain braces.
    for (const auto& [text, spell] : { std::pair{ "Disarmis", SPELL_DISARMIS },
                                       { "Dolorix", SPELL_DOLORIX },
                                       { "Ignivex", SPELL_IGNIVEX },
                                       { "Saxifex", SPELL_SAXIFEX } })
        if (settings.StringEquals("ScriptedSpell", text))
            return spell;
    return SPELL_TORPEX;
}

// On the hardest level he may have settings of their own, but keeps his place, his voice and his arrival.
const NamedData& FindSettings(const NamedData& node)
{
    // The result refers to the template or to the node itself, never to a copy. It falls back to
    // the node on the easier levels and also when no active template has that name.
    const NamedData* const settings = g_gameSettings.GetDifficulty() == DIFFICULTY_HARD
                                          ? LevelMgr::FindActiveNamedData(node.GetText("HardModeTemplate"))
                                          : nullptr;
    return settings ? *settings : node;
}

void ReadShotSettings(Soldier& soldier, const NamedData& settings)
{
    // Level data holds numbers as floats, and the cast cuts off the fraction: 2.9 shots become 2.
    const auto readCount = [&](const char* key) { return static_cast<std::int32_t>(settings.GetFloat(key)); };
    soldier.m_shootTargetInCover = settings.GetFloat("ShootTargetInCover") != 0;
    soldier.m_shotRepeatTime = settings.GetFloat("ShotRepeatTime");
    soldier.m_rangeShotRepeatTime = settings.GetFloat("RangeShotRepeatTime");
    // Both start from the same key, so the count in use begins at the configured start.
    soldier.m_shotsToHit = soldier.m_startShotsToHit = readCount("StartShotsToHit");
    soldier.m_coverShotsToHit = readCount("CoverShotsToHit");
    soldier.m_npcShotsToHit = readCount("NPCShotsToHit");
    soldier.m_hitIfStationary = settings.GetFloat("HitIfStationary") != 0;
}

void ReadNearMissSettings(Soldier& soldier, const NamedData& settings)
{
    auto& nearMiss = soldier.m_nearMiss;
    // The present value of the member serves as the default, so a key that is missing leaves it as
    // it was.
    const auto read = [&](const char* key, float* value) { *value = settings.GetFloatDefault(key, *value); };
    read("SaxifexNearbyCooldownDuration", &nearMiss.m_cooldown);
    read("SaxifexNearbySphereRadius", &nearMiss.m_radius);
    read("SaxifexNearbySphereOffsetSide", &nearMiss.m_side);
    read("SaxifexNearbySphereOffsetUp", &nearMiss.m_up);
}

// ---- He joins what there is of managers

std::uint32_t s_uniqueIds; // a bit for each that is taken

std::int32_t TakeUniqueId()
{
    // Counts the set bits from the lowest up, which gives the lowest free id: with ids 0, 1 and 3
    // taken the bits are 1011 and the result is 2. Ids that Shutdown has cleared are thus used
    // again first.
    const int id = std::countr_one(s_uniqueIds);
    // This has to come before the shift below, since an id of MaxSoldiers has no bit of its own.
    if (id == Grimcloak2::MaxSoldiers)
        FATAL("UniqueId::Insert: used more than %d entries", Grimcloak2::MaxSoldiers);
    s_uniqueIds |= 1u << id;
    return id;
}

bool IsCounted(void* owner, bool hostileOnly)
{
    const Soldier& soldier = Soldier::Of(owner);
    const GC2_STATE state = soldier.GetState();
    // Friends drop out when just the hostile are asked for. Besides those in combat, the hit and
    // the petrified still count; the dead, the knocked out and the scripted do not.
    return !(hostileOnly && soldier.m_category == TargetCategory::Good) &&
           (state == GC2_STATE_COMBAT || state == GC2_STATE_GET_HIT || state == GC2_STATE_PETRIFIED);
}

bool GetTarget(void* owner, GDBHandle* out)
{
    const Soldier& soldier = Soldier::Of(owner);
    // Without a target the output stays untouched, so a caller must look at the result first.
    // GetSquadTarget clears it beforehand.
    if (soldier.HasTarget())
        *out = soldier.m_sensed.m_handle;
    return soldier.HasTarget();
}

bool GetSquadTarget(void* owner, GDBHandle* out)
{
    *out = {};
    // The handle is emptied above, so a squad that ignores the result sees no target and not an
    // old one.
    return GetTarget(owner, out);
}

bool GetGoal(void* owner, Vec3* out)
{
    // The output is filled in either case: with the end of his route, or with the place where he
    // stands.
    if (!Soldier::Of(owner).m_navPath.GetTarget(out))
        *out = Soldier::Of(owner).GetPosition();
    return false; // squads leave one who moves no more room than one who stands
}

// His head is also a body: that of his falls.
bool GetTopPoint(void* owner, Vec3* out)
{
    const Soldier& soldier = Soldier::Of(owner);
    // Without a body for falls the general answer for NPCs holds.
    if (!soldier.m_ko.m_pBody)
        return NPC::GetTargetTop(owner, out);
    *out = soldier.m_ko.m_pBody->m_worldMatrix.GetTranslation();
    return true;
}

bool GetAimPoint(void* owner, Vec3* out)
{
    constexpr float Height = 0.8f;
    // The top point is written to the output first and then serves as the far end of the blend.
    // With his feet at height 0 and the top at 2, the aim point lies at 1.6; when he falls it
    // sinks with his head.
    GetTopPoint(owner, out);
    *out = Lerp(Soldier::Of(owner).GetPosition(), *out, Height);
    return true;
}

void JoinTheFight(Soldier& soldier, TargetCategory side)
{
    soldier.RegisterFriend(IsCounted, GetTarget);
    soldier.m_friend.m_pfnIsScripted = [](void* owner) { return Soldier::Of(owner).IsScripted(); };

    // This is the address of his weight, not its value, so later changes of m_targetWeight count
    // without registering again.
    soldier.m_targetable.m_pBias = &soldier.m_targetWeight;
    soldier.m_targetable.m_pfnGetTopPoint = GetTopPoint;
    soldier.m_targetable.m_pfnGetAimPoint = GetAimPoint;
    soldier.RegisterTarget(side, LevelMgr::FindActiveNamedData("Globals_Grimcloak2"));
    // He is opened to targeting last, when his bias and both point callbacks are in place.
    soldier.m_targetable.m_isTargetable = true;

    // For the squad he counts as fighting in the combat state alone, which is narrower than
    // IsCounted.
    soldier.RegisterSquadMember(Spacing, GetSquadTarget,
                                [](void* owner)
                                { return Soldier::Of(owner).GetState() == GC2_STATE_COMBAT; });
    soldier.m_steering.Init(&soldier, &soldier.m_worldMatrix, Spacing);
    SteeringMgr::AddMember(&soldier.m_handle, &soldier.m_steering);
}

void InitSenses(Soldier& soldier)
{
    constexpr float AcquireRange = 10000;
    // Ten times the range for finding a target, so that one he has found is not lost and found
    // again at the edge.
    constexpr float KeepRange = 100000;
    // He knows of enemies behind walls, and looks for a way to see them.
    soldier.m_targetSensor.Init(soldier.m_handle, 360, AcquireRange, &soldier.m_worldMatrix,
                                soldier.m_worldMatrix.GetTranslationAddress(), KeepRange, soldier.GetCell(),
                                false);
    // A dumb soldier for debugging still runs his sensor, but it chooses no target for him.
    soldier.m_targetSensor.m_targetChoiceOn = soldier.m_debugType != Soldier::DebugType::Dumb;
    soldier.m_navPath.Init(&soldier.m_worldMatrix, soldier.m_handle, AgentRadius, soldier.GetCell(), false);
    soldier.m_pRoute = &soldier.m_navPath;
}

void InitPlaces(Soldier& soldier)
{
    constexpr int GridSize = 5;
    constexpr float WideSpacing = 1.4f;
    // One ring for each selector, with the same index as m_settings and m_selectors, so the rows
    // must follow the order of the SELECT constants.
    constexpr struct
    {
        float m_minimum;
        float m_maximum;
    } Rings[] = { { 2, 8 }, { 2.5f, 10 }, { 2, 4 } };
    static_assert(std::size(Rings) == Soldier::SELECTOR_COUNT);
    for (int i = 0; i < Soldier::SELECTOR_COUNT; ++i)
    {
        // No centre is given here. ChoosePlace fills it in for the selectors near the target and
        // near the player, as both can change from frame to frame.
        soldier.m_places.m_settings[i] = { .m_minDistance = Rings[i].m_minimum,
                                           .m_maxDistance = Rings[i].m_maximum,
                                           .m_sightMode = SightMode::SeesCentre,
                                           .m_rechooseEnabled = true,
                                           .m_rechooseBase = 0.25f,
                                           .m_rechooseRange = 0.25f,
                                           .m_selectionMode = SelectionMode::NearestToOwner,
                                           .m_maxCandidates = 3 };
        // Just the selector near the one he follows can be widened, and just while the global flag
        // is on at his creation. The others pass a spacing of 0.
        const bool isWide = i == Soldier::SELECT_NEAR_FOLLOWED && g_grimcloakWideSelector;
        // The selector gets the address of its settings, which is why ChoosePlace and
        // SetNearSelectorMode can simply write to them later.
        soldier.m_places.m_selectors[i].Init(
            &soldier.m_agent, &soldier.m_places.m_settings[i], soldier.m_handle,
            { .m_columns = GridSize, .m_rows = GridSize, .m_spacing = isWide ? WideSpacing : 0 });
    }
}

// ---- Voice and steps

void PlayFacialAnim(void* owner, const char* name)
{
    Soldier::Of(owner).Talk(name, 1); // the other track is for his idle face
}

void LookAt(void* owner, const Vec3& point)
{
    Soldier& soldier = Soldier::Of(owner);
    // The target is given together with the head position, since the direction of the look starts
    // there and not at his feet.
    soldier.m_lookAt.SetTarget(point, soldier.GetHeadPosition());
}

bool GetLookAtPosition(void* owner, Vec3* out)
{
    *out = Soldier::Of(owner).GetHeadPosition();
    return true;
}

FootstepInfo DescribeFootstep(void* owner)
{
    constexpr std::uint32_t Walking = 2, Running = 3, Sprinting = 4;
    const Soldier& soldier = Soldier::Of(owner);
    // The sound follows the locomotion mode and not the speed. Modes other than sprint and the two
    // runs count as walking, a strafe and the rolls included.
    const GC2_MOVETREE_LOCO mode = soldier.m_movement.m_locoMode;
    const bool runs = mode == GC2_MOVETREE_LOCO_RUN || mode == GC2_MOVETREE_LOCO_RUNUNDERFIRE;
    return { mode == GC2_MOVETREE_LOCO_SPRINT ? Sprinting
             : runs                           ? Running
                                              : Walking,
             soldier.GetPosition(), soldier.m_worldMatrix, soldier.m_worldMatrix };
}

void GiveVoice(Soldier& soldier, const NamedData& node)
{
    const char* const voice = node.GetText("Character");
    // This replaces the whole record, so anything set in it earlier would be lost. An empty voice
    // text gives the id 0.
    soldier.m_dialogueActor = {
        .m_pfnTalkAnimation = PlayFacialAnim,
        .m_pfnStartTalking = [](void* owner) { Soldier::Of(owner).m_isTalking = true; },
        .m_pfnEndTalking = [](void* owner) { Soldier::Of(owner).m_isTalking = false; },
        .m_pfnGetLookAtPosition = GetLookAtPosition,
        .m_pfnLookAt = LookAt,
        .m_voice = *voice ? AudioManager::GetIDFromString(voice) : 0,
        .m_actorName = soldier.m_name
    };
    DialogueController::AddEntity(&soldier.m_handle, &soldier.m_dialogueActor);

    // The handler is filled in before the test for an animation object, so it is complete before a
    // "FootDown" event can reach it.
    soldier.m_footsteps.m_pHandle = &soldier.m_handle;
    soldier.m_footsteps.m_pfnQuery = DescribeFootstep;
    soldier.m_footsteps.m_pOwner = &soldier;
    if (!soldier.m_pAnimObj)
        return;
    if (AnimCommonInfo* const info = soldier.m_pAnimObj->m_pCommonInfo)
        info->AddEventCallback("FootDown", FootstepHandler::OnFootDown, &soldier.m_footsteps);
    // The idle face loops on track 0, while PlayFacialAnim talks on track 1.
    if (soldier.m_category == TargetCategory::Good)
        soldier.m_pAnimObj->PlayFacsAnim(Idling, true, 0);
}

// ---- His frame

bool IsSpaceTaken(const Matrix44& world)
{
    // If no result can be allocated the space counts as free. Otherwise the result has to be
    // handed back, on a hit as well as on a miss.
    VolumeQueryResult* const found = PhysIntersect::AllocVolumeResult();
    const bool isTaken =
        found && PhysIntersect::BoxQueryType(found, PHYS_STATIC | PHYS_DYNAMIC,
                                             { world.GetTranslation() + WorldUp * Soldier::BodyBoxHeight,
                                               { world.GetRow(0), world.GetRow(1), world.GetRow(2) },
                                               Soldier::BodyBoxHalfExtents });
    if (found)
        PhysIntersect::FreeVolumeResult(found);
    return isTaken;
}

// A cover that he neither goes to nor holds is free for others.
void GiveUpUnusedCover(Soldier& soldier)
{
    const SoldierActions& actions = soldier.m_actions;
    // The pending hold bridges the moment when the way to the cover has ended and the hold has not
    // begun. Without it he would release the cover on arrival.
    const bool isUsed =
        actions.m_running[GC2_ACTION_GOTO_COVER] || actions.m_running[GC2_ACTION_HOPFLITSTRIDE_TO_COVER] ||
        actions.m_running[GC2_ACTION_HOLD_COVER] || actions.m_pending == GC2_ACTION_HOLD_COVER;
    if (!isUsed && !soldier.m_coverPoint.IsNone())
        soldier.ReleaseCoverPoint();
}

// Friends belong to the hero's squad, which keeps them out of each other's line of fire.
void FollowTheHero(Soldier& soldier)
{
    // Friends follow only as companions or while scripted, and not when m_noTether is set. Being
    // good is not enough.
    const bool follows = soldier.m_category == TargetCategory::Good && !soldier.m_noTether &&
                         (soldier.m_type == GC2_TYPE_COMPANION || soldier.IsScripted());
    soldier.m_squadMember.m_corridorWidth = follows ? 1 : 0;
    Squad* const squad = SquadMgr::GetPlayerSquad();
    // One who stops following loses his corridor width above, but stays in the squad. One whose
    // m_pSquad is not yet the hero's asks again in the next frame.
    if (!follows || !squad || soldier.m_pSquad == squad)
        return;
    // He leaves his old squad first, so that he does not belong to two.
    if (soldier.m_pSquad)
        soldier.m_pSquad->RemoveMember(&soldier.m_handle);
    squad->AddMember(soldier.m_name);
}

void Sense(Soldier& soldier)
{
    TargetSensor& sensor = soldier.m_targetSensor;
    // The forced target is set before the update, so it already counts in this frame.
    sensor.SetForcedTarget(soldier.m_forcedTarget.IsNone() ? nullptr : &soldier.m_forcedTarget);
    sensor.Update(soldier.GetCell());
    // The rest of the frame reads this copy. Without a current track it is an empty one, so no old
    // position or handle lingers.
    soldier.m_sensed = sensor.m_pCurrent ? *sensor.m_pCurrent : TargetTrack();
}

void ChoosePlace(Soldier& soldier)
{
    auto& places = soldier.m_places;
    // Only the selector in m_used runs; the results of the others stay as they were when last
    // used.
    PositionSelectorSettings& settings = places.m_settings[places.m_used];
    // The centre points into m_sensed, which Sense has just refreshed. Without a target it is
    // null, so the selector does not circle around an old place.
    if (places.m_used == Soldier::SELECT_NEAR_TARGET)
        settings.m_pCentre = soldier.HasTarget() ? &soldier.m_sensed.m_position : nullptr;
    if (places.m_used == Soldier::SELECT_NEAR_PLAYER)
    {
        const Player* const player = PlayerMgr::GetCurrentPlayer();
        settings.m_pCentre = player ? player->m_worldMatrix.GetTranslationAddress() : nullptr;
    }
    // The selector near the one he follows keeps the squad that its settings already hold.
    if (places.m_used != Soldier::SELECT_NEAR_FOLLOWED)
        settings.m_pSquad = soldier.m_pSquad;
    places.m_results[places.m_used] = places.m_selectors[places.m_used].Update(soldier.GetCell());
}

void UpdateHead(Soldier& soldier)
{
    const GC2_MOVETREE_LOCO mode = soldier.m_movement.m_locoMode;
    const GC2_STATE state = soldier.GetState();
    // He turns his head freely only while he stands idle, alive and not locked by an action; in
    // other modes the animation has the head.
    const bool isFree = soldier.m_health > 0 && !soldier.m_actions.m_lock &&
                        (mode == GC2_MOVETREE_LOCO_IDLE || mode == GC2_MOVETREE_LOCO_READYIDLE) &&
                        state != GC2_STATE_KO && state != GC2_STATE_GET_HIT;
    const TargetTrack& sensed = soldier.m_sensed;
    // This is wider than HasTarget: a track in another mode also counts, provided that its
    // position is known.
    const bool isAlert = sensed.m_mode != TrackMode::None && !sensed.m_position.IsZero();
    const GC2_SCRIPTED_REQUEST request = soldier.m_scriptedRequest.m_id;
    // These three requests direct the head themselves, so here it is neither switched on or off
    // nor aimed.
    const bool looksByRequest = state == GC2_STATE_SCRIPTED && (request == GC2_SCRIPTED_REQUEST_FOLLOWTOPOS ||
                                                                request == GC2_SCRIPTED_ESCORT_ALONG_PATH ||
                                                                request == GC2_SCRIPTED_REQUEST_RESERAVO);
    if (!looksByRequest)
        soldier.TrackHead(isFree && (isAlert || soldier.m_isTalking));
    // While he talks the dialogue aims his head through LookAt, and aiming at the enemy here would
    // overwrite that.
    if (soldier.m_lookAt.m_active && !soldier.m_isTalking && !looksByRequest)
    {
        // The sensed position is the starting value, and the call below may raise it to the top of
        // the target.
        Vec3 face = sensed.m_position;
        TargetMgr::GetTargetTopPoint(&sensed.m_handle, &face);
        soldier.m_lookAt.SetTarget(face, soldier.GetHeadPosition());
    }

    // He turns his body to what he cannot turn his head to.
    soldier.m_lookAt.m_hold = soldier.m_actions.m_move.m_holdOnArrival;
    // On a route his facing belongs to the movement, so a held look turns the body only when he
    // has no route or is to hold on arrival.
    if (soldier.m_lookAt.Update() == LookAtState::Held &&
        (!soldier.m_navPath.m_hasRoute || soldier.m_actions.m_move.m_holdOnArrival))
        soldier.m_movement.m_facingDir = soldier.m_lookAt.m_direction;
}

void Update(void* owner)
{
    Soldier& soldier = Soldier::Of(owner);
    // A delete that was asked for during a frame is carried out here, before anything else has
    // begun. After Shutdown nothing more may touch him.
    if (soldier.m_deletePending)
        return soldier.Shutdown();
    // Both flags last for one frame, and are cleared before the steps below can set them again.
    soldier.m_hit.m_thisFrame = soldier.m_routeFailed = false;
    soldier.Update();
    if (soldier.m_aiReset)
        soldier.StopAllAttacks();

    const GC2_MOVETREE_LOCO mode = soldier.m_movement.m_locoMode;
    // This relies on the order of the enum: walk is 3 and strafe is 7, so idle and the rolls from
    // 8 on are left out. In those modes m_bodyBoxClear keeps its last value.
    if (mode >= GC2_MOVETREE_LOCO_WALK && mode <= GC2_MOVETREE_LOCO_STRAFE)
        soldier.m_bodyBoxClear = !IsSpaceTaken(soldier.m_worldMatrix);
    // The strafe angle and the steering go back to their defaults before the states run. A state
    // that wants something else has to write it in each frame.
    soldier.m_movement.m_strafeAngle.m_riseTime = soldier.m_movement.m_strafeAngle.m_fallTime = 0;
    soldier.m_steering.m_radius = Spacing;
    soldier.m_steering.m_cell = soldier.GetCell();
    soldier.m_steering.m_desiredDirection = soldier.m_steering.m_steeringDirection = soldier.GetForward();
    soldier.m_steering.m_ignored = {};

    GiveUpUnusedCover(soldier);
    FollowTheHero(soldier);
    Sense(soldier);
    ChoosePlace(soldier);
    soldier.TestNearMiss();
    // The states come after sensing and choosing, so they decide on data of this frame, and before
    // the movement update, which makes animation parameters of the wishes they write.
    soldier.m_states.Update();
    soldier.m_movement.Update(soldier.m_worldMatrix);
    soldier.m_ko.PlayAnim();
    UpdateHead(soldier);
}

// Of one who is thrown about: others keep to their routes.
bool IsWayOpen(const Soldier& soldier, const Vec3& from, const Vec3& to)
{
    constexpr float ProbeHeight = 0.5f;
    constexpr float GroundTolerance = 1;
    constexpr PhysFilter Walls =
        PhysFilter::ExceptPlayers(COLLISION_INTANGIBLE | COLLISION_NOT_GROUND | COLLISION_NOT_WALL);
    // A point counts as on the grid when nav data lies within GroundTolerance of it, in any cell.
    const auto isOnGrid = [](const Vec3& point)
    { return NavMgr::FindNavDataAt(CELL_ANY, point, GroundTolerance) != nullptr; };
    RayQueryResult wall;
    // The ray starts half a unit up so that it does not graze the floor. Besides a free ray, the
    // step must not leave the grid: from on to off is closed, but one who is already off may move,
    // or he could never get back.
    return !PhysIntersect::RayTest(&wall, from + WorldUp * ProbeHeight, to - from, soldier.GetCell(),
                                   PHYS_ANY, Walls, TRIANGLE_NO_BODIES) &&
           (isOnGrid(to) || !isOnGrid(from));
}

// Where his animation takes him.
void Move(void* owner)
{
    Soldier& soldier = Soldier::Of(owner);
    // Kept from before the animation moves him, as the place to return to when the step is
    // refused.
    const Vec3 from = soldier.GetPosition();
    soldier.UpdateMovement();
    // A friend counts as alive here even with no health left.
    const bool isAlive = soldier.m_health > 0 || soldier.m_category == TargetCategory::Good;
    // UpdatePose runs only while he has a body for falls. It can change his matrix, and its result
    // tells whether the steps for one held back are due.
    bool isHeldBack = soldier.m_ko.m_pBody && soldier.m_ko.UpdatePose(&soldier.m_worldMatrix, isAlive);
    // Construct gives him infinite mass, so this test is passed over until something makes his
    // body movable. A frame without motion skips the ray as well.
    if (!soldier.m_pBody->m_infiniteMass && soldier.GetPosition() != from &&
        !IsWayOpen(soldier, from, soldier.GetPosition()))
    {
        // Only the position goes back; the turn of this frame stays.
        soldier.m_worldMatrix.SetTranslation(from);
        isHeldBack = true;
    }
    // The animation matrix and the collision body must follow the corrected matrix, or they would
    // stay where the refused step had put them.
    if (isHeldBack)
    {
        soldier.UpdateAnimWorldMatrix();
        soldier.UpdateCollisionBody();
    }
    soldier.m_ragdoll.Update();
}

// What the physics step has done to him, and how he is seen.
void Settle(void* owner)
{
    Soldier& soldier = Soldier::Of(owner);
    // A statue with a body of its own takes precedence: he follows it, and neither snaps to his
    // own body nor runs falls or leg IK.
    if (soldier.m_petrified.m_pStatue && soldier.m_petrified.m_pStatue->m_pBody)
        soldier.FollowStatue();
    else if (soldier.m_snapToBody)
    {
        soldier.SnapToCollisionBody();
        // Falls and leg IK exclude each other, so the legs are not fitted to the ground while he
        // is thrown about.
        if (soldier.m_ko.m_active)
            soldier.m_ko.Update(&soldier.m_worldMatrix, soldier.GetCell());
        else if (soldier.m_legIKOn)
            soldier.UpdateLegIK();
        // Asked again on purpose, since the update above may have ended the fall.
        if (soldier.m_ko.m_active && soldier.m_ko.m_kind == KO_SMALL_FALL)
            soldier.FallToTheGround();
    }
    // His matrix is final by now. The bones are placed next, because the wand light below reads
    // m_wandMatrix and would otherwise trail by a frame.
    soldier.Present();
    soldier.UpdateBoneMatrices();
    soldier.UpdateAttackSpell();
    soldier.UpdateWandLight();
}
}

bool Grimcloak2::Create(const NamedData* node, GDBHandle* out)
{
    Soldier* const soldier = AllocEntity<Soldier>("Entity:Grimcloak2");
    // The node is dereferenced at once, so it must not be null. Passing Destroy here also marks
    // the entry, as Matches recognises soldiers by that function.
    soldier->Construct(*node, Soldier::Destroy);
    return FinishEntity(soldier, out);
}

bool Grimcloak2::Matches(const GDBEntry& entry)
{
    // The terminate function serves as the type tag. Another one passed to Construct has to be
    // added here, or its entries would not be taken for soldiers.
    return entry.m_pfnTerminate == Soldier::Destroy || entry.m_pfnTerminate == ScriptedNPC::Destroy;
}

void Soldier::Construct(const NamedData& node, GameDB::TerminateFunction destroy)
{
    // The count and the unique id are taken first, and Shutdown gives both back.
    ++g_grimcloakCount;
    m_uniqueId = TakeUniqueId();
    // From here on, values that the hardest level may replace come from settings; the arrival, the
    // voice and the objective are read from node.
    const NamedData& settings = FindSettings(node);
    m_type = m_defaultType = ReadType(settings);
    m_debugType = m_type == GC2_TYPE_DEBUG ? ReadDebugType(settings) : DebugType::None;
    const TargetCategory side = ReadSide(settings, m_type);
    // Set before Init, which takes the mask from this member, as the falls and the ragdoll do
    // further down.
    m_bodyMask = BodyMask;
    Init(node, { .m_type = NPC_GRIMCLOAK2,
                 .m_agentRadius = AgentRadius,
                 .m_bodySize = BodySize,
                 .m_mass = BVHObj::InfiniteMass,
                 .m_health = settings.GetFloat("Health"),
                 .m_pfnDestination = GetGoal,
                 .m_pfnDestroy = destroy,
                 .m_collisionGroup = COLLISION_GROUP_SOLDIER,
                 .m_collisionMask = m_bodyMask,
                 .m_pSoundKind = side == TargetCategory::Good ? "Companion" : "Enemy",
                 .m_pfnMove = [](NPC* npc) { Of(npc).m_movement.UpdateTurning(&npc->m_worldMatrix); },
                 .m_shape = PRIM_CYLINDER,
                 .m_legIK = LEGIK_BIPED,
                 .m_bodyLift = 0.5f });
    SetBodyCollision(true);
    // This comes after Init because it needs his handle, whose id sets his group apart from those
    // of others.
    m_pBody->m_exclusionGroup = static_cast<std::int32_t>(m_handle.m_id); // his head goes through it
    // He begins unseen, in the state before his arrival that is started below.
    SetVisible(false);

    m_cowboyDeath = settings.GetBool("CowboyDeath");
    m_arrive.m_kind = ReadArrival(node);
    m_scriptedSpell = ReadScriptedSpell(settings);
    ReadShotSettings(*this, settings);
    ReadNearMissSettings(*this, settings);
    // A missing key reads as "None" and leaves the objective unset. With a name, m_isSet still
    // depends on whether the transform was found.
    const char* const objective = node.GetText("ObjectivePosition", "None");
    if (!NameKey(objective).IsNone())
        m_objective.m_isSet =
            GetCreationTransform(objective, &m_objective.m_position, &m_objective.m_rotation);

    StartStates(States, GC2_STATE_PRE_FLITSTRIDE);
    // A second machine, for scripted requests, beside that of his main states. It begins at -1, in
    // no state, so that setting NONE below is a real change.
    m_requestState = { .m_pOwner = this,
                       .m_previousState = -1,
                       .m_currentState = -1,
                       .m_stateCount = GC2_SCRIPTED_REQUEST_COUNT,
                       .m_pStates = RequestStates };
    m_requestState.SetState(GC2_SCRIPTED_REQUEST_NONE);

    m_movement.Init(m_pAnimObj);
    // The movement tree starts out facing along z. Without this line a soldier placed at another
    // angle would turn away from it as soon as he may turn.
    m_movement.m_facingDir = GetForward();
    m_lookAt.Init(m_pAnimObj, "GcHeadTrackingMoveTree");
    // Without an animation object the falls stay uninitialised and the bones are not looked up.
    if (m_pAnimObj)
    {
        m_ko.Init(m_pAnimObj, m_handle, m_bodyMask);
        m_wandBone = m_pAnimObj->GetBoneIndex("accesory01_end");
        m_headBone = m_pAnimObj->GetBoneIndex("Head");
        m_hipsBone = m_pAnimObj->GetBoneIndex("Hips");
    }
    // The ragdoll holds addresses of his matrix, name and handle, so he must stay at one place in
    // memory.
    m_ragdoll = { &m_worldMatrix, m_pAnimObj, &m_name, &m_handle };
    m_ragdoll.Init();
    m_ragdoll.SetCollisionMask(m_bodyMask);

    m_coverTetherRegions.Init("Grimcloak2:CoverTetherRegions", HEAP_MISSION, 8);
    InitSenses(*this);
    InitPlaces(*this);
    // This is the step that is handed his side. GiveVoice and LoadSoundBank choose by m_category,
    // so they come after it.
    JoinTheFight(*this, side);
    GiveVoice(*this, node);
    InitActions(settings);
    // The bank is that of his attack spell, which is read after InitActions has run.
    LoadSoundBank(m_actions.m_attackSpell);

    m_pfnOnHit = [](NPC* npc, HitMessage* hit) { Of(npc).HandleMessage(hit); };
    // The leading colons are needed: inside a member function the plain name would find
    // Soldier::Update and not the function above.
    m_callbacks.m_pfnUpdate = ::Update;
    m_callbacks.m_pfnDebugDraw = [](void* owner) { Of(owner).DebugDraw(); };
    m_callbacks.m_pfnPostAnimUpdate = Move;
    m_callbacks.m_pfnPostPhysicsUpdate = Settle;
}

void Soldier::Destroy(void* soldier)
{
    Of(soldier).Shutdown();
}

void Soldier::Shutdown()
{
    // His actions are dropped first, while the parts they work with still exist.
    DropEverything();
    // The flag alone would change nothing, as no further Settle comes; the call takes the light
    // away.
    m_wandLight = false;
    UpdateWandLight();
    ReleaseSoundBank();
    if (m_petrified.m_pStatue)
        PhysicsMgr::DestroyDynamicObj(m_petrified.m_pStatue);
    for (const GDBHandle& effect :
         { m_leave.m_takeOffEffect, m_leave.m_magicEffect, m_petrified.m_effect, m_hop.m_travelEffect })
        StopGameEffect(effect);

    DialogueController::RemoveEntity(&m_handle);
    // By name too: one who has only just joined is not known by his handle yet.
    if (m_pSquad)
        m_pSquad->RemoveMember(&m_handle);
    else if (Squad* const squad = SquadMgr::GetPlayerSquad())
        squad->RemoveMemberByName(m_name);
    // Selectors and sensor let go before the base class shuts down, since they were set up with
    // his handle and agent.
    for (PositionSelector& selector : m_places.m_selectors)
        selector.Release();
    m_targetSensor.Release();
    m_coverTetherRegions.Reset();
    m_ko.Shutdown();
    m_ragdoll.Shutdown();

    --g_grimcloakCount;
    // Clears his bit, so that the next soldier to be created can take the id.
    s_uniqueIds &= ~(1u << m_uniqueId);
    // The base comes last, because the steps above still use his handle, name and squad.
    NPC::Shutdown();
}

void Soldier::UpdateBoneMatrices()
{
    constexpr float WandHeight = 1.4f; // of one without bones, as the others
    constexpr float HeadHeight = 1.6f;
    constexpr float HipsHeight = 0.9f;
    const auto place = [this](int bone, float height, Matrix44* out)
    {
        // A bone that gives a matrix is used as it is. Otherwise the point lies straight above his
        // position and takes his own orientation, so the three matrices are filled in either way.
        if (m_ragdoll.GetBoneWorldMatrix(bone, out))
            return;
        *out = m_worldMatrix;
        out->SetTranslation(GetPosition() + WorldUp * height);
    };
    place(m_wandBone, WandHeight, &m_wandMatrix);
    place(m_headBone, HeadHeight, &m_headMatrix);
    place(m_hipsBone, HipsHeight, &m_hipsMatrix);
    // The wand can reach through a portal into the next cell, so its cell is looked up from its
    // own point, starting at his.
    m_wandCell = SpPortalMgr::GetCellOfPoint(m_wandMatrix.GetTranslation(), GetCell());
}

void Soldier::UpdateWandLight()
{
    ShowWandLight(m_wandLight, &m_lightSpell, { &m_worldMatrix, &m_wandMatrix });
}

void Soldier::TrackHead(bool on)
{
    m_lookAt.SetActive(on);
}

void Soldier::LoadSoundBank(SpellType spell)
{
    // He holds one bank at a time, so the old one goes first, even when the same spell is asked
    // for again.
    ReleaseSoundBank();
    const bool isAlly = m_category == TargetCategory::Good;
    const bool isLoaded = isAlly ? AudioDataLoader::LoadBankRefCounted(SpellAudioBanks::Get(spell).m_ally,
                                                                       AUDIO_POOL_ALLY_SPELLS)
                                 : AudioDataLoader::LoadSpellBank(spell);
    // Recorded only on success, so a failed load is never unloaded. The side is kept too, because
    // the release must take the same path as the load.
    if (isLoaded)
        m_soundBank = { spell, isAlly };
}

void Soldier::ReleaseSoundBank()
{
    // The record is emptied as it is read, so one load is not given back twice.
    const auto [spell, isAlly] = std::exchange(m_soundBank, {});
    if (spell == SPELL_NONE)
        return;
    // Banks of allies are counted by reference and the others are not, so the choice follows the
    // stored flag and not his present side.
    if (isAlly)
        AudioDataLoader::UnloadBankRefCounted(SpellAudioBanks::Get(spell).m_ally);
    else
        AudioDataLoader::UnloadSpellBank(spell);
}

// ---- For others

void Grimcloak2::SetType(GC2_TYPE type)
{
    Soldier& soldier = Soldier::Of(this);
    if (type == m_type)
        return;
    m_type = type;
    soldier.SelectTypeAttackSpell();
    const GC2_STATE next = type == GC2_TYPE_SCRIPTED ? GC2_STATE_SCRIPTED : GC2_STATE_IDLE;
    // A hop is not broken off. The type and the attack spell have already changed, but the new
    // state waits in m_stateAfterHop and nothing is dropped.
    if (IsActionRunning(GC2_ACTION_HOPFLITSTRIDE_TO_COVER))
    {
        soldier.m_stateAfterHop = next;
        return;
    }
    // Reached in the protected states below as well: they lose their actions but keep their state.
    soldier.DropEverything();
    switch (GetState())
    {
    case GC2_STATE_DEAD:
    case GC2_STATE_KO:
    case GC2_STATE_PETRIFIED:
    case GC2_STATE_DISFLITSTRIDE:
    case GC2_STATE_PRE_FLITSTRIDE:
    case GC2_STATE_FLITSTRIDE:
        break; // he comes to it by himself, if ever
    default:
        soldier.SetState(next);
    }
}

bool Grimcloak2::HasTarget() const
{
    // Tracks in other modes do not count, even if they know a position.
    return Soldier::Of(this).m_sensed.m_mode == TrackMode::Target;
}

bool Grimcloak2::IsHiddenInCover() const
{
    return Soldier::Of(this).GetCoverState() == GC2_COVER_HIDDEN;
}

void Grimcloak2::SetForcedTarget(const GDBHandle* target)
{
    // The handle is copied, and null clears it. Sense passes it on in the next frame.
    Soldier::Of(this).m_forcedTarget = target ? *target : GDBHandle();
}

void Grimcloak2::SetNearSelectorMode(int mode)
{
    // Mode 0 searches from 2 to 8 around the target and mode 1 from 1 to 4. Another number leaves
    // the ring as it is.
    constexpr std::pair<float, float> Rings[] = { { 2, 8 }, { 1, 4 } };
    if (mode < 0 || mode >= static_cast<int>(std::size(Rings)))
        return;
    PositionSelectorSettings& settings = Soldier::Of(this).m_places.m_settings[Soldier::SELECT_NEAR_TARGET];
    std::tie(settings.m_minDistance, settings.m_maxDistance) = Rings[mode];
}

void Grimcloak2::SetTransformFromTrack(bool useMatrix, const Matrix44& matrix, AnimPoseOverride* requests)
{
    if (useMatrix)
    {
        m_worldMatrix = GetPoseFrame(matrix);
        // The facing must follow the new matrix, or he would turn back to his old direction once
        // the track lets him go.
        Soldier::Of(this).m_movement.m_facingDir = GetForward();
    }
    // Null requests leave the present overrides in place and do not clear them.
    if (m_pAnimObj && requests)
        m_pAnimObj->m_pPoseOverrides = requests;
}
