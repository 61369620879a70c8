/*
 * Tests the message loop of Application and the splitting of command lines. TestApplication opens
 * a real main window, notes its idle calls and posts a quit message itself, so that Run comes to
 * an end without a user. The command line tests record each call of ParseParam as text and compare
 * the whole sequence.
 */
#include "appkit/Application.h"
#include "appkit/CommandLine.h"
#include "appkit/Window.h"

#include <gtest/gtest.h>
#include <vector>

namespace
{
struct TestApplication : Application
{
    bool isWilling = true;
    std::vector<int> idleCounts;
    std::unique_ptr<Window> window;

    // The window goes first, while the application still exists. The end of the main window leaves
    // a quit message in the thread's queue, which would end the next test's loop at once.
    ~TestApplication()
    {
        window.reset();
        MSG quit; // not for the next test
        PeekMessageW(&quit, nullptr, WM_QUIT, WM_QUIT, PM_REMOVE);
    }

    bool InitInstance() override
    {
        window = std::make_unique<Window>();
        window->Create(L"", WS_OVERLAPPEDWINDOW, 0, { 0, 0, 100, 100 }, nullptr);
        SetMainWindow(window.get());
        return isWilling;
    }
    // The 1000 shows in the result of Run that this method was called and that its result was
    // used.
    int ExitInstance() override { return Application::ExitInstance() + 1000; }
    bool OnIdle(int count) override
    {
        idleCounts.push_back(count);
        // The third idle call posts the quit message with code 7, so Run returns 7 + 1000.
        if (count == 2 && isWilling)
            PostQuitMessage(7);
        // True asks for another idle call, so the counts run 0, 1, 2.
        return count < 2;
    }
};
}

TEST(Application, RunsIdleStepsUntilTheQuitMessageAndReturnsItsCode)
{
    TestApplication application;
    EXPECT_EQ(application.Run(), 1007);
    EXPECT_EQ(application.idleCounts, (std::vector{ 0, 1, 2 }));
}

TEST(Application, EndsAtOnceWhenItsStartDeclines)
{
    TestApplication application;
    // InitInstance then returns false: no loop and no idle call, and the code 0 becomes 1000.
    application.isWilling = false;
    EXPECT_EQ(application.Run(), 1000);
    EXPECT_TRUE(application.idleCounts.empty());
}

TEST(Application, LongWorkPumpsMessagesAndLeavesTheQuitMessageInPlace)
{
    TestApplication application;
    application.InitInstance();
    Window other;
    other.Create(L"", WS_OVERLAPPEDWINDOW, 0, { 0, 0, 100, 100 }, nullptr);
    // Posted, not sent, so the window closes only if PumpWaiting really handles messages.
    PostMessageW(other.Handle(), WM_CLOSE, 0, 0);
    EXPECT_TRUE(Application::PumpWaiting());
    EXPECT_EQ(other.Handle(), nullptr);

    application.window.reset(); // the main window: its end is the program's
    EXPECT_EQ(application.MainWindow(), nullptr);
    // False reports the quit message. It must also stay in the queue, or the next call would find
    // none.
    EXPECT_FALSE(Application::PumpWaiting());
    // The condition stays false, so only the quit message can end PumpUntil; without it the test
    // would hang.
    const bool isNever = false;
    EXPECT_FALSE(Application::PumpUntil(isNever));
}

TEST(CommandLine, HandsOverEachArgumentOnce)
{
    struct Recorder : CommandLine
    {
        std::wstring calls;
        void ParseParam(const std::wstring& text, bool isFlag, bool isLast) override
        {
            // A flag gets a slash in front, whichever sign introduced it; a full stop marks the
            // last argument and a bar the others.
            calls += (isFlag ? L"/" : L"") + text + (isLast ? L"." : L"|");
            CommandLine::ParseParam(text, isFlag, isLast);
        }
    };
    // The first word is the program and is not handed over. Quotes and their escapes vanish from
    // the calls, but CommandLineArguments keeps the rest of the line as typed. The file name is
    // the first argument that is no flag: "one", not "two".
    const struct
    {
        const wchar_t* line;
        const wchar_t* calls;
        const wchar_t* fileName;
        const wchar_t* arguments;
    } cases[] = {
        { LR"("C:\Program Files\a.exe")", L"", L"", L"" },
        { LR"(a.exe  /MFGR="0100" -remind)", L"/MFGR=0100|/remind.", L"", LR"(/MFGR="0100" -remind)" },
        { LR"("C:\b c\a.exe" "/PRNM=Tom \"T\" & Co" one two)", LR"(/PRNM=Tom "T" & Co|one|two.)", L"one",
          LR"("/PRNM=Tom \"T\" & Co" one two)" },
    };
    for (const auto& c : cases)
    {
        Recorder recorder;
        recorder.Parse(c.line);
        EXPECT_EQ(recorder.calls, c.calls);
        EXPECT_EQ(recorder.FileName(), c.fileName);
        EXPECT_EQ(CommandLineArguments(c.line), c.arguments);
    }
}
