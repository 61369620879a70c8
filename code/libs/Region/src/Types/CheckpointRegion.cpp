/*
 * Saves a checkpoint when the hero enters, then removes the region. Init gathers the spawn place,
 * the companions paired with their places, and the audio events. Places are looked up by name in
 * the active level data at that moment, and m_found tells whether the lookup succeeded.
 */
#include "Region/CheckpointRegion.h"

#include "GameDB/NamedDataItems.h"
#include "LevelMgr/LevelMgr.h"
#include "MissionMgr/MissionMgr.h"
#include "Region/src/RegionLocal.h"

#include <algorithm>
#include <cstring>

namespace
{
CheckpointLocation FindLocation(const NameKey& name)
{
    CheckpointLocation location;
    if (const NamedData* const node = name.IsNone() ? nullptr : LevelMgr::FindActiveNamedData(name))
    {
        node->GetVector("Position", &location.m_position);
        node->GetQuaternion("Rotation", &location.m_rotation);
        location.m_found = true;
    }
    return location;
}

std::uint32_t ReadOptionalEvent(const NamedData& node, const char* key)
{
    // "None", in upper or lower case, stands for no event and gives 0.
    return _stricmp(node.GetText(key), "None") == 0 ? 0 : ReadSoundEvent(node, key);
}
}

bool CheckpointRegion::Create(const NamedData* node, GDBHandle* out)
{
    return CreateRegion<CheckpointRegion>(node, out);
}

bool CheckpointRegion::Init(const NamedData& node)
{
    m_enabled = ReadStartEnabled(node);
    m_spawnLocation = FindLocation(ReadName(node, "PlayerSpawnLocation"));
    m_lstCompanionStarts.Init("CheckpointRegion:CompanionStartLocations", HEAP_MISSION, 2);
    // Pairs go by index: three companions with two locations make two entries, and the third
    // companion is left out.
    const int companions = std::min(CountItems(node, "Companion"), CountItems(node, "Location"));
    for (int i = 0; i < companions; ++i)
        m_lstCompanionStarts.PushBack(
            { FindLocation(ReadItem(node, "Location", i)), ReadItem(node, "Companion", i) });
    m_respawnEventId = ReadOptionalEvent(node, "RespawnEvent");
    m_restartStateEventId = ReadOptionalEvent(node, "RestartStateEvent");
    m_audioResetEventId = ReadOptionalEvent(node, "AudioResetEvent");
    return true;
}

void CheckpointRegion::Update()
{
    // A disabled region skips the base update but can still be asked to go.
    if (m_enabled)
        BaseRegion::Update();
    if (m_entered)
        MissionMgr::SaveCheckpointAt(m_name);
    if (m_entered || IsAskedToGo(*this))
        Remove();
}

void CheckpointRegion::Term()
{
    m_lstCompanionStarts.Reset();
}
