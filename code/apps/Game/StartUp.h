#pragma once

#include <cstdint>

// Brings everything up, once, before the first frame, and takes it down after the last. The order matters
// throughout.
void MainInit();
void MainShutdown();

// In the order in which the entity factory looks for a type.
void RegisterEntityTypes();

extern std::uint64_t g_processorFrequency; // in hertz, 0 when Windows does not tell
