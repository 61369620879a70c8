/*
 * Gives the mission scripts short calls for entities, regions, spawners, the screen, sound and
 * saved numbers. Most of them resolve a name, act on what they find and answer false, null or
 * nothing when it is absent, so callers need no checks of their own. No pointer to an entity is
 * kept between calls. The finer questions are built from the simpler ones, so a change to a basic
 * test such as Exists or HasMovieFinished reaches several others.
 */
#include "ScriptTools.h"

#include "Audio/AudioManager.h"
#include "Camera/CameraMgr.h"
#include "Camera/SplineCamera.h"
#include "Entity/AnimPhysObj.h"
#include "Entity/AnimatedObject.h"
#include "Entity/DestructableCover.h"
#include "Entity/GameEffect.h"
#include "Entity/HackDoor.h"
#include "Entity/Spawner2.h"
#include "GameAudio/DialogueController.h"
#include "GameAudio/MusicConductor.h"
#include "GameDB/EntityRef.h"
#include "GameDB/NamedDataItems.h"
#include "GameUtils/GameSettings.h"
#include "GameUtils/GameUtils.h"
#include "MissionMgr/Mission.h"
#include "MissionMgr/MissionMgr.h"
#include "MissionMgr/PersistentDataMgr.h"
#include "Npc/Grimcloak2.h"
#include "Player/PlayerMgr.h"
#include "Region/ConversationRegions.h"
#include "Region/RegionMgr.h"
#include "Region/RegionMovies.h"
#include "ceFrontEnd/GameEventManager.h"
#include "gfx/Gfx.h"

#include <algorithm>
#include <cfloat>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <cstring>

void CreateEntities(std::initializer_list<const char*> names)
{
    for (const char* name : names)
        CreateEntityIfAbsent(name);
}

void OnCreateNamedEntity(const char* name, CeScreen*)
{
    // An event may come without a name, or with an empty one; both are ignored.
    if (name && *name)
        CreateEntities({ name });
}

void KillEntities(std::initializer_list<const char*> names)
{
    for (const char* name : names)
        KillEntity(false, name);
}

bool Exists(const char* name)
{
    return FindEntity(name) != nullptr;
}

void HideProp(const char* name)
{
    if (AnimatedObject* const prop = EntityRef<AnimatedObject>::Find(name).Get())
        prop->SetVisible(false);
}

void StartPlacedEffect(const char* name)
{
    if (GameEffect* const effect = EntityRef<GameEffect>::Find(name).Get())
    {
        effect->Start();
        effect->SetBlend(1);
    }
}

void StopPlacedEffect(const char* name)
{
    if (GameEffect* const effect = EntityRef<GameEffect>::Find(name).Get())
        effect->Stop(true);
}

void OpenJoins(std::initializer_list<const char*> joins, bool open)
{
    for (const char* join : joins)
        SetNavJoinState(open, join);
}

void OpenDoor(const char* name)
{
    if (AnimPhysObj* const door = EntityRef<AnimPhysObj>::Find(name).Get())
        door->OpenDoor();
}

void CloseDoor(const char* name)
{
    if (AnimPhysObj* const door = EntityRef<AnimPhysObj>::Find(name).Get())
        door->CloseDoor();
}

void MoveLid(const char* name, bool open)
{
    if (AnimPhysObj* const door = EntityRef<AnimPhysObj>::Find(name).Get())
        door->RequestOpen(open);
}

bool IsDoorOpen(const char* name)
{
    const AnimPhysObj* const door = EntityRef<AnimPhysObj>::Find(name).Get();
    return door && !door->IsDoorClosed();
}

bool IsHackDoorDone(const char* name)
{
    const HackDoor* const door = EntityRef<HackDoor>::Find(name).Get();
    return door && door->m_state == HackDoor::DONE;
}

float LevelDistance(const Vec3& a, const Vec3& b)
{
    // Uses x and z only: from (0, 5, 0) to (3, 0, 4) is 5, whatever the heights.
    return std::hypot(a.x - b.x, a.z - b.z);
}

bool IsHeroIn(const char* region)
{
    return RegionMgr::IsInRegion(region);
}

bool HasHeroReached(const char* region)
{
    return RegionMgr::IsInRegion(region) || RegionMgr::HasLeftRegion(region);
}

bool TakeRegion(const char* region)
{
    // The answer is taken before the region is killed, since it could not be asked for afterwards.
    const bool inside = IsHeroIn(region);
    if (inside)
        KillEntity(false, region);
    return inside;
}

DestructableCover* SetCoverStage(const char* name, int stage)
{
    DestructableCover* const cover = EntityRef<DestructableCover>::Find(name).Get();
    // With four stages, 2 goes to stage 2, while 7 and -1 both go to stage 3. A cover without
    // stages is left alone, as its last one would be -1, but is still returned.
    if (cover && cover->m_stageCount > 0)
        cover->GoToStage(stage >= 0 && stage < cover->m_stageCount ? stage : cover->m_stageCount - 1);
    return cover;
}

void PlaceEntityAtLocator(const char* name, const char* locator)
{
    Vec3 position;
    Grimcloak2* const soldier = EntityRef<Grimcloak2>::Find(name).Get();
    // Only the translation changes, so the soldier keeps the way he faces.
    if (soldier && GetLocatorPosition(locator, &position))
        soldier->m_worldMatrix.SetTranslation(position);
}

bool GetLocatorPosition(const char* locator, Vec3* out)
{
    // A local takes the result first, so that the caller's value stays as it was when the lookup
    // fails.
    Vec3 position;
    const bool found = GetCreationTransform(locator, &position);
    if (found)
        *out = position;
    return found;
}

Matrix44 GetLocatorMatrix(const char* locator)
{
    Vec3 position = {};
    Quat rotation = QuatIdentity;
    if (!GetCreationTransform(locator, &position, &rotation))
        return MatrixIdentity;
    Matrix44 matrix;
    MatrixFromQuatPos(&matrix, rotation, position);
    return matrix;
}

void SetTargetEnabled(const GDBHandle& entity, bool on)
{
    NPC* const npc = NPC::Find(entity);
    if (!npc)
        return;
    // Taken out even when it is to be turned on, so that it is registered anew with its present
    // category. Whoever changes m_category has to call this afterwards.
    TargetMgr::UnregisterTarget(&npc->m_handle);
    if (on)
        TargetMgr::RegisterTarget(&npc->m_handle, &npc->m_targetable, npc->m_category);
}

bool IsSpawnerFinished(const char* name)
{
    const Spawner2* const spawner = EntityRef<Spawner2>::Find(name).Get();
    return spawner && spawner->IsFinished();
}

bool HasSpawnerMembersLeft(const char* name)
{
    const Spawner2* const spawner = EntityRef<Spawner2>::Find(name).Get();
    return spawner && spawner->GetRemainingCount() > 0;
}

bool IsSpawnerBeaten(const char* name)
{
    return Exists(name) && !HasSpawnerMembersLeft(name);
}

// IsFinished is asked before the wave, because without a current wave the second test is false,
// and a finished spawner would never count. One that has no wave yet and is not finished answers
// false.
bool HaveAllCome(const char* name)
{
    const Spawner2* const spawner = EntityRef<Spawner2>::Find(name).Get();
    return spawner &&
           (spawner->IsFinished() || (spawner->m_pCurrentWave && spawner->m_pCurrentWave->IsFullySpawned()));
}

bool IsSpawnerDead(const char* name)
{
    const Spawner2* const spawner = EntityRef<Spawner2>::Find(name).Get();
    return spawner && spawner->IsCurrentWaveDead();
}

bool IsSpawnerGone(const char* name)
{
    const Spawner2* const spawner = EntityRef<Spawner2>::Find(name).Get();
    return spawner && spawner->IsCurrentWaveGone();
}

bool IsMemberDead(const char* name, int member)
{
    const Spawner2* const spawner = EntityRef<Spawner2>::Find(name).Get();
    // The wave pointer can be null, so it is tested before use. The member number is handed on
    // unchecked.
    return spawner && (spawner->IsFinished() ||
                       (spawner->m_pCurrentWave && spawner->m_pCurrentWave->IsMemberDead(member)));
}

void KillSpawners(std::initializer_list<const char*> spawners)
{
    for (const char* name : spawners)
        if (Spawner2* const spawner = EntityRef<Spawner2>::Find(name).Get())
        {
            // The stop is set before the wave is killed, so that its end does not bring on
            // another. The entity goes last, as the pointer is used until then.
            spawner->m_stopAfterWave = true;
            spawner->KillCurrentWaveMembers(false);
            KillEntity(false, name);
        }
}

bool IsPointOnScreen(const Vec3& point, float width, float height)
{
    Vec3 pixel;
    if (!CameraMgr::ProjectToScreen(point, &pixel))
        return false;
    const float halfWidth = Gfx::GetBackBufferWidth() / 2.0f;
    const float halfHeight = Gfx::GetBackBufferHeight() / 2.0f;
    // Maps each pixel coordinate to a range from -1 to 1 across the screen. On a width of 1920,
    // pixel 1440 gives 1440 / 960 - 1 = 0.5, which is inside for a width of 0.6 but outside for
    // 0.5.
    return std::abs(pixel.x / halfWidth - 1) < width && std::abs(pixel.y / halfHeight - 1) < height;
}

bool IsLocatorOnScreen(const char* locator, float width, float height)
{
    Vec3 position;
    return GetLocatorPosition(locator, &position) && IsPointOnScreen(position, width, height);
}

void SetHeroCasts(bool on)
{
    if (Player* const hero = PlayerMgr::GetCurrentPlayer())
        hero->m_permissions.m_cast = on;
}

void HideReticule()
{
    // Besides limiting the effect to such a chase, this test is what allows the cast of the
    // camera's owner to SplineCamera below.
    if (!CameraMgr::IsAimingSplineCameraActive())
        return;
    CameraMgr::SetReticuleState(RETICULE_HIDDEN);
    static_cast<SplineCamera*>(CameraMgr::GetActiveCameraOwner())->m_flags |= SPLINE_CAMERA_RETICULE_HIDDEN;
}

bool PlayScreenMovie(const char* name, bool keepRunning)
{
    CeMovie* const movie = CeFrontEndMgr::FindMovieAndBind(name);
    // Without keepRunning a movie that is already playing is asked for again; with it, the running
    // one is left to go on.
    if (!movie || (keepRunning && !IsScreenMovieDone(name)))
        return false;
    PlayRegionMovie(movie, MovieWithListener);
    return true;
}

bool IsScreenMovieDone(const char* name)
{
    // A missing movie counts as done here but not in HasMovieFinished, so a script that waits on
    // this test cannot hang on one.
    return !CeFrontEndMgr::FindMovie(name) || HasMovieFinished(name);
}

bool HasMovieFinished(const char* name)
{
    CeMovie* const movie = CeFrontEndMgr::FindMovie(name);
    const CePlayingMovie* const playing = movie ? CeFrontEndMgr::FindPlayingMovie(movie) : nullptr;
    // Not being among the playing movies is enough, so one that was never started also counts as
    // finished. A script that waits for the end must first have seen it run.
    return movie && (!playing || playing->HasEnded());
}

static void FireFade(const char* event, float seconds)
{
    // The event takes its time as text: 0.2 is sent as "0.2". With %g's six digits, a float fits
    // easily into this buffer.
    char text[32];
    snprintf(text, sizeof text, "%g", seconds);
    GameEventManager::Fire(event, text);
}

void FadeOut(float seconds)
{
    FireFade("FadeOut", seconds);
}

void FadeIn(float seconds)
{
    FireFade("FadeIn", seconds);
}

bool HasSeenCredits()
{
    return g_gameSettings.m_storyProgress == NameHash("credits");
}

void TriggerDialogue(const char* name)
{
    if (TriggerDialogueRegion* const region = RegionMgr::FindRegion<TriggerDialogueRegion>(name))
    {
        region->m_startRequested = true;
        // Lifts the limit on how far off the speakers may be. Nothing here puts the old distance
        // back.
        region->m_actorsMaxDistance = FLT_MAX;
    }
}

void SetMusicState(const char* state)
{
    MusicConductor::m_pSpecialMissionState = state;
}

void SaveNumber(const MissionRecord& mission, const char* name, int value)
{
    // Without a chunk for this mission the number is dropped silently.
    if (PersistentDataChunk* const chunk = MissionMgr::GetMissionChunk(mission.m_missionIndex))
        chunk->SetS32(chunk->AddS32(name), value);
}

int LoadNumber(const MissionRecord& mission, const char* name)
{
    // Stays 0 when the chunk or the name is not found, so a saved 0 looks the same as no number. A
    // script that must tell them apart has to save something else.
    std::int32_t value = 0;
    if (const PersistentDataChunk* const chunk = MissionMgr::GetMissionChunk(mission.m_missionIndex))
        chunk->GetS32(chunk->Find(name), &value);
    return value;
}

bool ReadEventNumber(const char* data, int minimum, int maximum, int* out)
{
    if (!data)
        return false;
    int number = 0;
    const auto [end, error] = std::from_chars(data, data + strlen(data), number);
    // Reading stops at the first character that does not fit: "12abc" gives 12, and "abc" leaves
    // 0, which passes only if the range includes it. An overflowing number also leaves 0, so that
    // error is refused by itself.
    if (error == std::errc::result_out_of_range || number < minimum || number > maximum)
        return false;
    *out = number;
    return true;
}
