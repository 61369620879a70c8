#pragma once

#include "Base/Names.h"
#include "GameDB/EntityKind.h"
#include "GameDB/GameDB.h"

#include <cstdint>

struct NamedData;
struct RegionRecord;

// The lists of RegionMgr, in the order in which they are updated. Some hold several types, a few none.
enum RegionList : std::int32_t
{
    REGIONS_PLAIN = 0,
    REGIONS_AUDIO_TRIGGER = 1,
    REGIONS_STING_CAMERA = 2,
    REGIONS_CREATION = 3,
    REGIONS_GAME_EFFECT = 4,
    REGIONS_COVER = 5,
    REGIONS_PLAY_MOVIE = 6,
    REGIONS_CONVERSATION = 7,
    REGIONS_CHARACTER_DIALOGUE = 8,
    REGIONS_CHECKPOINT = 9,
    REGIONS_CONTROL = 10, // of doors, colour grading and points of interest
    REGIONS_KILL_OBJECTS = 11,
    REGIONS_SHOT_AT = 12,
    REGIONS_SET_OBJECTIVE = 13,
    REGIONS_OBJECTIVE_TEXT = 14,
    REGIONS_NO_COVER = 16,
    REGIONS_NO_COVER_AI = 17,
    REGIONS_BALCONY_COVER = 18,
    REGIONS_GAME_EVENT = 20,
    REGIONS_NPC_GOTO = 21,
    REGIONS_EVENT = 23,
    REGIONS_CREATION_LIST = 24,
    REGION_LIST_COUNT = 26,
};

// Sent to its mailbox, this ends a region of a type that reads its mail.
constexpr std::uint32_t MESSAGE_DELETE_REGION = 1;

// What RegionMgr may ask of a type. Its look-ups pass over the regions that do not serve them.
enum RegionServices : std::uint32_t
{
    SERVES_IS_INSIDE = 0x1,
    SERVES_HAS_LEFT = 0x2,
    SERVES_CONTAINS_POINT = 0x4,
    SERVES_FACE_DISTANCES = 0x8,
    SERVES_SET_TRIGGER = 0x10,
};

// Each type has one, as its member `Type`, and is known by that one's address.
struct RegionType
{
    const char* m_pTag; // of its memory
    RegionList m_list;
    std::uint32_t m_services = SERVES_IS_INSIDE | SERVES_SET_TRIGGER;
    EntityKind m_kind = KIND_REGION;
};

// The behaviour of a type. What it does not do is null.
struct RegionCallbacks
{
    void (*m_pfnUpdate)(RegionRecord& region);
    void (*m_pfnDebugDraw)(const RegionRecord& region);
    bool (*m_pfnIsInside)(const RegionRecord& region);
    void (*m_pfnPostCreate)(RegionRecord& region); // once the location's immediate entities are all there
    void (*m_pfnOnLiveEdit)(RegionRecord& region, const NamedData& node);
    void (*m_pfnTerm)(RegionRecord& region); // lets go of everything outside itself
    void (*m_pfnFree)(RegionRecord& region);
};

// What the record of every region starts with. A region that is ended while RegionMgr updates leaves the game
// at once, but its record lasts until the update is over: so it may go on reading itself after a call that
// may have ended it, and need only look at m_removed before it acts again.
struct RegionRecord
{
    const RegionType* m_pType = nullptr;
    const RegionCallbacks* m_pCallbacks = nullptr;
    GDBHandle m_handle;
    NameKey m_name;
    bool m_removed = false;

    static bool Matches(const GDBEntry& entry); // for EntityRef: a region of any type
    static bool IsOfType(const GDBEntry& entry, const RegionType& type);

    // Null when it is of another type.
    template<class T>
    T* As()
    {
        return m_pType == &T::Type ? static_cast<T*>(this) : nullptr;
    }

    bool Serves(RegionServices service) const { return m_pType->m_services & service; }
    void Remove(); // what GameDB::Terminate does to it
};
