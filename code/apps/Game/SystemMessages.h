#pragma once

struct SystemMessageBox;

// Messages that stop everything until they are answered, as states on top of the application's stack.
class SystemMessages
{
public:
    static void ShowPadDisconnected();
    static void ShowAutosaveFailed();
    static void ShowDamagedSave();

    // The pad's message is up, or waits to be.
    static bool IsPadMessageShown();

    // Stops nothing: the ranking screen waits for the answer itself.
    static const SystemMessageBox& ShowRankLoadFailure();
};
