#pragma once

#include <windows.h>

// Time since its making or its last reset, in whole units.
class Timer
{
public:
    Timer() { Reset(); }

    int ElapsedSeconds() const { return static_cast<int>(Elapsed() / 1000); }
    int ElapsedMinutes() const { return static_cast<int>(Elapsed() / 60000); }
    int ElapsedHundredths() const { return static_cast<int>(Elapsed() / 10); }
    void Reset() { m_start = GetTickCount64(); }

private:
    ULONGLONG Elapsed() const { return GetTickCount64() - m_start; } // in milliseconds

    ULONGLONG m_start;
};
