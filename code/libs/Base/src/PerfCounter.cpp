/*
 * Wraps the Windows performance counter; the difference of two reads, divided by the frequency,
 * which is asked for once, gives seconds.
 */
#include "Base/PerfCounter.h"

#include "Base/Windows.h"

std::int64_t PerfCounter::Read()
{
    LARGE_INTEGER count;
    QueryPerformanceCounter(&count);
    return count.QuadPart;
}

std::int64_t PerfCounter::GetFrequency()
{
    static const std::int64_t s_frequency = []
    {
        LARGE_INTEGER frequency;
        QueryPerformanceFrequency(&frequency);
        return frequency.QuadPart;
    }();
    return s_frequency;
}
