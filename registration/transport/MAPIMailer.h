#pragma once

#include <string>

// Sends a message through the user's mail program. For the time being it finds none.
class MAPIMailer
{
public:
    bool IsAvailable() const { return false; }

    void SetAddresses(const std::wstring&, const std::wstring&, const std::wstring&) {
    }                                   // sender, recipient, subject
    void SetBody(const std::string&) {} // UTF-8

    // False when the message was not sent; the user knows, unless he cancelled.
    bool Send() { return false; }
};
