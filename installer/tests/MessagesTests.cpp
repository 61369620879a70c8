/*
 * Loads the installer's messages in the languages of the table and checks that they are there,
 * keep their placeholders and fit their buttons. The later tests show message boxes:
 * MessageBoxAnswers gives the answers in order and records texts and owners, so nobody has to
 * click. It must exist before the call that shows a box.
 */
#include "appkit/Dialog.h"
#include "appkit/Gdi.h"
#include "appkit/Resources.h"
#include "installer/Language.h"
#include "installer/Messages.h"
#include "installer/tests/InstallerTestSupport.h"

#include <set>

TEST(Messages, EveryLanguageHasEveryTextWithItsPlaceholders)
{
    const UINT ids[] = { 136, 138, 140, 144, 145, 146, 147, 148, 149, 150,
                         151, 152, 153, 155, 156, 157, 158, 159, 166 };
    std::set<std::wstring> quitQuestions;
    for (const Language& language : LanguageTable())
    {
        // LoadMessage falls back on English, so its texts alone would not show that a language has
        // no table.
        ASSERT_TRUE(LoadText(136, language.m_langId)) << language.m_localeCode;
        for (const UINT id : ids)
            EXPECT_FALSE(LoadMessage(id, language.m_langId).empty()) << language.m_localeCode << ' ' << id;
        const auto find = [&](UINT id, const wchar_t* what)
        { return LoadMessage(id, language.m_langId).find(what); };
        // Filled in by position.
        EXPECT_LT(find(MessageInsertDisc, L"%s"), find(MessageInsertDisc, L"%c")) << language.m_localeCode;
        // The comparison above fails when %s is missing, as npos is the largest value, but passes
        // when only %c is missing; hence this check.
        EXPECT_NE(find(MessageInsertDisc, L"%c"), std::wstring::npos) << language.m_localeCode;
        EXPECT_NE(find(MessageUnexpectedError, L"[1]"), std::wstring::npos) << language.m_localeCode;
        EXPECT_NE(find(MessageCannotLaunch, L"[1]"), std::wstring::npos) << language.m_localeCode;
        EXPECT_NE(find(MessageRestart, L"[2]"), std::wstring::npos) << language.m_localeCode;
        // A set keeps equal texts once, so a language left with another's text would lower the
        // count.
        quitQuestions.insert(LoadMessage(MessageQuitInstallation, language.m_langId));
    }
    EXPECT_EQ(quitQuestions.size(), 22u); // Spain and Mexico ask alike
}

TEST(Messages, ButtonsHaveRoomForTheirTexts)
{
    // Needed for its handle: MapDialogRect turns dialog units, in which the widths below are
    // given, into pixels by the dialog's font.
    Dialog dialog;
    ASSERT_TRUE(dialog.Create(DialogTemplate(L"", 100, 100), nullptr));
    const WindowContext context(dialog.Handle());
    const Font font = PointFont(80, L"MS Shell Dlg");
    const SelectedObject selected(context, font);
    const std::pair<LONG, std::vector<UINT>> buttons[] = {
        { 50, { MessageNext, MessageCancel } },
        { 210,
          { MessageQuit, MessageWeb, MessageInstall, MessagePlay, MessageCheckForUpdate,
            MessageTechnicalSupport, MessageReadme } },
    };
    for (const auto& [width, ids] : buttons)
    {
        RECT button = { 0, 0, width, 14 };
        MapDialogRect(dialog.Handle(), &button);
        for (const Language& language : LanguageTable())
            for (const UINT id : ids)
            {
                RECT text = {};
                // DT_CALCRECT draws nothing and only sets the size of the text; at least six
                // pixels of the button must be left over.
                DrawTextW(context, LoadMessage(id, language.m_langId).c_str(), -1, &text, DT_CALCRECT);
                EXPECT_LE(text.right + 6, button.right) << language.m_localeCode << ' ' << id;
            }
    }
}

TEST(Messages, LanguagesWithoutATableSpeakEnglish)
{
    EXPECT_EQ(LoadMessage(MessageQuit, 1031), L"Beenden"); // from the table of all German countries
    EXPECT_EQ(LoadMessage(MessageQuit, 3079), L"Beenden");
    for (const LANGID language : { 0, 1025, 1033, 2057 })
        EXPECT_EQ(LoadMessage(MessageQuit, language), L"Quit") << language;
    EXPECT_EQ(LoadMessage(137, 1036), L"");
    EXPECT_EQ(LoadMessage(MessageUnexpectedError, 4105, L"[1]", L"1603"),
              L"The installer has encountered an unexpected error. The error code is 1603.");
}

TEST(Messages, AMessageOutlivesTheWindowItWasMeantFor)
{
    Dialog dialog;
    ASSERT_TRUE(dialog.Create(DialogTemplate(L"", 100, 100), nullptr));
    const HWND closed = dialog.Handle();
    dialog.End(IDOK);
    MessageBoxAnswers answers({ IDYES });
    // The handle no longer names a window, and a message box cannot be opened with such an owner;
    // the question has to be asked all the same.
    EXPECT_EQ(ShowMessage(closed, L"Restart?", L"Game", MB_YESNO), IDYES);
    EXPECT_EQ(answers.m_texts, std::vector<std::wstring>{ L"Restart?" });
}

TEST(Messages, TheDiscPromptLocksNoOtherWindow)
{
    Dialog inFront;
    ASSERT_TRUE(inFront.Create(DialogTemplate(L"", 100, 100), nullptr));
    ShowWindow(inFront.Handle(), SW_SHOW);
    SetForegroundWindow(inFront.Handle());
    MessageBoxAnswers answers({ IDOK });
    // A message box disables its owner while it is open, so the window in front must not become
    // one.
    ShowDiscPrompt(InstallerPaths(L"D:"), 4105, L"Game");
    EXPECT_EQ(answers.m_owners, std::vector<HWND>{ nullptr });
}

TEST(Messages, MissingFilesAreWaitedForUntilTheUserGivesUp)
{
    TestFolder folder;
    folder.Write(L"disc\\here.txt", "");
    InstallerPaths paths(folder.Path(L"disc"));
    paths.m_log.Open(folder.Path(L"log.txt"), true);

    // OK looks again, Cancel asks whether to quit, No goes back to the prompt, and the last pair
    // gives up: five boxes for five answers.
    MessageBoxAnswers answers({ IDOK, IDCANCEL, IDNO, IDCANCEL, IDYES });
    EXPECT_TRUE(VerifyPresence(paths, L"here.txt", MessageQuitProgram, 4105, L"Game"));
    // The file that is there has used up no answer.
    EXPECT_TRUE(answers.m_texts.empty());
    EXPECT_FALSE(VerifyPresence(paths, L"absent.txt", MessageQuitProgram, 4105, L""));
    // The prompt names the drive, here the first letter of the temporary folder's path.
    const std::wstring prompt = L"Please insert CD/DVD 1 in drive " + folder.Path().substr(0, 1) + L":";
    const std::wstring question = L"Are you sure you want to quit?";
    EXPECT_EQ(answers.m_texts, (std::vector{ prompt, prompt, question, prompt, question }));
    EXPECT_EQ(ReadLog(folder.Path(L"log.txt")).back(), L"Unable to locate: absent.txt");
}
