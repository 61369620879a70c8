#pragma once

#include <cstdint>

// The system's high-resolution counter: the one source of time for the game's clocks. Any thread.
namespace PerfCounter
{
std::int64_t Read();
std::int64_t GetFrequency(); // ticks a second
}
