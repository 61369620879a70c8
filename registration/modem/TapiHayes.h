#pragma once

#include "registration/modem/ComLineMgr.h"
#include "registration/modem/SerialDevice.h"

// The port of a modem that dials through TAPI.
class TapiSerial : public SerialDevice, private ComLineMgr::Listener
{
protected:
    ComLineMgr m_line{ this };

private:
    void OnLineStatus(const std::wstring& text) override;
    void OnLineDead() override;
};

// A modem that takes Hayes commands.
class HayesDevice : public TapiSerial
{
public:
    // Tells a modem that is still there not to answer calls.
    ~HayesDevice() override;

    int SendCommand(std::string_view command);
};

// The modem that registrations go through.
class TapiHayes : public HayesDevice
{
public:
    explicit TapiHayes(DWORD lineDevice = LINEMAPPER) : m_lineDevice(lineDevice) {}
    ~TapiHayes() override { HangUp(); }

    // The status tells how the call gets on. False when no connection comes about.
    bool Connect(const std::wstring& number);
    void HangUp();

private:
    DWORD m_lineDevice;
};
