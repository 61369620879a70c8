#pragma once

#include <tapi.h>
#include <windows.h>

// A telephone line for data calls, through TAPI. For the time being it is only opened, not dialled on. Window
// thread only.
class ComLineMgr
{
public:
    ComLineMgr() = default;
    ~ComLineMgr() { Shutdown(); }
    ComLineMgr(const ComLineMgr&) = delete;
    ComLineMgr& operator=(const ComLineMgr&) = delete;

    // LINEMAPPER takes any line that is made for data calls. False when there is none; when one is there but
    // cannot be opened, the user is told.
    bool OpenLine(DWORD deviceId);

    void Shutdown();

private:
    HLINEAPP m_lineApp = 0;
    HLINE m_line = 0;
};
