/*
 * Identifies the processor through CPUID and measures its clock rate. Identification combines the
 * vendor text and the signature from CPUID into a name from a table, and checks features both in
 * CPUID and with Windows. Measurement compares cycles with the system's performance counter: it
 * reads the time stamp counter where CPUID reports one, and otherwise times instructions of known
 * cost. No results are kept, so a further call measures again.
 */
#include "registration/survey/Processor.h"

#include <algorithm>
#include <cpuid.h>
#include <cstdlib>
#include <cstring>
#include <iterator>
#include <windows.h>
#include <x86intrin.h>

namespace
{
struct CpuidResult
{
    unsigned m_eax = 0;
    unsigned m_ebx = 0;
    unsigned m_ecx = 0;
    unsigned m_edx = 0;
};

// All zero for a leaf that the processor has not.
CpuidResult ReadCpuid(unsigned leaf)
{
    // The zeros matter: __get_cpuid leaves its outputs untouched when the leaf is above the
    // highest supported one.
    CpuidResult r;
    __get_cpuid(leaf, &r.m_eax, &r.m_ebx, &r.m_ecx, &r.m_edx);
    return r;
}

std::int64_t ReadCounter()
{
    LARGE_INTEGER counter;
    QueryPerformanceCounter(&counter);
    return counter.QuadPart;
}

std::int64_t GetCounterFrequency()
{
    LARGE_INTEGER frequency;
    return QueryPerformanceFrequency(&frequency) ? frequency.QuadPart : 0;
}

std::uint32_t ReadTimeStamp()
{
    // The low half is enough, because the difference of two stamps in unsigned arithmetic survives
    // one wrap: 0x00000010 - 0xFFFFFFF0 is 0x20.
    return static_cast<std::uint32_t>(__rdtsc());
}

// The processor's cycle counter against the system's clock.
CpuFrequency MeasureByTimeStamps(std::int64_t counterFrequency)
{
    constexpr int MinRounds = 3;
    constexpr int MaxRounds = 20;

    std::int64_t totalCycles = 0;
    std::int64_t totalMicroseconds = 0;
    std::int64_t last[MinRounds] = {};
    for (int round = 1; round <= MaxRounds; ++round)
    {
        // A high priority makes an interruption between reading the counter and the stamp less
        // likely. It is lowered again after the round, so that other threads get their turn. If
        // the old priority can't be read, it is not raised, since it could not be restored.
        const int priority = GetThreadPriority(GetCurrentThread());
        if (priority != THREAD_PRIORITY_ERROR_RETURN)
            SetThreadPriority(GetCurrentThread(), THREAD_PRIORITY_TIME_CRITICAL);

        // The first loop brings counter and time stamp together, the second measures.
        std::int64_t start = ReadCounter();
        std::int64_t now;
        std::uint32_t firstStamp, lastStamp;
        do
        {
            now = ReadCounter();
            firstStamp = ReadTimeStamp();
        } while (now - start < 50);
        // The last counter reading belongs to firstStamp, so the measured span has to start there
        // and not at the beginning of the first loop.
        start = now;
        do
        {
            now = ReadCounter();
            lastStamp = ReadTimeStamp();
        } while (now - start < 2000);

        if (priority != THREAD_PRIORITY_ERROR_RETURN)
            SetThreadPriority(GetCurrentThread(), priority);

        const std::int64_t cycles = lastStamp - firstStamp; // right after the stamp's low half wraps, too
        // Ticks times 1000000 / frequency, with a factor of ten moved into the divisor to keep the
        // product smaller. 2000 ticks at 10000000 per second give 200000000 / 1000000 = 200.
        std::int64_t microseconds = (now - start) * 100000 / (counterFrequency / 10);
        if (microseconds == 0)
            return {};
        totalCycles += cycles;
        totalMicroseconds += microseconds;
        if (microseconds % counterFrequency > counterFrequency / 2)
            ++microseconds;
        // Moves the older results back by one and drops the oldest. The ranges overlap towards the
        // end, hence the backward copy.
        std::copy_backward(last, last + MinRounds - 1, last + MinRounds);
        // Cycles per microsecond are megahertz, here rounded to the nearest: 600150 cycles in 200
        // microseconds give 3000 and a remainder of 150, thus 3001.
        last[0] = cycles / microseconds + (cycles % microseconds > microseconds / 2);

        const std::int64_t sum = last[0] + last[1] + last[2];
        // Comparing three times the value with the sum avoids a division and allows 1 MHz off the
        // mean. 2999, 3000 and 3001 pass, as 8997 differs from 9000 by 3; 2998, 3000 and 3002 do
        // not. Before the third round the array still holds zeros from its start.
        if (round >= MinRounds && std::all_of(last, last + MinRounds,
                                              [sum](std::int64_t frequency)
                                              { return std::abs(MinRounds * frequency - sum) <= MinRounds; }))
            break;
    }

    // Tenths of a megahertz, raised by one when the hundredths digit is 6 or more. The last field
    // below rounds in the same way: 2999.7 MHz has 29997 tenths, 7 above 29990, and becomes 3000,
    // while the plain field stays 2999.
    std::int64_t tenths = totalCycles * 10 / totalMicroseconds;
    if (totalCycles * 100 / totalMicroseconds - 10 * tenths >= 6)
        ++tenths;
    const std::int64_t megahertz = totalCycles / totalMicroseconds;
    return { static_cast<std::uint32_t>(totalCycles), static_cast<std::uint32_t>(totalMicroseconds),
             static_cast<std::uint32_t>(megahertz),
             static_cast<std::uint32_t>(megahertz + (tenths - 10 * megahertz >= 6)) };
}

// The time that a known number of slow instructions takes, for processors without a cycle counter.
CpuFrequency MeasureByBitScans(unsigned level, std::int64_t counterFrequency)
{
    static const std::uint32_t s_cyclesPerScan[] = { 0, 0, 0, 115, 47, 43, 38, 38, 38, 38, 38, 38 };
    constexpr int Scans = 4000;

    if (level >= std::size(s_cyclesPerScan) || s_cyclesPerScan[level] == 0)
        return {};
    // Starts at the largest value, so that the first attempt replaces it. Interruptions only
    // lengthen an attempt, so the shortest of the ten is nearest to the truth.
    std::uint32_t ticks = ~0u;
    for (int attempt = 0; attempt < 10; ++attempt)
    {
        const std::int64_t start = ReadCounter();
        for (int i = 0; i < Scans; ++i)
        {
            unsigned position;
            // Just the top bit is set, so the scan from below has to pass 31 zeros. Without
            // volatile the compiler could drop the loop, as nobody uses the position.
            asm volatile("bsfl %1, %0" : "=r"(position) : "r"(0x80000000u) : "cc");
        }
        ticks = std::min(ticks, static_cast<std::uint32_t>(ReadCounter() - start));
    }
    const auto frequency = static_cast<std::uint32_t>(counterFrequency);
    std::uint32_t microseconds = ticks * 100000 / std::max(frequency / 10, 1u);
    if (microseconds == 0)
        return {};
    if (microseconds % frequency > frequency / 2)
        ++microseconds;
    // Family 4 takes 47 * 4000 = 188000 cycles; if that lasts 1880 microseconds, the result is 100
    // MHz.
    const std::uint32_t cycles = s_cyclesPerScan[level] * Scans;
    const std::uint32_t megahertz = cycles / microseconds;
    return { cycles, microseconds, megahertz, megahertz + (cycles % microseconds > microseconds / 2) };
}
}

// The first fitting row wins, and both ends of its model range belong to it. The returned text is
// a literal, which the caller must not free.
const char* GetCpuName(const char* vendor, int family, int model)
{
    constexpr int Any = -1;
    static const struct
    {
        const char* m_vendor;
        int m_family;
        int m_firstModel;
        int m_lastModel;
        const char* m_name;
    } s_names[] = {
        { "AuthenticAMD", 4, 0, 15, "AMD Am486" },
        { "AuthenticAMD", 5, 0, 3, "AMD K5" },
        { "AuthenticAMD", 5, 6, 7, "AMD K6" },
        { "AuthenticAMD", 5, 8, 8, "AMD K6-2" },
        { "AuthenticAMD", 5, 9, 15, "AMD K6-3" },
        { "AuthenticAMD", 6, 0, 15, "AMD Athlon" },
        { "GenuineIntel", 4, 0, 1, "Intel 486DX" },
        { "GenuineIntel", 4, 2, 2, "Intel 486SX" },
        { "GenuineIntel", 4, 3, 3, "Intel 486DX2" },
        { "GenuineIntel", 4, 4, 4, "Intel 486SL" },
        { "GenuineIntel", 4, 5, 5, "Intel 486SX2" },
        { "GenuineIntel", 4, 7, 7, "Intel 486DX2E" },
        { "GenuineIntel", 4, 8, 8, "Intel 486DX4" },
        { "GenuineIntel", 5, 1, 3, "Intel Pentium" },
        { "GenuineIntel", 5, 4, 4, "Intel Pentium-MMX" },
        { "GenuineIntel", 6, 1, 1, "Intel Pentium-Pro" },
        { "GenuineIntel", 6, 3, 3, "Intel Pentium-II" },
        { "GenuineIntel", 6, 5, 5, "Intel Pentium-II" },
        { "GenuineIntel", 6, 6, 6, "Intel Celeron" },
        { "GenuineIntel", 6, 7, 8, "Intel Pentium-III" },
        { "GenuineIntel", 6, 10, 10, "Intel Pentium-III" },
        { "GenuineIntel", 15, 0, 0, "Intel Pentium-4" },
        { "CyrixInstead", Any, 0, 15, "Cyrix" },
        { "CentaurHauls", Any, 0, 15, "Centaur" },
    };
    for (const auto& name : s_names)
        if (std::strcmp(name.m_vendor, vendor) == 0 && (name.m_family == Any || name.m_family == family) &&
            name.m_firstModel <= model && model <= name.m_lastModel)
            return name.m_name;
    return "Unknown";
}

// The declared features are returned in either case; a null info asks for them alone and skips the
// identification.
int GetCpuInfo(CpuInfo* info)
{
    static const struct
    {
        int m_feature;
        unsigned m_leaf;
        int m_bit; // of EDX
        DWORD m_windowsFeature;
    } s_features[] = {
        { CpuInfo::MMX, 1, 23, PF_MMX_INSTRUCTIONS_AVAILABLE },
        { CpuInfo::Amd3DNow, 0x80000001, 31, PF_3DNOW_INSTRUCTIONS_AVAILABLE },
        { CpuInfo::SSE, 1, 25, PF_XMMI_INSTRUCTIONS_AVAILABLE },
        { CpuInfo::SSE2, 1, 26, PF_XMMI64_INSTRUCTIONS_AVAILABLE },
    };
    int declared = 0;
    int usable = 0;
    int checked = 0;
    for (const auto& feature : s_features)
    {
        checked |= feature.m_feature;
        // A leaf that the processor lacks reads as zero, so its features count as not declared.
        if (!(ReadCpuid(feature.m_leaf).m_edx >> feature.m_bit & 1))
            continue;
        declared |= feature.m_feature;
        // A declared feature is usable only if Windows supports it too, for instance by saving the
        // additional registers when it switches threads.
        if (IsProcessorFeaturePresent(feature.m_windowsFeature))
            usable |= feature.m_feature;
    }
    if (!info)
        return declared;

    const CpuidResult vendor = ReadCpuid(0);
    const unsigned signature = ReadCpuid(1).m_eax;
    *info = {};
    // CPUID spreads the twelve characters over EBX, EDX and ECX in this order, which is not the
    // order of the registers in the result.
    std::memcpy(info->m_vendor, &vendor.m_ebx, 4);
    std::memcpy(info->m_vendor + 4, &vendor.m_edx, 4);
    std::memcpy(info->m_vendor + 8, &vendor.m_ecx, 4);
    info->m_family = signature >> 8 & 15;
    if (info->m_family == 15)
        info->m_family += (signature >> 20 & 255) * 16;
    // From a signature of 0x683 come family 6, model 8 and stepping 3.
    info->m_model = signature >> 4 & 15;
    info->m_stepping = signature & 15;
    info->m_declaredFeatures = declared;
    info->m_usableFeatures = usable;
    info->m_checkedFeatures = checked;
    std::strcpy(info->m_name, GetCpuName(info->m_vendor, info->m_family, info->m_model));
    return declared;
}

CpuFrequency MeasureCpuSpeed()
{
    const std::int64_t counterFrequency = GetCounterFrequency();
    // Below 10, the divisor frequency / 10 of the measurement would be zero. A missing counter
    // arrives here as zero as well.
    if (counterFrequency < 10)
        return {};
    const CpuidResult leaf = ReadCpuid(1);
    constexpr unsigned HasTimeStamps = 1 << 4;
    if (!(leaf.m_edx & HasTimeStamps))
        return MeasureByBitScans(leaf.m_eax >> 8 & 15, counterFrequency);

    // Both stamps of a round must come from the same processor, as the counters of two may differ.
    // The call returns the former mask, or zero if it failed and there is nothing to restore.
    const DWORD_PTR affinity = SetThreadAffinityMask(GetCurrentThread(), 1);
    const CpuFrequency frequency = MeasureByTimeStamps(counterFrequency);
    if (affinity)
        SetThreadAffinityMask(GetCurrentThread(), affinity);
    return frequency;
}

// Measures anew at each call; GetProcessorSpeed takes a zero as unknown.
std::uint32_t GetCpuSpeedMHz()
{
    return MeasureCpuSpeed().m_roundedMegahertz;
}
