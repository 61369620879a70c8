#include "registration/script/src/Keywords.h"

#include "appkit/Files.h"
#include "registration/fields/ProductKey.h"
#include "registration/fields/StringTables.h"
#include "registration/fields/TextEncodings.h"
#include "registration/survey/SysParameters.h"
#include "registration/survey/WMIQuery.h"
#include "registration/wizard/AttachmentTypes.h"
#include "registration/wizard/RegWind.h"

#include <algorithm>

std::wstring ReadScriptRest(GVStrStream& stream)
{
    stream.SkipBlanksInLine();
    return ReadScriptLine(stream);
}

std::wstring ReadIniValue(const std::wstring& file, const std::wstring& section, const std::wstring& key,
                          const std::wstring& defaultValue)
{
    wchar_t value[1024];
    GetPrivateProfileStringW(section.c_str(), key.c_str(), defaultValue.c_str(), value, std::size(value),
                             file.c_str());
    return value;
}

namespace
{
// Without a value the field stays as it is.
template<RegWind::ListKind Kind>
void SetField(GVStrStream& stream, RegWind& wizard)
{
    const FourCharCode tag = ReadScriptTag(stream);
    const std::wstring value = TrimBlanks(ReadScriptValue(stream));
    if (!value.empty() && value != L"_")
        wizard.GetListByKind(Kind).SetField(tag, value);
}

void SetDerivedField(GVStrStream& stream, RegWind& wizard)
{
    const FourCharCode tag(ReadScriptWord(stream));
    wizard.GetListByKind(RegWind::Derived).SetField(tag, ReadScriptRest(stream));
}

// ">GETREGISTRY OWNR L H 0 SOFTWARE\Maker\Owner": a value of this machine (L), of the user (U) or of the
// product's own key (A), for the headers (H) or for the fields.
void SetFieldFromRegistry(GVStrStream& stream, RegWind& wizard)
{
    const FourCharCode tag = ReadScriptTag(stream);
    const wchar_t hive = ReadScriptWord(stream)[0];
    const wchar_t list = ReadScriptWord(stream)[0];
    const unsigned flags = stream.ReadHexNumber();
    std::wstring path = ReadScriptRest(stream);
    if (hive == L'A')
    {
        wizard.SetVersionHeaders();
        wizard.SetupProductKey();
        path = GetRegisteredProduct().m_keyPath + L'\\' + path;
    }
    else if (hive != L'L' && hive != L'U')
        return;
    const std::optional<std::wstring> value =
        ReadRegistryValue(hive == L'L' ? HKEY_LOCAL_MACHINE : HKEY_CURRENT_USER, path, flags);
    if (value && !value->empty())
        wizard.GetListByKind(list == L'H' ? RegWind::Headers : RegWind::SetFields).SetField(tag, *value);
}

void SetFieldFromIni(GVStrStream& stream, RegWind& wizard)
{
    const FourCharCode tag = ReadScriptTag(stream);
    std::wstring operands[4];
    for (std::wstring& operand : operands)
        operand = wizard.SubstituteText(ReadScriptToken(stream), false);
    const auto& [file, section, key, defaultValue] = operands;
    wizard.GetListByKind(RegWind::SetFields).SetField(tag, ReadIniValue(file, section, key, defaultValue));
}

void SetFieldFromSurvey(GVStrStream& stream, RegWind& wizard)
{
    const std::wstring parameter = ReadScriptWord(stream);
    const FourCharCode tag = ReadScriptTag(stream);
    wizard.GetListByKind(RegWind::Presets).SetField(tag, GetSysParameter(parameter));
}

// The older form: each item of the survey has its own field.
void SetSurveyField(GVStrStream& stream, RegWind& wizard)
{
    constexpr const wchar_t* Items[] = { L"CPUM", L"MNRZ", L"????", L"CTYP", L"WP04", L"WP02",
                                         L"WP03", L"WP01", L"OSYS", L"????", L"HDSZ", L"????" };
    const std::wstring name = ReadScriptWord(stream);
    const int item = FindStringInTable(Items, name);
    if (item >= 0)
        wizard.GetListByKind(RegWind::SetFields).SetField(FourCharCode(name), GVSysInfo::GetItem(item));
}

void SetFieldFromWmi(GVStrStream& stream, RegWind& wizard)
{
    constexpr unsigned IsTrimmed = 1;
    const FourCharCode tag = ReadScriptTag(stream);
    const std::wstring query = ReadScriptToken(stream);
    const std::wstring property = ReadScriptToken(stream);
    GVStrStream rest(ReadScriptLine(stream)); // both may be missing
    const unsigned flags = rest.ReadHexNumber();
    const std::wstring defaultValue = ReadScriptToken(rest);

    std::wstring value = WMIQuery().GetProperty(query, property.c_str());
    if (flags & IsTrimmed)
        value = TrimBlanks(value);
    wizard.GetListByKind(RegWind::Headers).SetField(tag, value.empty() ? defaultValue : value);
}

// Another program has left the fields in a file for this one, "TAGS:value" on each line. Tags that begin with
// '=' are instructions for the wizard.
void TakeExternalFields(GVStrStream& stream, RegWind& wizard)
{
    ReadScriptWord(stream);
    const std::wstring fileName = ReadScriptWord(stream);
    wchar_t folder[MAX_PATH + 1] = L"";
    GetTempPathW(std::size(folder), folder);
    const std::optional<std::string> file = ReadWholeFile(folder + fileName);
    if (!file)
    {
        MessageBoxW(wizard.GetHandle(),
                    StringTableMgr::GetText(L"An external reg file is missing.", 1, "PARS").c_str(),
                    wizard.GetText().c_str(), MB_ICONQUESTION | MB_TOPMOST);
        return;
    }

    FieldList fields;
    FieldList instructions;
    std::wstring text = DecodeScriptFile(*file);
    std::ranges::replace(text, L'\r', L'\n');
    for (GVStrStream lines(text); !lines.AtEnd();)
    {
        const std::wstring line = ReadScriptLine(lines);
        if (line.size() > 4 && line[4] == L':')
            (line[0] == L'=' ? instructions : fields).SetField(FourCharCode(line), line.substr(5));
    }
    FieldList& headers = wizard.GetListByKind(RegWind::Headers);
    headers.RemoveAll();
    headers.Merge(fields);
    wizard.GetListByKind(RegWind::Presets).Merge(fields);
    wizard.GetListByKind(RegWind::External).Merge(instructions);
    wizard.SetHasExternalFields(instructions.GetValue("=SRM").starts_with(L'1'));
}

void SetOutputOrder(GVStrStream& stream, RegWind& wizard)
{
    if (const GVStringList* const tags = wizard.FindList(ReadScriptToken(stream)))
        wizard.SetOutputOrder(*tags);
}

// The tag "!REG" is the wizard window's.
void Attach(GVStrStream& stream, RegWind& wizard)
{
    const FourCharCode tag = ReadScriptTag(stream);
    const std::shared_ptr<Attachment> attachment = FindAttachment(ReadScriptToken(stream));
    GVWind* const window = tag == "!REG" ? &wizard : wizard.FindByTag(tag);
    if (window && attachment)
        window->Attach(attachment, stream.ReadHexNumber());
}
}

const std::map<std::wstring_view, WizardKeyword> g_fieldKeywords = {
    { L"ATTACH", Attach },
    { L"DERIVE", SetDerivedField },
    { L"FIELDFROMINI", SetFieldFromIni },
    { L"GETEXTERNALFIELDS", TakeExternalFields },
    { L"GETREGISTRY", SetFieldFromRegistry },
    { L"OUTPUTORDER", SetOutputOrder },
    { L"PREFFILE", [](GVStrStream& stream, RegWind& wizard) { wizard.UseDataFile(ReadScriptWord(stream)); } },
    { L"SETBLANKVALUE", SetField<RegWind::Blanks> },
    { L"SETFIELD", SetField<RegWind::SetFields> },
    { L"SETHEADER", SetField<RegWind::Headers> },
    { L"SETINITIALVALUE", SetField<RegWind::Presets> },
    { L"SYSPARAMETER", SetFieldFromSurvey },
    { L"SYSTEMINFO", SetSurveyField },
    { L"WMIQUERY", SetFieldFromWmi },
};
