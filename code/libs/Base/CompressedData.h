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
};
