/*
 * Holds the set of routines that decoding uses: the plain ones until Init finds SSE2 on a
 * processor of a known vendor.
 */
#include "VideoPlayer/VP6Dispatch.h"

#include <cpuid.h>
#include <string_view>

namespace
{
const VP6Routines* s_pRoutines = &VP6Dispatch::Plain;
}

void VP6Dispatch::Init()
{
    Use(HasSse2() ? Sse2 : Plain);
}

bool VP6Dispatch::HasSse2()
{
    unsigned eax, ebx, ecx, edx;
    if (!__get_cpuid(0, &eax, &ebx, &ecx, &edx))
        return false;
    // CPUID spreads the vendor's twelve letters over these registers in this order.
    const unsigned letters[] = { ebx, edx, ecx };
    const std::string_view vendor(reinterpret_cast<const char*>(letters), sizeof letters);
    if (vendor != "GenuineIntel" && vendor != "AuthenticAMD")
        return false;
    return __get_cpuid(1, &eax, &ebx, &ecx, &edx) && (edx & bit_SSE2);
}

// Only the address is kept, so the routines must outlive their use.
void VP6Dispatch::Use(const VP6Routines& routines)
{
    s_pRoutines = &routines;
}

const VP6Routines& VP6Dispatch::Get()
{
    return *s_pRoutines;
}
