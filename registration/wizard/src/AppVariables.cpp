#include "registration/wizard/AppVariables.h"

#include "appkit/Files.h"
#include "appkit/Text.h"
#include "registration/fields/LangCode.h"
#include "registration/transport/WinInet.h"

namespace
{
std::wstring DatePart(WORD SYSTEMTIME::*part, const wchar_t* format)
{
    SYSTEMTIME now;
    GetLocalTime(&now);
    return Format(format, now.*part);
}

const struct
{
    const wchar_t* m_name;
    std::wstring (*m_pfnGet)();
} s_variables[] = {
    { L"internetavailable",
      []() -> std::wstring
      {
          DWORD flags = 0;
          if (!LoadWinInet())
              return {};
          return g_winInet.InternetGetConnectedState(&flags, 0) ? L"1" : L"0";
      } },
    { L"windowsdirectory",
      []
      {
          wchar_t folder[MAX_PATH] = L"";
          GetWindowsDirectoryW(folder, MAX_PATH);
          return std::wstring(folder);
      } },
    { L"workingdirectory",
      []
      {
          std::wstring folder(GetCurrentDirectoryW(0, nullptr), L'\0');
          folder.resize(GetCurrentDirectoryW(static_cast<DWORD>(folder.size()), folder.data()));
          return folder;
      } },
    { L"exedirectory", ProgramFolder },
    { L"exepath", ProgramPath },
    { L"currentday", [] { return DatePart(&SYSTEMTIME::wDay, L"%02d"); } },
    { L"currentmonth", [] { return DatePart(&SYSTEMTIME::wMonth, L"%02d"); } },
    { L"currentyear", [] { return DatePart(&SYSTEMTIME::wYear, L"%04d"); } },
    { L"langcode", [] { return GetUserLanguage().Text(); } },
};
}

std::wstring GetAppVariable(const std::wstring& name)
{
    for (const auto& variable : s_variables)
        if (LowerCase(name) == variable.m_name)
            return variable.m_pfnGet();
    return {};
}
