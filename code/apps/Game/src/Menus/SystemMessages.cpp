/*
 * Runs each system message as a chain of application states: Show puts up the box, Wait polls it
 * until it is answered, and Finish pops the state and clears the condition that raised it. The
 * main loop calls the top state once a frame, so each step takes a frame of its own. The failure
 * to load ranks has no states; its caller gets the box to watch.
 */
#include "Game/SystemMessages.h"

#include "Game/AppStateStack.h"
#include "Game/SystemMessageBox.h"
#include "GameAudio/Subtitles.h"
#include "GameSys/SystemSettings.h"
#include "LevelMgr/SaveMgr.h"

#include <cstdlib>

namespace
{
enum Message
{
    PAD_DISCONNECTED,
    AUTOSAVE_FAILED,
    DAMAGED_SAVE,
    RANKS_NOT_LOADED,
    MESSAGE_COUNT,
};

// Indexed by Message, so the rows must keep the order of the enum.
constexpr SystemMessageBox Contents[MESSAGE_COUNT] = {
    { "TCR_PAD_DISCO", "TCR_RECON_PAD_CONT", "FE_CONT", nullptr, 200 },
    { "TCR_auto_sav_fail", "TCR_PC_AUTOSAVE_FAIL", "TCR_CONT_NO_SAV", "TCR_PC_QUIT", 200 },
    { "TCR_cont_crea_info_fail", "TCR_sav_file_dmg_not_load", "FE_CONT", nullptr, 200 },
    { "TCR_fail_load_rank", "", "FE_CONT", nullptr, 102 },
};
SystemMessageBox s_boxes[MESSAGE_COUNT];
bool s_padMessageShown;

void ShowBox(Message message)
{
    // The copy also wipes the answer and the screen of the last showing.
    s_boxes[message] = Contents[message];
    s_boxes[message].ShowAndTrack();
}

// Once it is answered: the first answer goes on without saving.
void ActOnFailedSave()
{
    if (s_boxes[AUTOSAVE_FAILED].m_answer == 1)
        SaveMgr::DeclineSaving();
    else if (s_boxes[AUTOSAVE_FAILED].m_answer == 2)
    {
        // _Exit runs no exit handlers, so the settings have to be put back first.
        RestoreSystemSettings();
        _Exit(0); // at once, whatever the threads are doing
    }
}

// The states of a message: each takes the place of the one before.
template<Message Which>
void Finish()
{
    AppStateStack::Pop();
    if (Which == PAD_DISCONNECTED)
        s_padMessageShown = false;
    else if (Which == AUTOSAVE_FAILED)
        SaveMgr::ClearSaveOff();
    else
        SaveMgr::ClearSaveDamaged();
}

template<Message Which>
void Wait()
{
    if (Which == PAD_DISCONNECTED)
        Subtitles::UpdateScreen();
    if (s_boxes[Which].m_isUp)
        return;
    if (Which == AUTOSAVE_FAILED)
        ActOnFailedSave();
    AppStateStack::ReplaceTop(Finish<Which>);
}

template<Message Which>
void Show()
{
    ShowBox(Which);
    AppStateStack::ReplaceTop(Wait<Which>);
}
}

void SystemMessages::ShowPadDisconnected()
{
    // Set here and not in Show, as CheckPad asks every frame and would push a second message.
    s_padMessageShown = true;
    AppStateStack::Push(Show<PAD_DISCONNECTED>);
}

bool SystemMessages::IsPadMessageShown()
{
    return s_padMessageShown;
}

void SystemMessages::ShowAutosaveFailed()
{
    AppStateStack::Push(Show<AUTOSAVE_FAILED>);
}

void SystemMessages::ShowDamagedSave()
{
    AppStateStack::Push(Show<DAMAGED_SAVE>);
}

const SystemMessageBox& SystemMessages::ShowRankLoadFailure()
{
    ShowBox(RANKS_NOT_LOADED);
    return s_boxes[RANKS_NOT_LOADED];
}
