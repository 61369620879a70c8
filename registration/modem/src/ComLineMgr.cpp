#include "registration/modem/ComLineMgr.h"

#include "appkit/Backgrounder.h"
#include "registration/transport/Timer.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <utility>
#include <vector>

namespace
{
constexpr DWORD OldestVersion = 0x00010000;
constexpr DWORD NewestVersion = 0x00010004;
constexpr int SecondsToConnect = 50;

// What a code of TAPI says to the user: the default of an entry of the page script's table.
struct LineText
{
    DWORD m_code;
    int m_entry;
    const wchar_t* m_default;

    std::wstring Get() const { return StringTableMgr::GetText(m_default, m_entry, "CMGR"); }
};

constexpr LineText CallStates[] = {
    { LINECALLSTATE_IDLE, 6, L"Line is idle." },
    { LINECALLSTATE_DIALTONE, 2, L"Dial tone." },
    { LINECALLSTATE_DIALING, 3, L"Dialing call." },
    { LINECALLSTATE_RINGBACK, 27, L"RingBack." },
    { LINECALLSTATE_BUSY, 5, L"Line is busy." },
    { LINECALLSTATE_SPECIALINFO, 7, L"Special Info, probably couldn't dial number." },
    { LINECALLSTATE_CONNECTED, 22, L"Connected." },
    { LINECALLSTATE_PROCEEDING, 4, L"Call is proceeding." },
};
constexpr LineText AlreadyConnected = { 0, 21, L"Already Connected" };

constexpr LineText DisconnectModes[] = {
    { LINEDISCONNECTMODE_NORMAL, 8, L"Remote party disconnected." },
    { LINEDISCONNECTMODE_UNKNOWN, 9, L"Disconnected: Unknown reason." },
    { LINEDISCONNECTMODE_REJECT, 10, L"Remote party rejected call." },
    { LINEDISCONNECTMODE_PICKUP, 11, L"Disconnected: Local phone picked up." },
    { LINEDISCONNECTMODE_FORWARDED, 12, L"Disconnected: Forwarded." },
    { LINEDISCONNECTMODE_BUSY, 13, L"Disconnected: Busy." },
    { LINEDISCONNECTMODE_NOANSWER, 14, L"Disconnected: No answer." },
    { LINEDISCONNECTMODE_BADADDRESS, 15, L"Disconnected: Bad address." },
    { LINEDISCONNECTMODE_UNREACHABLE, 16, L"Disconnected: Unreachable." },
    { LINEDISCONNECTMODE_CONGESTION, 17, L"Disconnected: Congestion." },
    { LINEDISCONNECTMODE_INCOMPATIBLE, 18, L"Disconnected: Incompatible." },
    { LINEDISCONNECTMODE_UNAVAIL, 19, L"Disconnected: Unavailable." },
    { LINEDISCONNECTMODE_NODIALTONE, 20, L"Disconnected: No dial tone." },
};
constexpr LineText OtherDisconnectMode = { 0, 28, L"Disconnected: LINECALLSTATE; Bad Reason." };

constexpr LineText LineErrors[] = {
    { LINEERR_CALLUNAVAIL, 23, L"The line is unavailable or in use.  Check Control Panels if necessary." },
    { LINEERR_ADDRESSBLOCKED, 24, L"The line is blocked and can't be used" },
    { LINEERR_RESOURCEUNAVAIL, 25,
      L"There is no line resource available. Check Control Panels if necessary." },
};
constexpr LineText OtherLineError = { 0, 26, L"An unknown line error has occurred %X" };
constexpr LineText NoLine = {
    0, 29, L"There is no line available. Make sure it is not in use or check modem settings."
};
constexpr LineText NoModem = { 0, 30, L"No Modem Available^-1" };

template<std::size_t Count>
const LineText* Find(const LineText (&texts)[Count], DWORD code)
{
    const LineText* const found = std::ranges::find(texts, code, &LineText::m_code);
    return found == std::end(texts) ? nullptr : found;
}

std::wstring LineErrorText(DWORD error)
{
    const LineText* const known = Find(LineErrors, error);
    return known ? known->Get() : ExpandText(OtherLineError.Get(), { error });
}

LINECALLPARAMS DataCall()
{
    LINECALLPARAMS call = { sizeof call };
    call.dwBearerMode = LINEBEARERMODE_VOICE;
    call.dwMinRate = 2400;
    call.dwMaxRate = 9600;
    call.dwMediaMode = LINEMEDIAMODE_DATAMODEM;
    return call;
}

// What a line or call is called in another class of devices. TAPI writes it behind a header.
template<class Id>
std::optional<Id> GetId(HLINE line, HCALL call, DWORD select, const wchar_t* deviceClass)
{
    char buffer[1024] = {};
    auto* const text = reinterpret_cast<VARSTRING*>(buffer);
    text->dwTotalSize = sizeof buffer;
    Id id;
    if (lineGetIDW(line, 0, call, select, text, deviceClass) != 0 || text->dwStringSize < sizeof id)
        return {};
    std::memcpy(&id, buffer + text->dwStringOffset, sizeof id);
    return id;
}
}

ComLineMgr* ComLineMgr::s_pCurrent = nullptr;

ComLineMgr::ComLineMgr(Listener* listener) : m_pListener(listener)
{
    s_pCurrent = this;
}

ComLineMgr::~ComLineMgr()
{
    m_pListener = nullptr;
    Shutdown();
    s_pCurrent = nullptr;
}

std::optional<DWORD> ComLineMgr::Initialise()
{
    if (!m_lineApp && lineInitialize(&m_lineApp, GetModuleHandleW(nullptr), OnMessage,
                                     "Registration Line Mgr", &m_deviceCount) != 0)
        m_lineApp = 0;
    DWORD version = 0;
    LINEEXTENSIONID extension;
    if (!m_lineApp || m_deviceCount == 0 ||
        lineNegotiateAPIVersion(m_lineApp, 0, OldestVersion, NewestVersion, &version, &extension) != 0)
        return {};
    return version;
}

bool ComLineMgr::OpenLine(DWORD deviceId)
{
    if (m_line)
        return true;
    const std::optional<DWORD> version = Initialise();
    if (!version)
        return false;
    LINECALLPARAMS call = DataCall();
    call.dwAddressMode = LINEADDRESSMODE_ADDRESSID;
    if (lineOpenW(m_lineApp, deviceId, &m_line, *version, 0, reinterpret_cast<DWORD_PTR>(this),
                  LINECALLPRIVILEGE_NONE, LINEMEDIAMODE_DATAMODEM, &call) != 0)
    {
        m_line = 0;
        MessageBoxW(nullptr, L"A phone line could not be opened", nullptr, MB_OK);
    }
    return m_line;
}

HANDLE ComLineMgr::Dial(const std::wstring& number, DWORD deviceId)
{
    m_isFinished = false;
    if (!OpenLine(deviceId))
    {
        Tell(NoLine.Get());
        return nullptr;
    }
    LINECALLPARAMS call = DataCall();
    const LONG request = lineMakeCallW(m_line, &m_call, Translate(number).c_str(), 0, &call);
    if (request < 0)
    {
        m_call = 0;
        Tell(LineErrorText(request));
        return nullptr;
    }
    const Timer timer;
    while (!m_isFinished && !m_port && timer.ElapsedSeconds() < SecondsToConnect && !Backgrounder::Pump())
        MsgWaitForMultipleObjects(0, nullptr, FALSE, 50, QS_ALLINPUT);
    return std::exchange(m_port, nullptr);
}

// As it is dialled from where the machine stands.
std::wstring ComLineMgr::Translate(const std::wstring& number) const
{
    char buffer[1024] = {};
    auto* const output = reinterpret_cast<LINETRANSLATEOUTPUT*>(buffer);
    output->dwTotalSize = sizeof buffer;
    const std::optional<DWORD> device = GetId<DWORD>(m_line, 0, LINECALLSELECT_LINE, L"tapi/line");
    if (!device ||
        lineTranslateAddressW(m_lineApp, *device, NewestVersion, number.c_str(), 0, 0, output) != 0)
        return number;
    const auto* const dialable = reinterpret_cast<wchar_t*>(buffer + output->dwDialableStringOffset);
    return { dialable, wcsnlen(dialable, output->dwDialableStringSize / sizeof(wchar_t)) };
}

void ComLineMgr::DropCall()
{
    if (m_isDropping || !m_call)
        return;
    m_isDropping = true;
    LINECALLSTATUS status = { sizeof status };
    if (lineGetCallStatus(m_call, &status) != 0 || status.dwCallState != LINECALLSTATE_IDLE)
        lineDrop(m_call, nullptr, 0);
    // Only possible once the line is idle, which takes it a moment.
    for (int tries = 100; tries > 0 && lineDeallocateCall(m_call) != 0; --tries)
        Sleep(100);
    EndCall();
    m_isDropping = false;
}

void ComLineMgr::EndCall()
{
    m_call = 0;
    if (m_port)
        CloseHandle(std::exchange(m_port, nullptr));
    m_isConnected = false;
    m_isFinished = true;
}

void ComLineMgr::Shutdown()
{
    DropCall();
    if (m_line)
        lineClose(std::exchange(m_line, 0));
    if (m_lineApp)
        lineShutdown(std::exchange(m_lineApp, 0));
}

GVStringList ComLineMgr::EnumerateModems()
{
    GVStringList modems;
    const std::optional<DWORD> version = Initialise();
    if (!version)
        return modems;
    for (DWORD device = 0; device < m_deviceCount; ++device)
    {
        std::vector<char> buffer(sizeof(LINEDEVCAPS));
        const auto read = [&]
        {
            auto* const line = reinterpret_cast<LINEDEVCAPS*>(buffer.data());
            line->dwTotalSize = static_cast<DWORD>(buffer.size());
            return lineGetDevCapsW(m_lineApp, device, *version, 0, line) == 0 ? line : nullptr;
        };
        const LINEDEVCAPS* line = read();
        if (line && line->dwNeededSize > buffer.size())
        {
            buffer.resize(line->dwNeededSize); // for the name
            line = read();
        }
        if (!line || !(line->dwMediaModes & LINEMEDIAMODE_DATAMODEM))
            continue;
        const auto* const name = reinterpret_cast<wchar_t*>(buffer.data() + line->dwLineNameOffset);
        modems.m_items.push_back(std::wstring(name, wcsnlen(name, line->dwLineNameSize / sizeof(wchar_t))) +
                                 L'^' + std::to_wstring(device));
    }
    if (modems.m_items.empty())
        modems.m_items.push_back(NoModem.Get());
    return modems;
}

// What TAPI reports --------------------------------------------------------------------------------------

void ComLineMgr::OnMessage(DWORD, DWORD message, DWORD_PTR, DWORD_PTR parameter1, DWORD_PTR parameter2,
                           DWORD_PTR parameter3)
{
    ComLineMgr* const manager = s_pCurrent;
    if (!manager)
        return;
    if (message == LINE_CALLSTATE)
        manager->OnCallState(parameter1, parameter2, parameter3);
    else if (message == LINE_CLOSE)
    {
        manager->m_line = 0;
        manager->EndCall();
        manager->Tell(L"Line was closed");
        manager->TellLineDead();
    }
    else if (message == LINE_REPLY && parameter2 != 0)
        manager->EndCall(); // it never came about: there is nothing to drop
}

void ComLineMgr::OnCallState(DWORD state, DWORD detail, DWORD privilege)
{
    if (privilege)
    {
        // Somebody else's call.
        DropCall();
        if (privilege != LINECALLPRIVILEGE_OWNER)
            return;
    }
    const LineText* text = Find(CallStates, state);
    if (state == LINECALLSTATE_DISCONNECTED)
    {
        text = Find(DisconnectModes, detail);
        if (!text)
            text = &OtherDisconnectMode;
    }
    else if (state == LINECALLSTATE_CONNECTED && m_isConnected)
        text = &AlreadyConnected;
    if (text)
        Tell(text->Get());

    switch (state)
    {
    case LINECALLSTATE_CONNECTED:
        OnConnected();
        break;
    case LINECALLSTATE_IDLE:
    case LINECALLSTATE_DISCONNECTED:
        TellLineDead();
        [[fallthrough]];
    case LINECALLSTATE_BUSY:
    case LINECALLSTATE_SPECIALINFO:
        DropCall();
        break;
    }
}

void ComLineMgr::OnConnected()
{
    if (std::exchange(m_isConnected, true))
        return;
    m_port = GetId<HANDLE>(m_line, m_call, LINECALLSELECT_CALL, L"comm/datamodem").value_or(nullptr);
    m_isFinished = !m_port;
}

void ComLineMgr::Tell(const std::wstring& text) const
{
    if (m_pListener)
        m_pListener->OnLineStatus(text);
}

void ComLineMgr::TellLineDead() const
{
    if (m_pListener)
        m_pListener->OnLineDead();
}
