#pragma once

#include <cstdint>

// Also the kind of the NPC's entity, the sender type of its hits and its kind as a caster.
enum NPCType : std::int32_t
{
    NPC_NEUTRAL = 18,
    NPC_GRIMCLOAK_FLYING = 19,
    NPC_GRIMCLOAK2 = 20, // scripted characters and the move-tree preview too
    NPC_PIXLET = 22,
    NPC_WRAITHEL = 23,
    NPC_WRAITHEL2 = 24,
    NPC_BIG_SPIDER = 25,
    NPC_SMALL_SPIDER = 26,
    NPC_TROLL = 28,
    NPC_SESSITH = 30,
    NPC_GLOOMSHARD = 33,
    NPC_WILLOW = 34,
    NPC_PATH_FOLLOW = 35,
    NPC_DRAGON = 36,
    NPC_GIANT = 38,
    NPC_STONE_KNIGHT = 39,
    NPC_BOSS = 40,
    NPC_SNARLOCK = 43,
    NPC_VELMIRA = 44,
    NPC_MALGRITH = 45,
    NPC_TOBBIN = 46,
    NPC_OBERWYN = 47,
    NPC_BRAMHOLD_BIKE = 48,
};

// No other entity has a kind in this range.
constexpr bool IsNPCKind(int kind)
{
    return kind >= NPC_NEUTRAL && kind <= NPC_BRAMHOLD_BIKE;
}
