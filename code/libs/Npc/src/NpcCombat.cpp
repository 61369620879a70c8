/*
 * Gives NPCs their common combat services: a wand light, immunity checks, points and bounds for
 * those who aim at them, melee hits and credit for kills. A melee blow goes out as a HitMessage
 * through the event system, and AwardKill reads such a message to find and reward its sender.
 */
#include "Npc/NPC.h"

#include "Npc/NpcSwitches.h"
#include "Physics/PhysObj.h"
#include "Player/PlayerMgr.h"
#include "Player/PlayerStats.h"
#include "Spells/HitMessage.h"
#include "Spells/SpellsMgr.h"

#include <bit>

static std::uint32_t GetDefeatFlags(const HitMessage& hit, std::uint32_t hitMask)
{
    std::uint32_t flags = DEFEAT_BEFORE_CAST; // no type tells of its casts
    if (hit.m_flags & SPELL_FLAG_RICOCHET)
        flags |= DEFEAT_RICOCHET;
    if (hit.m_flags & SPELL_FLAG_BLIND_FIRE)
        flags |= DEFEAT_BLIND_FIRE;
    if (hit.m_flags & SPELL_FLAG_FROM_COVER)
        flags |= DEFEAT_FROM_COVER;
    if (hit.m_spellType == SPELL_AEGISCA)
        flags |= DEFEAT_DEFLECTED;
    // Counts the set bits: a mask of binary 101 has two and earns the flag, 100 has one and does
    // not.
    if (std::popcount(hitMask) >= 2)
        flags |= DEFEAT_SEVERAL_SPELLS;
    return flags;
}

// May be called repeatedly while the light is on: an empty handle makes it cast, and each such
// call passes on the new aim. Switching off clears the handle, so that the next switch-on casts
// again.
void NPC::ShowWandLight(bool on, GDBHandle* light, const SpellAim& aim) const
{
    if (!on)
    {
        SpellsMgr::ReleaseSpell(light);
        *light = {};
        return;
    }
    if (light->IsNone())
        SpellsMgr::CastGlimmen(
            light, SpellsMgr::FindSpellData("Glimmen_Aldren", SPELL_GLIMMEN),
            { .m_caster = m_handle, .m_casterKind = m_npcType, .m_side = m_category, .m_aim = aim });
    SpellsMgr::UpdateSpellCast(light, aim);
}

bool NPC::IgnoresHits() const
{
    return m_invulnerable || g_npcSwitches.m_ignoreHits;
}

bool NPC::IsKeptAlive() const
{
    return m_cannotDie || g_npcSwitches.m_keepAlive;
}

// m_bodySize holds half sizes and the position is at the foot: with a y of 0.9 the top is 1.8 up
// and the centre 0.9.
bool NPC::GetTargetTop(void* data, Vec3* out)
{
    const NPC* npc = static_cast<NPC*>(data);
    *out = npc->GetPosition() + WorldUp * (2 * npc->m_bodySize.y);
    return true;
}

bool NPC::GetTargetCentre(void* data, Vec3* out)
{
    const NPC* npc = static_cast<NPC*>(data);
    *out = npc->GetPosition() + WorldUp * npc->m_bodySize.y;
    return true;
}

void NPC::GetTargetBounds(void* data, OrientedBox* out)
{
    const NPC* npc = static_cast<NPC*>(data);
    const Matrix44& world = npc->m_worldMatrix;
    Vec3 half = npc->m_bodySize;
    // A cylinder is round, so its x half size serves for z as well.
    if (npc->m_pBody->m_shape == PRIM_CYLINDER)
        half.z = half.x;
    *out = { npc->m_pBody->m_worldMatrix.GetTranslation(),
             { world.GetRow(0), world.GetRow(1), world.GetRow(2) },
             half };
}

// The direction points from the target back to this NPC, and the impulse the other way. With the
// NPC at the origin and the target at z = 2, they are (0, 0, -1) and (0, 0, 1).
void NPC::SendMeleeHit(const GDBHandle& target, float bodyDamage, std::uint32_t flags, TargetCategory side,
                       float shieldDamage) const
{
    HitMessage hit;
    // Equal positions are left out because a zero vector has no direction; the message then keeps
    // its default one.
    if (Vec3 position; TargetMgr::GetTargetPosition(&target, &position) && position != GetPosition())
        hit.m_direction = (GetPosition() - position).Normalized();
    hit.m_impulse = -hit.m_direction;
    hit.m_bodyDamage = hit.m_headDamage = bodyDamage;
    hit.m_shieldDamage = shieldDamage;
    hit.m_senderPosition = GetPosition();
    hit.m_sender = m_handle;
    hit.m_senderType = m_npcType;
    hit.m_senderSide = side;
    hit.m_spellType = SPELL_MELEE;
    hit.m_flags = flags;
    EventSys::Send(&target, &hit);
}

// Experience and the kill count go to a player only, while the scoring callback serves any sender
// that is a registered target and has set one.
void NPC::AwardKill(const HitMessage& hit, int experience, std::uint32_t hitMask) const
{
    if (Player* player = PlayerMgr::FindPlayer(hit.m_sender))
    {
        player->m_experience += experience;
        ++player->m_killCount;
    }
    const TargetEntry* killer = TargetMgr::FindTarget(&hit.m_sender);
    if (const Targetable* scorer = killer ? killer->m_pTargetable : nullptr;
        scorer && scorer->m_pfnOnHitScored)
        scorer->m_pfnOnHitScored(scorer->m_pOwner, &m_handle, hit.m_spellType, GetDefeatFlags(hit, hitMask));
}
