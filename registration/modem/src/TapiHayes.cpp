/*
 * Reports what the telephone line tells, sends Hayes commands to the modem, and joins both for a
 * call: the line dials and yields the port through which the bytes then pass.
 */
#include "registration/modem/TapiHayes.h"

void TapiSerial::OnLineStatus(const std::wstring& text)
{
    Log(text);
    ShowStatus(text);
}

void TapiSerial::OnLineDead()
{
    Log(L"Line Dead in ComMgrCallback");
    Log(L"Tapi Closed by itself");
    Close();
    SetAborted(true);
}

HayesDevice::~HayesDevice()
{
    if (IsOpen())
        SendCommand("S0=0");
}

// The command "S0=0" goes out as ATE0Q0S0=0 and a carriage return.
int HayesDevice::SendCommand(std::string_view command)
{
    // No echo, but results.
    return Write("ATE0Q0" + std::string(command) + '\r');
}

bool TapiHayes::Connect(const std::wstring& number)
{
    Log(L"About to call number");
    Log(number);
    const HANDLE port = m_line.Dial(number, m_lineDevice);
    if (!port)
    {
        Log(L"Tapi did not connect to number");
        return false;
    }
    Log(L"About to open device");
    SetPort(port);
    Log(L"Back from OpenX");
    Log(IsOpen() ? L"Unit is valid" : L"Unit NOT Valid ! ! ! ");
    return IsOpen();
}

void TapiHayes::HangUp()
{
    // The port came from m_line.Dial, so it is given up before the line.
    Close();
    m_line.Shutdown();
}
