#include "appkit/Gdi.h"
#include "appkit/Text.h"
#include "registration/controls/GVCombo.h"
#include "registration/controls/GVDateField.h"
#include "registration/controls/GVFont.h"
#include "registration/controls/GVPictures.h"
#include "registration/controls/GVStatics.h"
#include "registration/script/PageScriptBuilder.h"
#include "tests/support/GuardedMemory.h"

#include <gtest/gtest.h>
#include <regex>
#include <set>

namespace
{
struct Entry
{
    FourCharCode m_table;
    std::wstring m_text;
};

std::vector<Entry> ReadAllTables()
{
    std::vector<Entry> entries;
    for (const FourCharCode table :
         { FourCharCode("STAT"), FourCharCode("CMGR"), FourCharCode("MTIP"), FourCharCode("MTP2"),
           FourCharCode("ITIP"), FourCharCode("CNCL"), FourCharCode("CNST"), FourCharCode("RUPD"),
           FourCharCode("INET"), FourCharCode("RFTP"), FourCharCode("HUBW"), FourCharCode("PRVW"),
           FourCharCode("DFLD"), FourCharCode("PARS"), FourCharCode("RGWN"), FourCharCode("WBVW"),
           FourCharCode("FLDN"), FourCharCode("MTHC"), FourCharCode("RGFL"), FourCharCode("CAPT"),
           FourCharCode("SSTR"), FourCharCode("VLDT") })
    {
        const GVStringTable* const found = StringTableMgr::FindTable(table);
        for (int i = 0; found && found->GetEntryAt(i); ++i)
        {
            EXPECT_EQ(found->GetEntryText(i + 1), found->GetEntryAt(i)); // numbered without gaps
            entries.push_back({ table, *found->GetEntryAt(i) });
        }
    }
    return entries;
}

// What an entry must have in every language: placeholders in their order, references to fields, paragraphs, a
// field's tag and a bound value.
std::wstring GetFixedParts(const Entry& entry)
{
    static const std::wregex s_fixed(L"%%?l?[scduX]|<[^>]{4}>|\n\n|>BeginFields|>EndFields|\\^.*");
    std::wstring parts = entry.m_table == "FLDN" ? entry.m_text.substr(0, 5) : L"";
    for (std::wsregex_iterator part(entry.m_text.begin(), entry.m_text.end(), s_fixed), end; part != end;
         ++part)
        parts += part->str();
    return parts;
}

void ExpectTranslation(const std::vector<Entry>& entries, const std::vector<Entry>& english)
{
    ASSERT_EQ(entries.size(), english.size());
    for (std::size_t i = 0; i < entries.size(); ++i)
    {
        EXPECT_EQ(GetFixedParts(entries[i]), GetFixedParts(english[i])) << Narrow(entries[i].m_text, CP_UTF8);
        const bool mayBeEqual = english[i].m_text.size() <= 20;
        EXPECT_TRUE(mayBeEqual || entries[i].m_text != english[i].m_text) << Narrow(english[i].m_text);
    }
}

std::set<std::wstring> GetCountryCodes(RegWind& wizard)
{
    auto& countries = dynamic_cast<GVCombo&>(*wizard.FindByTag("CTRY"));
    std::set<std::wstring> codes;
    for (int i = 0; i < countries.EntryCount(); ++i)
    {
        countries.SetState(i);
        codes.insert(countries.GetBoundValue());
    }
    return codes;
}

// In the control's font. `margin` is what it needs beside the text.
void ExpectTextFits(HWND window, const std::wstring& text, int margin, bool hasLines)
{
    const WindowContext context(window);
    const SelectedObject font(context, reinterpret_cast<HFONT>(SendMessageW(window, WM_GETFONT, 0, 0)));
    RECT area = {};
    GetClientRect(window, &area);
    RECT needed = { 0, 0, area.right - margin, 0 };
    DrawTextW(context, text.c_str(), -1, &needed, DT_CALCRECT | (hasLines ? DT_WORDBREAK : DT_SINGLELINE));
    EXPECT_LE(needed.right + margin, area.right) << Narrow(text, CP_UTF8);
    EXPECT_LE(needed.bottom, area.bottom) << Narrow(text, CP_UTF8);
}

constexpr int ButtonMargin = 12;

// The wizard's dialogs with texts of the page script.
class WizardDialogs
{
public:
    WizardDialogs()
    {
        for (Element& element : m_elements)
            EXPECT_TRUE(element.m_dialog.Create(MAKEINTRESOURCEW(element.m_template), nullptr));
    }

    void ExpectTextsFit() const
    {
        for (const Element& element : m_elements)
            for (const Text& text : element.m_texts)
            {
                const HWND control = GetDlgItem(element.m_dialog.Handle(), text.m_control);
                const bool isButton = SendMessageW(control, WM_GETDLGCODE, 0, 0) & DLGC_BUTTON;
                ExpectTextFits(control,
                               ExpandText(StringTableMgr::GetText(L"", text.m_number, text.m_table), { 14 }),
                               isButton ? ButtonMargin : 0, !isButton);
            }
    }

private:
    struct Text
    {
        int m_control;
        FourCharCode m_table;
        int m_number;
    };
    struct Element
    {
        int m_template;
        std::vector<Text> m_texts;
        Dialog m_dialog = {};
    };
    Element m_elements[3] = {
        { 2100, { { 1018, "CNCL", 2 }, { 4, "CNCL", 3 }, { 3, "CNCL", 4 }, { IDOK, "CNCL", 5 } } },
        { 2150, { { 1021, "RGFL", 2 }, { IDOK, "RGFL", 3 }, { 7, "RGFL", 4 } } },
        { 2011, { { 2012, "HUBW", 5 }, { 2012, "HUBW", 8 }, { IDCANCEL, "STAT", 2 } } },
    };
};

void ExpectLayout(GVWind& page, const GVStringList& months)
{
    std::vector<const GVWind*> placed;
    for (GVWind* const control : page.GetChildren())
    {
        if (dynamic_cast<GVCaption*>(control) || dynamic_cast<GVHyperLink*>(control))
            ExpectTextFits(control->GetHandle(), control->GetText(), 0, true);
        else if (dynamic_cast<GVStateButton*>(control))
            ExpectTextFits(control->GetHandle(), control->GetText(), 18, true);
        else if (dynamic_cast<GVPushButton*>(control))
            ExpectTextFits(control->GetHandle(), control->GetText(), ButtonMargin, false);
        else if (dynamic_cast<GVDateField*>(control))
            for (const std::wstring& month : months.m_items)
                ExpectTextFits(control->GetChildren().front()->GetHandle(), month, 8, false);
        else if (dynamic_cast<GVDibWind*>(control))
            continue; // lies behind all others

        const RECT area = control->GetRect();
        for (const GVWind* const other : placed)
        {
            const RECT otherArea = other->GetRect();
            RECT common;
            EXPECT_FALSE(IntersectRect(&common, &area, &otherArea))
                << Narrow(control->GetText(), CP_UTF8) << " lies over " << Narrow(other->GetText(), CP_UTF8);
        }
        placed.push_back(control);
    }
}
}

TEST(ShippedScripts, AreWholeInEveryLanguageAndFitTheirPages)
{
    EnableGuardedMemory(false); // too slow for this many objects
    constexpr std::pair<const wchar_t*, const wchar_t*> Languages[] = {
        { L"EN", L"EN" },     { L"CS", L"cs_CZ" }, { L"DA", L"da_DK" }, { L"DE", L"de_DE" },
        { L"EL", L"el_GR" },  { L"ES", L"es_ES" }, { L"FI", L"fi_FI" }, { L"FR", L"fr_FR" },
        { L"FRB", L"fr_BE" }, { L"HU", L"hu_HU" }, { L"IT", L"it_IT" }, { L"NL", L"nl_NL" },
        { L"NLB", L"nl_BE" }, { L"NO", L"no_NO" }, { L"PL", L"pl_PL" }, { L"PT", L"pt_PT" },
        { L"PTB", L"pt_BR" }, { L"RU", L"ru_RU" }, { L"SV", L"sv_SE" },
    };
    FontInstaller fonts;
    ASSERT_TRUE(fonts.InstallResourceFont(L"QUILLSANS.TTF"));
    const WizardDialogs dialogs;
    PageScriptBuilder builder;
    GVStrStream first = OpenPageScript(LangCode(L"EN"));
    builder.Run(first);
    RegWind& wizard = *builder.GetWizard();
    const std::vector<Entry> english = ReadAllTables();
    const std::set<std::wstring> countries = GetCountryCodes(wizard);
    EXPECT_EQ(english.size(), 226u);
    EXPECT_EQ(countries.size(), 232u);

    for (const auto& [code, locale] : Languages)
    {
        SCOPED_TRACE(Narrow(code));
        GVStrStream script = OpenPageScript(LangCode(code));
        wizard.RunUpdatedScript(script);
        EXPECT_EQ(wizard.GetListByKind(RegWind::Headers).GetValue("LANG"), locale);
        if (code != Languages[0].first)
            ExpectTranslation(ReadAllTables(), english);
        EXPECT_EQ(GetCountryCodes(wizard), countries);
        dialogs.ExpectTextsFit();

        wizard.GetListByKind(RegWind::Headers).SetField("WHPR", L"Thornmere");
        ASSERT_EQ(wizard.GetChildren().size(), 5u);
        for (int i = 0; i < 5; ++i)
        {
            wizard.GetListByKind(RegWind::SetFields).SetField("EMAL", L"a.rather.long.name@example.org");
            wizard.ShowPage(i, false);
            ExpectLayout(*wizard.GetChildren()[i], *builder.FindList(L"Month"));
        }
    }
}
