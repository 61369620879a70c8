/*
 * Tests how CommsMessageData stores, finds and converts fields, and how the reply behind Printf is
 * sent. As the byte arrays show, a field is a type byte, two 16-bit sizes, the name and the value.
 * The messages work in small local buffers, so the limits can be hit to the byte.
 */
#include "Base/CommsMessageData.h"

#include <gtest/gtest.h>

TEST(CommsMessageData, ReadsValuesAsTweaks)
{
    // Starts at 9 throughout, so a tweak that wrote nothing would show up.
    struct
    {
        std::uint8_t m_bool = 9;
        int m_int = 9;
        float m_float = 9;
        std::uint8_t m_colour[4] = { 9, 9, 9, 9 };
    } target;
    const struct
    {
        const char* value;
        int asBool;
        int asInt;
        float asFloat;
        // Highest byte first this is 64, 255, 0, 128: the fourth number, then the first three.
        // TweakColour stores the numbers as bytes in their written order instead.
        std::uint32_t asColour;
    } cases[] = {
        { "TRUE", 1, 0, 0, 0 },
        { "tru", 0, 0, 0, 0 },
        { "-12.5", 0, -12, -12.5f, 0 },
        { "255,0,128,64", 0, 255, 255, 0x40FF0080 },
    };
    for (const auto& c : cases)
    {
        std::uint8_t memory[800];
        CommsMessageData message(memory, sizeof memory);
        ASSERT_TRUE(message.AddText("Name", "x") && message.AddText("Value", c.value));
        TweakBool(message, &target.m_bool);
        TweakInt(message, &target.m_int);
        TweakFloat(message, &target.m_float);
        TweakColour(message, target.m_colour);
        EXPECT_EQ(target.m_bool, c.asBool) << c.value;
        EXPECT_EQ(target.m_int, c.asInt) << c.value;
        EXPECT_EQ(target.m_float, c.asFloat) << c.value;
        EXPECT_EQ(message.GetColour(), c.asColour) << c.value;
    }
    EXPECT_EQ(target.m_colour[0], 255); // red first
    EXPECT_EQ(target.m_colour[3], 64);
}

TEST(CommsMessageData, KeepsToItsSize)
{
    // One byte more than the field itself takes.
    std::uint8_t memory[20] = {};
    const std::int16_t number = -2;
    // The field takes 5 + 5 + 2 = 12 bytes, yet a buffer of 12 is refused.
    EXPECT_FALSE(CommsMessageData(memory, 12).AddField(COMMS_INTEGER, "Size", &number, 2));
    CommsMessageData message(memory, 13);
    ASSERT_TRUE(message.AddField(COMMS_INTEGER, "Size", &number, 2));
    EXPECT_EQ(message.GetSize(), 12);
    // The two bytes of -2 come back without sign extension.
    EXPECT_EQ(message.FindField("Size").GetInt(), 0xFFFE);
    EXPECT_EQ(message.FindField("size").m_pValue, nullptr);
    EXPECT_EQ(message.GetString("Size"), nullptr);

    // A field that claims more than has come.
    memory[1] = 200;
    EXPECT_EQ(message.FindField("Size").m_pValue, nullptr);
}

TEST(CommsMessageData, FindsTheFieldsBehindTheHostsHeader)
{
    std::uint8_t bytes[] = { 9, 9, 9, 9, 9, 9, 2, 0, 9, 9, COMMS_TEXT, 2, 0, 2, 0, 'N', 0, 'v', 0 };
    EXPECT_STREQ(CommsMessageData::FromHost(bytes, sizeof bytes).GetString("N"), "v");
    // Cuts the message at each possible length; no part of it may yield the field.
    for (int size = 0; size < static_cast<int>(sizeof bytes); ++size)
        EXPECT_EQ(CommsMessageData::FromHost(bytes, size).GetString("N"), nullptr) << size;
}

TEST(CommsMessageData, SendsAFullReplyAndGoesOn)
{
    // Static, so that the lambda can use it without a capture and still serve as a plain function
    // pointer.
    static int s_sentSize;
    s_sentSize = 0;
    g_hostLink.m_pfnSend = [](const CommsMessageData& reply, void*, std::int32_t)
    {
        EXPECT_STREQ(reply.GetString("More"), "");
        s_sentSize += reply.GetSize();
        return 0;
    };
    for (int i = 0; i < 8; ++i)
        CommsMessageData::Printf("%93d", i); // 100 bytes as a field
    // Unhooks the lambda, so that later tests do not call it.
    g_hostLink = {};
    // Seven fields of 100 bytes and the empty "More" field of 5 + 5 + 1 = 11 went out. The eighth
    // has started the next reply and is not sent yet.
    EXPECT_EQ(s_sentSize, 711);
}
