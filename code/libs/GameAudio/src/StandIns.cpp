// Bodies for what others call already, until the game's sounds are here.
#include "GameAudio/AmbienceMgr.h"
#include "GameAudio/DialogueController.h"
#include "GameAudio/EnvMgr.h"
#include "GameAudio/MissionStateTrigger.h"
#include "GameAudio/MusicConductor.h"
#include "GameAudio/SoundEmitterMgr.h"
#include "GameAudio/Subtitles.h"

void MusicConductor::Init() {}
void MusicConductor::Shutdown() {}
void MusicConductor::Update() {}
void MusicConductor::Reset() {}
std::uint32_t MusicConductor::PostMusicEvent(std::uint32_t)
{
    return 0;
}
std::uint32_t MusicConductor::GetCurrentMusicEvent()
{
    return 0;
}
void MusicConductor::MarkPlaying() {}
void MusicConductor::PlayDeathMusic() {}
void MusicConductor::PlayMissionFailMusic() {}

void AmbienceMgr::Init() {}
void AmbienceMgr::Update() {}
void AmbienceMgr::StopAll() {}

void EnvMgr::Init() {}
void EnvMgr::Shutdown() {}
void EnvMgr::Update() {}

void SoundEmitterMgr::Init() {}
void SoundEmitterMgr::Reset() {}
void SoundEmitterMgr::Update() {}
void CreatureGroupSFXMgr::Init() {}
void CreatureGroupSFXMgr::Update() {}

void MissionStateTrigger::Init() {}
void MissionStateTrigger::Shutdown() {}
void MissionStateTrigger::Update() {}

void Subtitles::Init() {}
void Subtitles::UpdateScreen() {}
void Subtitles::SetEnabled(bool) {}
bool Subtitles::IsShown()
{
    return false;
}
void Subtitles::RequestHide() {}

void DialogueController::Init() {}
void DialogueController::Shutdown() {}
void DialogueController::Update() {}
void DialogueController::StopAll() {}
void DialogueController::SetReturning() {}
void CompanionDialogueManager::Init() {}
void CompanionDialogueManager::Shutdown() {}
void CompanionDialogueManager::Update() {}
