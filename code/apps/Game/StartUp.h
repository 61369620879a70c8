#pragma once

#include <cstdint>

// Brings everything up, once, before the first frame, and takes it down after the last. The order matters
// throughout.
void MainInit();
void MainShutdown();

extern std::uint64_t g_processorFrequency; // in hertz, 0 when Windows does not tell
