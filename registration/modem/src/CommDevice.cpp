#include "registration/modem/CommDevice.h"

#include "appkit/Backgrounder.h"
#include "appkit/Text.h"
#include "registration/fields/TextEncodings.h"

#include <algorithm>

void Dumper::Dump(const wchar_t* label, std::string_view bytes, int seconds)
{
    constexpr std::size_t BytesPerLine = 10;
    m_target.WriteString(Format(L"\r\n%s %zu  @ %d", label, bytes.size(), seconds), true);
    for (std::size_t start = 0; start < bytes.size(); start += BytesPerLine)
    {
        std::wstring numbers = Format(L"%4zu   ", start);
        std::wstring characters = L"     ||  ";
        for (std::size_t i = 0; i < std::min(BytesPerLine, bytes.size() - start); ++i)
        {
            const auto byte = static_cast<unsigned char>(bytes[start + i]);
            const wchar_t* const gap = i == BytesPerLine / 2 ? L"   " : L"";
            numbers += gap + Format(L"%3x", byte);
            characters += gap;
            characters += byte < 32 || byte > 126 ? L'.' : static_cast<wchar_t>(byte);
        }
        m_target.WriteString(numbers + characters, true);
    }
}

// Going over the line
// ----------------------------------------------------------------------------------------

bool CommDevice::CheckAborted()
{
    if (Backgrounder::Pump())
        m_hasAborted = true;
    return m_hasAborted;
}

int CommDevice::Write(std::string_view bytes, bool isSecret)
{
    m_isTrafficSecret = isSecret;
    const bool isSent = SendBytes(bytes);
    if (isSent)
        Dump(L"Sent", bytes);
    if (CheckAborted())
        return Aborted;
    return isSent ? 0 : PortError;
}

int CommDevice::Receive(char* buffer, int size)
{
    const int count = ReceiveBytes(buffer, size);
    if (count > 0)
        Dump(L"Rcvd", { buffer, static_cast<std::size_t>(count) });
    // Also while bytes keep coming: a noisy line never falls silent, and the user must be able to cancel.
    CheckAborted();
    return count;
}

void CommDevice::Dump(const wchar_t* label, std::string_view bytes)
{
    if (m_pDumper)
        m_pDumper->Dump(label, m_isTrafficSecret ? std::string(bytes.size(), '*') : bytes,
                        m_timer.ElapsedSeconds());
}

int CommDevice::ReadSome(char* buffer, int size, int tries)
{
    for (; tries > 0; --tries)
    {
        const int count = Receive(buffer, size);
        if (count < 0)
        {
            m_hasAborted = true;
            return PortError;
        }
        if (count > 0)
            return count;
        if (m_hasAborted)
            return Aborted;
        DelayTenths(1);
    }
    return TimedOut;
}

int CommDevice::ReadAtLeast(char* buffer, int count, int triesPerChunk)
{
    Log(L"Entering ComInMin");
    int total = 0;
    while (total < count)
    {
        const int received = ReadSome(buffer + total, count - total, triesPerChunk);
        if (received < 0)
            return received;
        total += received;
        Log(Format(L"In ComInMin up to %d", total));
    }
    return total;
}

int CommDevice::ReadExact(char* buffer, int count, int maxIdleTenths)
{
    int total = 0;
    for (int idle = 0; total < count && idle <= maxIdleTenths;)
    {
        const int received = Receive(buffer + total, count - total);
        if (received > 0)
        {
            total += received;
            idle = 0;
        }
        else if (m_hasAborted)
            return Aborted;
        else
        {
            DelayTenths(1);
            ++idle;
        }
    }
    if (total < count && m_showsDetails)
        Log(L"**** Timed out in stream ****");
    return total;
}

int CommDevice::WaitForText(std::string_view text, int timeoutHundredths, int tossAfter)
{
    const Timer timer;
    Log(L"Waiting for....");
    for (std::size_t matched = 0; matched < text.size();)
    {
        char c;
        if (ReadSome(&c, 1, 1) > 0)
        {
            if (c != text[matched])
                matched = 0; // though this character may begin the text anew
            matched += c == text[matched];
        }
        if (m_hasAborted)
            return Aborted;
        if (matched < text.size() && timer.ElapsedHundredths() > timeoutHundredths)
            return TimedOut;
    }
    if (tossAfter)
        DiscardInput(tossAfter, tossAfter * 10);
    Log(L"Got Wait For String");
    return 0;
}

void CommDevice::DiscardInput(int pauseHundredths, int limitHundredths)
{
    const Timer timer;
    int count;
    do
    {
        char discarded[100];
        count = Receive(discarded, sizeof discarded);
        Log(Format(L"Tossed %d @ %d", count, m_timer.ElapsedSeconds()));
        DelayTenths(pauseHundredths / 10);
    } while (count > 0 && !m_hasAborted &&
             (limitHundredths == 0 || timer.ElapsedHundredths() <= limitHundredths));
}

int CommDevice::SendResourceString(UINT resourceId, int line, char trailingCharacter, bool isSecret)
{
    // Keeps passwords from standing in the program for everybody to read; what is stored was scrambled the
    // same way.
    static constexpr std::string_view Key = "lanterns";

    std::string text = Narrow(GetCStringInd(resourceId, line));
    Log(Format(L"Got the indirect string (%u,%d)=%s of len %zu", resourceId, line,
               isSecret ? L"*" : Widen(text).c_str(), text.size()));
    if (isSecret)
        for (std::size_t i = 0; i < text.size(); ++i)
            text[i] ^= Key[i % Key.size()];
    if (trailingCharacter)
        text += trailingCharacter;
    return text.empty() ? 0 : Write(text, isSecret);
}

// For the user and for the log ----------------------------------------------------------------------------

void CommDevice::ShowStatus(const std::wstring& text)
{
    if (m_pStatus)
        m_pStatus->WriteString(text, true);
}

void CommDevice::ShowDetail(const std::wstring& text)
{
    if (m_showsDetails)
        ShowStatus(text);
}

void CommDevice::ShowLastError()
{
    if (m_showsDetails && m_pStatus)
        m_pStatus->WriteLastError();
}

void CommDevice::Log(const std::wstring& text)
{
    if (m_pTrace)
        m_pTrace->WriteString(text, true);
}
