#pragma once

#include <cstdint>

struct CpuInfo
{
    // What a processor can do, as bits.
    static constexpr int MMX = 1;
    static constexpr int SSE = 2;
    static constexpr int SSE2 = 4;
    static constexpr int Amd3DNow = 8;

    char m_vendor[13]; // "GenuineIntel"
    char m_name[31];   // "Unknown" for all processors since the Pentium 4 and the Athlon
    int m_family;
    int m_model;
    int m_stepping;
    int m_declaredFeatures;
    int m_usableFeatures; // those that Windows supports too
    int m_checkedFeatures;
};

// Fills the record, when one is given, and returns the declared features.
int GetCpuInfo(CpuInfo* info = nullptr);

// The name of a processor family; "Unknown" for those that the survey has no name for.
const char* GetCpuName(const char* vendor, int family, int model);

struct CpuFrequency
{
    std::uint32_t m_cycles;
    std::uint32_t m_microseconds;
    std::uint32_t m_megahertz; // rounded down
    std::uint32_t m_roundedMegahertz;
};

// Takes some milliseconds, during which the thread stays on one processor. All zero when the system's clock
// is too coarse or too fast for it.
CpuFrequency MeasureCpuSpeed();

// 0 when it cannot be measured.
std::uint32_t GetCpuSpeedMHz();
