#include "registration/script/PageScriptBuilder.h"

#include "appkit/Files.h"
#include "registration/controls/GVCombo.h"
#include "registration/controls/GVDateField.h"
#include "registration/controls/GVEdit.h"
#include "registration/controls/GVFont.h"
#include "registration/controls/GVPictures.h"
#include "registration/controls/GVRegPage.h"
#include "registration/controls/GVStatics.h"
#include "registration/fields/Constraint.h"
#include "registration/fields/ProductKey.h"
#include "registration/wizard/ModemPage.h"
#include "tests/support/MessageBoxAnswers.h"

#include <typeinfo>

namespace
{
class PageScripts : public testing::Test
{
protected:
    PageScripts()
    {
        m_builder.Clear(); // other tests have left texts
        Run(L">WIND WNDW 0 0 300 200 0x200 Registration\n");
    }

    void Run(const std::wstring& text)
    {
        GVStrStream script(text);
        m_builder.Run(script, true);
    }

    RegWind& Wizard() { return *m_builder.GetWizard(); }

    std::wstring GetField(FourCharCode tag, RegWind::ListKind kind = RegWind::SetFields)
    {
        return Wizard().GetListByKind(kind).GetValue(tag);
    }

    PageScriptBuilder m_builder;
};

// A text file that goes with the object.
class TextFile
{
public:
    TextFile(std::wstring path, std::string_view bytes) : m_path(std::move(path))
    {
        EXPECT_TRUE(WriteWholeFile(m_path, bytes));
    }
    ~TextFile() { DeleteFileW(m_path.c_str()); }

    const std::wstring m_path;
};

std::wstring TempFolder()
{
    wchar_t folder[MAX_PATH + 1] = L"";
    GetTempPathW(std::size(folder), folder);
    return folder;
}
}

TEST_F(PageScripts, KeywordsStandBehindAngleBrackets)
{
    Run(L">STRINGTABLE TEXT ENGL\n1 a > b\n2\n");
    const struct
    {
        const wchar_t* script;
        const wchar_t* field;
    } cases[] = {
        { L"", L"" },
        { L"\t>SETFIELD SEEN x", L"x" },
        { L">CMNT none of these >SETFIELD SEEN x", L"x" },
        { L">>SETFIELD SEEN x", L"x" },
        { L">setfield SEEN x\n>UNKNOWN SEEN x\n>", L"" },
        { L">SETFIELD SEEN  x y \r\n>SETFIELD SEEN _\n>SETFIELD SEEN\n", L"x y" },
        { L">SETFIELD SEEN \\x41=TEXT:1", L"A=TEXT:1" },
        { L">SETFIELD SEEN =TEXT:1", L"a > b" },
        { L">SKIP\n>SKIP\n>ENDSKIP\n>SETFIELD SEEN x\n>ENDSKIP\n", L"" },
        { L">ENDSKIP\n>SKIP http://x/?<LANG>&y\n>ENDSKIP\n>SETFIELD SEEN x", L"x" },
        { L">SETFIELD SEEN x\n>END here\n>SETFIELD SEEN y\n", L"x" },
        { L">LIST Empty\n>SETFIELD SEEN x", L"x" },
    };
    for (const auto& c : cases)
    {
        Wizard().GetListByKind(RegWind::SetFields).RemoveAll();
        Run(c.script);
        EXPECT_EQ(GetField("SEEN"), c.field) << c.script;
    }
}

TEST_F(PageScripts, EachKeywordMakesItsControl)
{
    Run(L">LIST Letters\na\nb\n>PAGE -PGE 0 0 300 200 0 Page\n");
    const struct
    {
        const wchar_t* line;
        const std::type_info& type;
    } cases[] = {
        { L"BOX TEST 0 0 50 20 0 Text", typeid(GVBox) },
        { L"CAPTION TEST 0 0 50 20 Text", typeid(GVCaption) },
        { L"CHECKBOX TEST 0 0 50 20 5 0 0 Text", typeid(GVStateButton) },
        { L"CLEARBUTTON TEST 0 0 50 20 5 0 0 Text", typeid(GVClearButton) },
        { L"COMBO Letters TEST 0 0 50 20 5 0 0 b", typeid(GVCombo) },
        { L"DATAHOLDER TEST Text", typeid(GVDataHolder) },
        { L"DATEFIELD Letters Letters TEST 0 0 90 20 5 0 \"Text\"", typeid(GVDateField) },
        { L"EDIT TEST 0 0 50 20 Text", typeid(GVEdit) },
        { L"GRAPHIC TEST 0 0 0 THANKS", typeid(GVDibWind) },
        { L"GRAPHICBUTTON TEST 0 0 50 20 5 0 0 TOP Text", typeid(GVGraphicButton) },
        { L"HORIZRULE TEST 0 0 50 20 5", typeid(GVHorizRule) },
        { L"HOVERBUTTON TEST 0 0 50 20 5 0 TOP", typeid(CHoverButton) },
        { L"HYPERLINK TEST 0 0 50 20 Text^http://localhost", typeid(GVHyperLink) },
        { L"MASKEDIT TEST 0 0 50 20 Text", typeid(GVMaskEdit) },
        { L"POPUP Letters TEST 0 0 50 20 5 0 0 b", typeid(GVPopup) },
        { L"PUSHBUTTON TEST 0 0 50 20 5 0 0 Text", typeid(GVPushButton) },
        { L"RADIOBUTTON TEST 0 0 50 20 5 0 0 Text", typeid(GVStateButton) },
        { L"SUBCAPTION TEST 0 0 50 20 <TEXT>", typeid(GVCaption) },
        { L"TOGGLEBUTTON TEST 0 0 50 20 5 0 0 TOP Text", typeid(GVToggleButton) },
        { L"BASICGROUP TEST 0 0 50 20 5 0", typeid(GVBasicGroup) },
        { L"CHECKGROUP TEST 0 0 50 20 5 0 \"Text\" 1 2", typeid(GVChkGroupWindow) },
        { L"GROUP TEST 0 0 50 20 5 0", typeid(GVGroupWindow) },
        { L"MULTIGROUP TEST 0 0 50 20 5 0", typeid(GVMultiGroup) },
    };
    for (const auto& c : cases)
    {
        Run(std::wstring(L">") + c.line + L"\n>SETFIELD NEXT " + c.line + L"\n>ENDGROUP\n");
        GVWind* const control = Wizard().FindByTag("TEST");
        ASSERT_TRUE(control) << c.line;
        EXPECT_STREQ(typeid(*control).name(), c.type.name()) << c.line;
        EXPECT_EQ(control->GetParent()->GetTag(), "-PGE") << c.line; // behind ENDGROUP, too
        EXPECT_EQ(GetField("NEXT"), c.line);
        delete control;
    }
    Run(L">COMBO Missing TEST 0 0 50 20 5 0 0 b\n>POPUP Missing TEST 0 0 50 20 5 0 0 b\n");
    EXPECT_FALSE(Wizard().FindByTag("TEST"));
}

TEST_F(PageScripts, PagesHoldTheControlsBehindThem)
{
    Run(L">FONT Big MS_Shell_Dlg 14 L\n>FONT Small MS_Shell_Dlg 8 R\n>USEFONT Big\n"
        L">CONSTRAINT Name 1 0 25\n"
        L">PAGE -PG0 0 0 300 200 0 Page 0\n"
        L">EDIT FNAM 10 10 50 20 _\n"
        L">PAGE -PG1 0 0 300 200 0 Page 1\n"
        L">SETERRORHANDLER -PG0 P\n>RULE NXTC CHCK 3 4\n"
        L">EDIT FNAM +10 +10 50 20 Ann\n"
        L">EDIT LNAM +0 +25 +0 +0 _\n"
        L">SETCONSTRAINT FNAM Name\n"
        L">GROUP ;MTH 0 0 90 50 5 0x00800101\n"
        L"\t>RADIOBUTTON ;RPC 0 0 90 20 6 0 0x2 ;RPC\n"
        L">ENDGROUP\n"
        L">PUSHBUTTON -NXT 0 0 50 20 7 2001 0x8 Next\n");
    GVWind& first = *Wizard().FindByTag("-PG0");
    auto& second = dynamic_cast<GVRegPage&>(*Wizard().FindByTag("-PG1"));
    GVWind& name = *second.FindByTag("FNAM");
    GVWind& lastName = *second.FindByTag("LNAM");
    EXPECT_EQ(name.GetRect().left, 10); // counted from the page's place
    EXPECT_EQ(lastName.GetRect().top, 35);
    EXPECT_EQ(lastName.GetRect().right, 60);
    const auto startsGroup = [](const GVWind& control)
    { return (GetWindowLongW(control.GetHandle(), GWL_STYLE) & WS_GROUP) != 0; };
    EXPECT_TRUE(startsGroup(name));
    EXPECT_FALSE(startsGroup(lastName));
    for (GVWind* const page : { &first, static_cast<GVWind*>(&second) }) // both fields have the limit
        EXPECT_EQ(SendMessageW(page->FindByTag("FNAM")->GetHandle(), EM_GETLIMITTEXT, 0, 0), 25);
    const auto getFont = [](const GVWind& control)
    { return SendMessageW(control.GetHandle(), WM_GETFONT, 0, 0); };
    EXPECT_EQ(getFont(name),
              reinterpret_cast<LRESULT>(static_cast<HFONT>(GVFontMgr::FindFont(L"Big")->m_font)));

    EXPECT_EQ(second.FindByTag(";RPC")->GetParent(), second.FindByTag(";MTH"));
    EXPECT_EQ(second.FindByTag(";MTH")->GetValue(), L";RPC");
    EXPECT_EQ(second.FindByTag("-NXT")->GetParent(), &second);
    EXPECT_EQ(LOWORD(SendMessageW(second.GetHandle(), DM_GETDEFID, 0, 0)), 7);
    EXPECT_EQ(second.GetErrorHandler().m_target, "-PG0");
    EXPECT_EQ(second.GetRuleList(), std::vector<std::wstring>{ L"NXTC CHCK 3 4" });

    // A piece of script adds to the page that it is run for.
    m_builder.SetCurrentPage(static_cast<GVRegPage*>(&first));
    Run(L">CAPTION -NEW 0 0 90 20 New\n");
    EXPECT_TRUE(first.FindByTag("-NEW"));
}

TEST_F(PageScripts, SettingsReachTheWizard)
{
    Run(L">METHODPAGE -MTH 0 0 300 200 0 Method\n>MODEMPAGE -MDM 0 0 300 200 0 Modem\n"
        L">LIST Location\nHere\nAbroad\n"
        L">COMBO Location LOCA 0 0 50 90 5 0 0 _\n>EDIT _CAL 0 0 50 20 _\n"
        L">WEBREGSITE http://localhost/?LANG=<LANG> ignored\n"
        L">RPCREDIRECTLOC  https://localhost/a b.rpc\n"
        L">BACKUPREGMETHOD ;EMR\n>SETMAIL XN me@localhost\n>SETPHONES 1-800 +1-900\n"
        L">REGSUCCESSPAGE -BYB\n>DEFAULTCANCELCMD 811 x\n"
        L">GENUNIQUEREGID 9 EMAL LNAM\n>REGKEY WHPR\n"
        L">REMINDID 2100\n>REMINDDAYS 7\n>REMINDLINK _<WHPR> Registration\n"
        L">RESUPDATE A\n>RESUPDATE X\n>APPCLEANUP SPX\n");
    const RegSettings& settings = Wizard().m_settings;
    EXPECT_EQ(settings.m_webSite, L"http://localhost/?LANG=<LANG>");
    EXPECT_EQ(settings.m_redirectUrl, L"https://localhost/a b.rpc");
    EXPECT_EQ(settings.m_backupMethod, L";EMR");
    EXPECT_EQ(settings.m_mailRecipient, L"me@localhost");
    EXPECT_FALSE(settings.m_usesMailClient);
    EXPECT_EQ(settings.m_successPage, "-BYB");
    EXPECT_EQ(settings.m_defaultCancelCommand, 811);
    EXPECT_EQ(settings.m_fieldCode.m_count, 9);
    EXPECT_EQ(settings.m_fieldCode.m_tags, L"EMAL LNAM");
    EXPECT_EQ(settings.m_fieldCode.m_key.size(), 18u); // the maker's
    Run(L">GENUNIQUEREGKEY a key\n>GENUNIQUEREGID 5 EMAL\n");
    EXPECT_EQ(settings.m_fieldCode.m_key, L"a key");
    EXPECT_EQ(settings.m_productNameTag, "WHPR");
    EXPECT_EQ(settings.m_reminderDialog, 2100);
    EXPECT_EQ(settings.m_reminderDays, 7);
    EXPECT_EQ(settings.m_reminderTitle, L"<WHPR> Registration");
    EXPECT_EQ(settings.m_updateCheck, RegSettings::UpdateCheck::AskFirst);
    EXPECT_EQ(settings.m_cleanup, 9u);
    static_cast<ModemPage*>(Wizard().FindByTag("-MDM"))->Update();
    EXPECT_EQ(Wizard().FindByTag("_CAL")->GetText(), L"1-800");
}

TEST_F(PageScripts, FieldsComeFromTheMachine)
{
    RegistryKey::Create(HKEY_CURRENT_USER, L"Software\\PageScripts").SetDword(L"Number", 255);
    const TextFile ini(TempFolder() + L"PageScripts.ini",
                       "[Maker]\r\nName=Ann\r\n[List]\r\n0=x\r\n1=\r\n2=y\r\n4=z\r\n");
    Run(L">SETHEADER PRNM Product\n>SETHEADER PROD TEST\n"
        L">GETREGISTRY NUMB U X 1 Software\\PageScripts\\Number\n"
        L">GETREGISTRY NONE U X 0 Software\\PageScripts\\Missing\n"
        L">GETREGISTRY SYST L H 0 SYSTEM\\CurrentControlSet\\Control\\Session Manager\\Environment\\OS\n"
        L">SETFIELD FOLD " +
        TempFolder() +
        L"\n"
        L">FIELDFROMINI NAME <FOLD>PageScripts.ini Maker Name \"No one\"\n"
        L">FIELDFROMINI CITY <FOLD>PageScripts.ini Maker City \"No where\"\n"
        L">SYSTEMINFO MNRZ 0\n>SYSTEMINFO mnrz 0\n>SYSPARAMETER SCREENX TSTX\n"
        L">WMIQUERY WMIQ \"SELECT Name FROM No_Such_Class\" Name 1 \"no answer\"\n"
        L">LIST Letters\na\n<LoadedItems>\n<NAME>\n"
        L">LISTFROMINI Letters <FOLD>PageScripts.ini List\n>DOLISTSUBS Letters\n"
        L">LISTFROMINI New <FOLD>PageScripts.ini List\n");
    RegDeleteKeyW(HKEY_CURRENT_USER, L"Software\\PageScripts");
    EXPECT_EQ(GetField("NUMB"), L"0x000000FF");
    EXPECT_FALSE(Wizard().GetListByKind(RegWind::SetFields).Find("NONE"));
    EXPECT_EQ(GetField("SYST", RegWind::Headers), L"Windows_NT");
    EXPECT_EQ(GetField("NAME"), L"Ann");
    EXPECT_EQ(GetField("CITY"), L"No where");
    EXPECT_NE(GetField("MNRZ").find(L" x "), std::wstring::npos);
    EXPECT_EQ(GetField("mnrz"), L"");
    EXPECT_EQ(GetField("WMIQ", RegWind::Headers), L"no answer");
    EXPECT_EQ(m_builder.FindList(L"Letters")->m_items,
              (std::vector<std::wstring>{ L"a", L"x", L"y", L"Ann" }));
    EXPECT_EQ(m_builder.FindList(L"New")->m_items, (std::vector<std::wstring>{ L"x", L"y" }));

    // The product's own key, which must be the right one.
    Wizard().SetupProductKey();
    GetRegisteredProduct().m_key.SetString(L"Mine", L"yes");
    OpenProductKey("ABCD", "EFGH", L"1", L"Other");
    Run(L">GETREGISTRY MINE A X 0 Mine\n");
    EXPECT_EQ(GetField("MINE"), L"yes");
}

TEST_F(PageScripts, AnotherProgramLeavesFields)
{
    const std::wstring line = L">GETEXTERNALFIELDS x PageScripts.txt x 0\n";
    {
        MessageBoxAnswers boxes;
        Run(line);
        EXPECT_EQ(boxes.m_texts, std::vector<std::wstring>{ L"An external reg file is missing." });
    }
    for (const std::string end : { "\r", "\n", "\r\n" })
    {
        const TextFile file(TempFolder() + L"PageScripts.txt",
                            "FNAM:Ann" + end + "bad" + end + "=SRM:1" + end + "CITY:K\xF6ln  " + end);
        Run(L">SETHEADER OLD_ x\n" + line);
        EXPECT_EQ(GetField("OLD_", RegWind::Headers), L"");
        for (const RegWind::ListKind kind : { RegWind::Headers, RegWind::Presets })
        {
            EXPECT_EQ(GetField("FNAM", kind), L"Ann");
            EXPECT_EQ(GetField("CITY", kind), L"K\u00F6ln");
        }
        EXPECT_EQ(GetField("=SRM", RegWind::External), L"1");
    }
}

TEST_F(PageScripts, FilesAreIncluded)
{
    const std::wstring utf16 = L"\uFEFF>SETFIELD CITY \u0141\u00F3d\u017A\n>INCLUDE PageScripts.txt\n";
    const TextFile file(ProgramFolder() + L"\\PageScripts.txt",
                        { reinterpret_cast<const char*>(utf16.data()), utf16.size() * sizeof(wchar_t) });
    const TextFile ending(ProgramFolder() + L"\\PageScriptsEnd.txt", ">SETFIELD FNAM J\xFCrgen\n>END\n");
    Run(L">INCLUDE PageScripts.txt x\n>INCLUDE Missing.txt\n>INCLUDE PageScriptsEnd.txt\n>SETFIELD NEXT x\n");
    EXPECT_EQ(GetField("CITY"), L"\u0141\u00F3d\u017A");
    EXPECT_EQ(GetField("FNAM"), L"J\u00FCrgen");
    EXPECT_EQ(GetField("NEXT"), L"x");
}
