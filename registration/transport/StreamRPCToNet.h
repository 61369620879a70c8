#pragma once

#include "registration/transport/ServerConnection.h"

#include <optional>

// Sends a registration over the Internet. Its status lines are the string table "RFTP". Connect, then
// SendRegistration, then Close. Window thread only; the windows stay alive and the user can cancel.
class StreamRPCToNet : public ServerConnection
{
public:
    explicit StreamRPCToNet(Displayer* displayer) : ServerConnection(displayer, "RFTP", 10) {}

    // `redirectUrl` names a file that holds the server's address. Where it cannot be had there are defaults.
    bool Connect(const std::wstring& redirectUrl);

    // The fields as tagged text, "PROD:" and the product code among them. False unless the server has
    // accepted them.
    bool SendRegistration(const std::wstring& registration);

    // What the server answered last, a command, a colon and its argument; empty when it sent no text. It is
    // outside data: see IsWebAddress.
    const std::wstring& GetResult() const { return m_result; }

private:
    std::optional<std::wstring> GetServerUrl(const std::wstring& redirectUrl);

    std::wstring m_path;
    bool m_isSecure = false;
    std::wstring m_result;
};
