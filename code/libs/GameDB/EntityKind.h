#pragma once

#include <cstdint>

// What an entity is: its subtype in the database, the sender type of its hits, and the kind of caster of its
// spells. Saved games, packages and scripts know these numbers.
enum EntityKind : std::int32_t
{
    KIND_ORBEX_CAMERA = 1,
    KIND_FOLLOW_CAMERA = 2,
    KIND_SHOT_CAMERA = 7,
    KIND_OTHER_CAMERA = 8, // packages may name it; the game makes none
    KIND_CUT_SCENE_CAMERA = 11,
    KIND_WAND_DUEL_CAMERA = 12,
    KIND_SPLINE_CAMERA = 15,
    KIND_ZOOM_CAMERA = 15,

    PLAYER_ON_FOOT = 16,
    KIND_TIMER = 16,
    PLAYER_SIDECAR = 17,

    // People and creatures. No other entity has a kind in this range.
    NPC_NEUTRAL = 18,
    NPC_GRIMCLOAK_FLYING = 19,
    NPC_GRIMCLOAK2 = 20, // scripted characters and the move-tree preview too
    NPC_OTHER = 21,      // packages may name it; the game makes none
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
    NPC_MORTAR = 37, // nobody: the sender of the mortar's hits
    NPC_GIANT = 38,
    NPC_STONE_KNIGHT = 39,
    NPC_BOSS = 40,
    NPC_SNARLOCK = 43,
    NPC_VELMIRA = 44,
    NPC_MALGRITH = 45,
    NPC_TOBBIN = 46,
    NPC_OBERWYN = 47,
    NPC_BRAMHOLD_BIKE = 48,

    // Spells, but for 56.
    SPELL_KIND_TORPEX = 49,
    SPELL_KIND_DISARMIS = 50,
    SPELL_KIND_SAXIFEX = 51,
    SPELL_KIND_IGNIVEX = 52,
    SPELL_KIND_DOLORIX = 53,
    SPELL_KIND_TARDIVIA = 54,
    SPELL_KIND_AEGISCA = 55,
    KIND_FACS_SYNC_EDITOR = 56,
    SPELL_KIND_GLIMMEN = 57,
    SPELL_KIND_RESERAVO = 58,
    SPELL_KIND_SNAKEWHIP = 59,
    SPELL_KIND_THROWN = 60,
    SPELL_KIND_WARDLIGHT = 61,

    KIND_GAME_EFFECT = 66,
    KIND_IMPACT = 67,
    KIND_TERRAIN = 68,
    KIND_CLUTTER = 69,
    KIND_PROBE = 69,
    KIND_PIXLET_NEST = 70,
    KIND_ANIM_PHYS_OBJ = 71,
    KIND_SOUND_EMITTER = 72,
    KIND_REGION = 73,
    KIND_EVENT_REGION = 74,
    KIND_PATH = 75,
    KIND_SQUAD = 76,
    KIND_SPAWNER2 = 78,
    KIND_PICKUP = 80,
    KIND_ANIMATED_OBJECT = 82,
    KIND_HEALTH_VIGNETTE = 83,
    KIND_VIGNETTE = 83,
    KIND_LIGHT = 85,
    KIND_MISSION = 86,
    KIND_PLACE_HOLDER = 87,
    KIND_CAMERA_FIXED_OBJECT = 88,
    KIND_SWITCH = 90,
    KIND_ANIM_LOCATOR = 91,
    KIND_HIT_BOX = 92,
    KIND_NAV_JOIN = 93,
    KIND_LOCATOR = 94,
    KIND_REINFORCEMENT_SPAWNER = 97,
    KIND_THIEVES = 98,
    KIND_CHEST = 99,
    KIND_HACK_DOOR = 100,
    KIND_HACK_DOOR_PUZZLE = 100,
    KIND_BEZIER_SPLINE = 101,
    KIND_EXPLODING_BRAZIER = 102,
    KIND_TURRET = 103,
    KIND_SPELL_CASTING_TARGET = 104,
    KIND_LOGIC_CONTROLLER = 105,
    KIND_DESTRUCTABLE_COVER = 106,
    KIND_SLOW_MOTION_CONTROL = 107,
    KIND_LUT_CONTROL = 108,
};

// Kinds that several types of entities have in common: EntityRef tells these apart by more than the number.
constexpr bool IsSharedEntityKind(int kind)
{
    return kind == KIND_SPLINE_CAMERA || kind == PLAYER_ON_FOOT || kind == KIND_CLUTTER ||
           kind == KIND_VIGNETTE || kind == KIND_HACK_DOOR;
}

constexpr bool IsHeroKind(int kind)
{
    return kind == PLAYER_ON_FOOT || kind == PLAYER_SIDECAR;
}

constexpr bool IsNPCKind(int kind)
{
    return kind >= NPC_NEUTRAL && kind <= NPC_BRAMHOLD_BIKE;
}

constexpr bool IsSpellKind(int kind)
{
    return kind >= SPELL_KIND_TORPEX && kind <= SPELL_KIND_WARDLIGHT && kind != KIND_FACS_SYNC_EDITOR;
}
