// A telephone line in place of Windows' telephony, for tests. What becomes of a call depends on the number's
// last digit; a call that is answered goes to the port COM1.

#include <cstring>
#include <deque>
#include <string>
#include <tapi.h>
#include <windows.h>

#define TELEPHONY extern "C" __declspec(dllexport) LONG WINAPI

// When false, device 1 is still there but offers voice only, as device 0 does.
bool g_hasModem = true;

namespace
{
struct Message
{
    DWORD m_message;
    DWORD m_parameter1;
    DWORD m_parameter2;
    DWORD m_parameter3;
};

// The 1 is the request's number, as lineMakeCallW returns it. The second parameter is left at 0,
// which means success.
constexpr Message Reply = { LINE_REPLY, 1 };

constexpr Message CallState(DWORD state, DWORD detail = 0, DWORD privilege = 0)
{
    return { LINE_CALLSTATE, state, detail, privilege };
}

// By the last digit.
const std::deque<Message> Calls[10] = {
    { Reply, CallState(LINECALLSTATE_DIALTONE), CallState(LINECALLSTATE_DIALING),
      CallState(LINECALLSTATE_PROCEEDING), CallState(LINECALLSTATE_CONNECTED) },
    { Reply, CallState(LINECALLSTATE_DIALING), CallState(LINECALLSTATE_BUSY) },
    { Reply, CallState(LINECALLSTATE_RINGBACK),
      CallState(LINECALLSTATE_DISCONNECTED, LINEDISCONNECTMODE_NOANSWER) },
    { Reply, CallState(LINECALLSTATE_SPECIALINFO) },
    { Reply, CallState(LINECALLSTATE_DISCONNECTED, 0x80000000) },
    { Reply, { LINE_CLOSE } },
    { Reply, CallState(LINECALLSTATE_OFFERING, 0, LINECALLPRIVILEGE_OWNER) }, // somebody calls here
    { { LINE_REPLY, 1, LINEERR_OPERATIONFAILED } },
};

LINECALLBACK s_pfnCallback;
DWORD_PTR s_instance;
// What is left of the current call's list, sent one by one by SendNext.
std::deque<Message> s_messages; // still to come
// Only lineMakeCallW and lineDrop change this; the messages sent do not.
bool s_isIdle = true;
bool s_hasCall = false;

// Sends one message per tick. The timer has no window, so the thread that made the call must
// dispatch messages for anything to arrive. Once the list is empty, the timer removes itself.
void CALLBACK SendNext(HWND, UINT, UINT_PTR timer, DWORD)
{
    if (s_messages.empty())
    {
        KillTimer(nullptr, timer);
        return;
    }
    // Taken out before the callback runs, since the callback may make a new call or shut down, and
    // both change the list.
    const Message next = s_messages.front();
    s_messages.pop_front();
    // The call did not come about, so its handle is no longer valid. Noted before the callback,
    // which may already ask for it.
    if (next.m_message == LINE_REPLY && next.m_parameter2 != 0)
        s_hasCall = false;
    s_pfnCallback(0, next.m_message, s_instance, next.m_parameter1, next.m_parameter2, next.m_parameter3);
}

// What TAPI writes behind a record, which may be too small for it.
template<class Record>
LONG Fill(Record* record, DWORD& size, DWORD& offset, const void* data, std::size_t dataSize)
{
    // Too small a record is no error: the caller sees that dwNeededSize is above dwTotalSize and
    // asks again with more room.
    record->dwNeededSize = static_cast<DWORD>(sizeof *record + dataSize);
    if (record->dwTotalSize < record->dwNeededSize)
        return 0;
    size = static_cast<DWORD>(dataSize);
    // Counted from the start of the record; the data follows right behind its fixed part.
    offset = sizeof *record;
    std::memcpy(record + 1, data, dataSize);
    return 0;
}
}

TELEPHONY lineInitialize(LPHLINEAPP application, HINSTANCE, LINECALLBACK callback, LPCSTR,
                         LPDWORD deviceCount)
{
    s_pfnCallback = callback;
    *application = 1;
    *deviceCount = 2;
    return 0;
}

TELEPHONY lineNegotiateAPIVersion(HLINEAPP, DWORD, DWORD, DWORD newest, LPDWORD version, LPLINEEXTENSIONID)
{
    *version = newest;
    return 0;
}

TELEPHONY lineGetDevCapsW(HLINEAPP, DWORD device, DWORD, DWORD, LPLINEDEVCAPS capabilities)
{
    const std::wstring name = device == 0 ? L"Telephone" : L"Test modem";
    capabilities->dwMediaModes = LINEMEDIAMODE_INTERACTIVEVOICE;
    if (device == 1 && g_hasModem)
        capabilities->dwMediaModes |= LINEMEDIAMODE_DATAMODEM;
    // The size includes the closing zero: "Test modem" takes 11 characters, or 22 bytes.
    return Fill(capabilities, capabilities->dwLineNameSize, capabilities->dwLineNameOffset, name.c_str(),
                (name.size() + 1) * sizeof(wchar_t));
}

TELEPHONY lineOpenW(HLINEAPP, DWORD device, LPHLINE line, DWORD, DWORD, DWORD_PTR instance, DWORD, DWORD,
                    LPLINECALLPARAMS)
{
    // SendNext hands this back with each message, as TAPI does with the value given on opening.
    s_instance = instance;
    *line = 2;
    return device == 1 || device == LINEMAPPER ? 0 : LINEERR_NODEVICE;
}

TELEPHONY lineGetIDW(HLINE, DWORD, HCALL, DWORD select, LPVARSTRING id, LPCWSTR)
{
    const DWORD device = 1;
    // Asked about the line, it gives the device's number; asked about anything else, an open port.
    if (select == LINECALLSELECT_LINE)
        return Fill(id, id->dwStringSize, id->dwStringOffset, &device, sizeof device);
    // Opened without sharing, so a second request fails while the first handle is open. The handle
    // is the caller's to close.
    const HANDLE port = CreateFileW(L"COM1:", GENERIC_READ | GENERIC_WRITE, 0, nullptr, OPEN_EXISTING,
                                    FILE_FLAG_OVERLAPPED, nullptr);
    return port == INVALID_HANDLE_VALUE ? LINEERR_OPERATIONFAILED
                                        : Fill(id, id->dwStringSize, id->dwStringOffset, &port, sizeof port);
}

TELEPHONY lineTranslateAddressW(HLINEAPP, DWORD, DWORD, LPCWSTR number, DWORD, DWORD,
                                LPLINETRANSLATEOUTPUT output)
{
    // The number comes back unchanged, so its last digit still decides what becomes of the call.
    return Fill(output, output->dwDialableStringSize, output->dwDialableStringOffset, number,
                (wcslen(number) + 1) * sizeof(wchar_t));
}

TELEPHONY lineMakeCallW(HLINE, LPHCALL call, LPCWSTR number, DWORD, const LPLINECALLPARAMS)
{
    // The number must not be empty and must end in a digit: one ending in 2 rings and gets no
    // answer.
    const int lastDigit = number[wcslen(number) - 1] - L'0';
    // These two fail at once, without a message. With 7 the call seems to start, and the failure
    // comes with the reply.
    if (lastDigit >= 8)
        return lastDigit == 8 ? LINEERR_CALLUNAVAIL : LINEERR_INVALADDRESS;
    // Replaces whatever an earlier call has left unsent.
    s_messages = Calls[lastDigit];
    // The first message comes by timer, so the caller has the request's number before the reply to
    // it arrives.
    SetTimer(nullptr, 0, 10, SendNext);
    *call = 3;
    s_hasCall = true;
    s_isIdle = false;
    return 1;
}

TELEPHONY lineGetCallStatus(HCALL, LPLINECALLSTATUS status)
{
    // Knows only these two states: a call to a busy number also counts as connected until it is
    // dropped.
    status->dwCallState = s_isIdle ? LINECALLSTATE_IDLE : LINECALLSTATE_CONNECTED;
    return 0;
}

TELEPHONY lineDrop(HCALL, LPCSTR, DWORD)
{
    // Takes effect at once; no message follows.
    s_isIdle = true;
    return 1;
}

TELEPHONY lineDeallocateCall(HCALL)
{
    // A call has to be dropped before it can be deallocated. One that never came about has no
    // valid handle, whatever its state.
    if (!s_hasCall)
        return LINEERR_INVALCALLHANDLE;
    return s_isIdle ? 0 : LINEERR_INVALCALLSTATE;
}

TELEPHONY lineClose(HLINE)
{
    return 0;
}

TELEPHONY lineShutdown(HLINEAPP)
{
    // A timer that is still running finds nothing to send at its next tick and ends.
    s_messages.clear();
    return 0;
}
