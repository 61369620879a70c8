/*
 * Carries bytes over a Windows communications port, opened by name or handed in as a ready handle.
 * Both ways lead through SetPort, which takes over the handle, reports the state of the port and
 * sets its time limits. SendBytes and ReceiveBytes then work on m_port, where null means closed,
 * and Complete makes each transfer a blocking one.
 */
#include "registration/modem/SerialDevice.h"

#include "appkit/Text.h"

#include <algorithm>
#include <utility>

namespace
{
// Waits for a transfer to end. The port of a telephone call is made for overlapped ones only. Returns the
// number of bytes, or -1.
template<class Transfer>
int Complete(HANDLE port, Transfer transfer)
{
    OVERLAPPED overlapped = {};
    overlapped.hEvent = CreateEventW(nullptr, TRUE, FALSE, nullptr);
    DWORD count = 0;
    // ERROR_IO_PENDING means that the transfer has begun, not that it failed. The wait must last
    // to its end, as the system uses this stack object and the caller's buffer until then.
    const bool isDone = (transfer(&overlapped) || GetLastError() == ERROR_IO_PENDING) &&
                        GetOverlappedResult(port, &overlapped, &count, TRUE);
    CloseHandle(overlapped.hEvent);
    return isDone ? static_cast<int>(count) : -1;
}
}

bool SerialDevice::Open(const std::wstring& portName)
{
    const HANDLE port =
        CreateFileW(portName.c_str(), GENERIC_READ | GENERIC_WRITE, 0, nullptr, OPEN_EXISTING, 0, nullptr);
    return port != INVALID_HANDLE_VALUE && SetPort(port);
}

bool SerialDevice::SetPort(HANDLE port)
{
    // The former port goes first, since its handle would be lost once m_port is overwritten.
    Close();
    m_port = port;
    DCB state = { sizeof state };
    if (!GetCommState(port, &state))
    {
        ShowLastError();
        Close();
        return false;
    }
    ShowPortState(state);
    // Reading returns at once with what is waiting.
    COMMTIMEOUTS timeouts = { MAXDWORD, 0, 0, 15, 100 };
    // A write may take 15 ms for each byte and 100 ms more: 280 ms for 12 bytes.
    if (SetCommTimeouts(port, &timeouts))
        return true;
    ShowLastError();
    return false;
}

void SerialDevice::ShowPortState(const DCB& state)
{
    DWORD modem = 0;
    GetCommModemStatus(m_port, &modem);
    ShowDetail(Format(L"CTS %d  DSR %d   Ring %d   RcvLine %d", (modem & MS_CTS_ON) != 0,
                      (modem & MS_DSR_ON) != 0, (modem & MS_RING_ON) != 0, (modem & MS_RLSD_ON) != 0));
    ShowDetail(Format(L"Baud  %lu ", state.BaudRate));
    ShowDetail(Format(L"Parity  %d   OutCTS %d   OutDSR %d  ", state.Parity, state.fOutxCtsFlow,
                      state.fOutxDsrFlow));
    ShowDetail(Format(L"DTR ctrl %d   sensitivity %d", state.fDtrControl, state.fDsrSensitivity));
    ShowDetail(Format(L"XOnOff Out %d  XonOff In %d   RTS %d", state.fOutX, state.fInX, state.fRtsControl));
}

void SerialDevice::Close()
{
    // The exchange empties m_port, so closing twice does no harm.
    if (m_port)
        CloseHandle(std::exchange(m_port, nullptr));
}

bool SerialDevice::SendBytes(std::string_view bytes)
{
    Log(m_port ? L"About to SendPtr" : L"About to SendPtr bad handle");
    // A write cut short by the time limit gives a smaller count, which is a failure here just like
    // -1.
    return m_port && Complete(m_port,
                              [&](OVERLAPPED* overlapped) {
                                  return WriteFile(m_port, bytes.data(), static_cast<DWORD>(bytes.size()),
                                                   nullptr, overlapped);
                              }) == static_cast<int>(bytes.size());
}

int SerialDevice::ReceiveBytes(char* buffer, int size)
{
    COMSTAT state = {};
    if (!m_port || !ClearCommError(m_port, nullptr, &state) || state.cbInQue == 0)
        return 0;
    // Asks for no more than is waiting: 5 bytes in the queue and room for 80 give a count of 5.
    const DWORD count = std::min<DWORD>(state.cbInQue, size);
    Log(Format(L"\nAbout to Read %lu   @ %d", count, ElapsedSeconds()));
    const int received = Complete(m_port, [&](OVERLAPPED* overlapped)
                                  { return ReadFile(m_port, buffer, count, nullptr, overlapped); });
    Log(Format(L"Finished Reading %d   @ %d", received, ElapsedSeconds()));
    return received;
}
