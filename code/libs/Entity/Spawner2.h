#pragma once

#include "Entity/EntityMgr.h"
#include "GameDB/EntityKind.h"
#include "GameDB/EntityRef.h"
#include "GameDB/NamedData.h"

#include <array>
#include <span>

struct Grimcloak2;
struct Squad;

// What happens to music and to the companions' talk at one moment of a spawner's life.
struct Spawner2Cue
{
    std::int32_t m_musicEvent = -1; // none
    bool m_enableDialogue = false;
    bool m_disableDialogue = false;
    std::int32_t m_enableValue = 0;
    std::int32_t m_disableValue = 0;

    void Fire() const;
};

// What all members of a spawner share.
struct Spawner2SquadSettings
{
    NameKey m_name; // of the spawner
    EntityRef<Squad> m_squad;
    GDBHandle m_spawnedTarget; // whom its soldiers fight; none: their own choice
};

// One who is sent, or will be. He comes from a template: creation data whose "Creation" is not "Immediate".
struct Spawner2Member
{
    enum class Death
    {
        Usual,
        Cowboy,
        CowboyShort,
    };

    GDBHandle m_handle; // none until he is spawned
    NameKey m_name;     // the same
    std::int32_t m_kind = -1;
    NameKey m_template; // none: he never comes
    Vec3 m_position = {};
    Quat m_rotation = QuatIdentity;
    NameKey m_objectivePosition; // none: the template's, as the next
    NameKey m_flitstrideType;
    Death m_death = Death::Usual;
    bool m_closeObjective = false;
    bool m_notTargetable = false; // by other characters
    bool m_noReaction = false;
    std::span<NameKey> m_triggeredRegions; // which he triggers

    void Spawn(const Spawner2SquadSettings& settings, std::span<const NameKey> tetherRegions);

    Grimcloak2* GetGrimcloak2() const; // null when he is none, or gone
    bool HasSpecialArrival() const;
    // One who is not spawned counts as the flag says.
    bool IsGone(bool ifNotSpawned) const;
    bool IsHealthZero(bool ifNotSpawned) const; // dead, or gone
    // Spawned, and dead since. Anything but a soldier or a spider counts as dead once it has been made.
    bool IsDead() const;
};

struct Spawner2Wave
{
    float m_initialDelay = 0; // seconds
    bool m_initialBatchPending = false;
    std::int32_t m_initial = 0;
    std::int32_t m_maximumSpawned = 0; // alive at once after the first batch; -1: any number
    float m_rate = 0;                  // seconds from one to the next
    float m_nextSpawnTime = -1;        // on the scaled game clock
    bool m_stopSpawning = false;       // those who have not come count as dead and gone
    std::size_t m_nextMember = 0;
    std::span<Spawner2Member> m_members;
    std::span<Spawner2Member> m_onCompleteChildren; // all come when the wave is complete
    const Spawner2SquadSettings* m_pSettings = nullptr;
    std::span<NameKey> m_tetherRegions; // in which its soldiers take cover
    std::int32_t m_midWaveMemberNumber = 0;
    bool m_healthZeroFired = false;
    bool m_awareFired = false;
    bool m_midWaveFired = false;
    Spawner2Cue m_startCue;
    Spawner2Cue m_awareCue;
    Spawner2Cue m_midWaveCue;
    Spawner2Cue m_endCue;

    bool IsFullySpawned() const;
    bool AreAllMembersGone() const; // false until it is fully spawned, as the next
    bool AreAllMembersHealthZero() const;
    int GetRemainingCount() const; // of those who are not dead, the ones to come too
    float GetRemainingFraction() const;
    Spawner2Member* GetLastRemainingMember(); // when exactly one remains, and he has come
    bool IsMemberDead(int index) const;
    Spawner2Member* GetMember(int index) // null past the end
    {
        return index >= 0 && static_cast<std::size_t>(index) < m_members.size() ? &m_members[index] : nullptr;
    }
    int GetMemberCount() const { return static_cast<int>(m_members.size()); }
};

// Sends soldiers, spiders and effects in waves, one wave after the other. Main thread, or the loading thread
// while a location is loaded.
struct Spawner2
{
    static constexpr int Kind = KIND_SPAWNER2;
    static inline bool ShowWaves = false; // a live tweak

    EntityCallbacks m_callbacks = {};
    GDBHandle m_handle;
    std::span<Spawner2Wave> m_waves;
    Spawner2Wave* m_pCurrentWave = nullptr; // null before the first, and after the last
    Spawner2SquadSettings m_settings;
    Spawner2Cue m_startCue;
    Spawner2Cue m_endCue;
    bool m_started = false;
    bool m_stopAfterWave = false; // scripts set it
    bool m_finished = false;      // it has stopped after a wave
    const NamedData* m_pNode = nullptr;
    Vec3 m_position = {};
    std::int32_t m_currentWaveIndex = 0;
    std::int32_t m_memberCount = 0; // of all waves
    bool m_neverDies = false;
    bool m_scriptControlled = false;

    // One who is dismissed after the other; begun anew with each wave.
    struct
    {
        std::size_t m_next = 0;
        float m_time = 0; // of the next one, on the scaled game clock
    } m_dismissal;

    static bool Create(const NamedData* node, GDBHandle* out);
    static void Term(void* spawner);

    // Past its last wave, or stopped after one. Not so before it has started.
    bool IsFinished() const;
    // For scripts, to which a finished spawner is a beaten one: nobody of the current wave is left, all that
    // it has to send included.
    bool IsCurrentWaveGone() const;
    bool IsCurrentWaveDead() const;   // the same, also while they lie about
    Spawner2Wave* GetWave(int index); // null past the end
    int GetRemainingCount() const;
    float GetCurrentWaveRemainingFraction() const;
    bool IsFirstWaveThirdMemberDead() const;

    // Of the current wave, if there is one.
    void KillCurrentWaveMembers(bool atOnce); // else soldiers leave by themselves
    void RequestKillForCurrentWave();         // soldiers die where they stand
    void DismissCurrentWaveInTurn();          // called in each frame, it sends one away every half second
    void ClearCurrentWaveTethers();
};
