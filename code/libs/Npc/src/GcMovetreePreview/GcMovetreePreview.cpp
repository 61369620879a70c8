/*
 * Creates an entity that plays the Grimcloak move tree and is steered by messages. RegisterTweaks
 * ties each message handler to a field of the shared s_tweaks; a handler writes its field, and the
 * next Preview::Update hands it to the move tree before stepping it. The mode and the direction
 * stay as set, while a trigger is cleared by the update that reads it. RegisterTweaks also puts
 * all fields back to their defaults, so earlier choices do not survive it.
 */
#include "Npc/GcMovetreePreview.h"

#include "AnimMgr/AnimObj.h"
#include "Base/CommsMessageData.h"
#include "BossBattles/EnumTable.h"
#include "Camera/CameraMgr.h"
#include "Entity/EntityRecord.h"
#include "GameUtils/DebugShapes.h"
#include "Npc/NPC.h"
#include "Npc/src/Grimcloak2/GrimcloakMoveTree.h"
#include "Physics/PhysObj.h"
#include "gfx/GfxFont.h"

#include <utility>

namespace
{
constexpr EnumTable::Entry LocoModes[] = {
    { "Idle", GC2_MOVETREE_LOCO_IDLE },
    { "ReadyIdle", GC2_MOVETREE_LOCO_READYIDLE },
    { "Walk", GC2_MOVETREE_LOCO_WALK },
    { "Run", GC2_MOVETREE_LOCO_RUN },
    { "Sprint", GC2_MOVETREE_LOCO_SPRINT },
    { "RunUnderFire", GC2_MOVETREE_LOCO_RUNUNDERFIRE },
    { "Strafe", GC2_MOVETREE_LOCO_STRAFE },
    { "LowCover_Into", GC2_MOVETREE_LOWCOVER_INTO },
    { "LowCover_AimOut", GC2_MOVETREE_LOWCOVER_AIMOUT },
    { "LowCOver_AimOutReturn", GC2_MOVETREE_LOWCOVER_AIMOUTRETURN }, // the tool spells it so
    { "LowCover_Turn", GC2_MOVETREE_LOWCOVER_TURN },
};
constexpr EnumTable::Entry Directions[] = { { "Front", 0 }, { "Back", 1 }, { "Left", 2 } };
// Kept out of the table because OnDirectionTweak falls back to it for any text the table does not
// hold, "Right" among them.
constexpr std::int32_t Right = 3;

struct Tweaks
{
    std::int32_t m_locoMode = GC2_MOVETREE_LOCO_IDLE;
    std::int32_t m_direction = 0; // of hits
    // Each for one update, of whichever preview is the next.
    bool m_smallHit = false;
    bool m_bigHit = false;
    bool m_castTorpex = false;
    bool m_castDisarmis = false;
    bool m_castDolorix = false;
    bool m_castSaxifex = false;
    bool m_castIgnivex = false;
};
Tweaks s_tweaks;

struct Preview : NPC
{
    GrimcloakMoveTree m_movement;
    CameraContext* m_pCamera = nullptr;

    void ApplyTweaks();
    void StartCast(bool* casting);
    static void Update(void* preview);
    static void DrawDebug(void* preview);
    static void Destroy(void* preview);
};

void Preview::Update(void* data)
{
    Preview* const self = static_cast<Preview*>(data);
    if (!self->m_pCamera) // the location may have made it later
        self->m_pCamera = CameraMgr::ActivateByType(CAMERA_ORBEX);
    // The order matters: the tweaks take the forward axis as the base update leaves it, and the
    // move tree steps last so that a trigger takes effect in the same update.
    self->NPC::Update();
    self->ApplyTweaks();
    self->m_movement.Update(self->m_worldMatrix);
}

// casting points to one spell's own flag in m_movement. The cast request and the ready time are
// common to the four spells that come through here.
void Preview::StartCast(bool* casting)
{
    *casting = m_movement.m_castRequest = true;
    m_movement.m_readyTime = GrimcloakMoveTree::ReadySeconds;
}

void Preview::ApplyTweaks()
{
    GrimcloakMoveTree& movement = m_movement;
    movement.SetLocoMode(static_cast<GC2_MOVETREE_LOCO>(s_tweaks.m_locoMode));
    // Facing, moving and aiming all take his own forward axis, so every mode is shown straight
    // ahead.
    movement.m_facingDir = movement.m_moveDir = movement.m_aimVector = GetForward();
    // exchange reads and clears in one step; two messages before the same update therefore give
    // one reaction, not two.
    if (std::exchange(s_tweaks.m_smallHit, false))
        movement.PlayHitReaction(HitReaction::Small, s_tweaks.m_direction, false);
    if (std::exchange(s_tweaks.m_bigHit, false))
        movement.PlayHitReaction(HitReaction::Big, s_tweaks.m_direction, false);
    if (std::exchange(s_tweaks.m_castTorpex, false))
        movement.StartCastAnim();
    if (std::exchange(s_tweaks.m_castDisarmis, false))
        StartCast(&movement.m_disarmisCasting);
    if (std::exchange(s_tweaks.m_castDolorix, false))
        StartCast(&movement.m_dolorixCasting);
    if (std::exchange(s_tweaks.m_castSaxifex, false))
    {
        StartCast(&movement.m_saxifexCasting);
        movement.m_saxifexCastTrigger = true;
    }
    if (std::exchange(s_tweaks.m_castIgnivex, false))
    {
        StartCast(&movement.m_ignivexActive);
        movement.m_ignivexCastRequest = true;
        // Lowered at the start of each cast, whatever an earlier one left in it.
        movement.m_ignivexSignalRequest = false;
    }
}

void Preview::DrawDebug(void* data)
{
    constexpr std::uint32_t Green = 0xFF00FF00;
    const Preview* const self = static_cast<Preview*>(data);
    const Vec3 above = self->GetPosition() + WorldUp * 2;
    // If the first line cannot be placed, the second is skipped too, as both hang from the same
    // point.
    if (!PlaceDebugText(above, Green))
        return;
    GfxFont::Printf("LocoType: %s", self->m_movement.GetLocoModeName());
    PlaceDebugText(above, Green, -10);
    GfxFont::Printf("Anim state: %s", self->m_pAnimObj ? self->m_pAnimObj->GetCurrentStateName(-1) : "None");
}

void Preview::Destroy(void* data)
{
    Preview* const self = static_cast<Preview*>(data);
    // Comes before Shutdown, as m_pCamera is a field of the entity that is being shut down.
    CameraMgr::DeactivateContext(self->m_pCamera);
    self->Shutdown();
}
}

bool GcMovetreePreview::Create(const NamedData* node, GDBHandle* out)
{
    Preview* const self = AllocEntity<Preview>("Entity:GcMovetreePreview");
    self->Init(*node, { .m_type = NPC_GRIMCLOAK2,
                        .m_agentRadius = 0.75f,
                        .m_bodySize = { 0.1f, 0.4f, 0 },
                        .m_mass = BVHObj::InfiniteMass,
                        .m_health = node->GetFloat("Health"),
                        .m_pfnDestroy = Preview::Destroy,
                        .m_collisionGroup = COLLISION_GROUP_SOLDIER,
                        .m_collisionMask = COLLISION_NOT_GROUND | COLLISION_NOT_WALL | COLLISION_CHARACTER,
                        .m_shape = PRIM_CYLINDER,
                        .m_legIK = LEGIK_BIPED,
                        .m_bodyLift = 0.3f });
    self->SetBodyCollision(true);
    self->m_movement.Init(self->m_pAnimObj);
    self->m_callbacks.m_pfnUpdate = Preview::Update;
    self->m_callbacks.m_pfnDebugDraw = Preview::DrawDebug;
    return FinishEntity(self, out);
}

void GcMovetreePreview::RegisterTweaks()
{
    s_tweaks = {};
    // The handlers are given addresses inside s_tweaks, which is static and so outlives each
    // preview.
    MessageHandlerTable::Register(OnLocoTypeTweak, &s_tweaks.m_locoMode);
    MessageHandlerTable::Register(OnDirectionTweak, &s_tweaks.m_direction);
    // One handler serves all the triggers; the address it is given tells them apart.
    for (bool* const flag :
         { &s_tweaks.m_smallHit, &s_tweaks.m_bigHit, &s_tweaks.m_castTorpex, &s_tweaks.m_castDisarmis,
           &s_tweaks.m_castDolorix, &s_tweaks.m_castSaxifex, &s_tweaks.m_castIgnivex })
        MessageHandlerTable::Register(OnTriggerTweak, flag);
}

void GcMovetreePreview::OnLocoTypeTweak(const CommsMessageData& message, void* locoMode)
{
    // An unknown name gives -1, and the mode in force stays.
    const int mode = EnumTable{ LocoModes }.Find(message.GetString("Value"));
    if (mode != -1)
        *static_cast<std::int32_t*>(locoMode) = mode;
}

void GcMovetreePreview::OnDirectionTweak(const CommsMessageData& message, void* quadrant)
{
    const char* const text = message.GetString("Value");
    const int direction = EnumTable{ Directions }.Find(text);
    // A message without text changes nothing. "Left" is found as 2; "Right" is not found, gives -1
    // and so becomes 3, as any misspelt direction would.
    if (text)
        *static_cast<std::int32_t*>(quadrant) = direction == -1 ? Right : direction;
}

void GcMovetreePreview::OnTriggerTweak(const CommsMessageData&, void* flag)
{
    *static_cast<bool*>(flag) = true;
}
