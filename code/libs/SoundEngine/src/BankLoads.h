#pragma once

namespace AK::Internal
{
// The worker's: serves the queued bank requests in order, until one has to wait for its read.
void AdvanceBankRequests();

// At the engine's end, a read may still be under way, and the host's device completes it only later. So its
// buffer stays until the stream manager goes.
void AbandonLoad();
void FreeAbandonedLoad();
}
