#include "registration/script/src/Keywords.h"

#include "registration/transport/Servers.h"
#include "registration/wizard/MethodPage.h"
#include "registration/wizard/ModemPage.h"
#include "registration/wizard/RegWind.h"

namespace
{
template<int RegSettings::*Setting>
void SetNumber(GVStrStream& stream, RegWind& wizard)
{
    wizard.m_settings.*Setting = stream.ReadNumber();
}

template<FourCharCode RegSettings::*Setting>
void SetTag(GVStrStream& stream, RegWind& wizard)
{
    wizard.m_settings.*Setting = ReadScriptTag(stream);
}

template<std::wstring RegSettings::*Setting>
void SetText(GVStrStream& stream, RegWind& wizard)
{
    wizard.m_settings.*Setting = ReadScriptRest(stream);
}

// Null when the script has made none yet.
template<class Page>
Page* FindPage(const RegWind& wizard)
{
    for (GVWind* const child : wizard.GetChildren())
        if (auto* const page = dynamic_cast<Page*>(child))
            return page;
    return nullptr;
}

void SetWebSite(GVStrStream& stream, RegWind& wizard)
{
    wizard.m_settings.m_webSite = ReadScriptToken(stream);
    if (auto* const page = FindPage<MethodPage>(wizard);
        page && !page->AddProgram(wizard.m_settings.m_webSite))
        wizard.ShowMessage(L"The page script names more than 5 web sites. This one is left out: " +
                           wizard.m_settings.m_webSite);
}

void SetPhoneNumbers(GVStrStream& stream, RegWind& wizard)
{
    const std::wstring first = ReadScriptWord(stream);
    const std::wstring second = ReadScriptWord(stream);
    if (auto* const page = FindPage<ModemPage>(wizard))
        page->SetNumbers(first, second);
}

void SetMail(GVStrStream& stream, RegWind& wizard)
{
    wizard.m_settings.m_usesMailClient = ReadScriptWord(stream).find(L'N') == std::wstring::npos;
    wizard.m_settings.m_mailRecipient = ReadScriptRest(stream);
}

void SetStartPages(GVStrStream& stream, RegWind& wizard)
{
    const int normal = stream.ReadNumber();
    const int reminder = stream.ReadNumber();
    const int external = stream.ReadNumber();
    wizard.SetStartPages(normal, reminder, external);
}

void SetFieldCodeTags(GVStrStream& stream, RegWind& wizard)
{
    FieldCode& code = wizard.m_settings.m_fieldCode;
    code.m_count = stream.ReadNumber();
    code.m_tags = ReadScriptRest(stream);
    if (code.m_key.empty()) // the script may have another
        code.m_key = GetServers().m_idKey;
}

// A character that says nothing stands before the name.
void SetReminderTitle(GVStrStream& stream, RegWind& wizard)
{
    stream.SkipBlanksInLine();
    stream.Get();
    wizard.m_settings.m_reminderTitle = ReadScriptLine(stream);
}

void SetUpdateCheck(GVStrStream& stream, RegWind& wizard)
{
    using enum RegSettings::UpdateCheck;
    stream.SkipBlanksInLine();
    switch (stream.Peek())
    {
    case L'N':
        wizard.m_settings.m_updateCheck = Never;
        break;
    case L'A':
        wizard.m_settings.m_updateCheck = AskFirst;
        break;
    case L'F':
        wizard.m_settings.m_updateCheck = Always;
        break;
    }
}

// The sum of the letters' values: "SS" is no S, but the flag of N.
void SetCleanup(GVStrStream& stream, RegWind& wizard)
{
    constexpr std::pair<wchar_t, unsigned> Values[] = {
        { L'S', RegSettings::AfterSending },
        { L'N', RegSettings::AfterRefusal },
        { L'R', 4 },
        { L'P', RegSettings::WithDataFile },
    };
    wizard.m_settings.m_cleanup = 0;
    for (const wchar_t letter : ReadScriptWord(stream))
        for (const auto& [known, value] : Values)
            wizard.m_settings.m_cleanup += letter == known ? value : 0;
}
}

const std::map<std::wstring_view, WizardKeyword> g_settingKeywords = {
    { L"APPCLEANUP", SetCleanup },
    { L"AUTOLANGUAGE", [](GVStrStream&, RegWind& wizard) { wizard.RequestUserLanguage(); } },
    { L"BACKUPREGMETHOD", [](GVStrStream& stream, RegWind& wizard)
      { wizard.m_settings.m_backupMethod = ReadScriptToken(stream); } },
    { L"DEFAULTCANCELCMD", SetNumber<&RegSettings::m_defaultCancelCommand> },
    { L"GENUNIQUEREGID", SetFieldCodeTags },
    { L"GENUNIQUEREGKEY", [](GVStrStream& stream, RegWind& wizard)
      { wizard.m_settings.m_fieldCode.m_key = ReadScriptRest(stream); } },
    { L"REGKEY", SetTag<&RegSettings::m_productNameTag> },
    { L"REGSUCCESSPAGE", SetTag<&RegSettings::m_successPage> },
    { L"REMINDDAYS", SetNumber<&RegSettings::m_reminderDays> },
    { L"REMINDID", SetNumber<&RegSettings::m_reminderDialog> },
    { L"REMINDLINK", SetReminderTitle },
    { L"RESUPDATE", SetUpdateCheck },
    { L"RPCREDIRECTLOC", SetText<&RegSettings::m_redirectUrl> },
    { L"SERNUMCREATE",
      [](GVStrStream& stream, RegWind& wizard) { wizard.SetNumberTag(ReadScriptTag(stream)); } },
    { L"SETMAIL", SetMail },
    { L"SETPHONES", SetPhoneNumbers },
    { L"SETSTARTPAGES", SetStartPages },
    { L"WEBREGSITE", SetWebSite },
};
