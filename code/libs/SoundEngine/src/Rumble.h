#pragma once

// The motors of the pads. Any thread, never under the engine's lock.
namespace AK::Internal
{
void SetRumble(float strength); // 0 to 1
void EnableRumble(bool enabled);
void ResetRumble(); // the motors stop, and no pad is left
}
