#pragma once

// Quick-time events: buttons to press while a movie runs.
class QTEManager
{
public:
    static void Init();

    static bool IsAnyActive();
};

// Whether an event ran when the main loop last looked.
extern bool g_qteActive;
