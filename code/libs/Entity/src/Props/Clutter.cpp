/*
 * Runs loose props whose model follows a physics body, which hits can push and break. Create makes
 * the model and a dynamic or static body, and Place enters them in the level's cells. After each
 * physics step FollowBody copies the body's pose to the model, handles the hits and updates the
 * motion sounds, while Update ends props that were marked or have fallen away. A fracture comes in
 * through CompoundCallback, which makes a new prop for a parted piece and then shows just the
 * meshes that each body still holds. The link between them is m_modelToBody, which must be renewed
 * when the body gets a new frame.
 */
#include "Entity/Clutter.h"

#include "Audio/AudioManager.h"
#include "Entity/EntityRecord.h"
#include "Entity/src/Props/PropParts.h"
#include "GameAudio/EnvMgr.h"
#include "GameDB/EntityRef.h"
#include "GameUtils/GameUtils.h"
#include "GameUtils/PhysicsFromData.h"
#include "LevelMgr/LevelMgr.h"
#include "Physics/CompdObj.h"
#include "Physics/PhysicsMgr.h"
#include "Physics/PolySoup.h"
#include "Physics/SpPortalMgr.h"
#include "Region/CoverRegion.h"
#include "Spells/HitMessage.h"
#include "ceFrontEnd/GameEventManager.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

namespace
{
constexpr float LowestHeight = -1000;  // what has fallen so far is gone
constexpr float CoverTolerance = 0.5f; // a prop that is further from its place gives no cover

int GetCollisionGroup(const Clutter& prop)
{
    // JoinCoverRegion overrides this group for as long as the prop belongs to a region;
    // LeaveCoverRegion comes back here for the prop's own.
    return prop.m_ignivexOnly ? COLLISION_GROUP_STURDY_PROP : COLLISION_GROUP_PROP;
}

// ---- In each frame

void ShowAtPlace(const Clutter& prop)
{
    // Model, portal data and sound must agree on the place, so this has to follow a change of
    // m_worldMatrix.
    prop.m_pModel->SetTransform(prop.m_worldMatrix);
    SpPortalMgr::UpdateObject(&prop.m_handle, prop.m_worldMatrix);
    AudioManager::SetPosition({ 0, 0, 1 }, prop.m_worldMatrix.GetTranslation(), prop.m_handle.m_id);
}

// Returns the last piece that a hit has parted from the struck one.
CompdObj* Push(const Clutter& prop, const HitMessage& hit, CompdObj* piece)
{
    // Neither case moves anything, but a piece parted by an earlier hit is still handed on.
    if (hit.m_impulseStrength <= 0 || (prop.m_ignivexOnly && hit.m_spellType != SPELL_IGNIVEX))
        return piece;
    // The impulse runs against m_direction: a direction of (0, 0, 1) with strength 5 gives (0, 0,
    // -5).
    const Vec3 impulse = hit.m_direction * -hit.m_impulseStrength;
    CompdObj* const compound = prop.m_pBody->m_pCompound;
    // A body in one piece takes its impulse at the hit point whatever the mode; the mode matters
    // only for compounds.
    if (!compound)
        prop.m_pBody->m_pBody->ApplyImpulse(impulse, hit.m_point);
    else if (hit.m_mode == HIT_AREA)
    {
        compound->ApplyBlastImpulse(hit.m_point, hit.m_impulseStrength);
        if (piece)
            piece->ApplyBlastImpulse(hit.m_point, hit.m_impulseStrength);
    }
    else if (CompdObj* const parted = compound->ApplyHitImpulse(impulse, hit.m_point, hit.m_pHitPart))
        return parted;
    return piece;
}

// A spell's blast comes right after its hit, which may have left the prop only the board that was struck: it
// is for the rest too.
void ProcessHits(const Clutter& prop)
{
    // Remembered for this call only, so a blast reaches a parted piece only if both hits are
    // received in the same call.
    CompdObj* piece = nullptr;
    // Empties the prop's mail. A cover region gets each hit first, and the prop is pushed only if
    // there is no region or ApplyHit returns false.
    for (HitMessage hit; ReceiveHit(&prop.m_handle, &hit);)
        if (CoverRegion* const region = EntityRef<CoverRegion>(prop.m_coverRegion).Get();
            !region || !region->ApplyHit(hit))
            piece = Push(prop, hit, piece);
}

void WatchCover(const Clutter& prop)
{
    // The region may be gone, hence the lookup in each call. A body 0.6 from its resting place
    // destroys the cover, one at exactly 0.5 does not.
    if (CoverRegion* const region = EntityRef<CoverRegion>(prop.m_coverRegion).Get();
        region && Distance(prop.m_pBody->m_pBody->m_position, prop.m_restPosition) > CoverTolerance)
        region->Destroy();
}

void FollowBody(void* owner)
{
    Clutter& prop = *static_cast<Clutter*>(owner);
    // Props with a static body, and those of a solid cover region, have no dynamic one. The
    // functions called below use m_pBody without a test of their own.
    if (!prop.m_pBody)
        return;
    const RigidBody& body = *prop.m_pBody->m_pBody;

    // Before the hits: a fracture gives the body a new frame, in which the model must stay where it is.
    if (const Matrix44 world = prop.m_modelToBody * body.m_worldMatrix; world != prop.m_worldMatrix)
    {
        prop.m_worldMatrix = world;
        ShowAtPlace(prop);
    }
    ProcessHits(prop);

    // Until the body first falls asleep the prop is still settling: it returns early, without
    // motion sounds and without a watch on its cover. The first rest then fixes the position that
    // WatchCover measures from.
    if (prop.m_restRecorded)
        WatchCover(prop);
    else if (body.m_awake)
        return;
    else
    {
        prop.m_restPosition = body.m_position;
        prop.m_restRecorded = true;
    }
    prop.m_motion.Update(body);
}

void Update(void* owner)
{
    Clutter* const prop = static_cast<Clutter*>(owner);
    // LeaveCoverRegion only sets the flag, so that its caller still holds a live prop. The prop is
    // freed here instead, and must not be used after Terminate.
    if (prop->m_deleteRequested || prop->m_worldMatrix.GetTranslation().y < LowestHeight)
        Clutter::Terminate(prop);
}

void DebugDraw(void* owner)
{
    constexpr LabelStyle Style = { .m_height = 0.5f,
                                   .m_sizeAtOneMetre = 150,
                                   .m_smallest = 5,
                                   .m_largest = 150,
                                   .m_colour = 0xFFFFFFFF,
                                   .m_centred = true };
    const Clutter& prop = *static_cast<Clutter*>(owner);
    if (!g_entitySwitches.m_clutter)
        return;
    // Zeroed, so the three lines about the body are empty strings when there is none.
    char lines[4][128] = {};
    snprintf(lines[0], sizeof lines[0], "Clutter: %s", prop.m_name.GetText());
    if (const RigidBody* const body = prop.m_pBody ? prop.m_pBody->m_pBody : nullptr)
    {
        const char* const material = GameDB::GetDataMgr().GetName(body->m_material);
        snprintf(lines[1], sizeof lines[1], "Material: %s", material ? material : "");
        snprintf(lines[2], sizeof lines[2], "Size: %s", prop.m_motion.GetSizeName());
        snprintf(lines[3], sizeof lines[3], "%s v=%0.2f av=%0.2f", prop.m_motion.GetStateName(),
                 body->m_velocity.Length(), body->m_angularVelocity.Length());
    }
    DrawPropLabel(prop.m_worldMatrix, Style, { lines[0], lines[1], lines[2], lines[3] });
}

// ---- What whole props and their pieces have in common

Clutter* Allocate(const char* tag, const NamedData* node)
{
    // A piece comes through here with its source's node, so it gets the same name and the same
    // rule about spells.
    Clutter* const prop = AllocEntity<Clutter>(tag);
    prop->m_pNode = node;
    prop->m_name = node->GetStringOrNull("Name");
    EntityFactory::AddEntity(node, prop, &prop->m_handle, Clutter::Kind, Clutter::Terminate);
    prop->m_ignivexOnly = node->StringEquals("EffectiveSpells", "IgnivexOnly");
    prop->m_callbacks = { .m_pfnUpdate = Update,
                          .m_pfnDebugDraw = DebugDraw,
                          .m_pfnPostPhysicsUpdate = FollowBody };
    return prop;
}

void CreateModel(Clutter& prop, const char* mesh)
{
    // Kept so that CreatePiece can build the same model again for a piece.
    prop.m_pMeshName = mesh;
    prop.m_pModel = CreateEntityModel(mesh, prop.m_worldMatrix);
    // One visibility byte for each mesh; a model without a mesh set gets an empty list.
    const std::size_t count = prop.m_pModel->m_pMeshSet ? prop.m_pModel->m_pMeshSet->GetMeshCount() : 0;
    prop.m_pModel->m_pMeshVisible =
        static_cast<std::uint8_t*>(MemMgr::AllocChecked(count, "Clutter:MeshVisible", HEAP_MISSION));
    // Model and prop look at the same bytes, so a change through this span shows in the model. The
    // prop owns them and frees them in Terminate.
    prop.m_meshVisible = { prop.m_pModel->m_pMeshVisible, count };
    prop.SetVisible(true);
}

// Where the body stands now, the model is to stay with it.
void TieModelToBody(Clutter& prop)
{
    const RigidBody& body = *prop.m_pBody->m_pBody;
    // FollowBody multiplies this by the body's matrix to get the model's place back. Without
    // rotation, a model at x = 10 and a body at x = 12 give -2; when the body reaches 15, the
    // model is put at 13.
    prop.m_modelToBody = prop.m_worldMatrix * body.m_inverseWorldMatrix;
    // Worked out again after a fracture, as are the size and the ability to roll, because the body
    // may have changed.
    prop.m_pBody->m_collisionMask = body.m_immovable ? 0u : COLLISION_LOOSE_PROP;
    prop.m_motion.Classify(*prop.m_pBody);
}

// ---- Breaking

void ShowMeshOfGroup(const Clutter& prop, const char* group)
{
    std::size_t index = 0;
    // An empty group name counts as found from the start, since strstr would match it with any
    // mesh name. Otherwise the first mesh whose name contains the group is shown and the search is
    // over.
    bool isFound = !*group;
    ForEachMesh(*prop.m_pModel,
                [&](const GfxMesh& mesh)
                {
                    const char* const name = GameDB::GetDataMgr().GetName(mesh.m_name);
                    if (!isFound && name && strstr(name, group))
                        prop.m_meshVisible[index] = isFound = true;
                    // Counts nameless and unmatched meshes too, or the index would no longer fit
                    // m_meshVisible.
                    ++index;
                });
}

void OnFracture(Clutter& prop, const Vec3* point)
{
    // Must come while m_worldMatrix still holds the place where the model was last shown, so that
    // the new body frame does not make it jump.
    TieModelToBody(prop);
    // Everything is hidden first, then the groups that remain in the compound are shown again.
    // What has broken off thus vanishes from this model and appears in the piece's.
    prop.SetVisible(false);
    for (const CompdObjGroup* const group : prop.m_pBody->m_pCompound->m_lstGroups)
        ShowMeshOfGroup(prop, group->m_name);
    // Without a point there is no fracture effect, but the meshes have been changed all the same.
    if (point)
    {
        Matrix44 place;
        MatrixFromQuatPos(&place, QuatIdentity, *point);
        CreateEntityFromNode(prop.m_pFractureEffect, place, nullptr);
    }
}

// Its body is still empty: OnFracture follows.
void CreatePiece(const Clutter& source, PhysObjDyn* body)
{
    Clutter* const piece = Allocate("Entity:SplitClutter", source.m_pNode);
    // The piece gets the whole model at the source's place; OnFracture later hides what does not
    // belong to it.
    piece->m_worldMatrix = source.m_worldMatrix;
    CreateModel(*piece, source.m_pMeshName);
    EnterModel(*piece->m_pModel, SpPortalMgr::GetObjectCell(&source.m_pModel->m_handle));
    piece->m_pBody = body;
    // CompoundCallback finds its prop through the owner's handle, so the body must name the piece
    // and no longer the source.
    body->m_owner = piece->m_handle;
    body->m_collisionGroup = GetCollisionGroup(*piece);
    piece->m_pFractureEffect = source.m_pFractureEffect;
    // A piece is in motion from the start and has no settling to wait for, so FollowBody updates
    // its motion sounds at once.
    piece->m_restRecorded = true;
    piece->m_motion.Init(piece->m_handle.m_id, CLUTTER_FLYING);
    ShowAtPlace(*piece);
    FinishEntity(piece, nullptr);
}

void CompoundCallback(FractureEvent event, const GDBHandle* owner, PhysObjDyn*, PhysObjDyn* piece,
                      const Vec3* point)
{
    // The owner may be gone by now, in which case the event is dropped.
    Clutter* const prop = EntityRef<Clutter>(*owner).Get();
    if (prop && event == FRACTURE_SPLIT)
        CreatePiece(*prop, piece);
    else if (prop && event == FRACTURE_CHANGED)
        OnFracture(*prop, point);
}

// ---- Creation

// Such a region has a body of its own, in place of those of its props.
bool IsInSolidCoverRegion(const NameKey& name)
{
    // Searches the level's data and not the live regions, so the answer does not depend on whether
    // the region has been created yet.
    for (const NamedData* const node : LevelMgr::GetActiveNamedData())
        if (node->StringEquals("Function", "Region_CoverRegion") && node->GetFloat("IgnivexOnly") > 0)
            for (int i = 0; i < CoverRegion::MaxClutter; ++i)
                if (node->StringEquals(NameKey::MakeIndexed("ClutterObjects", i), name))
                    return true;
    return false;
}

void PlaceBody(const Clutter& prop, const Vec3& position)
{
    Quat orientation;
    // A quaternion cannot hold a scale, so it is taken out of the matrix first.
    QuatFromMatrix(WithoutScale(prop.m_worldMatrix), &orientation);
    prop.m_pBody->SetTransform(position, orientation);
}

void CreateBody(Clutter& prop, const NamedData& node)
{
    Vec3 centre = {};
    prop.m_pBody = CreatePhysicsObjectFromData(node, prop.m_name.GetText(), prop.m_handle, &centre);
    // Without a body the prop remains a mere model, which FollowBody leaves alone.
    if (!prop.m_pBody)
        return;
    prop.m_pBody->m_collisionGroup = GetCollisionGroup(prop);
    // The centre is relative to the model, so the world matrix takes it to its place.
    // TieModelToBody has to follow, as it records the offset from the body's final pose.
    PlaceBody(prop, prop.m_worldMatrix.TransformPoint(centre));
    TieModelToBody(prop);
    if (prop.m_pBody->m_pCompound)
    {
        PhysicsMgr::SetCompoundCallback(CompoundCallback);
        prop.m_pFractureEffect = FindEffectNode(node.GetText("FractureEffect"));
    }
    else if (const char* const material = node.GetText("MaterialName"); *material)
        prop.m_pBody->m_pBody->m_material = GameDB::GetNameId(material);
}

// Once the terrain is there.
void Place(void* owner)
{
    Clutter& prop = *static_cast<Clutter*>(owner);
    const int cell = SpPortalMgr::GetCellOfPoint(prop.m_worldMatrix.GetTranslation());
    // Only a level with portal data insists on a cell; elsewhere a negative one is passed on as it
    // is.
    if (SpPortalMgr::HasData() && cell < 0)
        FATAL("Clutter: %s - not in a cell.\n", prop.m_name.GetText());
    EnterModel(*prop.m_pModel, cell);
    ShowAtPlace(prop);
    if (prop.m_pBody)
        SpPortalMgr::AddObject(&prop.m_pBody->m_handle, cell, prop.m_pBody->m_pBody->m_worldMatrix);
    if (prop.m_pStaticBody && prop.m_pStaticBody->m_pMesh)
    {
        constexpr float MarginInCells = 0.75f;
        EnterStaticBody(prop.m_pStaticBody, cell);
        // The footprint has to be measured before it can be blocked; RepairNavMesh later opens the
        // same footprint again.
        prop.m_footprint.Measure(prop.m_worldMatrix, prop.m_pStaticBody->m_pMesh->GetBounds(), cell,
                                 MarginInCells);
        prop.m_footprint.SetBlocked(true);
    }
}

void OnDeleteAndRepairNav(const char* name, CeScreen*)
{
    if (!name || !*name)
        return;
    // Done before the kill, while the prop can still be found, and whatever RepairNavWhenDeleted
    // says.
    if (const Clutter* const prop = EntityRef<Clutter>::Find(name).Get())
        prop->RepairNavMesh();
    KillEntity(false, name);
}
}

bool Clutter::Create(const NamedData* node, GDBHandle* out)
{
    Clutter* const prop = Allocate("Entity:Clutter", node);
    Vec3 scale;
    prop->m_worldMatrix = ReadScaledPlacement(*node, &scale);
    // A compound is drawn with a mesh of its own, whose parts ShowMeshOfGroup can match with the
    // groups.
    const bool isCompound = node->StringEquals("PhysicsObjectType", "CompoundObject");
    CreateModel(*prop, node->GetText(isCompound ? "NoCollapseRenderMesh" : "RenderMesh"));
    prop->m_motion.Init(prop->m_handle.m_id, CLUTTER_RESTING);
    prop->m_repairNavWhenDeleted = node->GetFloat("RepairNavWhenDeleted") != 0;

    // In such a region the prop gets no dynamic body, but it does get an effect to explode with. A
    // static body is made in either case.
    const bool isInRegion = IsInSolidCoverRegion(prop->m_name);
    if (isInRegion)
        prop->m_pExplodeEffect = FindEffectNode(node->GetText("ExplodeEffect", "FX_Explode_Rock"));
    if (node->StringEquals("PhysicsObjectType", "StaticPolysoup"))
        prop->m_pStaticBody = CreateStaticBody(node->GetText("PolysoupMesh"), prop->m_handle,
                                               GetCollisionGroup(*prop), prop->m_worldMatrix);
    else if (!isInRegion)
        CreateBody(*prop, *node);

    GameEventManager::Register("ClutterDeleteAndRepairNav", OnDeleteAndRepairNav);
    prop->m_callbacks.m_pfnPostLoad = Place;
    FinishEntity(prop, out);
    // An immediate prop leaves this to the post-load callback set above; others are placed right
    // away.
    if (!node->StringEquals("Creation", "Immediate"))
        Place(prop);
    return true;
}

void Clutter::Terminate(void* data)
{
    Clutter* const prop = static_cast<Clutter*>(data);
    // First, while the footprint is still there to be opened.
    if (prop->m_repairNavWhenDeleted)
        prop->RepairNavMesh();
    EnvMgr::RemoveOccludable(&prop->m_handle);
    prop->m_motion.Term();
    // The bytes belong to the prop, so the model must let go of them before its release; only then
    // are they freed.
    prop->m_pModel->m_pMeshVisible = nullptr;
    prop->m_pModel->Release();
    if (!prop->m_meshVisible.empty())
        MemMgr::Free(prop->m_meshVisible.data(), HEAP_MISSION);
    if (prop->m_pBody)
        PhysicsMgr::DestroyDynamicObj(prop->m_pBody);
    if (prop->m_pStaticBody)
        PhysicsMgr::DestroyStaticObj(prop->m_pStaticBody);
    FreeEntity(prop);
}

void Clutter::SetTransform(const Matrix44& matrix)
{
    m_worldMatrix = matrix;
    ShowAtPlace(*this);
    if (m_pBody)
        PlaceBody(*this, matrix.GetTranslation());
}

void Clutter::SetVisible(bool visible)
{
    std::ranges::fill(m_meshVisible, visible);
}

void Clutter::RepairNavMesh() const
{
    m_footprint.SetBlocked(false);
}

void Clutter::JoinCoverRegion(const GDBHandle& region)
{
    m_coverRegion = region;
    // Inside a region the prop counts as sturdy, whatever its own EffectiveSpells setting says.
    if (m_pBody)
        m_pBody->m_collisionGroup = COLLISION_GROUP_STURDY_PROP;
}

void Clutter::LeaveCoverRegion(bool explode)
{
    // From here on hits push the prop itself again, and its own collision group comes back.
    m_coverRegion = {};
    if (m_pBody)
        m_pBody->m_collisionGroup = GetCollisionGroup(*this);
    // Create looks for this effect only for props of a solid region. Others stay behind as loose
    // props even when asked to explode.
    if (explode && m_pExplodeEffect)
    {
        CreateEntityFromNode(m_pExplodeEffect, m_worldMatrix, nullptr);
        m_deleteRequested = true;
    }
}
