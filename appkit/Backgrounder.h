#pragma once

#include <functional>

// Set by the status dialog when the user cancels, polled by all long work. Whoever shows the dialog clears it
// first. Window thread only, like all of this.
extern bool g_isCancelled;

// Keeps the windows alive while the window thread is busy with long work, which calls Pump often.
class Backgrounder
{
public:
    // Runs at every Pump: the status dialog's moving icon. An empty function ends it.
    static void SetTick(std::function<void()> tick);

    // Handles all waiting messages. True: the work is to stop, because the user cancelled or the program
    // ends.
    static bool Pump();
};
