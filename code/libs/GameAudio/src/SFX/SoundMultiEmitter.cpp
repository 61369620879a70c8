// The entity that plays one event from all of its multipoint emitters that are within reach.
#include "EmitterSound.h"
#include "Entity/EntityRecord.h"
#include "GameAudio/SoundEmitterMgr.h"
#include "gfx/Gfx.h"

#include <algorithm>

namespace
{
constexpr int MaxPositions = 32;

// Each frame one group gathers its positions.
constexpr int GroupCount = 17;
// Counts the living multi-emitters per group: creation raises an entry and Terminate lowers it,
// which lets new ones go where the fewest are.
int s_groupSizes[GroupCount];

struct SoundMultiEmitter
{
    GDBHandle m_handle;
    SoundEmitterCallbacks m_callbacks;
    NameKey m_name;
    bool m_isEnabled = true;
    EmitterSound m_sound;

    std::uint32_t m_group;
    // Stays true once any place has been found. Until then the emitter gathers on every update
    // instead of waiting for its group's turn.
    bool m_hasGathered;
    bool m_hasPositions;
};

void GatherPositions(SoundMultiEmitter& emitter)
{
    AkSoundPosition positions[MaxPositions];
    const int count = SoundEmitterMgr::GetMultipointPositions(emitter.m_name, positions);
    emitter.m_hasPositions = count > 0;
    emitter.m_hasGathered |= emitter.m_hasPositions;
    if (emitter.m_hasPositions)
        AK::SoundEngine::SetMultiplePositions(emitter.m_handle.m_id, positions,
                                              static_cast<std::uint16_t>(count));
    else if (emitter.m_sound.IsPlaying())
    {
        emitter.m_sound.Stop();
        emitter.m_sound.ScheduleNext();
    }
}

// After the first success, gathering happens every 17th frame: group 3 has its turn at frames 3,
// 20 and 37. In between the emitter works with the positions and the answer of the last turn.
void Update(void* owner)
{
    SoundMultiEmitter& emitter = *static_cast<SoundMultiEmitter*>(owner);
    EmitterSound& sound = emitter.m_sound;
    if (!emitter.m_isEnabled || !sound.HasEvent())
        return;
    if (!emitter.m_hasGathered || frameCounter % GroupCount == emitter.m_group)
        GatherPositions(emitter);
    // A plain sound starts again whenever it is not playing and a place is within reach, while a
    // random one also waits until it is due.
    if (emitter.m_hasPositions && !sound.IsPlaying() && (!sound.IsRandom() || sound.IsDue()))
        sound.Play();
    sound.PostWhenReady();
}

void SetEnabled(void* owner, bool enabled)
{
    SoundMultiEmitter& emitter = *static_cast<SoundMultiEmitter*>(owner);
    emitter.m_isEnabled = enabled;
    if (!enabled)
        emitter.m_sound.Stop();
}

// Gives its place in the group back while the record can still be read; the free comes last
// because the handle lies inside it.
void Terminate(void* data)
{
    SoundMultiEmitter* const emitter = static_cast<SoundMultiEmitter*>(data);
    --s_groupSizes[emitter->m_group];
    SoundEmitterMgr::Remove(&emitter->m_handle);
    emitter->m_sound.Term();
    AK::SoundEngine::StopAll(emitter->m_handle.m_id);
    AK::SoundEngine::UnregisterGameObj(emitter->m_handle.m_id);
    GameDB::Remove(&emitter->m_handle);
    MemMgr::Free(emitter, HEAP_MISSION);
}
}

bool SoundEmitterMgr::CreateMultiEmitter(const NamedData* node, GDBHandle* out)
{
    SoundMultiEmitter* const emitter = AllocEntity<SoundMultiEmitter>("Entity:SoundMultiEmitter");
    // Picks the first of the smallest groups: sizes 2, 1, 1 give group 1. It is counted before
    // AddEntity is handed Terminate, which takes the count back.
    emitter->m_group = static_cast<std::uint32_t>(std::ranges::min_element(s_groupSizes) - s_groupSizes);
    ++s_groupSizes[emitter->m_group];
    EntityFactory::AddEntity(node, emitter, &emitter->m_handle, Kind, Terminate);

    emitter->m_name = node->GetText("Name");
    AK::SoundEngine::RegisterGameObj(emitter->m_handle.m_id, emitter->m_name.GetText());
    emitter->m_sound.Read(*node, emitter->m_handle.m_id, true);
    if (emitter->m_sound.HasEvent())
        emitter->m_sound.ScheduleNext();

    // The null query makes GetMultipointPositions pass over multi-emitters, so they never count as
    // places themselves.
    emitter->m_callbacks = { emitter, ::Update, nullptr, SetEnabled };
    Add(&emitter->m_handle, &emitter->m_callbacks);
    if (out)
        *out = emitter->m_handle;
    return true;
}
