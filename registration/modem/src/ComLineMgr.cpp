#include "registration/modem/ComLineMgr.h"

#include <utility>

namespace
{
constexpr DWORD OldestVersion = 0x00010000;
constexpr DWORD NewestVersion = 0x00010004;

void CALLBACK OnLineMessage(DWORD, DWORD, DWORD_PTR, DWORD_PTR, DWORD_PTR, DWORD_PTR) {}
}

bool ComLineMgr::OpenLine(DWORD deviceId)
{
    if (m_line)
        return true;
    DWORD deviceCount = 0;
    if (!m_lineApp && (lineInitialize(&m_lineApp, GetModuleHandleW(nullptr), OnLineMessage,
                                      "Registration Line Mgr", &deviceCount) != 0 ||
                       deviceCount == 0))
        return false;
    DWORD version = 0;
    LINEEXTENSIONID extension;
    if (lineNegotiateAPIVersion(m_lineApp, 0, OldestVersion, NewestVersion, &version, &extension) != 0)
        return false;

    LINECALLPARAMS call = { sizeof call };
    call.dwBearerMode = LINEBEARERMODE_VOICE;
    call.dwMinRate = 2400;
    call.dwMaxRate = 9600;
    call.dwMediaMode = LINEMEDIAMODE_DATAMODEM;
    call.dwAddressMode = LINEADDRESSMODE_ADDRESSID;
    if (lineOpenW(m_lineApp, deviceId, &m_line, version, 0, reinterpret_cast<DWORD_PTR>(this),
                  LINECALLPRIVILEGE_NONE, LINEMEDIAMODE_DATAMODEM, &call) != 0)
    {
        m_line = 0;
        MessageBoxW(nullptr, L"A phone line could not be opened", nullptr, MB_OK);
    }
    return m_line != 0;
}

void ComLineMgr::Shutdown()
{
    if (m_line)
        lineClose(std::exchange(m_line, 0));
    if (m_lineApp)
        lineShutdown(std::exchange(m_lineApp, 0));
}
