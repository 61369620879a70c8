/*
 * Runs the UI thread's message loops. Run, PumpWaiting and PumpUntil can be nested, since a
 * handler may start a loop of its own; they share the thread's queue, pass each message through
 * Dispatch and do the idle steps once the queue is empty. A loop that meets the quit message posts
 * it again, so that the loops outside end too.
 */
#include "appkit/Application.h"

#include "appkit/Window.h"

namespace
{
Application* s_pCurrent;
}

Application::Application()
{
    s_pCurrent = this;
}

Application::~Application()
{
    s_pCurrent = nullptr;
}

Application* Application::Current()
{
    return s_pCurrent;
}

int Application::Run()
{
    if (InitInstance())
    {
        // Stays false, so that only the end of the message queue's work leaves this loop.
        static const bool isNever = false;
        PumpUntil(isNever);
        // Taken out, or the message boxes of the last steps would close at once.
        MSG message;
        if (PeekMessageW(&message, nullptr, WM_QUIT, WM_QUIT, PM_REMOVE))
            m_exitCode = static_cast<int>(message.wParam);
    }
    return ExitInstance();
}

int Application::ExitInstance()
{
    return m_exitCode;
}

bool Application::OnIdle(int)
{
    return false;
}

bool Application::PumpWaiting()
{
    MSG message;
    while (PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE))
    {
        if (message.message == WM_QUIT)
        {
            PostQuitMessage(static_cast<int>(message.wParam));
            return false;
        }
        Dispatch(message);
    }
    Idle();
    return true;
}

bool Application::PumpUntil(const bool& isDone)
{
    while (!isDone)
    {
        Idle();
        MSG message;
        if (GetMessageW(&message, nullptr, 0, 0) <= 0)
        {
            PostQuitMessage(static_cast<int>(message.wParam));
            return false;
        }
        Dispatch(message);
    }
    return true;
}

void Application::Dispatch(MSG& message)
{
    // GA_PARENT climbs from the innermost window through its parents but not to an owner, so a
    // dialog's keys don't reach the window that owns it.
    for (HWND handle = message.hwnd; handle; handle = GetAncestor(handle, GA_PARENT))
        if (Window* const window = Window::From(handle); window && window->PreTranslate(message))
            return;
    TranslateMessage(&message);
    DispatchMessageW(&message);
}

void Application::Idle()
{
    MSG message;
    // The count begins at 0 with each call. A message that arrives ends the idle steps, even if
    // OnIdle has more to do.
    for (int count = 0; !PeekMessageW(&message, nullptr, 0, 0, PM_NOREMOVE); ++count)
        if (!s_pCurrent || !s_pCurrent->OnIdle(count))
            return;
}

void Application::OnDestroyed(const Window* window)
{
    if (!s_pCurrent || s_pCurrent->m_pMainWindow != window)
        return;
    s_pCurrent->m_pMainWindow = nullptr;
    PostQuitMessage(0);
}
