#pragma once

#include "registration/transport/Displayer.h"
#include "registration/transport/Timer.h"

#include <string>
#include <string_view>
#include <windows.h>

// Waits without handling messages.
inline void DelayTenths(int tenths)
{
    Sleep(tenths * 100);
}

// Writes what goes over a line, in numbers and in characters, to a displayer.
class Dumper
{
public:
    explicit Dumper(Displayer& target) : m_target(target) {}

    // The label says which way the bytes went.
    void Dump(const wchar_t* label, std::string_view bytes, int seconds);

private:
    Displayer& m_target;
};

// A byte stream to another computer. Times are tenths or hundredths of a second, as the names say. Window
// thread only: reading and writing keep the windows alive, and a cancel of the user aborts the device.
class CommDevice
{
public:
    // What operations return in place of a number of bytes or 0.
    enum Failure
    {
        PortError = -1,
        TimedOut = -999,
        Aborted = -9999
    };

    virtual ~CommDevice() = default;

    // Sends all bytes. Neither secrets nor what the other side answers to them get into the dump, as it may
    // repeat them.
    int Write(std::string_view bytes, bool isSecret = false);

    // These return how many bytes were read. Without any they try again after a tenth of a second.
    int ReadSome(char* buffer, int size, int tries);
    int ReadAtLeast(char* buffer, int count, int triesPerChunk); // all of them, or a failure
    int ReadExact(char* buffer, int count, int maxIdleTenths);   // as many as came in time

    // 0 when the text has come. What follows it is then thrown away until the line is quiet for `tossAfter`
    // hundredths; with 0 it stays.
    int WaitForText(std::string_view text, int timeoutHundredths, int tossAfter = 0);

    // Throws away what comes until the line is quiet for the pause, or the time is up (0: never).
    void DiscardInput(int pauseHundredths, int limitHundredths);

    // Sends a line of a string resource, counted from 1, and a character behind it. Secret lines are kept
    // scrambled.
    int SendResourceString(UINT resourceId, int line, char trailingCharacter, bool isSecret = false);

    // Set when the user cancels or the line fails: every read then returns only what has come by then, and
    // every wait gives up.
    bool HasAborted() const { return m_hasAborted; }

    // The same after a look at the messages that wait: one may be the click that cancels.
    bool CheckAborted();
    void SetAborted(bool hasAborted) { m_hasAborted = hasAborted; }

    // The status is for the user, the trace and the dump are for those who look for a fault. All must outlast
    // the device; null: none.
    void SetStatusDisplayer(Displayer* displayer) { m_pStatus = displayer; }
    void SetTraceDisplayer(Displayer* displayer) { m_pTrace = displayer; }
    void SetDumper(Dumper* dumper) { m_pDumper = dumper; }
    void SetShowDetails(bool showsDetails) { m_showsDetails = showsDetails; }

    void ShowStatus(const std::wstring& text);
    void ShowDetail(const std::wstring& text); // only where details are asked for, as is the next
    void ShowLastError();                      // the system's text for it
    void Log(const std::wstring& text);

protected:
    virtual bool SendBytes(std::string_view bytes) = 0;

    // Returns at once, with 0 when nothing is waiting, or with PortError.
    virtual int ReceiveBytes(char* buffer, int size) = 0;

    int ElapsedSeconds() const { return m_timer.ElapsedSeconds(); } // since the device was made

private:
    int Receive(char* buffer, int size);
    void Dump(const wchar_t* label, std::string_view bytes);

    Displayer* m_pStatus = nullptr;
    Displayer* m_pTrace = nullptr;
    Dumper* m_pDumper = nullptr;
    Timer m_timer;
    bool m_showsDetails = false;
    bool m_hasAborted = false;
    bool m_isTrafficSecret = false;
};
