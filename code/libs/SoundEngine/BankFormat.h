#pragma once

#include <cstdint>

// A sound bank, little-endian and used in place:
//
//     header | seven tables | labels and WAV files (16-bit, mono or stereo, any rate)
//
// Offsets count from the bank's first byte. Tables of records with an id are sorted by it. Ids are looked up
// in all loaded banks, the newest first, so an event may play a sound of another bank.

struct BankTable
{
    std::uint32_t m_offset;
    std::uint32_t m_count;
};

struct BankHeader
{
    static constexpr std::uint32_t Tag = 0x4B4E4253; // "SBNK"
    static constexpr std::uint32_t Version = 1;

    std::uint32_t m_tag;
    std::uint32_t m_version;
    BankTable m_buses; // of the first bank, "Init", only
    BankTable m_sounds;
    BankTable m_markers;
    BankTable m_choices;
    BankTable m_rows;
    BankTable m_events;
    BankTable m_actions;
};
static_assert(sizeof(BankHeader) == 64);

// A parameter that scales a volume by value / full, within 0 to 1; by 1 until it is set.
struct BankVolume
{
    std::uint32_t m_parameter; // 0: none
    float m_full;
};

struct BankBus
{
    std::uint32_t m_id;
    std::uint32_t m_parent; // 0: none
    BankVolume m_volume;
    std::uint32_t m_meterParameter; // 0: none
    std::uint32_t m_isMotion;       // unheard: the peak of its sounds drives the pad's motors
};
static_assert(sizeof(BankBus) == 24);

enum BankSoundFlags : std::uint32_t
{
    SOUND_LOOPS = 1,
    SOUND_STREAMED = 2, // from a file of its own, which has the sound's id
    SOUND_LANGUAGE_SPECIFIC = 4,
};

struct BankSound
{
    std::uint32_t m_id;
    std::uint32_t m_bus;
    std::uint32_t m_flags;
    std::uint32_t m_waveOffset;
    std::uint32_t m_waveSize;
    float m_gain;
    float m_range; // falls linearly from 1 m to silence here; 0: it has no place
    BankVolume m_volume;
    std::uint32_t m_pitchParameter; // in cents
    std::uint32_t m_firstMarker;    // its markers are in the order of their positions
    std::uint32_t m_markerCount;
};
static_assert(sizeof(BankSound) == 48);

struct BankMarker
{
    std::uint32_t m_position; // in milliseconds
    std::uint32_t m_labelOffset;
};
static_assert(sizeof(BankMarker) == 8);

enum class ChoiceKind : std::uint32_t
{
    Random,
    Switch,
    State,
    Argument, // of a dialogue event
};

// Tries the row of its key, then the row of any key.
struct BankChoice
{
    std::uint32_t m_id;
    ChoiceKind m_kind;
    std::uint32_t m_group; // or the index of the argument
    std::uint32_t m_firstRow;
    std::uint32_t m_rowCount;
};
static_assert(sizeof(BankChoice) == 20);

struct BankRow
{
    static constexpr std::uint32_t AnyKey = 0;

    std::uint32_t m_key;
    std::uint32_t m_target; // a sound or a choice
};
static_assert(sizeof(BankRow) == 8);

struct BankEvent
{
    std::uint32_t m_id;
    std::uint32_t m_firstAction;
    std::uint32_t m_actionCount;
};
static_assert(sizeof(BankEvent) == 12);

// Pause and mute are flags of a bus, not counts: pausing twice takes one resume, and resuming a bus does not
// wake one below it that was paused by itself.
enum class ActionKind : std::uint32_t
{
    Play, // a sound or a choice
    Stop, // a sound or a bus
    Pause,
    Resume,
    Mute,
    Unmute,
    SetState, // the target is the group
};

struct BankAction
{
    ActionKind m_kind;
    std::uint32_t m_target;
    std::uint32_t m_value;      // the fade in milliseconds, or the state
    std::uint32_t m_allObjects; // of a stop: not only on the event's own object
};
static_assert(sizeof(BankAction) == 16);
