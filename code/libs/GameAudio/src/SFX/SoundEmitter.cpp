// The entity that plays an event while the listener is within its radius.
#include "EmitterSound.h"
#include "Entity/EntityRecord.h"
#include "GameAudio/AudioMath.h"
#include "GameAudio/DialogueController.h"
#include "GameAudio/EnvMgr.h"
#include "GameAudio/SoundEmitterMgr.h"
#include "GameDB/EntityRef.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/GameUtils.h"
#include "PathMgr/Path.h"
#include "Physics/SpPortalMgr.h"
#include "RenderMgr/RenderMgrModel.h"

namespace
{
constexpr float SplineFollowRate = 0.05f;

enum class EmitterType
{
    Point,
    Multipoint, // only a place of a multi-emitter
    Spline,     // slides along a path, as near to the listener as it gets
    Actor,      // only a place from which dialogue is spoken
};

// One allocation per emitter, made by CreateEmitter and freed by Terminate. Managers are given the
// addresses of the handle and the callbacks, so it must not move in between.
struct SoundEmitter
{
    GDBHandle m_handle;
    SoundEmitterCallbacks m_callbacks;
    EmitterType m_type;
    bool m_isEnabled = true;

    Matrix44 m_transform;
    Vec3 m_orientation;
    float m_radius;
    // The distance at the last update. TriggerSound compares it with the new one to notice an
    // entry, and MultipointQuery uses it to tell whether the place is within reach.
    float m_previousDistance;
    EmitterSound m_sound;

    NameKey m_multiEmitter;
    NameKey m_followedName; // its spline, or the entity that it is attached to
    // Found by name once and then kept; cleared when its entity is gone, so that the name is
    // looked up again on the next update.
    GDBHandle m_followed;
    DialogueEntityCallbacks m_dialogue;

    RenderMgrModel* m_pModel;
    bool m_isDestructable;
    AkUniqueID m_destroyedEvent;
};

// Null for as long as there is none of that name.
const GDBEntry* FindFollowed(SoundEmitter& emitter)
{
    if (emitter.m_followedName.IsNone() || !*emitter.m_followedName.GetText())
        return nullptr;
    if (emitter.m_followed.IsNone())
        FindEntity(emitter.m_followedName.GetText(), &emitter.m_followed);
    const GDBEntry* const entry = GameDB::GetEntry(&emitter.m_followed);
    if (!entry)
        emitter.m_followed = {};
    return entry;
}

void Move(SoundEmitter& emitter)
{
    const GDBEntry* const followed = FindFollowed(emitter);
    if (!followed)
        return;
    // An attached emitter takes over the position only and keeps the rotation it was read with.
    if (emitter.m_type != EmitterType::Spline)
        return emitter.m_transform.SetTranslation(followed->m_transform.GetTranslation());

    const Path* const path = EntityRef<Path>(emitter.m_followed).Get();
    if (!path)
        return;
    const Vec3 position = emitter.m_transform.GetTranslation();
    // Starts as the current position, so the emitter stays where it is if the path gives no point.
    Vec3 target = position;
    path->FindNearestPoint(AudioManager::GetListenerPosition(), &target, nullptr);
    // Smoothing from 0 to 1 yields the part of the remaining way to cover in this step: a share of
    // 0.25 moves the emitter a quarter of the way to the target. It thus slides after the listener
    // instead of jumping.
    const float share = AudioMath::SmoothTowards(0, 1, SplineFollowRate, g_gameClock.m_scaledStepSeconds);
    emitter.m_transform.SetTranslation(position + (target - position) * share);
}

// Stops the sound outside the radius and starts it inside; at exactly the radius it does neither.
// With radius 10, a listener going from 11 to 9 has entered: a plain sound plays at once, while a
// random one only gets its next time. On later updates inside, the random sound plays whenever it
// is due, but a plain one that has ended waits for the listener to leave and come back.
void TriggerSound(SoundEmitter& emitter, float distance)
{
    EmitterSound& sound = emitter.m_sound;
    if (distance > emitter.m_radius)
        sound.Stop();
    else if (distance < emitter.m_radius && !sound.IsPlaying())
    {
        const bool hasEntered = emitter.m_previousDistance >= emitter.m_radius;
        if (hasEntered && sound.IsRandom())
            sound.ScheduleNext();
        else if (sound.IsRandom() ? sound.IsDue() : hasEntered)
            sound.Play();
    }
    sound.PostWhenReady();
}

void Update(void* owner)
{
    SoundEmitter& emitter = *static_cast<SoundEmitter*>(owner);
    if (!emitter.m_isEnabled)
        return;
    Move(emitter);
    const Vec3 position = emitter.m_transform.GetTranslation();
    const float distance = Distance(position, AudioManager::GetListenerPosition());
    // A multipoint place makes no sound itself and has no registered game object. It only moves
    // and records its distance, for the multi-emitter that collects it.
    if (emitter.m_type != EmitterType::Multipoint)
    {
        AudioManager::SetRTPCValue(emitter.m_handle.m_id, EnvMgr::DistanceParameter, distance);
        SpPortalMgr::UpdateObject(&emitter.m_handle, emitter.m_transform);
        AudioManager::SetPosition(emitter.m_orientation, position, emitter.m_handle.m_id);
        if (emitter.m_sound.HasEvent())
            TriggerSound(emitter, distance);
    }
    // Has to follow TriggerSound, which still needs the distance of the update before.
    emitter.m_previousDistance = distance;
}

// Leaves out untouched when it returns false. It relies on the last recorded distance, so a new
// place does not count before its first update: ReadPlace starts that distance beyond the radius.
bool MultipointQuery(void* owner, const NameKey& multiEmitter, AkSoundPosition* out)
{
    const SoundEmitter& emitter = *static_cast<SoundEmitter*>(owner);
    if (emitter.m_multiEmitter != multiEmitter || emitter.m_previousDistance >= emitter.m_radius)
        return false;
    *out = { ToAkVector(emitter.m_transform.GetTranslation()), ToAkVector(emitter.m_orientation) };
    return true;
}

void SetEnabled(void* owner, bool enabled)
{
    SoundEmitter& emitter = *static_cast<SoundEmitter*>(owner);
    emitter.m_isEnabled = enabled;
    if (!enabled)
        emitter.m_sound.Stop();
}

// Removes the emitter from the managers before freeing it. The handle lies inside the allocation,
// so the free must stay the last step.
void Terminate(void* data)
{
    SoundEmitter* const emitter = static_cast<SoundEmitter*>(data);
    const GDBHandle* const handle = &emitter->m_handle;
    SoundEmitterMgr::Remove(handle);
    emitter->m_sound.Term();
    AK::SoundEngine::StopAll(handle->m_id);
    AK::SoundEngine::UnregisterGameObj(handle->m_id);
    EnvMgr::RemoveOccludable(handle);
    DialogueController::RemoveEntity(handle);
    if (emitter->m_pModel)
        emitter->m_pModel->Release();
    GameDB::Remove(handle);
    MemMgr::Free(emitter, HEAP_MISSION);
}

EmitterType ReadType(const NamedData& node)
{
    if (node.StringEquals("EmitterType", "Multipoint"))
        return EmitterType::Multipoint;
    if (node.StringEquals("EmitterType", "Spline"))
        return EmitterType::Spline;
    // A missing or unknown type becomes a Point.
    return node.StringEquals("EmitterType", "Actor") ? EmitterType::Actor : EmitterType::Point;
}

// Needs the type to be set already, since it decides which item names the followed entity.
void ReadPlace(SoundEmitter& emitter, const NamedData& node)
{
    Vec3 position = {};
    Quat rotation = QuatIdentity;
    node.GetVector("Position", &position);
    node.GetQuaternion("Rotation", &rotation);
    const Vec3 angles = AudioMath::QuatToEuler(rotation);
    emitter.m_transform = MatrixIdentity;
    MatrixSetRotationXYZ(&emitter.m_transform, angles.x, angles.y, angles.z);
    emitter.m_transform.SetTranslation(position);
    // Taken from the matrix after the rotation has been set, because the position passed to the
    // engine goes with this axis.
    emitter.m_orientation = emitter.m_transform.GetRow(2);

    emitter.m_radius = node.GetFloat("Radius");
    emitter.m_previousDistance = emitter.m_radius + 1; // a listener who starts inside has entered
    emitter.m_followedName =
        node.GetText(emitter.m_type == EmitterType::Spline ? "Spline" : "AttachedToEntity");
}

void ReadSound(SoundEmitter& emitter, const NamedData& node)
{
    const GDBHandle* const handle = &emitter.m_handle;
    const NameKey name = node.GetText("Name");
    AK::SoundEngine::RegisterGameObj(handle->m_id, name.GetText());
    if (node.StringEquals("Occludable", "true"))
        EnvMgr::AddOccludable(handle);

    // An actor gets a game object to speak from, but neither a portal cell nor a sound of its own.
    // Without a name it is not added for dialogue.
    if (emitter.m_type == EmitterType::Actor)
    {
        emitter.m_dialogue.m_actorName = name;
        if (!name.IsNone())
            DialogueController::AddEntity(handle, &emitter.m_dialogue);
        return;
    }
    const int cell = SpPortalMgr::GetNamedCell(node.GetText("Cell"), emitter.m_transform.GetTranslation());
    SpPortalMgr::AddObject(handle, cell, emitter.m_transform);
    emitter.m_sound.Read(node, handle->m_id, emitter.m_type == EmitterType::Point);
}

void ReadModel(SoundEmitter& emitter, const NamedData& node)
{
    emitter.m_pModel = CreateEntityModel(node, emitter.m_transform);
    emitter.m_isDestructable = node.StringEquals("Destructable", "true");
    if (emitter.m_isDestructable)
        emitter.m_destroyedEvent = AudioManager::GetIDFromString(node.GetText("DestroyedAudioEventName"));
}
}

// The order matters: AddEntity is given the handle that later steps register under, the type
// steers how place and sound are read, and the sound's portal cell is looked up with the finished
// transform. The out handle may be null.
bool SoundEmitterMgr::CreateEmitter(const NamedData* node, GDBHandle* out)
{
    SoundEmitter* const emitter = AllocEntity<SoundEmitter>("Entity:SoundEmitter");
    EntityFactory::AddEntity(node, emitter, &emitter->m_handle, Kind, Terminate);
    emitter->m_type = ReadType(*node);
    ReadPlace(*emitter, *node);

    const bool isMultipoint = emitter->m_type == EmitterType::Multipoint;
    if (isMultipoint)
        emitter->m_multiEmitter = node->GetText("MultiEmitter");
    else
        ReadSound(*emitter, *node);
    if (node->StringEquals("Renderable", "true"))
        ReadModel(*emitter, *node);

    // Plain Update would name the member of SoundEmitterMgr here, so the :: is needed to reach the
    // function above. Only multipoint places get a query; for others it is null.
    emitter->m_callbacks = { emitter, ::Update, isMultipoint ? MultipointQuery : nullptr, SetEnabled };
    Add(&emitter->m_handle, &emitter->m_callbacks);
    if (out)
        *out = emitter->m_handle;
    return true;
}
