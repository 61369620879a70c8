/*
 * Ties the type names that level data uses to the functions that create the entities, and hands
 * each pair to EntityFactory. The table holds nothing but constant pointers, and the one public
 * function walks it from top to bottom and makes a NameKey from each name on the way. From then on
 * creation goes through the factory and this code takes no further part. A name, a class and a
 * creator need not match one to one: some classes have several rows, each with its own function,
 * and one creator that makes nothing serves several names.
 */
#include "Game/StartUp.h"

#include "AI/Squad.h"
#include "BossBattles/BossEntity.h"
#include "Camera/BezierSpline.h"
#include "Camera/FollowCamera.h"
#include "Camera/OrbexCamera.h"
#include "Camera/ShotCamera.h"
#include "Camera/SplineCamera.h"
#include "Camera/WandDuelCamera.h"
#include "Camera/ZoomToEntityCamera.h"
#include "Entity/AnimLocator.h"
#include "Entity/AnimPhysObj.h"
#include "Entity/AnimatedObject.h"
#include "Entity/CameraFixedObject.h"
#include "Entity/Chest.h"
#include "Entity/Clutter.h"
#include "Entity/DestructableCover.h"
#include "Entity/EntityTimer.h"
#include "Entity/ExplodingBrazier.h"
#include "Entity/FacsSyncEditor.h"
#include "Entity/GameEffect.h"
#include "Entity/HackDoor.h"
#include "Entity/HackDoorPuzzle.h"
#include "Entity/HealthVignette.h"
#include "Entity/HitBox.h"
#include "Entity/LUTControl.h"
#include "Entity/LightEntity.h"
#include "Entity/Locator.h"
#include "Entity/LogicController.h"
#include "Entity/Pickup.h"
#include "Entity/PixletNest.h"
#include "Entity/PlaceHolder.h"
#include "Entity/Probe.h"
#include "Entity/ReinforcementSpawner.h"
#include "Entity/ScrumboldKT5.h"
#include "Entity/SlowMotionControl.h"
#include "Entity/Spawner2.h"
#include "Entity/SpellCastingTarget.h"
#include "Entity/Switch.h"
#include "Entity/Terrain.h"
#include "Entity/Turret.h"
#include "Entity/Vignette.h"
#include "GameAudio/SoundEmitterMgr.h"
#include "GameSys/EntityFactory.h"
#include "Nav/NavJoin.h"
#include "Npc/AnimNPC.h"
#include "Npc/BigSpider.h"
#include "Npc/BramholdBikeNPC.h"
#include "Npc/Dragon.h"
#include "Npc/GcMovetreePreview.h"
#include "Npc/Giant.h"
#include "Npc/Gloomshard.h"
#include "Npc/Grimcloak2.h"
#include "Npc/GrimcloakFlying.h"
#include "Npc/NeutralNPC.h"
#include "Npc/PathFollowNPC.h"
#include "Npc/Pixlet.h"
#include "Npc/Sessith.h"
#include "Npc/SmallSpider.h"
#include "Npc/StoneKnight.h"
#include "Npc/Troll.h"
#include "Npc/Willow.h"
#include "Npc/Wraithel.h"
#include "PathMgr/Path.h"
#include "Player/Player.h"
#include "Player/PlayerSideCar.h"
#include "Region/CameraRegions.h"
#include "Region/CharacterDialogueRegion.h"
#include "Region/CheckpointRegion.h"
#include "Region/ConversationRegions.h"
#include "Region/CoverRegion.h"
#include "Region/EventRegion.h"
#include "Region/RegionTypes.h"
#include "Region/SuppressionRegion.h"

namespace
{
// For types that level data may name, but that make nothing.
bool CreateNothing(const NamedData*, GDBHandle*)
{
    // Neither argument is read or written, so a caller's handle keeps the value it had before the
    // call. The names with this creator, such as "AnimDbg" and "Region_CameraFixed", are still
    // registered like the rest and so stay known to the factory.
    return false;
}

// One row of the table. It stays a plain aggregate of two pointers, which lets the rows be written
// as brace pairs and the whole array be a compile-time constant.
struct EntityType
{
    // The text by which data asks for the type, which can differ from the class name:
    // "CubicBezier" leads to BezierSpline, "LABLight" to LightEntity and "Entity_SpellCastTarget"
    // to SpellCastingTarget. A class can be renamed freely, but a change to this text changes the
    // key, and data that holds the old name no longer finds its creator. Each one is a string
    // literal, so the pointer stays valid for the whole run.
    const char* m_pName;
    // Has the same signature as CreateNothing: it takes the data and a handle, and returns a bool.
    // Static members and free functions both fit, as no object exists yet when it is called. A
    // creator with other parameters or another return type fails to compile in the table.
    EntityFactory::CreateFunction m_pfnCreate;
};

// To add a type, include its header and add a row; the array takes its size from the rows, so the
// loop below picks up the new one by itself. Each name stands here once and should stay unique,
// since it becomes the key. When a class comes in several forms, each form has its own row and
// function: AnimNPC has four, Path makes both "Path" and "Bezier", and Grimcloak2 also makes
// "ScriptedNPC". Being constexpr, the table is ready before any code runs and depends on no order
// of static initialisation.
constexpr EntityType Types[] = {
    { "CubicBezier", BezierSpline::Create },
    { "FollowCamera", FollowCamera::Create },
    { "OrbexCamera", OrbexCamera::Create },
    { "ShotCamera", ShotCamera::Create },
    { "SplineCamera", SplineCamera::Create },
    { "WandDuelCamera", WandDuelCamera::Create },
    { "ZoomToEntityCamera", ZoomToEntityCamera::Create },
    { "AnimatedObject", AnimatedObject::Create },
    { "AnimLocator", AnimLocator::Create },
    { "AnimPhysObj", AnimPhysObj::Create },
    { "CameraFixedObject", CameraFixedObject::Create },
    { "Chest", Chest::Create },
    { "Clutter", Clutter::Create },
    { "DestructableCover", DestructableCover::Create },
    { "PixletNest", PixletNest::Create },
    { "EntityTimer", EntityTimer::Create },
    { "ExplodingBrazier", ExplodingBrazier::Create },
    { "FacsSyncEditor", FacsSyncEditor::Create },
    { "GameEffect", GameEffect::Create },
    { "HackDoor", HackDoor::Create },
    { "HackDoorPuzzle", HackDoorPuzzle::Create },
    { "HealthVignette", HealthVignette::Create },
    { "HitBox", HitBox::Create },
    { "LABLight", LightEntity::Create },
    { "Locator", Locator::Create },
    { "LogicController", LogicController::Create },
    { "LUTControl", LUTControl::Create },
    { "ScrumboldKT5", ScrumboldKT5::Create },
    { "Pickup", Pickup::Create },
    { "PlaceHolder", PlaceHolder::Create },
    { "Probe", Probe::Create },
    { "ReinforcementSpawner", ReinforcementSpawner::Create },
    { "SlowMotionControl", SlowMotionControl::Create },
    { "Spawner2", Spawner2::Create },
    { "Entity_SpellCastTarget", SpellCastingTarget::Create },
    { "Switch", Switch::Create },
    { "Terrain", Terrain::Create },
    { "Turret", Turret::Create },
    { "Vignette", Vignette::Create },
    { "AnimDbg", CreateNothing },
    { "Wraithel2", CreateNothing },
    { "NeutralNPC", NeutralNPC::Create },
    { "PathFindFlyingTester", CreateNothing },
    { "PathFindTester", CreateNothing },
    { "SmallSpider", SmallSpider::Create },
    { "BigSpider", BigSpider::Create },
    { "Wraithel", Wraithel::Create },
    { "Sessith", Sessith::Create },
    { "Pixlet", Pixlet::Create },
    { "Troll", Troll::Create },
    { "Gloomshard", Gloomshard::Create },
    { "SnarlockAnimNPC", AnimNPC::CreateSnarlock },
    { "VelmiraAnimNPC", AnimNPC::CreateVelmira },
    { "TobbinAnimNPC", AnimNPC::CreateTobbin },
    { "MalgrithAnimNPC", MalgrithAnimNPC::Create },
    { "OberwynAnimNPC", AnimNPC::CreateOberwyn },
    { "Willow", Willow::Create },
    { "GrimcloakFlying", GrimcloakFlying::Create },
    { "BramholdBikeNPC", BramholdBikeNPC::Create },
    { "PathFollowNPC", PathFollowNPC::Create },
    { "Dragon", Dragon::Create },
    { "Grimcloak2", Grimcloak2::Create },
    { "ScriptedNPC", Grimcloak2::CreateScripted },
    { "Giant", Giant::Create },
    { "StoneKnight", StoneKnight::Create },
    { "GcMovetreePreview", GcMovetreePreview::Create },
    { "Player", Player::Create },
    { "PlayerSidecar", PlayerSideCar::Create },
    { "NavJoin", NavJoin::Create },
    { "SoundEmitter", SoundEmitterMgr::CreateEmitter },
    { "SoundMultiEmitter", SoundEmitterMgr::CreateMultiEmitter },
    { "Region_ActionTrigger", ActionTriggerRegion::Create },
    { "Region_AnimPhysObjControl", CreateAnimPhysObjControlRegion },
    { "Region_FlitstrideTo", CreateFlitstrideToRegion },
    { "Region_AudioTrigger", CreateAudioTriggerRegion },
    { "Region_BalconyCover", CreateBalconyCoverRegion },
    { "Region_None", CreatePlainRegion },
    { "Region_CameraFixed", CreateNothing },
    { "Region_CharacterDialogue", CharacterDialogueRegion::Create },
    { "Region_Checkpoint", CheckpointRegion::Create },
    { "Region_CoverRegion", CoverRegion::Create },
    { "Region_CreationList", CreateCreationListRegion },
    { "Region_Creation", CreateCreationRegion },
    { "EventRegion", EventRegion::Create },
    { "Region_GameEffectTrigger", CreateGameEffectTriggerRegion },
    { "Region_GameEvent", CreateGameEventRegion },
    { "Region_KillObjects", CreateKillObjectsRegion },
    { "Region_LUT", CreateLUTRegion },
    { "Region_NoFlitstride", CreateNoFlitstrideRegion },
    { "Region_NoCover", CreateNoCoverRegion },
    { "Region_NoCoverAI", CreateNoCoverRegionAI },
    { "Region_NPCGoto", CreateNPCGotoRegion },
    { "Region_ObjectiveText", CreateObjectiveTextRegion },
    { "Region_PlayMovie", CreatePlayMovieRegion },
    { "Region_PointOfInterestCamera", POICameraRegion::Create },
    { "Region", CreateRegionByFunction },
    { "Region_SetObjective", CreateSetObjectiveRegion },
    { "Region_StingCamera", StingCamera::Create },
    { "Region_SuppressObjects", SuppressionRegion::Create },
    { "Region_SwitchRenderInfo", CreateSwitchRenderInfoRegion },
    { "Region_Targetable", CreateTargetableRegion },
    { "Region_TriggerDialogue", TriggerDialogueRegion::Create },
    { "Squad", Squad::Create },
    { "Path", Path::Create },
    { "Bezier", Path::CreateBezier },
    { "BossEntity", BossEntity::Create },
};
}

// Has to run before anything asks the factory for one of these types by name. It keeps no state of
// its own, and all it leaves behind is what the factory stores.
void RegisterEntityTypes()
{
    // Rows are taken by reference and in table order, so the first pair registered is the key of
    // "CubicBezier" with BezierSpline::Create. The key is made here and not stored in the table,
    // which keeps the names readable there.
    for (const EntityType& type : Types)
        EntityFactory::Register(NameKey(type.m_pName), type.m_pfnCreate);
}
