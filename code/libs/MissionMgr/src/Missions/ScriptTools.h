#pragma once

#include "Base/Math.h"
#include "Base/Names.h"
#include "Base/PooledList.h"
#include "GameDB/GameDB.h"
#include "GameSys/GameTimer.h"

#include <initializer_list>

struct CeScreen;
struct DestructableCover;
struct MissionRecord;
struct NamedData;

// What the missions' scripts do with the things of their location. Everything goes by name, and is looked up
// each time: what is missing, or has gone, skips that act alone. Main thread.

// How far a state is that goes step by step. It belongs into the script's record; the state's enter phase
// makes it anew.
struct ScriptStep
{
    int m_step = 0;
    float m_startTime = g_gameClock.m_totalSeconds;
    std::uint32_t m_done = 0;

    void GoTo(int step)
    {
        m_step = step;
        m_startTime = g_gameClock.m_totalSeconds;
    }
    float GetSeconds() const { return g_gameClock.m_totalSeconds - m_startTime; } // in this step
    bool Has(int number) const { return m_done & 1u << number; }
    // True at its first call for each number from 0 to 31.
    bool Once(int number)
    {
        const bool first = !Has(number);
        m_done |= 1u << number;
        return first;
    }
};

// ---- Things

void CreateEntities(std::initializer_list<const char*> names); // those that are not there yet
void OnCreateNamedEntity(const char* name, CeScreen*);         // for an event that names it
void KillEntities(std::initializer_list<const char*> names);
bool Exists(const char* name);
void HideProp(const char* name); // an "AnimatedObject"
void StartPlacedEffect(const char* name);
void StopPlacedEffect(const char* name);
void OpenDoor(const char* door);
void CloseDoor(const char* door);
void MoveLid(const char* door, bool open); // whatever its state
bool IsDoorOpen(const char* door);         // false without it
bool IsHackDoorDone(const char* hackDoor);
void OpenJoins(std::initializer_list<const char*> joins, bool open); // between grids of the navigation

// The hero is in that region. The next also counts one who has been there and left, the third ends the
// region when it is true, so that the script acts once.
bool IsHeroIn(const char* region);
bool HasHeroReached(const char* region);
bool TakeRegion(const char* region);
float LevelDistance(const Vec3& a, const Vec3& b); // without heights

// To the last stage for one that it does not have. Null without such a cover.
DestructableCover* SetCoverStage(const char* cover, int stage);
void PlaceEntityAtLocator(const char* soldier, const char* locator);
// False, and `out` untouched, without such creation data or its "Position".
bool GetLocatorPosition(const char* locator, Vec3* out);
Matrix44 GetLocatorMatrix(const char* locator); // the identity without one

// Whether anybody may aim at it.
void SetTargetEnabled(const GDBHandle& entity, bool on);

// ---- Spawners

// Each is false without such a spawner: where a missing one counts as done, the caller asks `Exists` too.
bool IsSpawnerFinished(const char* spawner);
// Of all its waves, the ones to come too. A missing spawner has nobody left, and is not beaten either.
bool HasSpawnerMembersLeft(const char* spawner);
bool IsSpawnerBeaten(const char* spawner);
// Of its current wave. A finished spawner has none, and is past all of these.
bool HaveAllCome(const char* spawner);
bool IsSpawnerDead(const char* spawner);
bool IsSpawnerGone(const char* spawner); // nor does anybody lie about
bool IsMemberDead(const char* spawner, int member);
// Sends its soldiers home, and ends it.
void KillSpawners(std::initializer_list<const char*> spawners);

// ---- The screen

// By the share of half the screen's width and height that counts, from its middle.
bool IsPointOnScreen(const Vec3& point, float width, float height);
bool IsLocatorOnScreen(const char* locator, float width, float height);
void SetHeroCasts(bool on);
void HideReticule(); // of a chase in which he can aim

// Once, in game time. False without such a movie, and with `keepRunning` while it plays.
bool PlayScreenMovie(const char* movie, bool keepRunning = false);
bool IsScreenMovieDone(const char* movie); // also true for one that is missing
bool HasMovieFinished(const char* movie);  // it is there, and rests
// Particles and flares alone; the picture stays.
void FadeOut(float seconds);
void FadeIn(float seconds);

bool HasSeenCredits(); // the player has finished the story, at any time

// ---- Talk and music

void TriggerDialogue(const char* region); // wherever the hero and its speakers are
// For the location's mission-state triggers. The text is kept by address.
void SetMusicState(const char* state);

// ---- Numbers of a script, in its mission's part of the saved game. 0 for one that was never saved.

void SaveNumber(const MissionRecord& mission, const char* name, int value);
int LoadNumber(const MissionRecord& mission, const char* name);

// The number that a game event brings; a text without one is 0. False, and `out` untouched, outside the
// range.
bool ReadEventNumber(const char* data, int minimum, int maximum, int* out);
