#pragma once

#include "AI/TargetMgr.h"
#include "GameSys/EventSys.h"
#include "Physics/CollisionTypes.h"
#include "Spells/SpellType.h"

struct RigidBody;

constexpr std::uint32_t MESSAGE_HIT = 0;

enum HitMode : std::int32_t
{
    HIT_DIRECT = 0,
    HIT_AREA = 1,
    HIT_STAGGER = 2,
};

// Of a cast, and of its hits. The other bits are the giant's own.
enum SpellFlags : std::uint32_t
{
    SPELL_FLAG_INCANT = 0x2, // the caster speaks the incantation
    SPELL_FLAG_KNOCK_DOWN = 0x40,
    SPELL_FLAG_BLIND_FIRE = 0x800,
    SPELL_FLAG_FROM_COVER = 0x8000,
    SPELL_FLAG_FORCE_REACTION = 0x20000,
    SPELL_FLAG_MISS = 0x80000, // shot and blast spare characters
    SPELL_FLAG_RICOCHET = 0x400000,
    SPELL_FLAG_SCRIPTED = 0x1000000,
    SPELL_FLAG_DEFLECTED = 0x10000000, // by a shield
};

// What is sent to the mailbox of an entity that a spell, a blast or a blow has struck.
struct HitMessage : EventSysMessage
{
    Vec3 m_point = {};     // of an area hit the centre
    Vec3 m_direction = {}; // of length 1, back towards the source
    Vec3 m_impulse = {};   // the way it pushes
    float m_bodyDamage = 0;
    float m_headDamage = 0; // instead, for a hit on the head
    float m_shieldDamage = 0;
    float m_impulseStrength = 0;
    float m_duration = 0; // of a petrification
    Vec3 m_senderPosition = {};
    GDBHandle m_sender;             // it may be gone
    std::int32_t m_senderType = -1; // its kind of entity
    TargetCategory m_senderSide = TargetCategory::Good;
    HitMode m_mode = HIT_DIRECT;
    SpellType m_spellType = SPELL_TORPEX;
    std::uint32_t m_flags = 0;                      // SpellFlags
    std::int32_t m_hitGroup = COLLISION_GROUP_NONE; // of the object that was struck
    // It may be gone, or someone else's when the hit was passed on: look for it among your own bodies.
    RigidBody* m_pHitPart = nullptr;

    HitMessage() : EventSysMessage{ MESSAGE_HIT, sizeof(HitMessage) } {}

    bool IsHeadHit() const { return m_hitGroup == COLLISION_GROUP_HEAD; }
};
static_assert(sizeof(HitMessage) <= EventSys::MaxMessageSize);

// Takes the oldest hit out of a mailbox, and drops the other messages before it. False when none is left.
bool ReceiveHit(const GDBHandle* receiver, HitMessage* out);
