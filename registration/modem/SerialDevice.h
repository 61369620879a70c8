#pragma once

#include "registration/modem/CommDevice.h"

// A serial port. Its speed and other line settings stay as they are.
class SerialDevice : public CommDevice
{
public:
    SerialDevice() = default;
    ~SerialDevice() override { Close(); }
    SerialDevice(const SerialDevice&) = delete;
    SerialDevice& operator=(const SerialDevice&) = delete;

    // False when there is no such port, or when another program uses it.
    bool Open(const std::wstring& portName = L"COM1:");

    // The same for a port that is open already, and from then on belongs to the device.
    bool SetPort(HANDLE port);

    bool IsOpen() const { return m_port; }
    void Close();

protected:
    bool SendBytes(std::string_view bytes) override;
    int ReceiveBytes(char* buffer, int size) override;

private:
    void ShowPortState(const DCB& state);

    HANDLE m_port = nullptr;
};
