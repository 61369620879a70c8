/*
 * Formats error reports and posted strings and hands them, widened, to an output function the host
 * sets. Output drops a message when no function is set or its level is not in the mask.
 */
#include "Monitor.h"

#include "Base/Utils.h"

#include <atomic>
#include <iterator>

using namespace AK::Monitor;

namespace
{
constexpr int MaxMessage = 256;

std::atomic<std::uint32_t> s_levels;
std::atomic<LocalOutputFunc> s_pfnOutput;

void Output(int code, const char* message, ErrorLevel level, AkGameObjectID object)
{
    // Read once, so that a null stored by another thread after the test cannot be called.
    const LocalOutputFunc output = s_pfnOutput;
    if (!output || !(s_levels & level))
        return;
    wchar_t wide[MaxMessage];
    WidenStrN(std::size(wide), wide, message);
    output(code, wide, level, AK_INVALID_PLAYING_ID, object);
}
}

void AK::Internal::ReportError(AKRESULT code, AkGameObjectID object, const char* format, ...)
{
    char message[MaxMessage];
    va_list arguments;
    va_start(arguments, format);
    // A text longer than 255 characters is cut, and still ends in a zero.
    vsnprintf(message, sizeof message, format, arguments);
    va_end(arguments);
    Output(code, message, ErrorLevel_Error, object);
}

AKRESULT AK::Monitor::SetLocalOutput(std::uint32_t levels, LocalOutputFunc output)
{
    s_levels = levels;
    s_pfnOutput = output;
    return AK_Success;
}

AKRESULT AK::Monitor::PostString(const char* message, ErrorLevel level)
{
    if (!message)
        return AK_InvalidParameter;
    Output(level == ErrorLevel_Error ? AK_Fail : 0, message, level, AK_INVALID_GAME_OBJECT);
    return AK_Success;
}
