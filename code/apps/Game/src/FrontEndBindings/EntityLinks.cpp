// How a link finds its entity, and what it does to it in each frame.
#include "AnimMgr/AnimObj.h"
#include "BossBattles/BossEntity.h"
#include "Camera/CameraMgr.h"
#include "Entity/AnimLocator.h"
#include "Entity/AnimatedObject.h"
#include "Entity/Clutter.h"
#include "Entity/DestructableCover.h"
#include "Entity/GameEffect.h"
#include "Entity/HitBox.h"
#include "Entity/LUTControl.h"
#include "Entity/LightEntity.h"
#include "Entity/SlowMotionControl.h"
#include "Game/FrontEndGameBindings.h"
#include "GameDB/EntityRef.h"
#include "GameUtils/GameUtils.h"
#include "GameUtils/LegIK.h"
#include "Links.h"
#include "Npc/BramholdBikeNPC.h"
#include "Npc/Grimcloak2.h"
#include "Player/PlayerMgr.h"
#include "Player/PlayerSideCar.h"
#include "ceFrontEnd/CeMath.h"

#include <algorithm>
#include <cstring>

namespace
{
// Animated objects and effects with an alpha below this are treated as hidden, so a fade need not
// end at exactly 0.
constexpr float Invisible = 0.0001f;
// Apply reads a light link's data as LightTrackValues, so both sides must agree on the size.
static_assert(sizeof(LightTrackValues) == CeGameLink::LightDataSize);

// LinkFromEntity reads entities of these kinds as NPC, so a kind may be added only if its class
// derives from NPC.
constexpr int FollowedNpcKinds[] = { NPC_GRIMCLOAK2, NPC_OTHER, NPC_WRAITHEL, NPC_PATH_FOLLOW };

template<class Entity>
void* Find(const char* name)
{
    return EntityRef<Entity>::Find(name).Get();
}

// An entity that has the name but is of another kind counts as not found. This matters because
// callers later cast the pointer to the class that the kind implies.
void* FindOfKind(const char* name, int wanted)
{
    int kind = -1;
    void* const entity = FindEntity(name, nullptr, &kind);
    return kind == wanted ? entity : nullptr;
}

// The name "Player" stands for whoever is the current player and is reported as PLAYER_ON_FOOT;
// other names go through the general search, which fills in the kind.
void* FindEntityByName(const char* name, int* kind)
{
    if (strcmp(name, "Player") != 0)
        return FindEntity(name, nullptr, kind);
    *kind = PLAYER_ON_FOOT;
    return PlayerMgr::GetCurrentPlayer();
}

// A kind without an entity is bound to itself.
void* FindTarget(CeGameLink& link)
{
    // A link without a name searches for an empty one, so strcmp and the searches are not handed a
    // null pointer.
    const char* const name = link.GetName() ? link.GetName() : "";
    switch (link.m_kind)
    {
    case CE_LINK_CLUTTER:
        return Find<Clutter>(name);
    case CE_LINK_ANIMATED_OBJECT:
        // A bone index from an earlier entity need not fit the new one, so it has to be looked up
        // again.
        link.m_cachedBone = -1;
        return Find<AnimatedObject>(name);
    case CE_LINK_EFFECT:
        return Find<GameEffect>(name);
    case CE_LINK_LIGHT:
        return Find<LightEntity>(name);
    case CE_LINK_BIKE_RIDER:
        return Find<BramholdBikeNPC>(name);
    case CE_LINK_SIDE_CAR:
        return FindOfKind(name, PLAYER_SIDECAR);
    case CE_LINK_PLAYER:
        return FindOfKind(name, PLAYER_ON_FOOT);
    case CE_LINK_NEUTRAL_NPC:
        return FindOfKind(name, NPC_NEUTRAL);
    case CE_LINK_OTHER_CAMERA:
        return FindOfKind(name, KIND_OTHER_CAMERA);
    case CE_LINK_HIT_BOX:
        return Find<HitBox>(name);
    case CE_LINK_FLYING_SOLDIER:
        return FindOfKind(name, NPC_GRIMCLOAK_FLYING);
    case CE_LINK_ANIM_LOCATOR:
        return Find<AnimLocator>(name);
    case CE_LINK_FOLLOWER:
        // The kind found is kept in the link, where LinkFromEntity uses it to choose the cast.
        return FindEntityByName(name, &link.GetData<CeFollowerLink>().m_entityType);
    case CE_LINK_BOSS:
        return Find<BossEntity>(name);
    case CE_LINK_COVER:
        return Find<DestructableCover>(name);
    case CE_LINK_SLOW_MOTION:
        return Find<SlowMotionControl>(name);
    case CE_LINK_LUT_CONTROL:
        return Find<LUTControl>(name);
    case CE_LINK_SPAWNED_SOLDIER:
    case CE_LINK_SOLDIER:
        return Find<Grimcloak2>(name);
    default:
        // Cameras and render parameters end up here. The pointer serves as a mark that is not
        // null, without which ApplyLink would skip them.
        return &link;
    }
}

// Works against the usual direction: the entity moves the link, so that what hangs on the link in
// the movie follows the entity. For a kind it doesn't know, the link keeps its transform.
void LinkFromEntity(CeGameLink& link)
{
    const int kind = link.GetData<CeFollowerLink>().m_entityType;
    Matrix44 matrix;
    if (kind == PLAYER_ON_FOOT)
        matrix = GetBound<Player>(link)->m_worldMatrix;
    else if (kind == BossEntity::Kind)
        matrix = GetPoseFrame(GetBound<BossEntity>(link)->m_worldMatrix);
    else if (std::ranges::count(FollowedNpcKinds, kind))
        matrix = GetBound<NPC>(link)->m_worldMatrix;
    else
        return;
    static_cast<CeTransform&>(link) = CeMath::ToTransform(MirrorInZ(matrix));
}

void ApplyToAnimatedObject(CeGameLink& link, const Matrix44& world, float alpha)
{
    AnimatedObject* const object = GetBound<AnimatedObject>(link);
    const CePlacedLink& data = link.GetData<CePlacedLink>();
    object->Place(world, data.m_places, data.m_shows && alpha >= Invisible);
    // Assigned even when null, so overrides from an earlier call don't linger.
    if (object->m_pAnimObj)
        object->m_pAnimObj->m_pPoseOverrides = link.m_pAnimRequests;
}

void ApplyToEffect(CeGameLink& link, const Matrix44& world, float alpha)
{
    const CeEffectLink& data = link.GetData<CeEffectLink>();
    // Alpha runs from 0 to 255 and scales the opacity in the tint's top byte. A tint of 0x80FFFFFF
    // with an alpha of 127.5 gives 128 * 127.5 / 255 = 64, so the effect gets 0x40FFFFFF.
    const auto opacity = static_cast<std::uint32_t>(static_cast<float>(data.m_tint >> 24) * alpha / 255);
    GetBound<GameEffect>(link)->Drive(
        data.m_places ? &world : nullptr, data.m_blend, opacity << 24 | (data.m_tint & 0xFFFFFF),
        data.m_plays && alpha >= Invisible, GameEffectDef::GetPath(data.m_path.From(&link)));
}

// Compares with the present state first, since links are applied again and again and the control
// should be switched only when the state changes.
template<class Control>
void SwitchControl(Control* control, bool on)
{
    if (on && !control->IsActive())
        control->Activate();
    else if (!on && control->IsActive())
        control->Deactivate();
}

void ApplyToSlowMotion(SlowMotionControl* control, float scale)
{
    if (!control->m_drivenDirectly)
        return;
    // Set before the switch, so the control already has its new scale when it is activated. A
    // scale of 1 is normal speed and turns it off.
    control->m_directScale = scale;
    SwitchControl(control, scale != 1);
}

void ApplyToGrading(LUTControl* control, float amount)
{
    control->m_amount = amount;
    SwitchControl(control, amount != 0);
}

// Some kinds that FindTarget binds have no case here, such as CE_LINK_NEUTRAL_NPC. They reach
// ApplyRenderLink, which does nothing for them.
void Apply(CeGameLink& link, const Matrix44& world, float alpha)
{
    AnimPoseOverride* const requests = link.m_pAnimRequests;
    switch (link.m_kind)
    {
    case CE_LINK_CLUTTER:
        return GetBound<Clutter>(link)->SetTransform(world);
    case CE_LINK_ANIMATED_OBJECT:
        return ApplyToAnimatedObject(link, world, alpha);
    case CE_LINK_EFFECT:
        return ApplyToEffect(link, world, alpha);
    case CE_LINK_CAMERA:
        return CameraMgr::SetCutSceneView(world,
                                          link.GetData<CeCameraLink>().m_fieldOfView * DegreesToRadians);
    case CE_LINK_LIGHT:
        return GetBound<LightEntity>(link)->SetFromTrack(world, link.GetData<LightTrackValues>());
    case CE_LINK_BIKE_RIDER:
        return GetBound<BramholdBikeNPC>(link)->SetTransformFromTrack(world, requests);
    case CE_LINK_SIDE_CAR:
        return PlayerSideCar::ApplyFrontEndLink(GetBound<Player>(link), world, requests);
    case CE_LINK_PLAYER:
        return GetBound<Player>(link)->ApplyFrontEndLink(link.GetData<CePlacedLink>().m_places, world,
                                                         requests);
    case CE_LINK_HIT_BOX:
        return GetBound<HitBox>(link)->SetTransform(world);
    case CE_LINK_ANIM_LOCATOR:
        return GetBound<AnimLocator>(link)->SetTransform(world, link.GetData<std::int32_t>());
    case CE_LINK_FOLLOWER:
        return LinkFromEntity(link);
    case CE_LINK_BOSS:
        return GetBound<BossEntity>(link)->PlaceFromTrack(link.GetData<CePlacedLink>().m_places, world,
                                                          requests);
    case CE_LINK_COVER:
        // The cover follows the track only while its own flag gives control to the cut scene.
        if (DestructableCover* const cover = GetBound<DestructableCover>(link); cover->m_cutSceneControlled)
            cover->SetTransform(world);
        return;
    case CE_LINK_SLOW_MOTION:
        return ApplyToSlowMotion(GetBound<SlowMotionControl>(link), link.GetData<CeAmountLink>().m_amount);
    case CE_LINK_LUT_CONTROL:
        return ApplyToGrading(GetBound<LUTControl>(link), link.GetData<CeAmountLink>().m_amount);
    case CE_LINK_SPAWNED_SOLDIER:
    case CE_LINK_SOLDIER:
        return GetBound<Grimcloak2>(link)->SetTransformFromTrack(link.GetData<CePlacedLink>().m_places, world,
                                                                 requests);
    default:
        return ApplyRenderLink(link);
    }
}
}

// Mirroring on both sides keeps a rotation a rotation, where a single mirror would flip its
// handedness. A translation of (1, 2, 3) becomes (1, 2, -3), and a second call restores it, so one
// function serves both directions.
Matrix44 MirrorInZ(const Matrix44& matrix)
{
    Matrix44 mirror = MatrixIdentity;
    mirror.m[2][2] = -1;
    return mirror * matrix * mirror;
}

// A follower takes its entity's transform at once, so it is in place before the first ApplyLink.
// If nothing is found, the link stays unbound.
void FrontEndGameBindings::ResolveLink(CeGameLink* link)
{
    link->m_pBound = FindTarget(*link);
    if (link->m_pBound && link->m_kind == CE_LINK_FOLLOWER)
        LinkFromEntity(*link);
}

// Covers and spawned soldiers are searched for at every call, a follower only until it is found. A
// link that is still unbound changes nothing in the game.
void FrontEndGameBindings::ApplyLink(CeGameLink* link, const Matrix44& world, float alpha)
{
    // These entities come and go while a movie plays.
    if (link->m_kind == CE_LINK_COVER || link->m_kind == CE_LINK_SPAWNED_SOLDIER ||
        (link->m_kind == CE_LINK_FOLLOWER && !link->m_pBound))
        ResolveLink(link);
    if (link->m_pBound)
        Apply(*link, world, alpha);
    // Requests hold for one call and are dropped even if no entity took them.
    link->m_pAnimRequests = nullptr;
}

// Hides or stops what the movie was showing. Links of other kinds leave their entities as the last
// ApplyLink set them.
void FrontEndGameBindings::ReleaseLink(CeGameLink* link)
{
    if (!link->m_pBound)
        return;
    if (link->m_kind == CE_LINK_ANIMATED_OBJECT)
        GetBound<AnimatedObject>(*link)->SetVisible(false);
    else if (link->m_kind == CE_LINK_LIGHT)
        GetBound<LightEntity>(*link)->SwitchOff();
    else if (link->m_kind == CE_LINK_EFFECT)
    {
        GetBound<GameEffect>(*link)->Stop(true);
        GetBound<GameEffect>(*link)->Recreate();
    }
}
