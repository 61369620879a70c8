/*
 * Tests registration by modem from the bottom up: the waits and the dump of CommDevice, the bytes
 * of a Packet, the exchange of packets, and the number to dial. TestDevice takes the place of the
 * modem: what is written goes to m_answer, whose result is queued in m_input for the next read.
 * TextSink keeps what is dumped. Tests that end with g_isCancelled set would disturb the later
 * ones, so they clear it.
 */
#include "appkit/Backgrounder.h"
#include "registration/controls/StatusDialog.h"
#include "registration/controls/tests/TestPage.h"
#include "registration/modem/CountryDialer.h"
#include "registration/modem/ModemRegistration.h"
#include "registration/modem/PacketExchanger.h"
#include "tests/support/MessageBoxAnswers.h"

#include <functional>
#include <gtest/gtest.h>

using CountryDialers = TestPage;

namespace
{
// A line whose other end is a function: it gets what is written and returns what comes back.
class TestDevice : public CommDevice
{
public:
    std::string m_input;   // still to be read
    std::string m_written; // all of it
    std::function<std::string(std::string_view)> m_answer = [](std::string_view) { return ""; };

protected:
    bool SendBytes(std::string_view bytes) override
    {
        m_written += bytes;
        // The answer is queued before the write returns, so no test depends on timing between two
        // ends.
        m_input += m_answer(bytes);
        return true;
    }
    int ReceiveBytes(char* buffer, int size) override
    {
        // Copies at most size characters. An empty queue gives 0, which is silence on the line.
        const std::size_t count = m_input.copy(buffer, size);
        m_input.erase(0, count);
        return static_cast<int>(count);
    }
};

class TextSink : public Displayer
{
public:
    void Clear() override {}
    std::wstring m_text;

protected:
    void Output(const wchar_t* text, std::size_t length) override { m_text.append(text, length); }
};

// The packet is taken by value, so the one of the caller stays unfinished. Without a payload it is
// an empty write, as for Ack and Nak.
std::string Finished(Packet packet, std::string_view payload = {})
{
    packet.Write(payload);
    packet.Finalize();
    return packet.GetBytes();
}

const std::string Ack = Finished(Packet(Packet::Ack));
const std::string Nak = Finished(Packet(Packet::Nak));
}

TEST(CommDevice, FindsATextThatBeginsTwice)
{
    TestDevice device;
    // The second C breaks off the match of "CON" and must itself count as the start of a new one.
    // The search also stops right behind the text and leaves the rest to the next reader.
    device.m_input = "CONCONNECT 9600";
    EXPECT_EQ(device.WaitForText("CONNECT", 100), 0);
    EXPECT_EQ(device.m_input, " 9600");
    EXPECT_EQ(device.WaitForText("CONNECT", 10), CommDevice::TimedOut);
    device.SetAborted(true);
    EXPECT_EQ(device.WaitForText("CONNECT", 10), CommDevice::Aborted);
}

TEST(CommDevice, ReadsWhatCameBeforeTheSilence)
{
    TestDevice device;
    char buffer[10];
    device.m_input = "four";
    EXPECT_EQ(device.ReadExact(buffer, 10, 1), 4);
    device.m_input = "four";
    // The same four bytes are a result for ReadExact, but too few for ReadAtLeast.
    EXPECT_EQ(device.ReadAtLeast(buffer, 10, 1), CommDevice::TimedOut);
}

TEST(CommDevice, IsNotHeldUpByEndlessNoise)
{
    class NoisyDevice : public TestDevice
    {
        int ReceiveBytes(char* buffer, int size) override
        {
            // The buffer is full after each read, so the line never falls silent. Only the clock
            // can end the wait below, and only the cancel the discarding.
            std::fill_n(buffer, size, '~');
            return size;
        }
    } device;
    EXPECT_EQ(device.WaitForText("CONNECT", 10), CommDevice::TimedOut);
    g_isCancelled = true;
    device.DiscardInput(10, 0);
    g_isCancelled = false;
    EXPECT_TRUE(device.HasAborted());
}

TEST(CommDevice, DumpsAllTrafficButSecrets)
{
    TextSink sink;
    Dumper dumper(sink);
    TestDevice device;
    device.SetDumper(&dumper);
    device.Write("Hello, you!\r");
    // Twelve bytes make one line of ten, in two groups of five, and one of two, whose offset 10 is
    // decimal. The carriage return is d in hexadecimal and a dot among the letters.
    EXPECT_EQ(sink.m_text, L"\r\nSent 12  @ 0\r\n"
                           L"   0    48 65 6c 6c 6f    2c 20 79 6f 75     ||  Hello   , you\r\n"
                           L"  10    21  d     ||  !.\r\n");

    // Neither a secret nor its echo.
    sink.m_text.clear();
    device.m_answer = [](std::string_view bytes) { return std::string(bytes); };
    device.Write("pw", true);
    device.WaitForText("w", 10);
    device.Write("x");
    // The echo is read byte by byte, hence two masked entries of one byte each. The "x" was not
    // written as a secret and shows.
    EXPECT_EQ(sink.m_text, L"\r\nSent 2  @ 0\r\n   0    2a 2a     ||  **\r\n"
                           L"\r\nRcvd 1  @ 0\r\n   0    2a     ||  *\r\n"
                           L"\r\nRcvd 1  @ 0\r\n   0    2a     ||  *\r\n"
                           L"\r\nSent 1  @ 0\r\n   0    78     ||  x\r\n");
}

TEST(Packet, HasItsFormOnTheLine)
{
    // Behind the first two bytes come the length in four, highest first, then the number 1, the
    // type D and the payload. The length is 4, for number, type, A and B. The last two bytes are
    // the sum of these four: 1 + 68 + 65 + 66 = 200, or C8.
    EXPECT_EQ(Finished(Packet(), "AB"), std::string("\1\0\0\0\0\4\1DAB\0\xC8", 12));
    EXPECT_EQ(Ack, std::string("\1\0\0\0\0\2\1Y\0\x5A", 10));
    Packet packet;
    for (int i = 1; i <= 100; ++i)
        packet.Begin();
    // Byte 6 is the number of the packet. It is 1 in a new one, and must be 1 after a hundred
    // calls as well.
    EXPECT_EQ(packet.GetBytes()[6], 1);
}

TEST(Packet, GivesOnlyCompleteCommands)
{
    // A command is a name of four letters, a length in four bytes and as many bytes of content.
    // Here these are 8: the tag SRNM, "12", and two bytes of UTF-8 that become the one character
    // E9.
    const std::string command("SETF\0\0\0\x8SRNM12\xC3\xA9", 16);
    const struct
    {
        std::string payload;
        const wchar_t* commands;
    } cases[] = {
        { command + command, L"SETF SRNM 12\xE9|SETF SRNM 12\xE9|" },
        { command + std::string("NSCR\0\0\0\0", 8) + command, L"SETF SRNM 12\xE9|NSCR  |SETF SRNM 12\xE9|" },
        { command + std::string("SETF\0\0\0\x9SRNM1234", 16), L"SETF SRNM 12\xE9|" },
        { std::string("SETF\xff\xff\xff\xf8SRNM", 12), L"" },
        { "SET", L"" },
    };
    for (const auto& c : cases)
    {
        Packet packet;
        packet.SetBytes(Finished(Packet(), c.payload));
        ASSERT_TRUE(packet.Verify());
        std::wstring commands;
        while (const auto next = packet.NextRecord())
            commands += next->m_command.Text() + L' ' + next->m_tag.Text() + L' ' + next->m_text + L'|';
        EXPECT_EQ(commands, c.commands);
    }
}

TEST(PacketExchanger, WritesAPacketSixTimesAtMost)
{
    Packet packet;
    packet.Finalize();
    // An Ack to the first or third write ends the sending. One to the seventh would come too late:
    // the sixth Nak is the last answer asked for.
    for (const int writesToAnswer : { 1, 3, 7 })
    {
        TestDevice device;
        int writes = 0;
        device.m_answer = [&](std::string_view) { return ++writes == writesToAnswer ? Ack : Nak; };
        EXPECT_EQ(PacketExchanger(device).SendPacket(packet), writesToAnswer <= 6);
        EXPECT_EQ(writes, std::min(writesToAnswer, 6));
    }
}

TEST(PacketExchanger, SendsNothingAfterACancel)
{
    Packet packet;
    packet.Finalize();
    TestDevice device;
    g_isCancelled = true;
    EXPECT_FALSE(PacketExchanger(device).SendPacket(packet));
    g_isCancelled = false;
    EXPECT_EQ(device.m_written, "");
}

TEST(PacketExchanger, HearsAClickJustBeforeAPacket)
{
    // The user clicks while it waits for the line to fall silent, when nobody looks for messages.
    class Click : public TextSink
    {
    public:
        explicit Click(HWND dialog) : m_dialog(dialog) {}

    protected:
        void Output(const wchar_t* text, std::size_t length) override
        {
            // The trace reports the discarded input just before the packet would go out. The click
            // is posted, not sent, so it takes effect only if SendPacket looks for messages once
            // more before it writes.
            if (std::wstring_view(text, length).starts_with(L"Tossed"))
                PostMessageW(m_dialog, WM_COMMAND, IDCANCEL,
                             reinterpret_cast<LPARAM>(GetDlgItem(m_dialog, IDCANCEL)));
        }

    private:
        HWND m_dialog;
    };
    Packet packet;
    packet.Finalize();
    {
        // The dialogue must exist before Click, which needs its handle.
        const StatusDialog dialog(nullptr);
        Click click(dialog.Handle());
        TestDevice device;
        device.SetTraceDisplayer(&click);
        EXPECT_FALSE(PacketExchanger(device).SendPacket(packet));
        EXPECT_EQ(device.m_written, "");
    }
    g_isCancelled = false;
}

// The service has registered the user by then.
TEST(PacketExchanger, TakesAReplyThatComesTogetherWithACancel)
{
    const std::string reply = Finished(Packet(), "reply");
    for (const bool isWhole : { true, false })
    {
        TestDevice device;
        // The incomplete reply lacks its last byte, which belongs to the checksum.
        device.m_input = reply.substr(0, reply.size() - !isWhole);
        PacketExchanger exchanger(device);
        Packet packet;
        g_isCancelled = true;
        EXPECT_EQ(exchanger.ReceivePacket(packet), isWhole);
        EXPECT_FALSE(exchanger.ReceivePacket(packet)); // there is no other
        g_isCancelled = false;
        // A whole reply is acknowledged despite the cancel, but for an incomplete one not even a
        // Nak goes out.
        EXPECT_EQ(device.m_written, isWhole ? Ack : "");
    }
}

TEST(PacketExchanger, AsksAgainForDamagedPacketsAndTakesEachOnce)
{
    const std::string first = Finished(Packet(), "first"), second = Finished(Packet(), "second");
    std::string damaged = second;
    // Index 10 is the c of "second". It becomes a b, so the checksum is one too high.
    damaged[10] ^= 1;
    std::string endless = first;
    // The highest byte of the length now announces about two thousand million bytes, which must
    // not be waited for.
    endless[2] = '\x7f';
    std::string empty = first;
    // The lowest byte of the length was 7, for number, type and five letters. With 0 the packet
    // has not even a number.
    empty[5] = 0;

    TestDevice device;
    // Taken from the back: each write brings the next one, beginning with a repetition of the
    // first.
    std::vector<std::string> next = { second, endless, empty, damaged, first };
    device.m_input = first;
    device.m_answer = [&](std::string_view)
    {
        const std::string packet = next.empty() ? "" : next.back();
        if (!next.empty())
            next.pop_back();
        return packet;
    };
    PacketExchanger exchanger(device);
    Packet packet;
    ASSERT_TRUE(exchanger.ReceivePacket(packet));
    EXPECT_EQ(packet.GetBytes(), first);
    ASSERT_TRUE(exchanger.ReceivePacket(packet));
    EXPECT_EQ(packet.GetBytes(), second);
    // Ack for the first and again for its repetition, which is not handed out; Nak for the
    // damaged, the empty and the endless one; Ack for the second.
    EXPECT_EQ(device.m_written, Ack + Ack + Nak + Nak + Nak + Ack);
}

TEST(CountryDialer, OffersWhatBelongsToTheChoice)
{
    // Holds a line end with a carriage return and an empty line, neither of which may show in the
    // texts.
    const CountryDialer dialer("A\tx\t1\nA\tx\t2\r\n\nA\ty\t3\nB\tz\t4\nA\tx\t56");
    const struct
    {
        CountryDialer::Column column;
        const wchar_t* country;
        const wchar_t* region;
        std::vector<std::wstring> texts;
    } cases[] = {
        { CountryDialer::Country, L"", L"", { L"A", L"B", L"A" } },
        { CountryDialer::Region, L"A", L"", { L"x", L"y", L"x" } },
        { CountryDialer::Number, L"A", L"x", { L"1", L"2", L"56" } },
        { CountryDialer::Number, L"B", L"", { L"4" } },
        { CountryDialer::Number, L"b", L"", {} },
    };
    for (const auto& c : cases)
        EXPECT_EQ(dialer.GetTexts(c.column, c.country, c.region).m_items, c.texts);
}

TEST_F(CountryDialers, LeaveTheNumberToThePageWhileHidden)
{
    // While it is shown, its value is that of the control with the tag -Fnl; hidden, it is the
    // text set on the dialer itself.
    auto* const dialer = Make<CtryDialerWind>(L"_CAL 0 0 150 145 8 0", m_page);
    dialer->FindByTag("-Fnl")->SetText(L"2");
    dialer->SetTextAndRedraw(L"1");
    EXPECT_EQ(dialer->GetValue(), L"2");
    dialer->Show(false);
    EXPECT_EQ(dialer->GetValue(), L"1");
}

TEST(ModemRegistrations, DialNoEmergencyNumber)
{
    FieldList fields;
    // With the number below, the digits on the line would begin with 9, 1, 1.
    fields.SetField("dlpr", L"9,");
    fields.SetField("_CAL", L"115 550 101");
    StatusDialog dialog(nullptr);
    MessageBoxAnswers boxes;
    EXPECT_FALSE(RegisterByModem({}, fields, dialog));
    EXPECT_EQ(boxes.m_texts, std::vector<std::wstring>{ L"9, is not a valid dialing prefix." });
    fields.SetField("dlpr", L"0");
    EXPECT_FALSE(RegisterByModem({}, fields, dialog)); // the line is busy
    // Both calls return false, so only the number of boxes tells the refused prefix from the busy
    // line.
    EXPECT_EQ(boxes.m_texts.size(), 1u);
}
