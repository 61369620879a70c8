/*
 * Plays the main menu's music and ambience and manages their sound bank. Start and LoadBank may
 * come in either order: s_isPlaying records that music is wanted, and whichever of Start and the
 * load's end comes last posts it. UnloadBank stops the music first.
 */
#include "GameAudio/FEMusic.h"

#include "Audio/AudioManager.h"
#include "GameAudio/AudioDataLoader.h"

namespace
{
constexpr char Ambience[] = "PlayFE_MainMenuAmb";
constexpr AkTimeMs AmbienceFade = 2000;

bool s_isPlaying;
bool s_isBankRequested;
bool s_isBankLoaded;

void PostMusic()
{
    FEMusic::PlayAmbience();
    AudioManager::PostEventByName("Music_Frontend");
}

// The menu may have been left meanwhile.
void OnBankLoaded(AkUniqueID, AKRESULT, AkMemPoolId, void*)
{
    // If UnloadBank came during the load, the request flag is already false, so the bank doesn't
    // count as loaded and nothing is posted.
    s_isBankLoaded = s_isBankRequested;
    if (s_isPlaying && s_isBankLoaded)
        PostMusic();
}
}

// Only forgets the state; it neither stops sounds nor unloads the bank.
void FEMusic::Reset()
{
    s_isPlaying = s_isBankRequested = s_isBankLoaded = false;
}

void FEMusic::LoadBank(bool asynchronous)
{
    if (s_isBankRequested)
        return;
    s_isBankRequested = true;
    s_isBankLoaded = false;
    AudioManager::PostEventById(FrontEndStateEvent);
    const AkMemPoolId pool = AudioDataLoader::GetPool(AUDIO_POOL_GENERAL);
    const AKRESULT result = AudioManager::LoadBank(Bank, pool, asynchronous, OnBankLoaded);
    // A blocking load is completed by hand, through the same steps as the callback.
    if (!asynchronous)
        OnBankLoaded(Bank, result, pool, nullptr);
}

bool FEMusic::IsBankLoaded()
{
    return s_isBankLoaded;
}

void FEMusic::UnloadBank()
{
    if (!s_isBankRequested)
        return;
    Stop();
    AudioManager::UnloadBank(Bank, true);
    s_isBankRequested = s_isBankLoaded = false;
}

void FEMusic::Start()
{
    if (s_isPlaying)
        return;
    s_isPlaying = true;
    // During the load it is left to the callback: the bank is there a little before that, and both would
    // play.
    if (s_isBankLoaded || !s_isBankRequested)
        PostMusic();
}

// Clearing s_isPlaying also keeps a load still under way from starting the music when it ends.
void FEMusic::Stop()
{
    if (!s_isPlaying)
        return;
    s_isPlaying = false;
    StopAmbience();
    AudioManager::PostEventByName("Stop_FE_Music");
}

void FEMusic::PlayAmbience()
{
    AudioManager::PostEventByName(Ambience);
}

void FEMusic::StopAmbience()
{
    AudioManager::StopEvent(AudioManager::GetIDFromString(Ambience), AudioManager::GetGlobalObject(),
                            AmbienceFade);
}
