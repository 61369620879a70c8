/*
 * Holds the player still and changes the sound while a cinematic camera has the view, then undoes
 * both. Begin saves the last sound event and Abort posts it again. End is Abort with the added
 * demand for a player.
 */
#include "Camera/src/CinematicMode.h"

#include "Audio/AudioManager.h"
#include "Player/PlayerMgr.h"

namespace
{
constexpr AkUniqueID CinematicMixEvent = 0xB618BE16;
constexpr AkUniqueID HushCloakEvent = 0x610D65CD;
constexpr AkUniqueID ResumeCloakEvent = 0x0CD08FFE;

Player& RequirePlayer()
{
    Player* const player = PlayerMgr::GetCurrentPlayer();
    if (!player)
        FATAL("Missing player for Sting Cam");
    return *player;
}

void PostIfCloaked(const Player& player, AkUniqueID event)
{
    if (player.m_cloakState == Player::Cloaked)
        AK::SoundEngine::PostEvent(event, player.m_handle.m_id);
}
}

void CinematicMode::Begin()
{
    Player& player = RequirePlayer();
    SetCinematicLock(player, true);
    // Has to be read before the mix event is posted, or that event could be the one restored.
    m_savedSoundEvent = AudioManager::GetLastEvent();
    AudioManager::PostEventById(CinematicMixEvent);
    PostIfCloaked(player, HushCloakEvent);
    player.m_castControl.CancelCurrentSpell();
    m_on = true;
}

void CinematicMode::End()
{
    RequirePlayer();
    Abort();
}

void CinematicMode::Abort()
{
    // Without a Begin there is no saved event to post and no lock to lift.
    if (!m_on)
        return;
    m_on = false;
    AudioManager::PostEventById(m_savedSoundEvent);
    if (Player* player = PlayerMgr::GetCurrentPlayer())
    {
        SetCinematicLock(*player, false);
        PostIfCloaked(*player, ResumeCloakEvent);
    }
}

void SetCinematicLock(Player& player, bool locked)
{
    player.m_cinematicLock = locked;
    player.m_speed = 0;
}
