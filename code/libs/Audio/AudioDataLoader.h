#pragma once

// Which sound banks are loaded: the global ones, the location's, those of spells and footsteps.
class AudioDataLoader
{
public:
    // Starts the sound engine for a language code; English when it is null.
    static void InitLanguage(const char* language);
    static void Init();
    static void Term();

    static void LoadGlobalData(); // on the loading thread

    // The location's data: the banks when it is loaded, then the settings of its sound.
    static void ReadLevelAudioNodes();
    static void ReadAudioData();
    static void UnloadLevelBanks();

    static void ApplyFootstepBanks(); // once a frame
};
