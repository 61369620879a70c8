/*
 * Keeps the callbacks of single and multi-emitters in one list and drives them through their
 * function pointers. A multi-emitter's update comes back into GetMultipointPositions, which walks
 * the same list while Update is still walking it, so update callbacks must not add or remove
 * emitters.
 */
#include "GameAudio/SoundEmitterMgr.h"

#include "../OwnerList.h"

namespace
{
PooledList<Owned<SoundEmitterCallbacks>> s_emitters;
}

void SoundEmitterMgr::Init()
{
    s_emitters.Init("Audio:SoundEmitterMgr:Emitters_LST", HEAP_MISSION, 256);
}

void SoundEmitterMgr::Reset()
{
    s_emitters.Reset();
}

void SoundEmitterMgr::Update()
{
    for (const auto& [owner, emitter] : s_emitters)
        emitter->m_pfnUpdate(emitter->m_pOwner);
}

void SoundEmitterMgr::Add(const GDBHandle* owner, SoundEmitterCallbacks* callbacks)
{
    s_emitters.PushBack({ owner, callbacks });
}

void SoundEmitterMgr::Remove(const GDBHandle* owner)
{
    RemoveOwned(s_emitters, owner);
}

void SoundEmitterMgr::SetAllEnabled(bool enabled)
{
    for (const auto& [owner, emitter] : s_emitters)
        emitter->m_pfnSetEnabled(emitter->m_pOwner, enabled);
}

int SoundEmitterMgr::GetMultipointPositions(const NameKey& name, std::span<AkSoundPosition> out)
{
    std::size_t count = 0;
    // The query's bool adds 0 or 1, so a slot that one emitter declines is offered to the next.
    // Once out is full, further emitters are not asked.
    for (const auto& [owner, emitter] : s_emitters)
        if (count < out.size() && emitter->m_pfnMultipointQuery)
            count += emitter->m_pfnMultipointQuery(emitter->m_pOwner, name, &out[count]);
    return static_cast<int>(count);
}
