#pragma once

#include <string>

// Sends a plain text through the mail program of the machine (Simple MAPI). Window thread only.
class MAPIMailer
{
public:
    // Whether there is a mail program.
    bool IsAvailable();

    // Each is cut to 256 characters.
    void SetAddresses(const std::wstring& senderName, const std::wstring& recipientAddress,
                      const std::wstring& subject);

    void SetBody(std::string utf8) { m_body = std::move(utf8); }

    // The mail program may ask the user; the wizard is switched off meanwhile. False without a message when
    // there is no mail program, an address or the subject is missing, or the user gives up; else the user is
    // told.
    bool Send();

private:
    std::wstring m_sender;
    std::wstring m_recipient;
    std::wstring m_subject;
    std::string m_body;
    int m_isAvailable = -1; // -1: not yet checked
};
