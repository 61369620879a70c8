#include "SampleData/Formats/PackWriter.h"

#include <gtest/gtest.h>

// The bytes as other tools read and write them.
TEST(PackWriter, KeepsToTheFileFormat)
{
    struct Wheel
    {
        std::uint32_t m_size;
        Ptr32<void> m_pTexture;
        std::uint16_t m_spokes;
    };
    PackWriter pack;
    pack.Add("SKL:s", { .m_heap = HEAP_ANIM }).AddText("bones");
    pack.Add("FILE:f", { .m_secondName = "two" }).AddText("hello");
    DataBlock& wheel = pack.Add(RESTYPE_MESH, "w", { .m_alignment = 32 });
    const Place<Wheel> record = wheel.Add<Wheel>();
    wheel[record] = { 0x11223344, nullptr, 5 };
    wheel.Refer(wheel[record].m_pTexture, "TEX:t");
    pack.AddBasicName("TEX:t");

    // clang-format off
    const unsigned char expected[] = {
        56, 0, 0, 0,                            // size of the string block
        5, 0, 0, 0,
        0, 0, 0, 0, 'S', 'K', 'L', ':', 's', 0,
        1, 0, 0, 0, 'F', 'I', 'L', 'E', ':', 'f', 0,
        2, 0, 0, 0, 't', 'w', 'o', 0,
        3, 0, 0, 0, 'M', 'S', 'H', ':', 'w', 0,
        4, 0, 0, 0, 'T', 'E', 'X', ':', 't', 0,
        0, 0, 0,                                // up to a multiple of 4
        1, 0, 0, 0, 4, 0, 0, 0,                 // basic strings
        3, 0, 0, 0,                             // chunks: name, second name, size, alignment, gap, heap,
                                                // relocation count and three words for the load
        0, 0, 0, 0, 255, 255, 255, 255, 6, 0, 0, 0, 16, 0, 0, 0, 0, 0, 0, 0, 3, 0, 0, 0,
        0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0,
        1, 0, 0, 0, 2, 0, 0, 0, 6, 0, 0, 0, 16, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0,
        0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0,
        3, 0, 0, 0, 255, 255, 255, 255, 12, 0, 0, 0, 32, 0, 0, 0, 16, 0, 0, 0, 0, 0, 0, 0,
        1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0,
        4, 0, 0, 0,                             // the relocation
        'h', 'e', 'l', 'l', 'o', 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, // heap 0
        0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0,           // the gap
        0x44, 0x33, 0x22, 0x11, 4, 0, 0, 0, 5, 0, 0, 0, 0, 0, 0, 0,
        'b', 'o', 'n', 'e', 's', 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, // heap 3
    };
    // clang-format on
    const std::vector<std::byte> written = pack.Write();
    ASSERT_EQ(written.size(), sizeof expected);
    for (std::size_t i = 0; i < sizeof expected; ++i)
        EXPECT_EQ(static_cast<int>(written[i]), expected[i]) << "byte " << i;
}
