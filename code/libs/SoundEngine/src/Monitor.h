#pragma once

#include "Base/Log.h"
#include "SoundEngine/SoundEngine.h"

namespace AK::Internal
{
// To the monitor's output. Never under the engine's lock.
void ReportError(AKRESULT code, AkGameObjectID object, const char* format, ...) PRINTF_LIKE(3);
}
