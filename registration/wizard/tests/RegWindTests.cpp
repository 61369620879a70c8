/*
 * Builds whole wizards from page scripts and checks how they turn pages, validate, keep field
 * values and send them. RegWinds runs a script in a builder, which hands out the wizard;
 * ProgramRun goes through a program start with a command line. Field values come from the script,
 * the command line, the user and a data file, and many tests settle which of these wins.
 * ProgramRun objects share the file Runs.dat, so a test that needs a fresh user calls ForgetAll
 * first and ends one run before it starts the next.
 */
#include "registration/wizard/RegWind.h"

#include "appkit/Files.h"
#include "appkit/Text.h"
#include "registration/controls/GVRegPage.h"
#include "registration/fields/ProductKey.h"
#include "registration/script/PageScriptBuilder.h"
#include "registration/transport/Servers.h"
#include "registration/transport/tests/LocalServer.h"
#include "registration/transport/tests/MailProgram.h"
#include "registration/wizard/TarsielRegWind.h"
#include "tests/support/MessageBoxAnswers.h"

#include <regex>
#include <thread>

namespace
{
// The wizard window that a page script makes.
class RegWinds : public testing::Test
{
protected:
    // Puts the WIND line before the pages, since that line makes the window the pages go into. The
    // wizard stays with m_builder, and callers get a reference to it.
    RegWind& Run(const std::wstring& pages, const std::wstring& windowFlags = L"0x200")
    {
        GVStrStream script(L">WIND WNDW 0 0 300 200 " + windowFlags + L" Registration\n" + pages);
        m_builder.Run(script);
        return *m_builder.GetWizard();
    }

    FieldList m_headers; // of the command line
    PageScriptBuilder m_builder;
};

// Before the caret stands what the user sees, after it the field's value: choosing Canada makes
// CTRY equal CA.
constexpr wchar_t Countries[] = L">LIST Country\nSelect^_nil\nCanada^CA\nGermany^DE\n";

// One run of the program: an address on two pages, and a country whose rule ticks the offer of mail or
// unticks it. All runs share a data file.
class ProgramRun
{
public:
    explicit ProgramRun(const std::wstring& arguments = {})
    {
        // The first word stands for the program's name, as in a real command line; the arguments
        // follow it.
        m_commandLine.Parse((L"Joinwell.exe " + arguments).c_str());
        m_builder.SetCommandLineFields(m_headers);
        // The factory has to be set before the script runs, because the WIND line already asks for
        // the wizard.
        m_builder.SetWizardFactory([](GVStrStream& stream, PageScriptBuilder& builder)
                                   { return std::make_unique<TarsielRegWind>(stream, builder); });
        // The attachment setNEMA sets NEMA to 1 when CTRY equals CA and to 0 otherwise, so Canada
        // asks for a tick and Germany takes it away. EMAL stands on both of the first two pages,
        // which lets tests see one value shown twice.
        GVStrStream script(std::wstring(Countries) +
                           L">WIND WNDW 0 0 300 200 0x20000 Registration\n>PREFFILE Runs.dat\n"
                           L">SETHEADER PRNM Runs\n>GETCOMMANDLINEHEADERS\n>SETFIELD HELO Hello\n"
                           L">ATTACHMENT setNEMA SetFieldWithTest NEMA CTRY EQ CA 1 0\n"
                           L">PAGE -RGM 0 0 300 200 0 Log in\n"
                           L">EDIT EMAL 0 0 90 20 _\n"
                           L">PAGE -CNI 0 0 300 200 0 Account\n"
                           L">EDIT EMAL 0 0 90 20 _\n"
                           L">COMBO Country CTRY 0 0 90 90 5 0 4 _\n"
                           L">CHECKBOX NEMA 0 0 90 20 5 0 2 Mail^1\n"
                           L">ATTACH CTRY setNEMA 0x11\n>SETINITIALVALUE NEMA 1^1\n"
                           L">PAGE -RRG 0 0 300 200 0 Register\n");
        m_builder.Run(script);
        // StartUp needs the wizard that the script has just made, and comes before a first page is
        // chosen.
        Wizard().StartUp(m_commandLine);
        Wizard().ChooseFirstPage();
    }

    // A file that is not there is no error, so this also works before the very first run.
    static void ForgetAll() { DeleteFileW((GetDataFolder() + L"\\Runs.dat").c_str()); }

    RegWind& Wizard() const { return *m_builder.GetWizard(); }
    // Looks for the page first and then within it, since EMAL is on two pages and its tag alone
    // would not say which is meant. Both tags must exist, as the results are dereferenced
    // unchecked.
    GVWind& Find(FourCharCode page, FourCharCode tag) const
    {
        return *Wizard().FindByTag(page)->FindByTag(tag);
    }
    // Takes the name the list shows, such as Canada, not the code CA.
    void Choose(const wchar_t* country) const { Find("-CNI", "CTRY").SetTextAndRedraw(country); }
    // Goes through the button's own click, as a user's would, and returns when the click has been
    // handled. The tests depend on the difference between this and a tick set by the rule.
    void ClickMail() const { SendMessageW(Find("-CNI", "NEMA").GetHandle(), BM_CLICK, 0, 0); }
    // An unticked box has an empty value, so a value that is not empty means ticked.
    bool WantsMail() const { return !Find("-CNI", "NEMA").GetValue().empty(); }

private:
    // Declared before m_commandLine, whose initializer takes it.
    FieldList m_headers;
    GVCommandLineInfo m_commandLine{ m_headers };
    PageScriptBuilder m_builder;
};
}

TEST_F(RegWinds, TurnPagesByCommand)
{
    std::wstring pages;
    for (const wchar_t number : { L'0', L'1', L'2', L'3' })
        pages += std::wstring(L">PAGE -PG") + number + L" 0 0 300 200 0 Page " + number + L'\n';
    // What follows the caret is the button's target, either a page's tag or its index: -PG3 leads
    // to Page 3, and 1 to Page 1.
    RegWind& wizard = Run(pages + L">PUSHBUTTON -BTN 0 0 90 20 5 2002 0 Last^-PG3\n"
                                  L">PUSHBUTTON -IDX 0 0 90 20 5 2002 0 Second^1\n");
    // Each step starts where the one before it ended, so the order matters. From Page 1, 2005
    // leads to Page 3, where 2001 has no further page to go to. Then 2006 returns to Page 1, where
    // the wizard came from, and not to the neighbour, Page 2.
    const struct
    {
        int command;
        const wchar_t* title;
    } steps[] = {
        { 2001, L"Page 1" }, { 2005, L"Page 3" }, { 2001, L"Page 3" }, { 2006, L"Page 1" },
        { 2022, L"Page 3" }, { 2004, L"Page 1" }, { 2012, L"Page 0" }, { 2000, L"Page 0" },
        { 2013, L"Page 1" }, { 2016, L"Page 1" },
    };
    EXPECT_EQ(wizard.GetText(), L"Page 0");
    for (const auto& step : steps)
    {
        wizard.Notify(wizard, step.command, 0);
        EXPECT_EQ(wizard.GetText(), step.title) << step.command;
    }
    // The command 2002 has no target of its own; the control that is passed along supplies it.
    wizard.Notify(*wizard.FindByTag("-BTN"), 2002, 0);
    EXPECT_EQ(wizard.GetText(), L"Page 3");
    wizard.Notify(*wizard.FindByTag("-IDX"), 2002, 0);
    EXPECT_EQ(wizard.GetText(), L"Page 1");
    // A tag that no page has leads to the first page.
    wizard.GoToPageByTag("none");
    EXPECT_EQ(wizard.GetText(), L"Page 0");
}

TEST_F(RegWinds, ShowOnlyThePageTheyStartWith)
{
    m_builder.SetWizardFactory([](GVStrStream& stream, PageScriptBuilder& builder)
                               { return std::make_unique<TarsielRegWind>(stream, builder); });
    // The first number of SETSTARTPAGES is the index of the page to begin with, here 1.
    RegWind& wizard = Run(L">SETSTARTPAGES 1 0 0\n"
                          L">PAGE -PG0 0 0 300 200 0 Page 0\n"
                          L">PAGE -PG1 0 0 300 200 0 Page 1\n");
    wizard.ChooseFirstPage();
    // Page 0 must not stay visible behind the chosen page, yet must still appear when it is asked
    // for.
    EXPECT_FALSE(wizard.FindByTag("-PG0")->IsVisible());
    EXPECT_TRUE(wizard.FindByTag("-PG1")->IsVisible());
    wizard.ShowPage(0);
    EXPECT_TRUE(wizard.FindByTag("-PG0")->IsVisible());
}

TEST_F(RegWinds, KeepTheConstraintsOfControlsOutsideThePages)
{
    RegWind& wizard = Run(L">CONSTRAINT Name 1 0 0\n>EDIT FNAM 0 0 90 20 _\n>SETCONSTRAINT FNAM Name\n"
                          L">PAGE -PG0 0 0 300 200 0 Page 0\n");
    // The update brings its own constraint and a page with the same tag, but says nothing of FNAM.
    // That control lies outside the pages and must still obey the constraint Name from the first
    // script.
    GVStrStream script(L">CONSTRAINT Other 0 0 0\n>PAGE -PG0 0 0 300 200 0 Page 0\n");
    wizard.RunUpdatedScript(script);
    // Has to exist before Validate, whose message box it answers and records.
    MessageBoxAnswers boxes;
    EXPECT_FALSE(wizard.FindByTag("FNAM")->Validate());
    EXPECT_EQ(boxes.m_texts, std::vector<std::wstring>{ L"The selected field must be filled in." });
}

TEST_F(RegWinds, HaveTwentyPagesAtMost)
{
    std::wstring pages;
    // Two more than fit: indexes 0 to 19 are taken, 20 and 21 are refused.
    for (int i = 0; i < 22; ++i)
        pages += Format(L">PAGE -P%02d 0 0 300 200 0 Page %d\n", i, i);
    RegWind& wizard = Run(L"");
    GVStrStream script(pages);
    MessageBoxAnswers boxes;
    m_builder.Run(script);
    // Two pages are refused, but the user is told once.
    EXPECT_EQ(boxes.m_texts.size(), 1u);
    // An index beyond the end is brought down to the last page, which is number 19 when twenty
    // were kept.
    wizard.ShowPage(99);
    EXPECT_EQ(wizard.GetText(), L"Page 19");
}

TEST_F(RegWinds, TellOfASixthWebSite)
{
    Run(L">METHODPAGE -MTH 0 0 300 200 0 Method\n");
    std::wstring script;
    // Five sites are taken without a word; the sixth brings the one message, which ends with its
    // address.
    for (int i = 1; i <= 6; ++i)
        script += Format(L">WEBREGSITE https://site%d.example\n", i);
    MessageBoxAnswers boxes;
    m_builder.GetWizard()->RunScriptText(script);
    ASSERT_EQ(boxes.m_texts.size(), 1u);
    EXPECT_TRUE(boxes.m_texts[0].ends_with(L"https://site6.example"));
}

TEST_F(RegWinds, PutNoPasswordIntoAnyText)
{
    RegWind& wizard = Run(L">SETFIELD PASS s3cret\n>SETFIELD PASV s3cret\n>SETFIELD EMAL ann\n"
                          L">PAGE -PG0 0 0 300 200 0 Page 0\n");
    std::wstring address = L"https://x/?m=<EMAL>&p=<PASS><PASV>";
    // Both password fields become empty while EMAL is filled in. The text passed in stays as it
    // was, so the next call can work on the same references.
    EXPECT_EQ(wizard.SubstituteText(address, false), L"https://x/?m=ann&p=");
    wizard.SubstituteFieldsInPlace(address, true);
    EXPECT_EQ(address, L"https://x/?m=ann&p=");
    // A comparison has to see the real value, or a rule could not judge what was typed as a
    // password.
    EXPECT_EQ(wizard.SubstituteForComparison(L"<PASV>"), L"s3cret");
}

TEST_F(RegWinds, DoWithoutAnUpdateThatIsDamaged)
{
    SetInterfaceLanguage(LangCode(L"TST"));
    OpenProductKey("ORVO", "THRN", L"0116", L"Damaged");
    // Sends the search for updates to the data folder, where the file is named after the language:
    // pagesTST.dat for TST. Both the language and the product key must be set before the wizard is
    // made.
    GetRegisteredProduct().m_key.SetString(L"Updates", GetDataFolder());
    // An empty file is the damage.
    WriteWholeFile(GetDataFolder() + L"\\pagesTST.dat", "");
    const RegWind& wizard = Run(L">SETHEADER PRNM Damaged\n>RESUPDATE F\n>PAGE -PG0 0 0 300 200 0 Page 0\n");
    // The script above says Page 0, so this title shows that the pages in the language TST were
    // still found, in spite of the empty file.
    EXPECT_EQ(wizard.GetText(), L"Seite 0");
}

TEST_F(RegWinds, CheckOnlyOnTheWayForward)
{
    RegWind& wizard = Run(L">CONSTRAINT Name 1 0 0\n"
                          L">PAGE -PG0 0 0 300 200 0 Page 0\n"
                          L">PAGE -PG1 0 0 300 200 0 Page 1\n"
                          L">EDIT FNAM 0 0 90 20 _\n>SETCONSTRAINT FNAM Name\n"
                          L">PAGE -PG2 0 0 300 200 0 Page 2\n"
                          L">CAPTION -HDR 0 0 90 20 _\n");
    // Page 0 has no constraint, so the way to Page 1 is free although FNAM is still empty.
    wizard.ShowPage(1);
    {
        MessageBoxAnswers boxes;
        // FNAM is required and empty, so the wizard complains and stays on Page 1.
        wizard.ShowPage(2);
        EXPECT_EQ(boxes.m_texts, std::vector<std::wstring>{ L"The selected field must be filled in." });
        EXPECT_EQ(wizard.GetText(), L"Page 1");
    }
    // The way back is not checked, so the user can leave a page that is not filled in.
    wizard.ShowPage(0);
    EXPECT_EQ(wizard.GetText(), L"Page 0");

    // A page that sends the user elsewhere says nothing itself.
    wizard.ShowPage(1);
    // From here the failed check leads to Page 0 instead of to a message.
    static_cast<GVRegPage*>(wizard.FindByTag("-PG1"))->SetErrorHandler("-PG0", L'P');
    MessageBoxAnswers boxes;
    wizard.ShowPage(2);
    EXPECT_TRUE(boxes.m_texts.empty());
    EXPECT_EQ(wizard.GetText(), L"Page 0");
}

TEST_F(RegWinds, SendWhatTheUserSeesLast)
{
    // The rule compares with a list of codes here, and one match is enough: CA is in it and sets
    // NEMA to 1, DE is not and sets it to 0.
    RegWind& wizard = Run(std::wstring(Countries) +
                          L">ATTACHMENT setNEMA SetFieldWithTest NEMA CTRY EQ (\"US\",\"CA\") 1 0\n"
                          L">PAGE -PG0 0 0 300 200 0 Page 0\n"
                          L">COMBO Country CTRY 0 0 90 90 5 0 4 _\n"
                          L">CHECKBOX NEMA 0 0 90 20 5 0 2 Send me mail^1\n"
                          L">ATTACH CTRY setNEMA 0x10\n");
    GVWind& country = *wizard.FindByTag("CTRY");
    country.SetTextAndRedraw(L"Canada");
    EXPECT_EQ(wizard.GetFieldValue("CTRY"), L"CA");
    EXPECT_EQ(wizard.GetFieldValue("NEMA"), L"1");
    country.SetTextAndRedraw(L"Germany");
    EXPECT_EQ(wizard.GetFieldValue("CTRY"), L"DE");
    // The field is asked for after the rule has run: an unticked box yields an empty value, not
    // the 0 that the rule wrote.
    EXPECT_EQ(wizard.GetFieldValue("NEMA"), L"");
}

TEST_F(RegWinds, PutValuesInThePlaceOfReferences)
{
    RegWind& wizard = Run(L">PAGE -PG0 0 0 300 200 0 Page 0\n>EDIT EMAL 0 0 90 20 a b\n");
    FieldList& fields = wizard.GetListByKind(RegWind::SetFields);
    // The value looks like a reference itself, so that a second round of substitution would show.
    fields.SetField("FNAM", L"<EMAL>");
    fields.SetField("LANG", L"EN");
    // LANG is now in both lists with different values; the header, DE, wins over the set field,
    // EN.
    wizard.GetListByKind(RegWind::Headers).SetField("LANG", L"DE");
    // A reference has exactly four characters between the brackets, so <abc> and <abcde> stay as
    // they are, while the unknown <NONE> vanishes. Only inserted values are encoded, never the
    // text around them: x=<EMAL> gives x=a%20b and keeps its equals sign.
    const struct
    {
        const wchar_t* text;
        const wchar_t* plain;
        const wchar_t* encoded;
    } cases[] = {
        { L"x=<EMAL>&y=<EMAL>", L"x=a b&y=a b", L"x=a%20b&y=a%20b" },
        { L"<NONE>.", L".", L"." },
        { L"<LANG>", L"DE", L"DE" },
        { L"<FNAM><EMAL>", L"<EMAL>a b", L"%3CEMAL%3Ea%20b" }, // a value is no text with references
        { L"<abc> <abcde> <$APPx> 1 > 0 <", L"<abc> <abcde> <$APPx> 1 > 0 <",
          L"<abc> <abcde> <$APPx> 1 > 0 <" },
        { L"<$APP.None:raw>", L"", L"" },
    };
    for (const auto& c : cases)
    {
        EXPECT_EQ(wizard.SubstituteText(c.text, false), c.plain);
        EXPECT_EQ(wizard.SubstituteText(c.text, true), c.encoded);
    }
    // With :raw the value goes in unencoded, even though the call asks for encoding.
    const std::wstring folder = wizard.SubstituteText(L"<$APP.exedirectory:raw>", true);
    EXPECT_EQ(folder, ProgramFolder());
    // Without :raw the result has to differ from the plain folder.
    EXPECT_NE(wizard.SubstituteText(L"<$APP.ExeDirectory>", true), folder);
}

TEST_F(RegWinds, JudgeWhatTheUserHasMadeOfTheCommandLinesValue)
{
    RegWind& wizard = Run(L">SETHEADER EMAL ann@example.org\n>SETFIELD HELO old\n>SETHEADER HELO new\n"
                          L">PAGE -PG0 0 0 300 200 0 Page 0\n>EDIT EMAL 0 0 90 20 _\n");
    // The header from the command line fills the box at first.
    EXPECT_EQ(wizard.FindByTag("EMAL")->GetText(), L"ann@example.org");
    wizard.FindByTag("EMAL")->SetText(L"bob@example.org");
    // What the user typed replaces the header EMAL. HELO has no control, so its header, new,
    // stands over the set field, old.
    EXPECT_EQ(wizard.SubstituteForComparison(L"<EMAL> <HELO>"), L"bob@example.org new");
}

TEST_F(RegWinds, LeaveARefusedBoxUntickedUntilTheUserTicksIt)
{
    // Follows the box through one session. The rule may tick it for Canada until the user unticks
    // it in the fourth step; after that Canada leaves it empty. His own click in the eighth step
    // lifts the refusal, so Canada ticks it again after Germany. The last two clicks tick and
    // untick it under Germany, and the refusal holds once more.
    const struct
    {
        const wchar_t* country; // null: a click on the box
        bool wantsMail;
    } steps[] = {
        { L"Canada", true },  { L"Germany", false }, { L"Canada", true },  { nullptr, false },
        { L"Canada", false }, { L"Germany", false }, { L"Canada", false }, { nullptr, true },
        { L"Canada", true },  { L"Germany", false }, { nullptr, true },    { nullptr, false },
        { L"Canada", false },
    };
    ProgramRun::ForgetAll();
    {
        const ProgramRun run;
        run.Wizard().ShowPage(1);
        // Nothing is stored yet, so the initial value ticks the box.
        EXPECT_TRUE(run.WantsMail());
        for (const auto& step : steps)
        {
            if (step.country)
                run.Choose(step.country);
            else
                run.ClickMail();
            // On failure the pointer difference names the step, counted from 0.
            EXPECT_EQ(run.WantsMail(), step.wantsMail) << &step - steps;
        }
        // Stores the refusal for the runs below, as the user left the box unticked in the last
        // step.
        run.Wizard().SavePage(false);
    }

    // Nor do later runs tick it, also after one in which he has not seen it.
    {
        const ProgramRun run;
    }
    {
        // The command line asks for both the country and the tick, and still may not overrule the
        // stored refusal.
        const ProgramRun run(L"/CTRY=CA /NEMA=1");
        run.Wizard().ShowPage(1);
        EXPECT_FALSE(run.WantsMail());
        run.Choose(L"Germany");
        run.Choose(L"Canada");
        EXPECT_FALSE(run.WantsMail());
        // A tick by the user himself ends the refusal for later runs as well.
        run.ClickMail();
        run.Wizard().SavePage(false);
    }
    const ProgramRun run;
    run.Wizard().ShowPage(1);
    EXPECT_TRUE(run.WantsMail());
}

TEST_F(RegWinds, LetTheUsersWordHoldOverTheCommandLines)
{
    ProgramRun::ForgetAll();
    const std::wstring arguments = L"/EMAL=ann@example.org /CTRY=CA";
    {
        const ProgramRun run(arguments);
        RegWind& wizard = run.Wizard();
        EXPECT_EQ(run.Find("-RGM", "EMAL").GetText(), L"ann@example.org");
        run.Find("-RGM", "EMAL").SetText(L"bob@example.org");
        // The typed address counts at once, before the page is left.
        EXPECT_EQ(wizard.SubstituteText(L"<EMAL>", false), L"bob@example.org");
        wizard.ShowPage(1);
        EXPECT_EQ(run.Find("-CNI", "EMAL").GetText(), L"bob@example.org");
        EXPECT_EQ(run.Find("-CNI", "CTRY").GetText(), L"Canada");
        run.Choose(L"Germany");
        wizard.ShowPage(0);
        // Showing the page anew must not bring back the command line's country. SavePage is not
        // called here, yet the next run has to know both changes.
        wizard.ShowPage(1);
        EXPECT_EQ(run.Find("-CNI", "CTRY").GetText(), L"Germany");
    }
    { // The reminder's shortcut has the old command line.
        // With /remind the stored values win over the same arguments: bob and Germany, not ann and
        // Canada.
        const ProgramRun run(arguments + L" /remind");
        EXPECT_EQ(run.Find("-RGM", "EMAL").GetText(), L"bob@example.org");
        run.Wizard().ShowPage(1);
        EXPECT_EQ(run.Find("-CNI", "CTRY").GetText(), L"Germany");
    }
    const ProgramRun run(arguments);
    // Without /remind the command line is a fresh word and wins over the stored bob.
    EXPECT_EQ(run.Find("-RGM", "EMAL").GetText(), L"ann@example.org");
    run.Find("-RGM", "EMAL").SetText(L"eve@example.org");
    run.Wizard().ReloadLanguage(LangCode(L"TST")); // whose script takes the command line's fields anew
    EXPECT_EQ(run.Wizard().GetFieldValue("EMAL"), L"eve@example.org");
    // HELO was never the user's, so it takes the new script's value while his address stays.
    EXPECT_EQ(run.Wizard().GetFieldValue("HELO"), L"Hallo");
}

TEST_F(RegWinds, TakeALogInBackUntilTheStatusDialogCloses)
{
    // The click comes while the last line is to be read.
    const auto cancelLate = [](DWORD windowThread)
    {
        const auto click = [](HWND window, LPARAM isClicked) -> BOOL
        {
            wchar_t text[64] = L"";
            if (const HWND line = GetDlgItem(window, 2012))
                InternalGetWindowText(line, text, std::size(text));
            // InternalGetWindowText reads the text without sending a message, so it need not wait
            // for the dialog's thread. Returning TRUE goes on to the next window, FALSE ends the
            // enumeration.
            if (std::wstring_view(text) != L"Closing connection.")
                return TRUE;
            // Posted and not sent, so the click waits in the queue until the dialog next takes
            // messages. By then the connection is already closing.
            PostMessageW(window, WM_COMMAND, IDCANCEL,
                         reinterpret_cast<LPARAM>(GetDlgItem(window, IDCANCEL)));
            *reinterpret_cast<bool*>(isClicked) = true;
            return FALSE;
        };
        // Looks again every 10 ms, since the dialog may not exist yet or may still show an earlier
        // line.
        for (bool isClicked = false; !isClicked; Sleep(10))
            EnumThreadWindows(windowThread, click, reinterpret_cast<LPARAM>(&isClicked));
    };
    // A log-in can be taken back even this late, so the first case stays on its page. A new
    // account cannot, so the second goes on.
    const struct
    {
        int command;
        const wchar_t* address; // the local service answers by its name
        const wchar_t* page;
    } cases[] = {
        { 2050, L"full@x", L"Log in" }, { 2051, L"new@x", L"Register" }, // the new account is there to stay
    };
    const LocalServer server;
    // Points the program at the local service and keeps the real address, which the last line of
    // the test puts back for other tests.
    const std::wstring accounts = std::exchange(GetServers().m_accounts, server.Url(L"/accounts"));
    for (const auto& c : cases)
    {
        ProgramRun::ForgetAll();
        const ProgramRun run;
        run.Find("-RGM", "EMAL").SetText(c.address);
        // The thread id is taken here, before the new thread starts, so it names the thread that
        // will own the dialog.
        std::thread user(cancelLate, GetCurrentThreadId());
        run.Wizard().Notify(run.Wizard(), c.command, 0);
        // A std::thread must be joined before it is destroyed, or the program is terminated.
        user.join();
        EXPECT_EQ(run.Wizard().GetText(), c.page);
    }
    GetServers().m_accounts = accounts;
}

TEST_F(RegWinds, KeepTheUsersChoicesInAnotherLanguage)
{
    RegWind& wizard =
        Run(std::wstring(Countries) + L">SETINITIALVALUE NEMA 1\n"
                                      L">ATTACHMENT setNEMA SetFieldWithTest NEMA CTRY EQ CA 1 0\n"
                                      L">PAGE -PG0 0 0 300 200 0 Page 0\n"
                                      L">PAGE -PG1 0 0 300 200 0 Page 1\n"
                                      L">COMBO Country CTRY 0 0 90 90 5 0 4 _\n"
                                      L">EDIT FNAM 0 0 90 20 _\n"
                                      L">CHECKBOX NEMA 0 0 90 20 5 0 0 Mail\n");
    wizard.ShowPage(1);
    // The initial value ticks the box, which the user unticks below; a reload must not apply that
    // initial value again.
    EXPECT_EQ(wizard.FindByTag("NEMA")->GetValue(), L"1");
    wizard.FindByTag("CTRY")->SetTextAndRedraw(L"Canada");
    wizard.FindByTag("FNAM")->SetText(L"Ann");
    wizard.FindByTag("NEMA")->SetTextAndRedraw(L"0");

    wizard.ReloadLanguage(LangCode(L"TST"));
    EXPECT_EQ(wizard.GetText(), L"Seite 1");
    // The choice is carried over by its meaning, not its text: Canada comes back as Kanada.
    EXPECT_EQ(wizard.FindByTag("CTRY")->GetText(), L"Kanada");
    EXPECT_EQ(wizard.FindByTag("FNAM")->GetText(), L"Ann");
    EXPECT_EQ(wizard.FindByTag("NEMA")->GetValue(), L"");
}

TEST_F(RegWinds, StoreFieldsButNoPassword)
{
    const std::wstring script = L">PREFFILE Wizard.dat\n>SETHEADER PRNM Wizard\n>SETHEADER PROD 0000\n"
                                L">PAGE -PG0 0 0 300 200 0 Page 0\n"
                                L">EDIT EMAL 0 0 90 20 _\n>EDIT PASS 0 0 90 20 _\n";
    const std::wstring path = GetDataFolder() + L"\\Wizard.dat";
    DeleteFileW(path.c_str());
    const GVCommandLineInfo commandLine(m_headers);
    {
        // A builder of its own, gone at the end of the block, so that the wizard which writes the
        // file is closed before the file is read.
        PageScriptBuilder builder;
        GVStrStream stream(L">WIND WNDW 0 0 300 200 0 Registration\n" + script);
        builder.Run(stream);
        RegWind& wizard = *builder.GetWizard();
        ASSERT_TRUE(wizard.StartUp(commandLine));
        wizard.FindByTag("EMAL")->SetText(L"ann@example.org");
        wizard.FindByTag("PASS")->SetText(L"secret");
        wizard.SavePage(false);
    }
    // A missing file reads as empty and would pass the next two checks; the last line of the test
    // catches that.
    const std::string stored = ReadWholeFile(path).value_or("");
    EXPECT_EQ(stored.find("secret"), stored.npos);
    EXPECT_EQ(stored.find("0000"), stored.npos); // one record, under the real codes
    // A second wizard reads the same file and fills the box from it, without StartUp.
    EXPECT_EQ(Run(script, L"0").FindByTag("EMAL")->GetText(), L"ann@example.org");
}

TEST_F(RegWinds, SendTheFieldsByEmail)
{
    const MailProgram program;
    // The method field ;MTH with the value ;EMR makes the wizard register by email.
    RegWind& wizard = Run(L">SETFIELD ;MTH ;EMR\n>SETMAIL _ register@x\n"
                          L">PAGE -PG0 0 0 300 200 0 Page 0\n>EDIT LNAM 0 0 90 20 Doe\n"
                          L">PAGE -PG1 0 0 300 200 0 Thank you\n");
    wizard.Notify(wizard, 810, 0);
    // The wizard goes on to the next page after the message has been handed over.
    EXPECT_EQ(wizard.GetText(), L"Thank you");
    const std::string message = program.Message();
    EXPECT_TRUE(message.starts_with("from Doe to register@x <SMTP:register@x> Doe THRN Registration|"))
        << message;
    EXPECT_NE(message.find("\n[BeginBase64Fields]\n"), message.npos) << message;
    // Fields travel in Base64, one to a line, and RG9l is Doe.
    EXPECT_NE(message.find("[LNAM:RG9l]\n"), message.npos) << message;
    EXPECT_TRUE(message.ends_with("[EndBase64Fields]\n")) << message;
    // The chosen method steers the wizard and is not sent as a field.
    EXPECT_EQ(message.find("MTH"), message.npos) << message;
}

TEST_F(RegWinds, TellWhenTheFileForAnEmailCannotBeWritten)
{
    const std::wstring path = GetDataFolder() + L"\\Email.txt";
    // In a string table a backslash stands twice.
    const std::wstring name = std::regex_replace(path, std::wregex(LR"(\\)"), LR"(\\)");
    RegWind& wizard = Run(L">STRINGTABLE RGWN ENGL\n11 " + name +
                          L"\n>SETFIELD ;MTH ;EMR\n>SETMAIL N register@x\n"
                          L">PAGE -PG0 0 0 300 200 0 Page 0\n>PAGE -PG1 0 0 300 200 0 Thank you\n");
    // The failure comes first, as the wizard must still be on Page 0 to try again.
    for (const bool canBeWritten : { false, true })
    {
        // A folder with the name of the new file keeps that file from being created.
        if (!canBeWritten)
            CreateDirectoryW((path + L".new").c_str(), nullptr); // where it is written first
        MessageBoxAnswers boxes({ IDOK, IDOK });                 // the question for the file is one too
        wizard.Notify(wizard, 810, 0);
        RemoveDirectoryW((path + L".new").c_str());
        // The last box tells the result; the one before it asked about the file.
        EXPECT_TRUE(
            boxes.m_texts.back().starts_with(canBeWritten ? L"The file " : L"Your registration was not"));
        EXPECT_EQ(wizard.GetText(), canBeWritten ? L"Thank you" : L"Page 0");
    }
    // That the file can be deleted shows that the second round wrote it.
    EXPECT_TRUE(DeleteFileW(path.c_str()));
    m_builder.Clear(); // other tests have no such name
}
