#pragma once

#include "registration/fields/StringTables.h"

#include <optional>
#include <string>
#include <tapi.h>
#include <windows.h>

// A telephone line for data calls, through TAPI. Device ids are those of TAPI; LINEMAPPER is any line that a
// modem is on. One object at a time, on the window thread.
class ComLineMgr
{
public:
    // Hears how a call gets on.
    class Listener
    {
    public:
        virtual void OnLineStatus(const std::wstring& text) = 0; // for the user
        virtual void OnLineDead() = 0;                           // nothing comes or goes any more

    protected:
        ~Listener() = default;
    };

    // The listener must outlast the object.
    explicit ComLineMgr(Listener* listener = nullptr);
    ~ComLineMgr();
    ComLineMgr(const ComLineMgr&) = delete;
    ComLineMgr& operator=(const ComLineMgr&) = delete;

    // False when there is none; when one is there but cannot be opened, the user is told.
    bool OpenLine(DWORD deviceId);

    // Handles messages until the modems talk to each other. Returns the port to them, which the caller
    // closes; null when they do not, or when the user cancels.
    HANDLE Dial(const std::wstring& number, DWORD deviceId);

    // Ends the call, if there is one, and closes the line.
    void Shutdown();

    // "Name^device id" for each line that a modem is on; empty when there is no telephony at all.
    GVStringList EnumerateModems();

private:
    static void CALLBACK OnMessage(DWORD device, DWORD message, DWORD_PTR instance, DWORD_PTR parameter1,
                                   DWORD_PTR parameter2, DWORD_PTR parameter3);
    void OnCallState(DWORD state, DWORD detail, DWORD privilege);
    void OnConnected();
    void DropCall();
    void EndCall();

    std::optional<DWORD> Initialise(); // the API version
    std::wstring Translate(const std::wstring& number) const;
    void Tell(const std::wstring& text) const;
    void TellLineDead() const;

    static ComLineMgr* s_pCurrent;

    Listener* m_pListener;
    HLINEAPP m_lineApp = 0;
    DWORD m_deviceCount = 0;
    HLINE m_line = 0;
    HCALL m_call = 0;
    HANDLE m_port = nullptr; // until Dial hands it over
    bool m_isConnected = false;
    bool m_isFinished = false; // the call has ended or will not come about
    bool m_isDropping = false;
};
