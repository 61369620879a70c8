#pragma once

#include <cstddef>

// Memory for tests: every block ends at an inaccessible page and becomes inaccessible when it is freed, so
// that an overrun or a use after free stops at the faulting line. Bytes that the alignment leaves behind a
// block, and those before it, are checked when it is freed.
//
// Blocks come from one region below 4 GB, which takes about 60,000 of them, 24,000 at a time. What finds no
// room there is plain memory.

// On for operator new while tests run, and in GameTests for every heap of MemMgr. Tests that measure time
// turn it off.
void EnableGuardedMemory(bool enable);

void* GuardedAlloc(std::size_t size, std::size_t alignment);
void GuardedFree(void* pointer);
