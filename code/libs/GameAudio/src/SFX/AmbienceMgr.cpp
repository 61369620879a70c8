/*
 * Plays the ambience around the listener on two beds, each with an audio object and an event of
 * its own. While active, Update looks for up to two regions that hold the listener, writes the
 * wanted events into s_beds, moves the cross-fade and at last compares s_beds with an earlier copy
 * to stop and start what changed. Outside the regions the last bed plays on, or the default one
 * starts, and the nearest path drives a parameter. Init comes first, and Update stays idle until
 * Resume, which SetDefaultBed also calls.
 */
#include "GameAudio/AmbienceMgr.h"

#include "../OwnerList.h"
#include "Audio/AudioManager.h"
#include "Camera/CameraMgr.h"
#include "GameAudio/AudioMath.h"
#include "GameDB/NamedData.h"
#include "GameSys/GameTimer.h"
#include "PathMgr/Path.h"
#include "Player/PlayerMgr.h"
#include "Region/RegionMgr.h"

#include <array>
#include <cfloat>
#include <cmath>
#include <utility>

namespace
{
using Emitter = Owned<AmbienceEmitterRecord>;

constexpr AkUniqueID CrossFadeParameter = AudioManager::GetIDFromString("AmbienceCrossFade");
constexpr AkUniqueID StopBedsEvent = AudioManager::GetIDFromString("Stop_AmbienceBed");
constexpr int PathParameterCount = 15;
constexpr float OffThePath = -1; // the value of a path's parameter; on it, 0 to 100

constexpr float CrossFadeRate = 0.025f;
constexpr float CrossFadeTolerance = 0.01f;
constexpr float PathRate = 0.05f;
constexpr AkTimeMs BedFade = 1000;
constexpr AkTimeMs StopAllFade = 200;

struct Bed
{
    // Travels with the event when the beds are swapped, so the first bed may be on either object.
    AudioObjectId m_object;
    AkUniqueID m_event = 0; // 0: none
    AkPlayingID m_playing = 0;
};
using Beds = std::array<Bed, 2>;

char s_bedObjects[2]; // for their addresses
PooledList<Emitter> s_emitters;
bool s_isActive;
bool s_wasSwitchedOn;
AkUniqueID s_defaultBed;
Beds s_beds;
float s_crossFade; // the weight of the first bed
AkUniqueID s_pathParameter;
float s_pathValue;

AudioObjectId GetBedObject(int index)
{
    return static_cast<AudioObjectId>(reinterpret_cast<std::uintptr_t>(&s_bedObjects[index]));
}

AkUniqueID GetBedEvent(const Emitter& region)
{
    return region.m_pRecord->m_pfnGetBedEvent(region.m_pRecord->m_pOwner);
}

// Both arrays have to be swapped together: PostChanges compares them by index and would otherwise
// stop and restart a bed that should play on.
void SwapBeds(Beds& before)
{
    std::swap(s_beds[0], s_beds[1]);
    std::swap(before[0], before[1]);
}

void KeepFirstBedOnly()
{
    // Needed because CrossFadeTowards sends the first bed nothing when the weight is already
    // within the tolerance.
    AudioManager::SetRTPCValue(s_beds[0].m_object, CrossFadeParameter, 1);
    // Forgets the event and the playing id but keeps the object. PostChanges finds the old values
    // in its copy and stops the sound.
    s_beds[1] = { s_beds[1].m_object };
}

// What plays already stays where it is. Returns the weight of the first bed.
float FollowTwoRegions(const Emitter& first, const Emitter& second)
{
    float weight = 1;
    RegionMgr::GetBlendWeight(AudioManager::GetListenerPosition(), first.m_pOwner, second.m_pOwner, &weight);
    const AkUniqueID firstEvent = GetBedEvent(first);
    const AkUniqueID secondEvent = GetBedEvent(second);
    // Serves as an index below, false for 0 and true for 1. With B and A on the beds, A as the
    // first region and a weight of 0.7, A stays on the second bed, B on the first, and the result
    // is 0.3.
    const bool isSwapped = secondEvent == s_beds[0].m_event || firstEvent == s_beds[1].m_event;
    s_beds[isSwapped].m_event = firstEvent;
    s_beds[!isSwapped].m_event = secondEvent;
    return isSwapped ? 1 - weight : weight;
}

void FollowOneRegion(const Emitter& region, Beds& before)
{
    const AkUniqueID event = GetBedEvent(region);
    // With A and B on the beds at 0.3, being left in the region of B makes B the first bed at 0.7,
    // from where the fade goes on to 1.
    if (event == s_beds[1].m_event)
    {
        SwapBeds(before);
        s_crossFade = 1 - s_crossFade;
    }
    s_beds[0].m_event = event;
    KeepFirstBedOnly();
}

// The bed of the last region plays on.
void FollowNoRegion(Beds& before)
{
    if (s_beds[0].m_event == 0)
    {
        // Undoes an earlier swap, so that the default bed plays on the first object.
        if (s_beds[0].m_object != GetBedObject(0))
            SwapBeds(before);
        s_beds[0].m_event = s_defaultBed;
        // AmbienceRTPC1 to AmbienceRTPC15 all begin as off the path; UpdatePathRTPC then sets the
        // one that the nearest path names.
        for (int number = 1; s_defaultBed != 0 && number <= PathParameterCount; ++number)
        {
            char name[32];
            snprintf(name, sizeof name, "AmbienceRTPC%d", number);
            AudioManager::SetRTPCValue(s_beds[0].m_object, AudioManager::GetIDFromString(name), OffThePath);
        }
    }
    KeepFirstBedOnly();
}

// Under the cameras that do not keep to the player, the listener counts.
Vec3 GetPathReference()
{
    const CameraType camera = CameraMgr::GetActiveCameraType();
    const Player* const player = PlayerMgr::GetCurrentPlayer();
    if (!player || camera == CAMERA_SHOT || camera == CAMERA_DEBUG || camera == CAMERA_ORBEX)
        return AudioManager::GetListenerPosition();
    return player->m_worldMatrix.GetTranslation();
}

void UpdatePathRTPC()
{
    const Vec3 reference = GetPathReference();
    const AmbienceEmitterRecord* nearest = nullptr;
    float nearestDistance = FLT_MAX;
    Vec3 nearestPoint = {};
    // A record without a distance function gets FLT_MAX, which never passes the comparison, so
    // regions are not taken for paths.
    for (const auto& [owner, record] : s_emitters)
    {
        Vec3 point;
        const float distance =
            record->m_pfnDistance ? record->m_pfnDistance(record->m_pOwner, reference, &point) : FLT_MAX;
        if (distance < nearestDistance)
        {
            nearest = record;
            nearestDistance = distance;
            nearestPoint = point;
        }
    }
    if (!nearest)
        return;

    // The cast demands that a record with a distance function has a Path as its m_pOwner, as
    // AddPathEmitter sets it up.
    const float progress = static_cast<Path*>(nearest->m_pOwner)->GetProgressAtPoint(nearestPoint) * 100;
    // A new path starts at its own progress instead of gliding over from the old path's value, and
    // the old parameter goes back to OffThePath.
    if (nearest->m_pathParameter != s_pathParameter)
    {
        s_pathValue = progress;
        AudioManager::SetRTPCValue(s_beds[0].m_object, s_pathParameter, OffThePath);
        s_pathParameter = nearest->m_pathParameter;
    }
    // At a progress of exactly 0 the value heads for 0.1 instead.
    s_pathValue = AudioMath::SmoothTowards(s_pathValue, progress == 0 ? 0.1f : progress, PathRate,
                                           g_gameClock.m_scaledStepSeconds);
    AudioManager::SetRTPCValue(s_beds[0].m_object, s_pathParameter, s_pathValue);
}

void CrossFadeTowards(float target)
{
    // A weight of 0.995 with a target of 1 is close enough and stays as it is.
    if (std::abs(target - s_crossFade) > CrossFadeTolerance)
    {
        s_crossFade =
            AudioMath::SmoothTowards(s_crossFade, target, CrossFadeRate, g_gameClock.m_scaledStepSeconds);
        AudioManager::SetRTPCValue(s_beds[0].m_object, CrossFadeParameter, s_crossFade);
    }
    // Also while it rests: at the edge of an overlap the second bed would start at full volume.
    if (s_beds[1].m_event != 0)
        AudioManager::SetRTPCValue(s_beds[1].m_object, CrossFadeParameter, 1 - s_crossFade);
}

void PostChanges(const Beds& before)
{
    // When a new event stands alone on the first bed, one event on the global object takes the
    // place of separate stops. Otherwise just the beds that changed are stopped, each by its old
    // event on its old object.
    if (s_beds[0].m_event != before[0].m_event && s_beds[1].m_event == 0)
        AudioManager::PostEventWithCallback(nullptr, AudioManager::GetGlobalObject(), StopBedsEvent);
    else
        for (std::size_t i = 0; i < s_beds.size(); ++i)
            if (s_beds[i].m_event != before[i].m_event && before[i].m_playing != 0)
                AudioManager::StopEvent(before[i].m_event, before[i].m_object, BedFade);

    // Has to follow the stops, or StopBedsEvent would be posted after the new bed.
    for (std::size_t i = 0; i < s_beds.size(); ++i)
        if (Bed& bed = s_beds[i]; bed.m_event != 0 && bed.m_event != before[i].m_event)
            bed.m_playing = AudioManager::PostEventWithCallback(nullptr, bed.m_object, bed.m_event);
}

void FollowSwitch()
{
    // The exchange yields the switch as it was at the last call, while s_wasSwitchedOn already
    // holds the new value for the choice below.
    if (std::exchange(s_wasSwitchedOn, g_audioSwitches.m_ambienceOn) != g_audioSwitches.m_ambienceOn)
        s_wasSwitchedOn ? AmbienceMgr::Resume() : AmbienceMgr::StopAll();
}
}

void AmbienceMgr::Init()
{
    s_emitters.Reset(); // of the last game
    s_emitters.Init("Audio:AmbienceMgr:Emitters_LST", HEAP_MAIN, 64, 32);
    s_isActive = false;
    s_wasSwitchedOn = g_audioSwitches.m_ambienceOn;
    s_defaultBed = 0;
    s_beds = { Bed{ GetBedObject(0) }, Bed{ GetBedObject(1) } };
    s_crossFade = 1;
    s_pathParameter = 0;
    s_pathValue = 0;
    AK::SoundEngine::RegisterGameObj(GetBedObject(0), "AmbienceBed1");
    AK::SoundEngine::RegisterGameObj(GetBedObject(1), "AmbienceBed2");
}

void AmbienceMgr::Term()
{
    // Has to come first, as the stops name the objects that are unregistered next.
    StopAll();
    AK::SoundEngine::UnregisterGameObj(GetBedObject(0));
    AK::SoundEngine::UnregisterGameObj(GetBedObject(1));
    s_emitters.Reset();
}

void AmbienceMgr::Update()
{
    FollowSwitch();
    if (!s_isActive)
        return;

    const Emitter* regions[2] = {};
    std::size_t count = 0;
    // The first two matches in the order of the list count, and a third region around the listener
    // is ignored. Path records have no m_pfnIsInside and are skipped.
    for (const Emitter& emitter : s_emitters)
        if (const AmbienceEmitterRecord& record = *emitter.m_pRecord;
            count < std::size(regions) && record.m_pfnIsInside &&
            record.m_pfnIsInside(record.m_pOwner, AudioManager::GetListenerPosition()))
            regions[count++] = &emitter;

    // Two with the same bed are as one.
    if (count == 2 && GetBedEvent(*regions[0]) == GetBedEvent(*regions[1]))
        count = 1;

    // Copied before the beds change, since PostChanges needs the old events, objects and playing
    // ids.
    Beds before = s_beds;
    float crossFade = 1;
    if (count == 2)
        crossFade = FollowTwoRegions(*regions[0], *regions[1]);
    else if (count == 1)
        FollowOneRegion(*regions[0], before);
    else
    {
        FollowNoRegion(before);
        UpdatePathRTPC();
    }
    // Runs before PostChanges, so that a second bed has its weight before its event is posted.
    CrossFadeTowards(crossFade);
    PostChanges(before);
}

void AmbienceMgr::StopAll()
{
    s_isActive = false;
    for (Bed& bed : s_beds)
    {
        if (bed.m_playing != 0)
            AudioManager::StopEvent(bed.m_event, bed.m_object, StopAllFade);
        // With the events cleared, the next active Update sees its beds as new and posts them
        // again.
        bed = { bed.m_object };
    }
}

void AmbienceMgr::Resume()
{
    s_isActive = true;
}

// The default bed is heard after the next Update only if no region holds the listener then.
// Ambience that was stopped is active again after this call.
void AmbienceMgr::SetDefaultBed(AkUniqueID event)
{
    s_defaultBed = event;
    StopAll();
    Resume();
}

void AmbienceMgr::AddEmitter(const GDBHandle* owner, AmbienceEmitterRecord* record)
{
    // Only the addresses are kept, so both must stay valid until RemoveEmitter.
    s_emitters.PushBack({ owner, record });
}

void AmbienceMgr::AddPathEmitter(const GDBHandle* owner, Path* path, const NamedData& node,
                                 AmbienceEmitterRecord* record)
{
    // Squared distances are enough to find the nearest, but another distance function in the same
    // list has to return squares too.
    const auto getDistance = [](void* path, const Vec3& point, Vec3* nearestOut)
    {
        float distanceSquared = FLT_MAX;
        static_cast<Path*>(path)->FindNearestPoint(point, nearestOut, &distanceSquared);
        return distanceSquared;
    };
    *record = { .m_pOwner = path,
                .m_pfnDistance = getDistance,
                .m_pathParameter = AudioManager::GetIDFromString(node.GetText("AmbienceRTPC")) };
    AddEmitter(owner, record);
}

void AmbienceMgr::RemoveEmitter(const GDBHandle* owner)
{
    RemoveOwned(s_emitters, owner);
}
