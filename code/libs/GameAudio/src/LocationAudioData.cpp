// The loader's reading of a location's sound settings.
#include "Audio/AudioManager.h"
#include "GameAudio/AmbienceMgr.h"
#include "GameAudio/AudioDataLoader.h"
#include "GameAudio/EnvMgr.h"
#include "GameAudio/MissionStateTrigger.h"
#include "GameAudio/MusicConductor.h"
#include "GameDB/NamedData.h"
#include "LevelMgr/LevelMgr.h"
#include "LoaderLocal.h"

namespace
{
TauntSettings s_taunts;

// What the "AudioData" nodes say together; 0 is unset. The first value counts, unless a node overrides.
struct LocationAudio
{
    AkUniqueID m_bed = 0;
    AkUniqueID m_environment = 0;
    AkUniqueID m_location = 0;
    float m_maxAttenuation = 0;
    // Zeros are given explicitly, since 0 is what marks a setting as not yet found.
    TauntSettings m_taunts = { 0, 0, 0, 0, 0 };

    // Call it once per node, in list order. If one node says 5 and a later one 8, 5 stays, unless
    // the later one overrides.
    void Gather(const NamedData& node)
    {
        const bool overrides = node.StringEquals("Override", "true");
        const auto takeId = [&](const char* key, AkUniqueID& id)
        {
            // A key the node lacks leaves the id alone, even when the node overrides.
            if ((overrides || id == 0) && node.Has(key))
                id = AudioManager::GetIDFromString(node.GetText(key));
        };
        const auto takeNumber = [&](const char* key, float& number)
        {
            if (overrides || number == 0)
                number = node.GetFloatDefault(key, number);
        };
        takeId("DefaultAmbienceBed", m_bed);
        takeId("DefaultEnvironment", m_environment);
        takeId("Location", m_location);
        takeNumber("MaxEnvironmentAttenuation", m_maxAttenuation);
        takeNumber("EnemyTauntMinTime", m_taunts.m_enemyMinTime);
        takeNumber("EnemyTauntMaxTime", m_taunts.m_enemyMaxTime);
        takeNumber("PlayerTauntMinTime", m_taunts.m_playerMinTime);
        takeNumber("PlayerTauntMaxTime", m_taunts.m_playerMaxTime);
        takeNumber("TauntProbability", m_taunts.m_probability);
    }

    // Nothing of the last location's stays.
    void Apply() const
    {
        s_taunts = {};
        // Passed on even when 0, so that the last location's bed doesn't linger.
        AmbienceMgr::SetDefaultBed(m_bed);
        if (m_environment != 0)
            EnvMgr::SetDefaultEnvironment(m_environment);
        if (m_maxAttenuation != 0)
            EnvMgr::SetMaxAttenuationDistance(m_maxAttenuation);
        if (m_location != 0)
            AK::SoundEngine::SetState(AudioManager::GetIDFromString("Mission_Location"), m_location);
        // Goes through the five settings by member pointer. One that is 0 or negative keeps the
        // value from the reset above.
        for (float TauntSettings::*const setting :
             { &TauntSettings::m_enemyMinTime, &TauntSettings::m_enemyMaxTime,
               &TauntSettings::m_playerMinTime, &TauntSettings::m_playerMaxTime,
               &TauntSettings::m_probability })
            if (m_taunts.*setting > 0)
                s_taunts.*setting = m_taunts.*setting;
    }
};
}

void ResetTauntSettings()
{
    s_taunts = {};
}

// The reference stays valid, but what it refers to changes when a location is read or the settings
// are reset.
const TauntSettings& AudioDataLoader::GetTauntSettings()
{
    return s_taunts;
}

// Triggers are read as they are met, whereas the sound settings have to wait until all nodes are
// gathered, because a later one may override.
void AudioDataLoader::ReadAudioData()
{
    LocationAudio audio;
    // Each music node replaces the one before, so the last in the list is used.
    const NamedData* music = nullptr;
    for (const NamedData* const node : LevelMgr::GetActiveNamedData())
    {
        if (node->StringEquals("Type", "AudioData"))
            audio.Gather(*node);
        else if (node->StringEquals("Type", "MusicControl"))
            music = node;
        else if (node->StringEquals("Type", "AudioMissionScriptTrigger"))
            MissionStateTrigger::Read(*node);
    }
    // Runs even when no node held sound settings, which is what resets the taunts.
    audio.Apply();
    if (music)
        MusicConductor::ReadMusicControl(*music);
}
