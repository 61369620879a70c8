#pragma once

#include "GameDB/EntityKind.h"
#include "GameDB/GameDB.h"
#include "SoundEngine/SoundEngine.h"

#include <span>

struct NameKey;
struct NamedData;

// In the record of each emitter.
struct SoundEmitterCallbacks
{
    void* m_pOwner;
    void (*m_pfnUpdate)(void* owner);
    // Of the points of a multi-emitter, else null: true when it is one of that emitter's and within reach.
    bool (*m_pfnMultipointQuery)(void* owner, const NameKey& multiEmitter, AkSoundPosition* out);
    void (*m_pfnSetEnabled)(void* owner, bool enabled);
};

// The entities that place sound in the world. Main thread, or the loading thread while a location is loaded.
class SoundEmitterMgr
{
public:
    static constexpr int Kind = KIND_SOUND_EMITTER;

    static void Init();
    static void Reset();
    static void Update();

    // The entity types "SoundEmitter" and "SoundMultiEmitter".
    static bool CreateEmitter(const NamedData* node, GDBHandle* out);
    static bool CreateMultiEmitter(const NamedData* node, GDBHandle* out);

    static void Add(const GDBHandle* owner, SoundEmitterCallbacks* callbacks);
    static void Remove(const GDBHandle* owner);

    static void SetAllEnabled(bool enabled);
    // Of that multi-emitter's points within reach, as many as fit. Returns their number.
    static int GetMultipointPositions(const NameKey& name, std::span<AkSoundPosition> out);
};
