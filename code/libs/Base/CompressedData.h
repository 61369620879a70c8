#pragma once

#include <cstdint>

struct OpenFile;

// Inflates an open file that holds one zlib stream (not a gzip member), from its start to its end, while a
// thread of its own reads the next blocks of it. FileMgr::Open makes one for a name that ends in ".gz".
class CompressedData
{
public:
    static CompressedData* Create(OpenFile* file);
    static void Close(CompressedData* data);

    // Returns the bytes copied: fewer than asked only where the stream ends. Damaged data ends the program.
    std::int32_t Read(void* destination, std::int32_t count);
    // The same for a reader that asks IsIntact at the end: damaged data just ends early.
    std::int32_t Inflate(void* destination, std::int32_t count);

    // Passes over all that is left and returns its size. Only then has the checksum been seen.
    std::uint64_t SkipToEnd();
    // The stream has ended as it should, and all that came was right.
    bool IsIntact() const;
};
